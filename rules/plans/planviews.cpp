#include "rules/plans/planviews.h"

#include "rules/catalog/schoolyearplan.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/splitclasses.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
#include "rules/plans/planbuilding.h"

namespace plans {
namespace {

Condition ofListedClasses(const Condition& classes = {}) {
  return {"w.Malop in (select c.Malop from udeLop c where len(c.Malop) = 10 and " + classes.sql + ')',
          classes.values};
}

/// Sorts by keys that are too dear to be made at each comparison.
template <class Item>
void sortBy(QList<Item>& items, auto keyOf) {
  std::multimap<decltype(keyOf(items.first())), Item> sorted;
  for (const Item& item : std::as_const(items)) sorted.emplace(keyOf(item), item);
  items.clear();
  for (auto& [key, item] : sorted) items += std::move(item);
}

QString unitOrder(const QString& unit) { return VnSortKey(GetHocPhanInfo(unit).name); }

/// Whose rows the view shows, of any plan.
Condition ofView(const PlanView& view) {
  return view.by == PlanView::By::Class ? ofClasses(view.node.code)
                                        : Condition{"w.mahp like ?", {view.node.code + '%'}};
}

Condition rowsOf(const PlanView& view) {
  Condition where = completed(view.completed);
  if (view.admission) where = where && Condition{"w.Tuyensinh = 1"};
  if (view.byDates())
    where = where && GetKeHoachFilter("w", view.from, view.to) &&
            ofListedClasses(GetKeHoachFilter("c", view.from, view.to));
  else
    where = where && Condition{"w.idcode like ?", {view.plans}} && ofListedClasses();
  if (view.by == PlanView::By::Class) return where && ofNode(view.node);
  return where && ofView(view) && visibleCodes("w.Malop");
}

}  // namespace

QList<ListedRow> listPlan(const PlanView& view) {
  refuseBackwardDates(view.from, view.to, "Học từ ngày");
  const bool byClass = view.by == PlanView::By::Class;
  const QHash<QString, int> students = classSizes(byClass ? view.node.code : QString(), byClass);
  const Condition under = ofView(view);
  QSet<QString> paid;
  for (const sql::Row row :
       db().query("select distinct w.Malop + w.mahp from udeTKB w inner join udeTKBCT l on l.TkbID = w.ID "
                  "where l.DonGia is not null and " +
                      under.sql,
                  under.values))
    paid += row.text(0).trimmed();
  QHash<QString, int> places;
  if (byClass)
    for (const sql::Row row :
         db().query("select Malop, mahp, min(stt) from udeHocBong where Malop like ? group by Malop, mahp",
                    {view.node.code + '%'}))
      places.insert(row.text(0) + row.text(1).trimmed(), row.integer(2));

  QList<ListedRow> rows;
  for (const PlanRow& row : planRows(rowsOf(view)))
    if (!GetHocPhanInfo(row.unit).code.isEmpty())
      rows.append({row, students.value(row.classCode), paid.contains(row.classCode + row.unit)});
  const auto planOf = [&](const PlanRow& row) { return view.byDates() ? QString() : row.plan; };
  if (byClass)
    sortBy(rows, [&](const PlanRow& row) {
      return std::tuple(planOf(row), row.classCode, places.value(row.classCode + row.unit, INT_MAX));
    });
  else
    sortBy(rows, [&](const PlanRow& row) {
      return std::tuple(planOf(row), unitOrder(row.unit), row.unit, row.classCode);
    });
  return rows;
}

QHash<QString, int> periodsTaught(const PlanView& view, QDate until) {
  const Condition held =
      withoutHalves(ofView(view) && Condition{"(l.NgayHoc is null or l.NgayHoc < ?)", {until.addDays(1)}});
  QHash<QString, int> periods;
  for (const sql::Row row :
       db().query("select w.Malop, w.mahp, sum(l.Tiet2 - l.Tiet1 + 1) from udeTKB w inner join udeTKBCT l "
                  "on l.TkbID = w.ID where " +
                      held.sql + " group by w.Malop, w.mahp",
                  held.values))
    periods.insert(row.text(0) + row.text(1).trimmed(), row.integer(2));
  return periods;
}

QString planNote(const QString& plans, const QString& node) {
  return db()
      .value("select Ghichu from udeKeHoach_Ghichu where idcode = ? and MaTree = ?", {plans, node})
      .text();
}

QList<Assignment> assignmentsOf(const QString& plan, bool isCompleted, const QString& teacher) {
  Condition where = Condition{"w.idcode = ? and isnull(w.BoSung, 0) = 0", {plan}} && completed(isCompleted);
  if (!teacher.isEmpty()) where = where && taughtBy(teacher);
  const QHash<qint64, QList<Share>> shares = sharesOf(where);
  QList<Assignment> assignments;
  for (PlanRow row : planRows(where)) {
    const QList<Share> taken = shares.value(row.id);
    if (!maySee(row.classCode)) {
      row.id = 0;
      for (QString* text : {&row.classCode, &row.unit, &row.note}) text->clear();
    }
    for (const Share& share : taken)
      if (teacher.isEmpty() ? !staffOf(share.teacher).code.isEmpty() : share.teacher == teacher)
        assignments.append({row, share});
  }
  sortBy(assignments, [](const Assignment& one) {
    return std::tuple(VnSortKey(GetHoTenGV(one.share.teacher)), one.share.teacher, one.isHidden());
  });
  return assignments;
}

QList<PlanRow> progressRows(const Node& node, const QString& plans) {
  const QHash<QString, catalog::SetExam> exams = catalog::firstExams(node.code);
  QList<PlanRow> rows = planRows(ofNode(node) && Condition{"w.idcode like ?", {plans + '%'}} &&
                                 ofListedClasses({"isnull(c.ketthuc, 0) = 0"}));
  for (PlanRow& row : rows) row.examDate = exams.value(row.classCode + row.unit).date;
  sortBy(rows, [](const PlanRow& row) {
    return std::tuple(cohortOf(row.classCode), row.classCode, unitOrder(row.unit));
  });
  return rows;
}

std::array<QString, 12> monthMarks(QDate begins, QDate ends) {
  std::array<QString, 12> marks;
  if (!begins.isValid() || ends < begins) return marks;
  const auto mark = [&](int from, int to, QDate year) {
    for (int month = from; month <= to; ++month)
      marks[month - 1] += (marks[month - 1].isEmpty() ? "" : ",") + year.toString("yy");
  };
  const bool turnsYear = begins.year() < ends.year();
  if (turnsYear) mark(begins.month(), 12, begins);
  mark(turnsYear ? 1 : begins.month(), ends.month(), ends);
  return marks;
}

}  // namespace plans
