#include "rules/grades/register/studyplaces.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/fees.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentrows.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/entry/unitsheet.h"
#include "rules/grades/register/retakes.h"
#include "rules/grades/register/studyregister.h"
#include "rules/grades/register/studyterms.h"
#include "sql/columntexts.h"

namespace grades {
namespace {

/// What `udeLopHocPhanCT.hoclai` says of a member.
enum : int { StudiesAgainHere = 1, BeganHere = 2 };

const QString kInGroupsOfUnit = "malopHP like ? and isnull(Huy, 0) = 0 and hoclai > 0";

void mark(const QString& group, const QStringList& members, int hoclai) {
  for (const sql::InList& some : sql::inLists(members))
    db().exec(
        "update udeLopHocPhanCT set hoclai = ? where malopHP = ? and isnull(hoclai, 0) < ? and mahs in " +
            some.sql,
        sql::Params{hoclai, group, hoclai} + some.values);
}

void markSittings(const QString& group, const QStringList& members) {
  QList<sql::Params> rows;
  for (const StudentMarks& student : loadMarks(members, {.units = {group.left(kCourseUnitCode)}}))
    rows += {sittingsOf(student, group.left(kCourseUnitCode)), group, student.code};
  db().execMany("update udeLopHocPhanCT set SoLanThi = ? where malopHP = ? and mahs = ?", rows);
}

void endPlaces(const QString& unit, const QStringList& students, const QString& inGroup,
               const QString& which = kInGroupsOfUnit) {
  for (const sql::InList& some : sql::inLists(students)) {
    db().exec("delete from udeHocLai where mahp = ? and mahs in " + some.sql,
              sql::Params{unit} + some.values);
    db().exec("update udeLopHocPhanCT set " + inGroup + " where " + which + " and mahs in " + some.sql,
              sql::Params{unit + '%'} + some.values);
  }
}

bool costs(const RegisterEntry& entry, const QString& student, const QString& unit) {
  return entry.restudy && (entry.restudy->fee > 0 || DaNopKhoan(student, unit, 2));
}

QString names(const QString& unit, const QStringList& students, const QStringList& missed) {
  Remarks remarks;
  for (const QString& student : students)
    remarks.insert(student, (missed.contains(student) ? "Học kỳ trước đã học nhưng chưa thi học phần "
                                                      : "Đã học xong học phần ") +
                                GetHocPhanInfo(unit).name);
  return linesOf(remarks).join('\n');
}

/// In which a class or study group takes the unit.
QString termOf(const QString& unit, const QString& owner) {
  if (isGroup(owner))
    return termOfGroup(owner,
                       db().value("select idcode from udeLopHocPhan where malopHP = ?", {owner}).text());
  return termOfClass(
      owner, int(db().value("select max(lanhb) from udeHocBong where Malop = ? and mahp = ?", {owner, unit})
                     .integer()));
}

QHash<QString, QString> ownersOf(const QString& unit, const QStringList& students) {
  QHash<QString, QString> owners;
  for (const QString& student : students) owners[student] = student.left(kClassCode);
  for (const sql::Row row : StudentRows(
           students,
           "select mahs, malopHP from udeLopHocPhanCT where malopHP like ? and isnull(Huy, 0) = 0 and "
           "mahs %1 order by ID",
           {unit + '%'}))
    owners[row.text(0).trimmed()] = row.text(1).trimmed();
  for (const auto& [student, places] : placesOf(unit, students).asKeyValueRange())
    owners[student] = places.owners.last();
  return owners;
}

/// How far students have come in a unit, and the latest term in which they have studied it.
struct LatestStudy {
  static inline const QString kEarlier = "0";  ///< before any term
  const QString unit;
  const StudyRegister entries;
  const MarkRows marks;
  QHash<QString, QString> last = {};  ///< by student

  bool hasBegun(const QString& student, bool missedLessons) const {
    return missedLessons || entries.entry(student, unit).state == Process::Banned ||
           !marksIn(marks.rows(student, unit)).isEmpty();
  }
  bool hasBegunInClass(const QString& student) const {
    return hasBegun(student, entries.entry(student, unit).missed().total() > 0);
  }
  /// `left` is what they leave for the group that they join.
  void readGroups(const QStringList& students, const QString& joined, const QString& left) {
    const QString leftIn =
        left.startsWith(unit) ? termOf(unit, runTogether(left, joined) ? joined : left) : QString();
    for (const sql::Row row : StudentRows(
             students,
             "select mahs, m.malopHP, g.idcode, hoclai, (select sum(SoTietVang) from udeDiemdanh d "
             "where d.mahs = m.mahs and d.mahp in (m.malopHP, ?)), (select max(ngay) from udeDiemdanh d "
             "where d.mahs = m.mahs and d.mahp in (m.malopHP, ?) and SoTietVang > 0 and ngay <= ?), (select "
             "count(*) from udeLopHocPhan e join udeLopHocPhan n on n.NgayBD > e.NgayKt where n.malopHP = ? "
             "and e.malopHP = case when m.malopHP = n.malopHP then ? else m.malopHP end) from "
             "udeLopHocPhanCT m left join udeLopHocPhan g on g.malopHP = m.malopHP where m.malopHP like "
             "? and isnull(Huy, 0) = 0 and mahs %1",
             {left, left, sys::today(), joined, left, unit + '%'})) {
      const QString student = row.text(0).trimmed(), group = row.text(1).trimmed();
      if (entries.entry(student, unit).restudy && row.integer(3) <= 0) continue;  // of a study before
      const QString term = group == joined ? leftIn : termOfGroup(group, row.text(2));
      if (!term.isEmpty() && hasBegun(student, row.integer(4) > 0))
        take(student, row.integer(6) > 0 ? kEarlier : termByDay(term, row.date(5)));
    }
  }
  /// Those with which they study it again.
  void readClasses(const QStringList& students) {
    for (const sql::Row row : StudentRows(
             students,
             "select mahs, Malop, (select max(lanhb) from udeHocBong p where p.Malop = h.Malop and p.mahp = "
             "h.mahp) from udeHocLai h where mahp = ? and mahs %1",
             {unit}))
      if (const QString student = row.text(0).trimmed(); hasBegunInClass(student))
        take(student, termOfClass(row.text(1), row.integer(2)));
  }
  void take(const QString& student, const QString& term) {
    if (QString& known = last[student]; known.isEmpty() || isBefore(known, term)) known = term;
  }
};

}  // namespace

FinishedBefore::FinishedBefore(const QString& unit, const QStringList& students, const QStringList& missed)
    : Refusal(names(unit, students, missed)), students(students) {}

bool askWhoStudiesAgain(const std::function<void(const StudiesAgain&)>& action) {
  StudiesAgain decided{std::in_place};
  for (;;) try {
      action(decided);
      return true;
    } catch (const FinishedBefore& finished) {
      const std::optional<bool> again =
          AskLossOrCancel(QString(finished.what()) +
                          "\n\nHọ học lại học phần này?\n"
                          "Có: điểm cũ được cất riêng, điểm của nhóm tính từ đầu.\n"
                          "Không: giữ điểm cũ, điểm của nhóm ghi tiếp vào đó, như khi thi lại.\n"
                          "Hủy: không đăng ký ai vào nhóm.");
      if (!again) return false;
      for (const QString& student : finished.students) decided->insert(student, *again);
    }
}

bool runTogether(const QString& group, const QString& other) {
  // What is made by hand from January on has the calendar year's number, and plans have the school year's.
  const int year = sys::today().year();
  const QString byHand = QString::number(year).right(2), secondTerm = QString::number(year - 1) + '2';
  return db().value(
                 "select count(*) from udeLopHocPhan g join udeLopHocPhan o on left(o.malopHP, 7) = "
                 "left(g.malopHP, 7) where g.malopHP in (?, ?) and o.malopHP in (?, ?) and g.malopHP <> "
                 "o.malopHP and len(g.idcode) > 0 and (o.idcode = g.idcode or isnull(o.idcode, '') = '' and "
                 "substring(o.malopHP, 8, 2) = ? and exists (select 1 from udeKehoach p where p.idcode = "
                 "g.idcode and left(p.idcode, 5) = ? and p.NgayKt >= isnull(o.NgayBD, ?)))",
                 {group, other, group, other, byHand, secondTerm, sys::today()})
             .integer() > 0;
}

QHash<QString, StudyPlaces> placesOf(const QString& unit, const QStringList& students) {
  QHash<QString, StudyPlaces> all;
  for (const sql::Row row : StudentRows(
           students,
           "select mahs, owner, began from (select mahs, malopHP as owner, hoclai as began, 0 as part, ID "
           "from udeLopHocPhanCT where " +
               kInGroupsOfUnit +
               " union all select mahs, Malop, case when NgayDK is null then 1 else 2 end, 1, ID from "
               "udeHocLai where mahp = ?) p where mahs %1 order by part, ID",
           {unit + '%', unit})) {
    StudyPlaces& places = all[row.text(0).trimmed()];
    places.owners += row.text(1).trimmed();
    places.came |= row.integer(2) == BeganHere;
  }
  return all;
}

QSet<QString> studyElsewhere(const QString& unit, const QStringList& students, const QString& owner) {
  QSet<QString> elsewhere;
  for (const auto& [student, places] : placesOf(unit, students).asKeyValueRange())
    if (std::ranges::none_of(places.owners, [&](const QString& one) { return one.startsWith(owner); }))
      elsewhere += student;
  return elsewhere;
}

QHash<QString, QString> fellowsOf(const QString& unit, const QStringList& students) {
  if (students.isEmpty()) return {};
  const QStringList their = ownersOf(unit, students).values();
  const QSet<QString> owners(their.begin(), their.end());
  QStringList classes = owners.values(), around = students;
  classes.removeIf(isGroup);
  const Condition where = inClasses("mahs", classes);
  around += sql::codesIn(db().query("select mahs from udeHoSoSV where " + where.sql, where.values));
  for (const sql::InList& some : sql::inLists(owners.values()))
    around += sql::codesIn(db().query(
        "select mahs from udeLopHocPhanCT where isnull(Huy, 0) = 0 and malopHP in " + some.sql, some.values));
  around.removeDuplicates();
  QHash<QString, QString> fellows = ownersOf(unit, around);
  fellows.removeIf([&](const auto& fellow) { return !owners.contains(*fellow); });
  return fellows;
}

QStringList haveMissedExam(const QString& unit, const MarkBook& book, QStringList students,
                           const QString& owner, const QString& from) {
  LatestStudy study{unit, StudyRegister(students, unit), MarkRows(students, {unit})};
  QStringList owing;
  for (const StudentMarks& student : book)
    if (student.process.value(unit).state == Process::Deferred) owing += student.code;
  if (!owing.isEmpty()) {
    const UnitSheet sheet(unit, {}, owing);
    owing.removeIf([&](const QString& student) {
      return sheet.line(student).verdict.outcomeText.startsWith("Học lại (");
    });
  }
  students.removeIf([&](const QString& student) {
    return !book.find(student) || owing.contains(student) ||
           GetDiemMon(study.marks.rows(student, unit), MarkKind::Final, false).value;
  });
  if (students.isEmpty()) return {};
  const QString next = termOf(unit, owner);
  study.readGroups(students, owner, from);
  study.readClasses(students);
  const auto awaits = [&](const StudentMarks& student) {
    const auto isEarlier = [&](const PlannedUnit& planned) {
      return planned.course.code == unit && isBefore(termOfClass(student.code, planned.term), next);
    };
    return awaitsExam(student, unit) &&
           (isGroup(owner) || std::ranges::none_of(student.rules->plan, isEarlier));
  };
  students.removeIf([&](const QString& student) {
    const bool withClass = !study.last.contains(student) && !study.entries.entry(student, unit).restudy &&
                           study.hasBegunInClass(student);
    return withClass ? awaits(*book.find(student)) : !isBefore(study.last.value(student), next);
  });
  return students;
}

int sittingsOf(const StudentMarks& student, const QString& unit) {
  const bool again = studiesAgain(student, unit);
  int sittings = 0;
  for (const MarkKind kind : {MarkKind::FirstSitting, MarkKind::SecondSitting, MarkKind::ThirdSitting})
    sittings += int(GetDiemMon(student, unit, kind, again).value.has_value());
  return std::max(sittings, int(hasSat(student, unit, again)));
}

QHash<QString, int> sittingsBefore(const QString& unit, const QStringList& students) {
  QHash<QString, int> sittings;
  for (const sql::Row row :
       StudentRows(students,
                   "select mahs, max(SoLanThi) from udeLopHocPhanCT where malopHP like ? and "
                   "isnull(Huy, 0) = 0 and SoLanThi > 0 and mahs %1 group by mahs",
                   {unit + '%'}))
    sittings.insert(row.text(0).trimmed(), row.integer(1));
  return sittings;
}

QStringList haveBegun(const QString& unit, QStringList students) {
  const StudyRegister entries(students, unit);
  students.removeIf([&](const QString& student) { return !entries.entry(student, unit).restudy; });
  if (students.isEmpty()) return {};
  const QHash<QString, StudyPlaces> places = placesOf(unit, students);
  const QStringList withClass = studyAgainInClass(unit, students);
  students.removeIf([&](const QString& student) {
    const RegisterEntry entry = entries.entry(student, unit);
    return !places.contains(student) && !withClass.contains(student) && entry.missed().total() == 0 &&
           !costs(entry, student, unit);
  });
  return students;
}

QStringList studyAgainInClass(const QString& unit, const QStringList& students) {
  const QHash<QString, StudyPlaces> places = placesOf(unit, students);
  const MarkRows marks(students, {unit});
  QStringList here, unmarked;
  for (const QString& student : students)
    if (const auto theirs = places.constFind(student); theirs == places.cend())
      (marks.marks(student, unit).isEmpty() ? unmarked : here) += student;
    else if (theirs->owners.contains(student.left(kClassCode)))
      here += student;
  if (!unmarked.isEmpty())
    for (const StudentMarks& student : loadMarks(unmarked))
      if (repeatsWithClass(student, unit)) here += student.code;
  return here;
}

void joinGroup(const QString& group, const QStringList& students, const StudiesAgain& decided,
               const QString& from) {
  const QString unit = group.left(kCourseUnitCode);
  QStringList undecided, again, sittingAgain;
  const MarkBook book = loadMarks(students);
  const QStringList missed = haveMissedExam(unit, book, students, group, from);
  QStringList finished = haveFinished(book, unit) + missed;
  finished.removeDuplicates();
  for (const QString& student : std::as_const(finished))
    if (decided && !decided->contains(student))
      undecided += student;
    else
      (decided && decided->value(student) ? again : sittingAgain) += student;
  if (!undecided.isEmpty()) throw FinishedBefore(unit, undecided, missed);

  QStringList began = again;
  for (const auto& [student, places] : placesOf(unit, students).asKeyValueRange())
    if (places.came) began += student;
  for (const sql::InList& some : sql::inLists(students))
    db().exec("delete from udeHocLai where mahp = ? and mahs in " + some.sql,
              sql::Params{unit} + some.values);
  studyAnew(again, unit);
  const StudyRegister entries(students, unit);
  QStringList restudying = students;
  restudying.removeIf([&](const QString& student) { return !entries.entry(student, unit).restudy; });
  mark(group, restudying, StudiesAgainHere);
  mark(group, began, BeganHere);
  markSittings(group, sittingAgain);
}

void leaveGroup(const QString& group, const QStringList& students) {
  QStringList began;
  for (const sql::InList& some : sql::inLists(students)) {
    const QString theirs = " where malopHP = ? and mahs in " + some.sql;
    const sql::Params values = sql::Params{group} + some.values;
    for (const sql::Row row : db().query("select mahs, hoclai from udeLopHocPhanCT" + theirs, values))
      if (row.integer(1) == BeganHere) began += row.text(0).trimmed();
    db().exec("update udeLopHocPhanCT set hoclai = null, SoLanThi = null" + theirs, values);
  }
  endStudyBegunThere(group.left(kCourseUnitCode), began);
}

void endStudyBegunThere(const QString& unit, const QStringList& students) {
  const QHash<QString, StudyPlaces> elsewhere = placesOf(unit, students);
  const MarkRows marks(students, {unit});
  QList<RegisterChange> ended;
  for (const QString& student : students)
    if (!elsewhere.contains(student) && marks.marks(student, unit).isEmpty())
      ended.append({student, unit, [student, unit](RegisterEntry& stored) {
                      if (!costs(stored, student, unit)) stored.restudy.reset();
                    }});
  saveRegisterAnywhere(ended);
}

void leavePlacesBehind(const QString& unit, const QStringList& students) {
  endPlaces(unit, students, "hoclai = null, SoLanThi = null", "malopHP like ?");
}

void endPlaces(const QString& unit, const QStringList& students) {
  endPlaces(unit, students, "Huy = 1, hoclai = null");
}

}  // namespace grades
