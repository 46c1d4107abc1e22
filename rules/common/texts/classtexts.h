#pragma once
#include <QString>

// What the program writes about a class, a major and their terms. Every function takes a class code, and a
// student's code as well where nothing else is said.

/// Level ("Cao đẳng nghề") and study mode ("Chính quy").
QString GetTenCapDT(const QString& code);
QString GetTenHeDT(const QString& code);
QString GetTenHeDTE(const QString& code);

/// "  Ngành: ...  - Khóa 2014 - Cấp đào tạo: ... - Hình thức đào tạo: ..."
QString GetMoTaLop(const QString& code);
/// The same in the words of the class's regulation, on two lines. Nothing in the program calls it: windows
/// and papers describe a class with `GetMoTaLop`.
QString GetMoTaLopQD09(const QString& code);
/// Class with major, level and study mode for a class code, the major for its code; else `otherwise`, the
/// caption of the chosen tree node.
QString GetNganhText(const QString& code, const QString& otherwise = {});
/// "Khoá 2024", of a cohort's name; many schools have the word in it.
QString cohortTitle(const QString& name);
/// In a few words for a list's title, "Lớp: CĐ CNTT 24A": the class of a class code, else the major.
QString classOrMajor(const QString& code, const QString& otherwise);

// Terms of a class, counted from its first; see terms.h.

/// The school year of a term: "2016-2017".
QString GetNamHocFromMaLop(const QString& code, int term);
/// The term with its school year, for lists: "1 (16-17)".
QString GetHocKyText(int term, const QString& classCode);
/// The same for titles: "Học kỳ 1 Năm học 2016 - 2017".
QString GetHocKyFromMaLop(int term, const QString& classCode);
/// The same for headings of papers: "Học kỳ: 1   năm học: 2016 - 2017".
QString GetHocKyNamHocText(int term, const QString& code);
/// Code of the plan that the class studies by in a term, "2016111".
QString planCodeOf(int term, const QString& classCode);
