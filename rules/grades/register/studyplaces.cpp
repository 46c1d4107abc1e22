#include "rules/grades/register/studyplaces.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/fees.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentrows.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/entry/marktable.h"
#include "rules/grades/register/retakes.h"
#include "rules/grades/register/studyregister.h"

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

void endPlaces(const QString& unit, const QStringList& students, const QString& inGroup) {
  for (const sql::InList& some : sql::inLists(students)) {
    db().exec("delete from udeHocLai where mahp = ? and mahs in " + some.sql,
              sql::Params{unit} + some.values);
    db().exec(
        "update udeLopHocPhanCT set " + inGroup + " where " + kInGroupsOfUnit + " and mahs in " + some.sql,
        sql::Params{unit + '%'} + some.values);
  }
}

bool costs(const RegisterEntry& entry, const QString& student, const QString& unit) {
  return entry.restudy && (entry.restudy->fee > 0 || DaNopKhoan(student, unit, 2));
}

QString names(const QString& unit, const QStringList& students) {
  Remarks remarks;
  for (const QString& student : students)
    remarks.insert(student, "Đã học xong học phần " + GetHocPhanInfo(unit).name);
  return linesOf(remarks).join('\n');
}

}  // namespace

FinishedBefore::FinishedBefore(const QString& unit, const QStringList& students)
    : Refusal(names(unit, students)), students(students) {}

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

QHash<QString, bool> placesOf(const QString& unit, const QStringList& students) {
  QHash<QString, bool> places;
  for (const sql::InList& some : sql::inLists(students))
    for (const sql::Row row : db().query(
             "select mahs, case when NgayDK is null then 1 else 2 end from udeHocLai where mahp = ? and "
             "mahs in " +
                 some.sql + " union all select mahs, hoclai from udeLopHocPhanCT where " + kInGroupsOfUnit +
                 " and mahs in " + some.sql,
             sql::Params{unit} + some.values + sql::Params{unit + '%'} + some.values))
      places[row.text(0).trimmed()] |= row.integer(1) == BeganHere;
  return places;
}

QStringList haveBegun(const QString& unit, QStringList students) {
  const StudyRegister entries(students, unit);
  students.removeIf([&](const QString& student) { return !entries.entry(student, unit).restudy; });
  if (students.isEmpty()) return {};
  const QHash<QString, bool> places = placesOf(unit, students);
  const MarkRows marks(students, {unit});
  students.removeIf([&](const QString& student) {
    const RegisterEntry entry = entries.entry(student, unit);
    return !places.contains(student) && marks.marks(student, unit).isEmpty() && entry.missed().total() == 0 &&
           !costs(entry, student, unit);
  });
  return students;
}

QStringList studyAgainInClass(const QString& unit, QStringList students) {
  const QHash<QString, bool> elsewhere = placesOf(unit, students);
  QSet<QString> here;
  for (const sql::Row row : StudentRows(
           students, "select mahs from udeHocLai where mahp = ? and Malop = left(mahs, 10) and mahs %1",
           {unit}))
    here += row.text(0).trimmed();
  const MarkRows marks(students, {unit});
  students.removeIf([&](const QString& student) {
    return !here.contains(student) && (elsewhere.contains(student) || marks.marks(student, unit).isEmpty());
  });
  return students;
}

void joinGroup(const QString& group, const QStringList& students, const StudiesAgain& decided) {
  const QString unit = group.left(kCourseUnitCode);
  QStringList undecided, again;
  for (const QString& student : decided ? haveFinished(students, unit) : QStringList())
    if (!decided->contains(student))
      undecided += student;
    else if (decided->value(student))
      again += student;
  if (!undecided.isEmpty()) throw FinishedBefore(unit, undecided);

  QStringList began = again;
  for (const auto& [student, came] : placesOf(unit, students).asKeyValueRange())
    if (came) began += student;
  for (const sql::InList& some : sql::inLists(students))
    db().exec("delete from udeHocLai where mahp = ? and mahs in " + some.sql,
              sql::Params{unit} + some.values);
  DangKyThiLai(again, unit, Repetition::Restudy);
  const StudyRegister entries(students, unit);
  QStringList restudying = students;
  restudying.removeIf([&](const QString& student) { return !entries.entry(student, unit).restudy; });
  mark(group, restudying, StudiesAgainHere);
  mark(group, began, BeganHere);
}

void leaveGroup(const QString& group, const QStringList& students) {
  QStringList began;
  for (const sql::InList& some : sql::inLists(students)) {
    const QString theirs = " where malopHP = ? and hoclai > 0 and mahs in " + some.sql;
    const sql::Params values = sql::Params{group} + some.values;
    for (const sql::Row row : db().query("select mahs, hoclai from udeLopHocPhanCT" + theirs, values))
      if (row.integer(1) == BeganHere) began += row.text(0).trimmed();
    db().exec("update udeLopHocPhanCT set hoclai = null" + theirs, values);
  }
  endStudyBegunThere(group.left(kCourseUnitCode), began);
}

void endStudyBegunThere(const QString& unit, const QStringList& students) {
  const QHash<QString, bool> elsewhere = placesOf(unit, students);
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
  endPlaces(unit, students, "hoclai = null");
}

void endPlaces(const QString& unit, const QStringList& students) {
  endPlaces(unit, students, "Huy = 1, hoclai = null");
}

}  // namespace grades
