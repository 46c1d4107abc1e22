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

/// Plan rows of a table or alias that run on any day from `begins` to `ends`. A row without a last day runs
/// on.
Condition GetKeHoachFilter(const QString& table, QDate begins, QDate ends);
/// Plan rows whose plan code begins so. Nothing in the program calls it: plans are read with `plans::ofPlan`.
Condition GetKeHoachFilter(const QString& table, const QString& planPrefix);
