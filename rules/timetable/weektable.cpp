#include "rules/timetable/weektable.h"

#include <QSet>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/settings.h"
#include "rules/common/texts/dates.h"
#include "rules/common/visibility.h"
#include "rules/plans/planchoices.h"
#include "rules/plans/planheads.h"
#include "rules/plans/planrows.h"
#include "system/clock.h"

namespace timetable {
namespace {

/// The lessons of weekly rows, and none of plan rows.
Condition timetableOf(const QString& term) { return plans::ofPlan(term) && Condition{"w.Tuan > 0"}; }

/// The rows of both school years that meet in a calendar year.
Condition ofCalendarYear(const QString& year) {
  return anyOf({plans::ofPlan(QString::number(planYear(year).toInt() - 1)), plans::ofPlan(planYear(year))});
}

}  // namespace

void takePlanTeachers(QList<Lesson>& lessons, const QString& plans, bool all) {
  // Plan rows carry their term also where weekly rows carry the year and "0".
  const bool ofYear = plans.size() < kYearAndTerm || plans[4] == '0',
             byYear = ofYear && byCalendarYear(plans);
  const Condition inTime = byYear ? ofCalendarYear(plans) : plans::ofPlan(ofYear ? planYear(plans) : plans);
  QStringList classes;
  for (const Lesson& lesson : std::as_const(lessons))
    if (all || lesson.teacher.isEmpty()) classes += lesson.classCode.trimmed();
  classes.removeDuplicates();
  QHash<QString, QDate> begins;  // by plan, where a class may have the unit in several
  for (const plans::PlanHead& head : byYear ? plans::planHeads() : QList<plans::PlanHead>())
    begins.insert(head.code, head.begins);
  QHash<QString, QList<plans::PlanRow>> rows;
  for (const sql::InList& some : sql::inLists(classes))
    for (const plans::PlanRow& row :
         plans::planRows(inTime && Condition{"w.Malop in " + some.sql, some.values}))
      rows[row.unit + row.classCode.trimmed()] += row;
  for (Lesson& lesson : lessons) {
    if (!all && !lesson.teacher.isEmpty()) continue;
    lesson.teacher.clear();
    for (const plans::PlanRow& row : rows.value(lesson.unit + lesson.classCode.trimmed()))
      if (lesson.teacher.isEmpty() || !lesson.date.isValid() || begins.value(row.plan) <= lesson.date)
        lesson.teacher = row.teacher;
  }
}

void hideBeyondScope(Lesson& lesson) {
  if (maySee(lesson.classCode)) return;
  for (QString* text : {&lesson.classCode, &lesson.unit, &lesson.note}) text->clear();
}

WeekLessons LoadTKBTuan(const QString& term, const Week& week, bool planTeachers) {
  if (term.isEmpty()) throw Refusal("Chưa xác định được HỌC KỲ");
  WeekLessons read{week.number ? lessonsIn(week, timetableOf(term))
                               : lessonsOf(plans::ofPlan(term) && Condition{"isnull(w.Tuan, 0) = 0"})};
  read.skipped = int(read.lessons.removeIf([](const Lesson& lesson) {
    return lesson.periods() == 0 || lesson.weekday < kMonday || lesson.weekday > kSunday;
  }));
  // A study group may be named by its serial number alone.
  for (Lesson& lesson : read.lessons)
    if (lesson.classCode.size() < kClassCode)
      lesson.classCode = lesson.unit + term.mid(2, 2) + lesson.classCode;
  takePlanTeachers(read.lessons, term, planTeachers);
  std::ranges::stable_sort(read.lessons, {},
                           [](const Lesson& l) { return std::tie(l.room, l.first, l.classCode); });
  std::ranges::for_each(read.lessons, hideBeyondScope);
  return read;
}

QList<WeekCell> cellsOf(const QList<Lesson>& lessons, int periodsPerPart) {
  QList<WeekCell> pieces;
  for (const Lesson& lesson : lessons)
    for (int part = partOfDay(lesson.first, periodsPerPart); part <= partOfDay(lesson.last, periodsPerPart);
         ++part) {
      const auto within = [&](int period) {
        return std::clamp(period - 1 - (part - 1) * periodsPerPart, 0, periodsPerPart - 1);
      };
      pieces.append({lesson.weekday - kMonday, part, within(lesson.first), within(lesson.last), {lesson}});
    }
  std::ranges::stable_sort(pieces, {},
                           [](const WeekCell& cell) { return std::tie(cell.day, cell.part, cell.first); });
  QList<WeekCell> cells;
  for (const WeekCell& piece : std::as_const(pieces)) {
    WeekCell* before = cells.isEmpty() ? nullptr : &cells.last();
    if (before && before->day == piece.day && before->part == piece.part && piece.first <= before->last) {
      before->last = std::max(before->last, piece.last);
      before->lessons += piece.lessons;
    } else {
      cells += piece;
    }
  }
  return cells;
}

WeekCell GetLichPhongNgay(const QList<Lesson>& lessons, const QString& unit, const QString& classCode,
                          int day, int periodsPerPart) {
  QList<Lesson> own = lessons;
  own.removeIf([&](const Lesson& l) {
    return l.unit != unit || l.classCode.trimmed() != classCode || l.weekday != kMonday + day;
  });
  const QList<WeekCell> cells = cellsOf(own, periodsPerPart);
  if (cells.isEmpty()) return {};
  return {day, cells.first().part, std::ranges::min(cells, {}, &WeekCell::first).first,
          std::ranges::max(cells, {}, &WeekCell::last).last, own};
}

int CountLichTuan(const QString& term, int week) {
  return int(
      db().value("select soluong from View_SoluongLich where idcodeTuan = ?", {term + QString::number(week)})
          .integer());
}

QSet<QDate> CoTKBTuan(const QString& plan) {
  const Condition ofTerm = timetableOf(termCodeOf(plan));
  QSet<QDate> mondays;
  for (const sql::Row row : db().query("select distinct l.NgayHoc from udeTKBCT l inner join udeTKB w on "
                                       "w.ID = l.TkbID where l.NgayHoc is not null and " +
                                           ofTerm.sql,
                                       ofTerm.values))
    mondays += GetThuNgay(row.date(0));
  for (const Lesson& lesson : lessonsOf(ofTerm && Condition{"l.NgayHoc is null"}))
    if (lesson.date.isValid()) mondays += GetThuNgay(lesson.date);
  return mondays;
}

Condition SqlNgayHocTuanKH(const QString& plan, int week) {
  const Week found = weekOf(plan, week);
  return found.number ? SqlNgayHocTuan(found.monday, found.sunday()) : anyOf({});
}

ui::ComboItems timetablePlans() {
  constexpr int kYearsAround = 5;
  const ui::ComboItems terms = FillHocKy();
  if (GetConfig("xemlichhoctheotime") != "1") return terms;
  ui::ComboItems items;
  for (int number = sys::today().year() - kYearsAround; number <= sys::today().year() + kYearsAround;
       ++number) {
    const QString year = QString::number(number);
    if (byCalendarYear(year)) {
      items.append({.text = year, .key = year + '0'});
      continue;
    }
    for (const ui::ComboItem& term : terms)
      if (term.key.startsWith(year)) items.append({.text = term.text, .key = term.key});
  }
  return items;
}

QString runningTimetablePlan() {
  const QString year = QString::number(sys::today().year()) + '0', plan = plans::planAt(sys::today()).code;
  return byCalendarYear(plan.isEmpty() ? year : plan) ? year : plan;
}

ui::ComboItems LoadCboTuanKeHoach(const QString& plan, bool withAll) {
  ui::ComboItems items;
  if (plan.isEmpty()) return items;
  if (withAll) items += allItem();
  const QSet<QDate> timetabled = CoTKBTuan(plan);
  int month = 0;
  for (const Week& week : weeksOf(plan.left(kYearAndTerm))) {
    if (withAll && std::exchange(month, week.sunday().month()) != week.sunday().month())
      items.append({.text = QString("Tháng %1").arg(month), .heading = true});
    items.append({.text = week.text() + (timetabled.contains(week.monday) ? "(*)" : ""),
                  .key = week.monday.toString("dd/MM/yyyy"),
                  .number = week.number,
                  .level = withAll});
  }
  return items;
}

ui::ComboItems LoadCboLopTKB(const QString& term, const Week& week) {
  const bool byYear = byCalendarYear(term);
  const auto open = [&](const char* code) {
    const Condition seen = Condition{"isnull(c.ketthuc, 0) = 0"} && visibleCodes(code);
    return byYear ? seen && GetKeHoachFilter("c", week.monday, week.sunday()) : seen;
  };
  ui::ComboItems items;
  const Condition classes =
      open("c.Malop") && Condition{"(c.NgayBD is null or c.NgayBD <= ?)", {week.sunday()}};
  for (const sql::Row row : db().query("select c.Malop, c.tenLop from udeLop c where exists "
                                       "(select 1 from udeTKB w where w.Malop = c.Malop) and " +
                                           classes.sql + " order by c.Malop",
                                       classes.values))
    items.append({.text = row.text(1), .key = row.text(0), .more = {row.text(0)}});
  const Condition groups = open("c.malopHP");
  for (const sql::Row row :
       db().query("select c.malopHP, c.tenLop from udeLopHocPhan c where len(c.malopHP) > 0 and " +
                      groups.sql + " order by c.malopHP",
                  groups.values))
    items.append({.text = row.text(1), .key = row.text(0), .more = {"Nhóm"}});
  return items;
}

ui::ComboItems LoadCboHocPhanGV(const QString& plan, const QString& teacher, QDate from, QDate to) {
  const bool byYear = byCalendarYear(plan);
  const Condition when = byYear && from.isValid() && to.isValid() ? GetKeHoachFilter("w", from, to)
                         : byYear                                 ? ofCalendarYear(plan)
                                                                  : plans::ofPlan(plan.left(kYearAndTerm));
  return plans::unitItems(teacher.isEmpty() ? when : when && Condition{"w.MaGV = ?", {teacher}});
}

}  // namespace timetable
