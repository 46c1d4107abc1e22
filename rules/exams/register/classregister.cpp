#include "rules/exams/register/classregister.h"

#include <QSet>

#include "rules/catalog/classplan.h"
#include "rules/catalog/unitrights.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/absencerules.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/meantfor.h"
#include "rules/grades/register/studyplaces.h"
#include "sql/lock.h"

using grades::Process;
using grades::RegisterEntry;

namespace exams {
namespace {

constexpr char kUnitColumns[] = "u.mahp, u.TenHP, u.VietTat, u.heso, u.lythuyet, u.thuchanh, u.btvh";

StudiedUnit unitOf(const sql::Row& row) {
  const QString label = row.text(row.text("VietTat").isEmpty() ? "TenHP" : "VietTat");
  StudiedUnit unit{.code = row.text("mahp").trimmed(),
                   .name = row.text("TenHP"),
                   .caption = label + " (" + row.text("heso") + ')',
                   .credits = row.number("heso"),
                   .periods = {row.number("lythuyet"), row.number("thuchanh")},
                   .isGeneral = row.flag("btvh")};
  if (row.has("Thichung")) unit.commonExam = row.text("Thichung").remove(' ').split(',', Qt::SkipEmptyParts);
  return unit;
}

/// A unit that is studied in two terms stands once.
QList<StudiedUnit> unitsOf(const sql::Recordset& rows, const grades::Period& period) {
  QList<StudiedUnit> units;
  QSet<QString> listed;
  for (const sql::Row row : rows) {
    if (!period.holds(row.integer("term")) || listed.contains(row.text("mahp"))) continue;
    listed += row.text("mahp");
    units += unitOf(row);
  }
  return units;
}

QString nameOf(Process state) {
  static const QStringList names{"miễn thi", "hoãn thi", "cấm thi"};
  return names.value(int(state), "bình thường");
}

/// Fees and what the user left alone stay as they are.
void join(Joining& joining, RegisterEdit& edit, RegisterEntry& entry) {
  const QString name = GetHoSoSV(edit.student).name;
  joining.lay(edit, entry, name, Part{"Quá trình", &RegisterEntry::state, nameOf},
              Part{"Ghi chú", &RegisterEntry::note}, Part{"Ghi chú in", &RegisterEntry::printedNote});
  for (const grades::AbsenceKind& kind : grades::kAbsenceKinds) {
    const int before = edit.begun ? entry.missedBefore.*kind.count : 0;  // which the user doesn't see
    joining.lay<int>(edit.seen.absences.*kind.count, edit.now.absences.*kind.count,
                     entry.absences.*kind.count, name + " - Tiết vắng",
                     [before](int count) { return QString::number(count - before); });
  }
  for (const auto registration : {&RegisterEntry::restudy, &RegisterEntry::retake})
    if (const bool now = (edit.now.*registration).has_value();
        now == (edit.seen.*registration).has_value() || now == (entry.*registration).has_value())
      edit.now.*registration = entry.*registration;
  edit.now.allowance = entry.allowance;
  edit.now.before = entry.before;
  edit.seen = entry;
  entry.recount(edit.now.absences, !edit.begun);
  edit.now.missedBefore = entry.missedBefore;
  entry = edit.now;
}

/// Those whom the user took for merely registered when he took their re-study back.
QSet<std::pair<QString, QString>> begunMeanwhile(const QList<RegisterEdit>& edits) {
  QMap<QString, QStringList> ending;  // by unit
  for (const RegisterEdit& edit : edits)
    if (edit.seen.restudy && !edit.now.restudy && !edit.begun) ending[edit.unit] += edit.student;
  QSet<std::pair<QString, QString>> begun;
  for (const auto& [unit, students] : ending.asKeyValueRange())
    for (const QString& student : grades::haveBegun(unit, students)) begun.insert({student, unit});
  return begun;
}

}  // namespace

QList<StudiedUnit> curriculumUnits(const QString& classCode, const grades::Period& period) {
  return unitsOf(catalog::unitsOfClass(classCode), period);
}

QList<StudiedUnit> plannedUnits(const QString& classCode, const grades::Period& period) {
  return unitsOf(
      db().query(QString("select %1, p.lanhb as term, p.Thichung from udeHocBong p join udeHocPhan u on "
                         "u.mahp = p.mahp where p.Malop = ? and p.lanhb <> 0 order by p.lanhb, p.stt, p.ID")
                     .arg(kUnitColumns),
                 {classCode}),
      period);
}

StudiedUnit studiedUnit(const QString& classCode, const QString& unit) {
  const sql::Recordset rows = db().query(
      QString("select %1, p.Thichung from udeHocPhan u left join udeHocBong p on p.mahp = u.mahp and "
              "p.Malop = ? where u.mahp = ? order by p.Thichung desc")  // one of its terms has the list
          .arg(kUnitColumns),
      {classCode, unit});
  if (rows.isEmpty()) throw Refusal("Không có học phần " + unit + '.');
  return unitOf(rows.first());
}

QList<GraduationSubject> graduationSubjects(const QString& major) {
  QList<GraduationSubject> subjects;
  for (const sql::Row row :
       db().query("select MaDiem, VietTat, tendiem from udeNganhdiem where manganh = ? order by MaDiem",
                  {major.left(kMajorCode)}))
    subjects.append({"TN" + row.text(0).trimmed(), row.text(row.text(1).isEmpty() ? 2 : 1)});
  return subjects;
}

grades::Absences absencesIn(const QHash<QString, grades::RegisterEntry>& entries, const QString& unit) {
  grades::Absences missed;
  for (auto entry = entries.begin(); entry != entries.end(); ++entry)
    if (entry.key().startsWith(unit)) missed += entry->absences;
  return missed;
}

bool absencesDecide(const QString& classCode) {
  const Regulation regulation = regulationOf(classCode);
  return regulation.mode == StudyMode::Trade && !regulation.isNew && !LoadQuyDinhTietVang(regulation).bySum;
}

std::optional<Process> stateByAbsences(const grades::Absences& missed, const Periods& periods) {
  constexpr double kTheoryFree = 20, kTheoryBan = 30, kPracticeBan = 15;
  if (periods.theory <= 0 && periods.practice <= 0) return {};
  const double theory = periods.theory > 0 ? missed.theoryExcused * 100 / periods.theory : 0;
  const double practice = periods.practice > 0 ? missed.practiceExcused * 100 / periods.practice : 0;
  if ((theory > kTheoryFree && theory <= kTheoryBan) || (practice > 0 && practice <= kPracticeBan))
    return Process::Banned;
  return theory > kTheoryBan || practice > kPracticeBan ? Process::Restudied : Process::Normal;
}

bool mayKeepRegister(const QString& classCode, const QString& unit) {
  return mayEditUnit("ql_cam", classCode, grades::isGraduationComponent(unit) ? "TN" : unit);
}

QString saveClassRegister(const QString& classCode, QList<RegisterEdit>& edits) {
  sql::Transaction transaction(db());
  Joining joining;
  QSet<QString> allowed;
  QList<grades::RegisterChange> changes;
  QStringList students;
  for (const RegisterEdit& edit : std::as_const(edits)) students += edit.student;
  const QSet<QString> passed = passedOverAsClosed(students);
  const sql::Lock lock(db(), "study register");
  const auto begun = begunMeanwhile(edits);
  for (RegisterEdit& edit : edits) {
    if (passed.contains(edit.student)) continue;
    if (!edit.student.startsWith(classCode) ||
        (!allowed.contains(edit.unit) && !mayKeepRegister(classCode, edit.unit)))
      throw Refusal("Bạn không có quyền sửa quá trình học tập của học phần này.");
    allowed += edit.unit;
    if (begun.contains({edit.student, edit.unit})) {
      edit.now.restudy = edit.seen.restudy;
      joining.lose(GetHoSoSV(edit.student).name + " - Học lại", "đã có chỗ học, điểm hoặc lệ phí", "không");
    }
    changes.append({edit.student, edit.unit, [&](RegisterEntry& entry) { join(joining, edit, entry); }});
  }
  const QString remark = grades::saveRegister(changes, joining);
  transaction.commit();
  const QStringList gone = codesOfNobody({passed.begin(), passed.end()});
  edits.removeIf([&](const RegisterEdit& edit) { return !gone.contains(edit.student); });
  return remark;
}

}  // namespace exams
