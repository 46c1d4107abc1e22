#include "rules/catalog/classplan.h"

#include <QHash>
#include <QMap>

#include "rules/catalog/change.h"
#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/editedlist.h"
#include "rules/common/joining.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/texts/codelist.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/results/periodresult.h"

namespace catalog {
namespace {

/// A course unit that a class studies under a training plan of the school.
struct Planned {
  QString classCode, unit, plan;
  QSet<int> corrected = {};  ///< terms from which the user has taken it by hand
};

/// Rows of the school's plans whose test or exam has a day, an hour or a room: their classes and units.
QHash<qint64, std::pair<QString, QString>> rowsWithExam(const QString& classes) {
  QStringList filled;
  for (const QString& field : kExamFields)
    filled += QString("isnull(cast(%1 as nvarchar(250)), '') <> ''").arg(field);
  QHash<qint64, std::pair<QString, QString>> rows;
  for (const sql::Row row :
       db().query("select ID, Malop, mahp from udeTKB where Tuan is null and Malop like ? and (" +
                      filled.join(" or ") + ')',
                  {classes + '%'}))
    rows.insert(row[0].integer(), {row.text(1).trimmed(), row.text(2).trimmed()});
  return rows;
}

/// The days of the school's plans.
sql::Recordset planHeads() {
  return db().query("select idcode, NgayBD, NgayKt from udeKehoach where isnull(MaHocPhan, '') = ''");
}

/// A row that moves to another term has its days, and no test or exam there yet.
void moveTo(const QString& plan, const sql::Recordset& heads, sql::Recordset& plans, int row) {
  const int head = heads.find("idcode", plan);
  for (const char* day : {"NgayBD", "NgayKt"})
    plans.set(row, day, head < 0 ? sql::Value() : heads.row(head)[day]);
  for (const QString& field : kExamFields) plans.set(row, field, {});
}

/// A row in any plan of the wanted term is enough. Else one of a term in which the class no longer studies
/// the unit moves, with its teachers. One that is being taught there stays, and counts for one of the terms
/// in which the class studies it. Where there is none, one is added. Weekly timetable rows are no plan rows
/// and stay where they are.
StayingUnits putIntoSchoolPlan(const QString& classes, const QList<Planned>& wanted) {
  if (wanted.isEmpty()) return {};
  const auto place = [](const QString& classCode, const QString& unit) {
    return (classCode.trimmed() + ' ' + unit.trimmed()).toUpper();
  };
  QHash<QString, QSet<int>> studied;  // terms
  for (const sql::Row row : db().query(
           "select Malop, mahp, lanhb from udeHocBong where lanhb > 0 and Malop like ?", {classes + '%'}))
    studied[place(row.text(0), row.text(1))] += row.integer(2);
  sql::Recordset plans = db().query(
      "select ID, idcode, mahp, Malop, NgayBD, NgayKt, ngayKiemTra, TGKiemTra, PhongKiemTra, ngaythi, tgThi, "
      "LichThi from udeTKB where Tuan is null and Malop like ? order by ID",
      {classes + '%'});
  const sql::Recordset heads = planHeads();
  QHash<QString, QMap<int, int>> rowsOf;  // by term
  for (const sql::Row row : plans)
    rowsOf[place(row.text("Malop"), row.text("mahp"))].insert(
        GetHocKyLop(row.text("idcode"), row.text("Malop")), row.index());
  const auto termsLeft = [&](const Planned& one) {  // whose rows may move there
    const QString key = place(one.classCode, one.unit);
    QList<int> terms = rowsOf[key].keys();
    if (terms.contains(GetHocKyLop(one.plan, one.classCode))) return QList<int>();
    terms.removeIf([&](int term) { return studied[key].contains(term); });
    return terms;
  };
  QStringList moving;
  for (const Planned& one : wanted)
    if (!termsLeft(one).isEmpty()) moving += one.classCode;
  moving.removeDuplicates();
  const TaughtUnits taught(moving);
  StayingUnits staying;
  for (const Planned& one : wanted) {
    const QString key = place(one.classCode, one.unit);
    QMap<int, int>& rows = rowsOf[key];
    const int term = GetHocKyLop(one.plan, one.classCode);
    if (rows.contains(term)) continue;
    const QList<int> terms = termsLeft(one);
    const auto left = std::ranges::find_if(terms, [&](int other) {
      return one.corrected.contains(other) || !taught.contains(one.classCode, one.unit, other);
    });
    if (left == terms.end() && !terms.isEmpty() && rows.size() >= studied[key].size()) {
      staying[one.classCode] += GetHocPhanInfo(one.unit).name;
      continue;
    }
    const int row = left == terms.end() ? plans.addRow() : rows.take(*left);
    if (plans.isAdded(row)) {
      plans.set(row, "Malop", one.classCode);
      plans.set(row, "mahp", one.unit);
    } else {
      moveTo(one.plan, heads, plans, row);
    }
    plans.set(row, "idcode", one.plan);
    rows.insert(term, row);
  }
  plans.update();
  return staying;
}

/// What two workstations changed since the plan was read, in one. Terms behind the last one are nobody's.
QList<PlanUnit> joined(QList<PlanUnit> units, const QList<PlanUnit>& seen, const QList<PlanUnit>& stored,
                       int lastTerm) {
  const auto ofMajor = [lastTerm](PlanUnit unit) {
    unit.terms.removeIf([lastTerm](int term) { return term > lastTerm; });
    return unit;
  };
  const auto in = [&](const QList<PlanUnit>& list, const QString& code) {
    const auto found = std::ranges::find(list, code, &PlanUnit::code);
    return found == list.end() ? PlanUnit{} : ofMajor(*found);
  };
  const auto inWords = [](const QSet<int>& terms) {
    QStringList numbers;
    for (const int term : terms) numbers += QString::number(term);
    numbers.sort();
    return numbers.join(", ");
  };
  Joining joining;
  for (PlanUnit& unit : units) {
    const PlanUnit now = in(stored, unit.code);
    Edited<PlanUnit> edit{in(seen, unit.code), ofMajor(unit)};
    if (now.code.isEmpty() &&  // it has left the curriculum
        std::tie(edit.now.terms, edit.now.commonExam) != std::tie(edit.seen.terms, edit.seen.commonExam)) {
      joining.loseRow("Học phần " + edit.seen.name);
      continue;
    }
    joining.lay(edit, now, now.name, Part{"Học kỳ", &PlanUnit::terms, inWords},
                Part{"Thi chung", &PlanUnit::commonExam, GetLopHPListText});
    unit = edit.now;
  }
  joining.finish();
  return units;
}

QString schoolPlanOf(int term, const QString& classCode) {
  constexpr int kFirstYear = 2003;
  const QString plan = planCodeOf(term, classCode);
  if (planYear(plan).toInt() < kFirstYear)
    throw Refusal(QString("loi xac dinh sai hoc ky: %1 - %2").arg(classCode).arg(term));
  return plan;
}

/// Gives the other classes of a common exam the unit, without a term where they have none yet, and the list.
void spreadCommonExam(sql::Recordset& plans, const PlanUnit& unit, const QString& classCode, int position) {
  for (const QString& other : codesOf(unit.commonExam)) {
    if (other == classCode) continue;
    QString list = unit.commonExam;  // it stands in one row of each class
    for (int row = plans.find("Malop", other); row >= 0; row = plans.find("Malop", other, row + 1))
      if (plans.row(row).text("mahp") == unit.code) plans.set(row, "Thichung", std::exchange(list, {}));
    if (list.isEmpty()) continue;
    const int row = plans.addRow();
    plans.set(row, "Malop", other);
    plans.set(row, "mahp", unit.code);
    plans.set(row, "stt", position);
    plans.set(row, "Thichung", list);
  }
}

/// The stored plan of a class, into which the new one is put unit by unit.
struct StoredPlan {
  StoredPlan(const QString& classCode, const QList<PlanUnit>& units) : classCode(classCode) {
    QStringList classes{classCode};
    for (const PlanUnit& unit : units) classes += codesOf(unit.commonExam);
    classes.removeDuplicates();
    rows = db().query("select * from udeHocBong where Malop in (" + sql::placeholders(classes.size()) +
                          ") order by stt, ID",
                      sql::Params(classes.begin(), classes.end()));
    for (const sql::Row row : rows)
      if (row.text("Malop").compare(classCode, Qt::CaseInsensitive) == 0)
        rowsOf[row.text("mahp")].append(row.index());
  }

  /// Gives the unit's rows by term; 0 is that of a common exam alone.
  QMap<int, int> put(PlanUnit unit, int position) {
    QString examBefore;
    bool isStudied = false;
    for (const int row : rowsOf.value(unit.code)) {
      if (examBefore.isEmpty()) examBefore = rows.row(row).text("Thichung");
      isStudied |= rows.row(row).integer("lanhb") != 0;
    }
    if (unit.terms.isEmpty() && isStudied) unit.commonExam.clear();
    // A row without a term stands for a common exam until the class studies the unit, or leaves the exam.
    if (unit.terms.isEmpty() && !examBefore.isEmpty() && !unit.commonExam.isEmpty()) unit.terms = {0};

    const QMap<int, int> rowOf = putIntoTerms(unit, !examBefore.isEmpty());
    for (const int row : rowOf) {
      const QString list = row == rowOf.first() ? unit.commonExam : QString();
      if (rows.row(row).text("Thichung") != list) rows.set(row, "Thichung", list);
      if (rows.row(row).integer("stt") != position) rows.set(row, "stt", position);
    }
    // Who saves something else takes no class out of the exam that another one has chosen for it since.
    if (!unit.terms.isEmpty() && unit.commonExam != examBefore)
      spreadCommonExam(rows, unit, classCode, position);
    return rowOf;
  }

  QMap<int, int> putIntoTerms(const PlanUnit& unit, bool hadExam) {
    QMap<int, int> rowOf;
    for (const int row : rowsOf.value(unit.code)) {
      const int term = rows.row(row).integer("lanhb");
      const bool isReplaced = term == 0 ? hadExam || !unit.terms.isEmpty() : term <= lastTerm;
      if (unit.terms.contains(term) && !rowOf.contains(term))
        rowOf.insert(term, row);
      else if (isReplaced)
        dropped.append({rows.row(row)["ID"]});
    }
    for (const int term : unit.terms) {
      if (rowOf.contains(term)) continue;
      const int row = rows.addRow();
      rows.set(row, "Malop", classCode);
      rows.set(row, "mahp", unit.code);
      rows.set(row, "lanhb", term);
      rowOf.insert(term, row);
    }
    return rowOf;
  }

  const QString classCode;
  const int lastTerm = GetSoHocKyNganh(classCode);
  sql::Recordset rows;                ///< also of the classes that sit exams with it
  QHash<QString, QList<int>> rowsOf;  ///< its own, by unit
  QList<sql::Params> dropped;
};

}  // namespace

QList<PlanUnit> loadClassPlan(const QString& classCode) {
  QHash<QString, PlanUnit> planned;
  for (const sql::Row row : db().query(
           "select mahp, lanhb, Thichung from udeHocBong where Malop = ? order by stt, ID", {classCode})) {
    PlanUnit& unit = planned[row.text("mahp")];
    if (const int term = row.integer("lanhb")) unit.terms.insert(term);
    if (unit.commonExam.isEmpty()) unit.commonExam = row.text("Thichung");
  }
  QList<PlanUnit> units;
  for (const sql::Row row : db().query(
           "select u.mahp, u.TenHP, u.VietTat, u.heso, k.HocKy, k.tuChon from udeNganh_HocPhan k "
           "inner join udeHocPhan u on u.mahp = k.mahp where k.manganh = ? order by k.HocKy, k.stt, k.ID",
           {classCode.left(kMajorCode)})) {
    const PlanUnit own = planned.value(row.text("mahp"));
    units.append({.code = row.text("mahp"),
                  .name = row.text("TenHP"),
                  .shortName = row.text("VietTat"),
                  .credits = row.number("heso"),
                  .term = row.integer("HocKy"),
                  .hasSubstitutes = !row.text("tuChon").isEmpty(),
                  .terms = own.terms,
                  .commonExam = own.commonExam});
  }
  return units;
}

sql::Recordset unitsOfClass(const QString& classCode) {
  return db().query(R"(
      select u.*, k.term from (
        select mahp, lanhb as term, 0 as part, stt, ID from udeHocBong where Malop = ? and lanhb > 0
        union all
        select mahp, HocKy, 1, stt, ID from udeNganh_HocPhan n where manganh = ? and not exists (
          select 1 from udeHocBong b where b.Malop = ? and b.mahp = n.mahp and b.lanhb > 0)) k
      inner join udeHocPhan u on u.mahp = k.mahp order by k.term, k.part, k.stt, k.ID)",
                    {classCode, classCode.left(kMajorCode), classCode});
}

StayingUnits saveClassPlan(const QString& classCode, const QList<PlanUnit>& edited, bool intoSchoolPlan,
                           const QList<PlanUnit>& seen) {
  Change transaction;
  requireRight("ql_kh", Right::Edit);
  requireScope(classCode);
  refuseWithout("udeLop", "Malop", classCode);
  const QList<PlanUnit> units = joined(edited, seen, loadClassPlan(classCode), GetSoHocKyNganh(classCode));
  QHash<QString, QSet<int>> terms, corrected;
  for (const PlanUnit& unit : units) terms[unit.code] |= unit.terms;
  for (const PlanUnit& unit : seen) corrected[unit.code] |= unit.terms;
  for (const PlanUnit& unit : edited) corrected[unit.code] -= unit.terms;

  StoredPlan stored(classCode, units);
  QList<Planned> schoolPlan;
  int position = 0;
  for (PlanUnit unit : units) {
    ++position;
    if (!terms.contains(unit.code)) continue;  // it stands twice in the curriculum
    unit.terms = terms.take(unit.code);
    for (const int term : stored.put(unit, position).keys())
      if (intoSchoolPlan && term > 0)
        schoolPlan.append({classCode, unit.code, schoolPlanOf(term, classCode), corrected[unit.code]});
  }
  stored.rows.update();
  db().execMany("delete from udeHocBong where ID = ?", stored.dropped);
  endCommonExam();
  const StayingUnits staying = putIntoSchoolPlan(classCode, schoolPlan);
  transaction.commit();
  return staying;
}

QStringList unitsReopeningTerms(const QString& classCode, const QList<PlanUnit>& units,
                                const QList<PlanUnit>& seen) {
  const Change trial;
  const QStringList students = grades::studentsOf(classCode);
  const grades::MarkBook before = grades::loadMarks(students);
  saveClassPlan(classCode, units, false, seen);
  const grades::MarkBook after = grades::loadMarks(students);
  if (after.students().empty()) return {};
  const auto hadAverages = [&](grades::Period term) {
    return grades::openClasses(before, term).isEmpty() &&
           std::ranges::any_of(before, [&](const grades::StudentMarks& student) {
             return grades::averageOf(student, term).has_value();
           });
  };
  const TaughtUnits taught({classCode});
  const grades::ClassRules& rules = *after.students().front().rules;
  QStringList reopening;
  for (const auto& [term, course] : rules.plan)
    if (rules.open.contains(course.code) && !course.conditional &&
        !taught.isPlanned(classCode, course.code, term) && hadAverages(grades::Period::term(term)))
      reopening += course.code;
  return reopening;
}

void endCommonExam() {
  const auto keyOf = [](const QString& unit, const QString& classCode) {
    return lookupKey(unit) + ' ' + lookupKey(classCode);
  };
  const sql::Recordset plans =
      db().query("select ID, Malop, mahp, lanhb, Thichung from udeHocBong where Thichung <> ''");
  QHash<QString, QStringList> listOf;
  QSet<QString> studied;
  for (const sql::Row row : plans) {
    const QString key = keyOf(row.text("mahp"), row.text("Malop"));
    listOf.insert(key, codesOf(row.text("Thichung")));
    if (row.integer("lanhb") > 0) studied += key;
  }
  QList<sql::Params> changed, dropped;
  for (const sql::Row row : plans) {
    const QString unit = row.text("mahp"), own = row.text("Malop").trimmed();
    QStringList together = codesOf(row.text("Thichung"));
    together.removeIf([&](const QString& other) {
      return !listOf.value(keyOf(unit, other)).contains(own, Qt::CaseInsensitive);
    });
    const bool goesOn = together.size() > 1 && std::ranges::any_of(together, [&](const QString& other) {
                          return studied.contains(keyOf(unit, other));
                        });
    if (!goesOn && row.integer("lanhb") == 0)
      dropped.append({row["ID"]});
    else if (const QString list = goesOn ? together.join(',') : QString(); list != row.text("Thichung"))
      changed.append({list, row["ID"]});
  }
  db().execMany("update udeHocBong set Thichung = ? where ID = ?", changed);
  db().execMany("delete from udeHocBong where ID = ?", dropped);
}

bool askBeforePlanning(const QString& question, const QString& classes, const std::function<void()>& change) {
  StayingUnits losing;
  {
    const Change trial;
    auto rows = rowsWithExam(classes);
    if (!rows.isEmpty()) {
      change();
      for (const qint64 id : rowsWithExam(classes).keys()) rows.remove(id);
    }
    for (const auto& [classCode, unit] : std::as_const(rows)) losing[classCode] += GetHocPhanInfo(unit).name;
  }
  return losing.isEmpty() ? AskYesNo(question)
                          : AskLoss(question +
                                    "\n\nNhững học phần sau sang học kỳ khác, nên mất ngày, giờ, phòng kiểm "
                                    "tra và thi đã có:\n" +
                                    grades::unitLines(losing));
}

void ChepKhungVaoLop(const QString& major, const QString& classCode) {
  Change transaction;
  QSet<QString> known;
  for (const sql::Row row : db().query("select mahp from udeHocBong where Malop = ?", {classCode}))
    known.insert(row.text("mahp"));
  QList<sql::Params> added;
  QList<Planned> schoolPlan;
  for (const sql::Row row :
       db().query("select mahp, HocKy, stt from udeNganh_HocPhan where manganh = ? order by HocKy, stt, ID",
                  {major})) {
    if (known.contains(row.text("mahp"))) continue;
    added.append({classCode, row["mahp"], row["HocKy"], row["stt"]});
    if (const int term = row.integer("HocKy"))
      schoolPlan.append({classCode, row.text("mahp"), schoolPlanOf(term, classCode)});
  }
  db().execMany("insert into udeHocBong (Malop, mahp, lanhb, stt) values (?, ?, ?, ?)", added);
  putIntoSchoolPlan(classCode, schoolPlan);
  transaction.commit();
}

StayingUnits ChuyenLopVaoKeHoach(const QString& plan, const QString& classes, int term,
                                 const std::optional<QStringList>& only) {
  Change transaction;
  QList<Planned> wanted;
  QHash<QString, int> termOf;
  for (const sql::Row row : db().query(
           "select Malop, mahp, lanhb from udeHocBong where lanhb > 0 and Malop like ?", {classes + '%'})) {
    const QString classCode = row.text("Malop");
    if (!termOf.contains(classCode))
      termOf.insert(classCode, only && !only->contains(classCode) ? 0
                               : term                             ? term
                                                                  : GetHocKyLop(plan, classCode));
    if (row.integer("lanhb") == termOf[classCode]) wanted.append({classCode, row.text("mahp"), plan});
  }
  const StayingUnits staying = putIntoSchoolPlan(classes, wanted);
  transaction.commit();
  return staying;
}

}  // namespace catalog
