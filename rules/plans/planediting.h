#pragma once
#include "rules/catalog/taughtunits.h"
#include "rules/common/joining.h"
#include "rules/common/replacing.h"
#include "rules/plans/planrows.h"

// Changes to plan rows, which are always found by their ID. Each is one transaction that tests the right on
// the plan editor and the user's scope, and refuses a row that was deleted meanwhile, or has gone to another
// plan since it was listed.

namespace plans {

struct FieldChange {
  qint64 row = 0;
  QString field;  ///< of `udeTKB`
  sql::Value value;
  std::optional<sql::Value> seen = {};  ///< what the user typed it over
  QString plan = {};                    ///< in which the row was listed
};
/// Writes these fields and no others. Refuses what was typed over something that a colleague has changed
/// meanwhile. Rows that would end before they begin stay as they are, and their refusals are given.
///
/// A new main teacher ("MaGV") gets a share of all the unit's hours and mark columns unless there is one. The
/// share of the one before goes unless `keepOldShares`. Where others teach the unit too, the new one takes
/// over its hours and columns. If he has a share already, he gets no more hours than the unit has left.
QStringList LuuOKeHoach(QList<FieldChange> changes, bool keepOldShares = false);
/// Whether the hours or mark columns of one of the rows' main teachers were divided by hand: chosen again, he
/// would get others.
bool haveDividedShares(const QList<PlanRow>& rows);

/// Whether the class has the unit in any plan or week.
bool isPlanned(const QString& classCode, const QString& unit);
/// A new row with the room and note of the class, and its days in that term.
PlanRow ThemLopVaoHocPhan(const QString& plan, const QString& unit, const QString& classCode);

/// The lessons that the timetable and the teachers' own weeks hold for the classes and units of these rows in
/// their terms.
int countLessons(const QList<PlanRow>& rows);
/// With their shares; `withTimetable` with those lessons too, unless one of them is paid.
void deletePlanRows(const QList<PlanRow>& rows, bool withTimetable);

/// Gives a row the main teacher and the shares of another in place of its own, unless it has got another main
/// teacher since it was listed. Where the unit has another formula, all of them enter its mark columns.
void PasteGiaoVien(qint64 from, const PlanRow& to);

void savePlanNote(const QString& plans, const QString& node, Edited<QString>& note);

/// Puts what the classes of a node study in their own plans in that term into the plan, but for units that
/// are being taught in another one, or were.
catalog::StayingUnits takeClassPlans(const QString& plan, const Node& node);
/// The other way round: the term of each class that the plan has becomes what the plan says, together with
/// the other plans of that term. A third or later term of a school year only adds to its second. What was
/// taught before stays in its term, too. Units that stay keep their order and their common exams; new ones
/// follow them. Units that no plan of the term has, as they were postponed, go from the classes' plans; with
/// a `decided` only where the user has allowed it.
void ChuyenKeHoachVaoLop(const QString& plan, const Node& node, const std::optional<Replacing>& decided = {});

}  // namespace plans
