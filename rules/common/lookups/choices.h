#pragma once
#include "widgets/comboitem.h"

// The choices that windows offer in drop-down lists. What a function returns goes to `ComboList::setItems`;
// further columns are named beside it. Items of the category dictionary come from `categoryItems`.

/// "Tất cả", which stands over all other items. Its key differs from list to list.
ui::ComboItem allItem(const QString& key = {});
/// These items, with "Tất cả" over them.
ui::ComboItems withAll(const ui::ComboItems& items, const QString& key = {});

// Majors that still train students; the key is the code.

/// The majors of the faculties whose codes begin so. Columns: code.
ui::ComboItems FillNganh(const QString& prefix = {});
/// The majors of the faculties that are not hidden, or only the major of a code, with their descriptions in
/// brackets. Columns: faculty, code.
ui::ComboItems FillNganhList(const QString& code = {});
/// The majors that have classes of a level, below "Tất cả" ("00"). Columns: faculty, description.
ui::ComboItems FillNganhGrid(int level);
/// Training majors of the admissions, of one level or of all (0), below "Tất cả". The key is the official
/// code, the number the level. Columns: official code, level, item code.
ui::ComboItems FillTieuThucT8(int level = 0);

enum class Places : quint8 { Communes, Schools, MilitaryUnits };
/// Provinces with what lies in them; the key is the place code, which the text begins with.
ui::ComboItems FillDiaPhuong(Places kind = Places::Communes);

/// The provinces, the districts of a province or the communes of a district, as far as the parent's code
/// says.
ui::ComboItems FillDiaPhuongCon(const QString& parent = {});
/// The schools of the province in which a place or school lies, "school, province"; the provinces without a
/// code. Nothing in the program calls it: schools are chosen from `fieldItems("MTR")`.
ui::ComboItems SetDiaPhuongText(const QString& code = {});

// School years, terms and plans; the key is the plan code, its first five or four characters.

/// All plans, the newest first.
ui::ComboItems FillKeHoach();
/// Plans of a school year with their dates; the number is the term.
ui::ComboItems FillKeHoachNam(const QString& year);
/// All plans under headings of their school years, the newest first.
ui::ComboItems FillHocKy();
/// Terms from a class's first on, no more than its major has and the summers between, below "Tất cả".
ui::ComboItems FillNamKy(const QString& classCode);
/// School years that have plans, from a year on.
ui::ComboItems FillNamKeHoach(const QString& fromYear = {});

/// Terms of a major ("HK"), with study years ("nam") and the whole course ("KHOA") if asked; the number tells
/// which.
ui::ComboItems GetMoTaNganh(const QString& major, bool withYears = false);
/// The whole course (0) and the terms 1 to 20. Nothing in the program calls it: lists for all majors offer
/// `allPeriodItems`.
ui::ComboItems AddToanKhoaItem();

// Cohorts; the key is the cohort's name.

/// The cohorts of a year's classes or of all, below "Tất cả" ("All").
ui::ComboItems FillKhoaNam(const QString& year = {});
/// All cohorts under their years, below "Tất cả" ("All"). The number is the year. Classes without a cohort
/// stand as "....".
ui::ComboItems FillKhoaTree();

/// The years that a class or a group can begin in; the number is the year.
ui::ComboItems yearItems();

/// Staff by given name. Columns: code, unit.
ui::ComboItems staffItems();
/// Rooms in the order of their list. Columns: seats.
ui::ComboItems roomItems();
/// The patterns of school days that a class can follow, by their codes such as "10,2,4".
ui::ComboItems scheduleItems();

/// Students of a class. Columns: student number. Nothing in the program calls it: windows list students with
/// `listStudents`, by the user's scope.
ui::ComboItems FillSVLop(const QString& classCode);
/// Study states of a student's record.
ui::ComboItems FillTinhTrangHoSo();

// For windows that collect fees, which this program hasn't; nothing else calls these three.

/// Kinds of fees. Columns: amount, code.
ui::ComboItems FillLoaiHoSo();
/// Staff who took fees, below "Tất cả".
ui::ComboItems FillNhanVienThu();
/// Receipt books of the last three years, below "Tất cả". Columns: name.
ui::ComboItems FillQuyenThu();

/// Print templates of a kind; the number is the template's.
ui::ComboItems LoadCboMauIn(const QString& kind = {});
/// A template's name, from memory.
QString templateName(const QString& id);

/// Comparisons for a condition on a field of the given kind in the field dictionary. The number tells how a
/// text is contained (1 at the start, 2 at the end, 3 anywhere) or that places under the chosen one count
/// (1); comparisons of dates carry `datePart`.
ui::ComboItems FillDieuKien(const QString& fieldKind, int datePart = 0);
