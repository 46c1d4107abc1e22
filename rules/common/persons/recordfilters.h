#pragma once
#include <QDate>

#include "rules/common/condition.h"
#include "widgets/comboitem.h"

struct ListChoice;

// What the main window narrows every list of records to, and what the user may see of it, as conditions.

/// Students (`udeHoSoSV`) of the chosen record kinds and ticked cohorts, within the user's scope. The cohort
/// that is chosen in the tree narrows only what is listed under its own major, the `node`; ticked ones don't
/// narrow a study group.
Condition BuildHoSoFilter(const QString& node = {});
/// The same by what was chosen at another time.
Condition BuildHoSoFilter(const QString& node, const ListChoice& choice);
/// The classes of the cohort that is chosen in the tree, where the node is its major; of any other none.
QStringList cohortUnder(const QString& node, const ListChoice& choice);
/// Of the chosen record kinds alone, whatever the user's scope: for counts, which name nobody.
Condition ofRecordKinds();
/// Staff (`udeHosoGV`) of the chosen record kinds.
Condition BuildHoSoGVFilter();

/// The kinds of records that the main window offers: their states, and the reasons for which they are
/// archived.
ui::ComboItems recordKindItems();
/// The ticked ones but those that "all" or "archived" before them leaves out. While there are none, all pass.
QStringList kindsThatCount(const ListChoice& choice);
/// The title of a list or statistic that the chosen kinds narrow. It names them, as the choice is remembered
/// and easily forgotten: "Trường - Loại hồ sơ: Đang theo học". While all kinds pass it stays as it is.
QString withRecordKinds(const QString& title);
/// The same of a statistic or of search results, which name the ticked cohorts, too: "... - Khóa 2024".
QString withListChoice(const QString& title);
QString withListChoice(const QString& title, const ListChoice& choice);
/// What a count says in which archived records are among the others.
inline constexpr char kWithArchived[] = "Gồm cả hồ sơ lưu trữ";
/// The title of a count, which says so while all kinds pass.
QString withCountedKinds(const QString& title);
QString withCountedKinds(const QString& title, const ListChoice& choice);
/// What a count of running classes says: those of earlier graduates have ended.
inline constexpr char kWithoutEnded[] = "Không gồm lớp đã kết thúc";

/// What a title says of a list that lacks somebody outside the user's scope.
inline constexpr char kNotEverybody[] = "Không gồm hồ sơ ngoài phạm vi quản lý của bạn";
/// The title with that in a line of its own, where `listed` would let somebody else pass if the user saw him.
/// These are the list's own conditions, with the scope among them as `BuildHoSoFilter` or, on staff,
/// `visibleStaff` has it: whom they leave out for another reason isn't missed.
QString withScope(const QString& title, const Condition& listed, bool ofStaff = false);
/// The same where the list itself tells whether it lacks somebody.
QString withScope(const QString& title, bool isWhole);

/// Plan rows of a table or alias that run on any day from `begins` to `ends`. A row without a last day runs
/// on.
Condition GetKeHoachFilter(const QString& table, QDate begins, QDate ends);
/// Plan rows whose plan code begins so. Nothing in the program calls it: plans are read with `plans::ofPlan`.
Condition GetKeHoachFilter(const QString& table, const QString& planPrefix);
