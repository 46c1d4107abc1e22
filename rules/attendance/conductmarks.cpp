#include "rules/attendance/conductmarks.h"

#include <QSet>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentrows.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/results/periodresult.h"
#include "system/numberformat.h"

using grades::ConductMark;
using grades::StudentMarks;

namespace attendance {
namespace {

constexpr double kHighest = 100;
constexpr char kTerm[] = "RLHK", kClassSum[] = "RLLO", kSelfSum[] = "RLSV", kRank[] = "RLXL",
               kNote[] = "RLGCGC";
constexpr char kTotal[] = "TC", kRewardReason[] = "KT", kDisciplineReason[] = "KL";

/// It stands where other rows have their component.
QString noteOf(const StudentMarks& student, int term) {
  for (const grades::MarkRow& row : student.marks(kNote))
    if (row.lan == term) return row.component;
  return {};
}

/// Also the fifth, which classes may have from before the new regulation.
QStringList allOf(QString (*component)(int)) {
  QStringList components;
  for (int criterion = 1; criterion <= kMostCriteria; ++criterion) components += component(criterion);
  return components;
}

/// Nothing without any points.
std::optional<double> sumOf(const TermConduct& conduct, const QStringList& components) {
  std::optional<double> sum;
  for (const QString& component : components)
    if (const auto points = conduct.pointsOf(component)) sum = sum.value_or(0) + *points;
  return sum;
}

TermConduct conductOf(const StudentMarks& student, int term) {
  TermConduct conduct;
  for (const QString& component : allOf(classScore) + allOf(selfScore) + QStringList{kReward, kPenalty})
    if (const auto points = grades::GetDiemCot(student, component, term, kTerm))
      conduct.points.insert(component, *points);
  conduct.classSum = grades::GetDiemCot(student, kTotal, term, kClassSum);
  if (conduct.classSum == 0 && !sumOf(conduct, allOf(classScore))) conduct.classSum.reset();
  conduct.selfSum = grades::GetDiemCot(student, kTotal, term, kSelfSum);
  conduct.score = grades::GetDiemRenLuyenHK(student, term);
  conduct.discipline = grades::GetKyLuat(student, grades::Period::term(term), true);
  conduct.rank = grades::XepLoaiRenLuyen(student, conduct.score, conduct.discipline.level);
  conduct.note = noteOf(student, term);
  return conduct;
}

void requireConduct(const QString& command, const QString& student, int term) {
  if (term <= 0) throw Refusal("Học kỳ này không thuộc khóa học của lớp.");
  if (const QString reason = grades::conductRefusal(command, student.left(kClassCode), term);
      !reason.isEmpty())
    throw Refusal(reason);
}

void storeWords(int term, const QList<ConductEdit>& edits, const QStringList& students) {
  const grades::MarkBook book = loadConductBook(students);
  QHash<QString, QString> rewardReasons, disciplineReasons;
  QMap<QString, grades::DisciplineEntry> discipline;
  const auto entryOf = [&](const QString& student) -> grades::DisciplineEntry& {
    if (!discipline.contains(student))
      discipline[student] = {
          .student = student, .form = conductOf(*book.find(student), term).discipline.form, .counted = true};
    return discipline[student];
  };
  QSet<QString> formChosen;
  for (const ConductEdit& edit : edits) {
    if (!book.find(edit.student)) throw Refusal("Học viên " + edit.student + " không còn trong lớp này.");
    if (edit.of == ConductEdit::Of::RewardReason) rewardReasons.insert(edit.student, edit.text);
    if (edit.of == ConductEdit::Of::DisciplineReason) {
      disciplineReasons.insert(edit.student, edit.text);
      entryOf(edit.student).content = edit.text;
    }
    if (edit.of == ConductEdit::Of::DisciplineForm) {
      entryOf(edit.student).form = edit.text;
      formChosen += edit.student;
    }
  }
  // A reason that was typed before the form was chosen goes into the new record. The next one has its own.
  const QHash<QString, QString> earlier =
      grades::GetLyDoRenLuyen(formChosen.values(), term, kDisciplineReason);
  QList<grades::DisciplineEntry> entries;
  for (grades::DisciplineEntry entry : std::as_const(discipline)) {
    const bool isNew = conductOf(*book.find(entry.student), term).discipline.form.isEmpty();
    if (isNew && !entry.content) entry.content = earlier.value(entry.student);
    if (entry.form.isEmpty() && !entry.content) disciplineReasons.insert(entry.student, {});
    if (!isNew || !entry.form.isEmpty()) entries += entry;
  }
  grades::SaveLyDoRenLuyen(term, kRewardReason, rewardReasons);
  grades::SaveLyDoRenLuyen(term, kDisciplineReason, disciplineReasons);
  grades::SaveKyLuat(term, entries);
}

/// What the points come to: nothing before the class has given some.
std::optional<double> scoreOf(const TermConduct& conduct) {
  const std::optional<double> ofClass = sumOf(conduct, allOf(classScore));
  if (!ofClass) return {};
  return std::min(*ofClass + conduct.points.value(kReward) - conduct.points.value(kPenalty), kHighest);
}

/// A score that was entered as a whole, without the class's points.
bool standsAlone(const TermConduct& conduct) {
  return conduct.score > 0 && sumOf(conduct, allOf(classScore)).value_or(0) == 0 &&
         conduct.score != scoreOf(conduct);
}

/// The class's points make a score, in place of one that stands alone.
bool beginsScore(const ConductEdit& edit) {
  return edit.of == ConductEdit::Of::Points && edit.points && allOf(classScore).contains(edit.text);
}

/// A score that stands alone would be lost to the first points.
void requireReplacing(const QMap<QString, QList<ConductEdit>>& edits, int term, const Replacing& replacing) {
  QStringList given;
  for (const auto& [student, ofStudent] : edits.asKeyValueRange())
    if (!replacing.allowed.contains(student) && std::ranges::any_of(ofStudent, beginsScore)) given += student;
  if (given.isEmpty()) return;
  QMap<QString, QString> scores;
  for (const StudentMarks& student : loadConductBook(given)) {
    const TermConduct conduct = conductOf(student, term);
    if (standsAlone(conduct)) scores.insert(student.code, sys::formatNumber(*conduct.score, {}));
  }
  if (!scores.isEmpty())
    throw WouldReplace("Điểm rèn luyện chưa có điểm từng tiêu chí sẽ được tính lại từ điểm vừa nhập:",
                       scores);
}

/// The rows of a student that the edits change, and those that follow from them.
QList<ConductMark> marksOf(const StudentMarks& student, int term, const QList<ConductEdit>& edits) {
  TermConduct conduct = conductOf(student, term);
  QList<ConductMark> marks;
  const bool stays = standsAlone(conduct) && std::ranges::none_of(edits, beginsScore);
  bool pointed = false;
  for (const ConductEdit& edit : edits) {
    pointed |= edit.of == ConductEdit::Of::Totals && !conduct.points.isEmpty();
    if (edit.of == ConductEdit::Of::Note) marks.append({student.code, kNote, edit.text, 0});
    if (edit.of != ConductEdit::Of::Points) continue;
    if (edit.points.value_or(0) < 0) throw Refusal("Điểm rèn luyện không được âm.");
    marks.append({student.code, kTerm, edit.text, edit.points});
    pointed = true;
    if (edit.points)
      conduct.points[edit.text] = sys::roundHalfUp(*edit.points, 0);
    else
      conduct.points.remove(edit.text);
  }
  if (pointed) {
    if (!stays) conduct.score = scoreOf(conduct);
    marks += {{student.code, kClassSum, kTotal, sumOf(conduct, allOf(classScore))},
              {student.code, kSelfSum, kTotal, sumOf(conduct, allOf(selfScore))},
              {student.code, kTerm, kTotal, conduct.score}};
  }
  const auto isOfTerm = [&](const grades::MarkRow& row) { return row.lan == term; };
  if (conduct.score)
    marks.append({student.code, kRank,
                  grades::XepLoaiRenLuyen(student, *conduct.score, conduct.discipline.level).item, 0});
  else if (std::ranges::any_of(student.marks(kRank), isOfTerm))
    marks.append({student.code, kRank, {}, {}});
  return marks;
}

void requireUnchanged(const QList<ConductEdit>& edits, int term) {
  QStringList students;
  for (const ConductEdit& edit : edits)
    if (edit.seen) students += edit.student;
  if (students.isEmpty()) return;
  const QHash<QString, TermConduct> stored = loadConduct(students, term);
  Joining joining;
  for (const ConductEdit& edit : edits) {
    if (!edit.seen) continue;
    const TermConduct is = stored.value(edit.student);
    const auto refuse = [&](const char* caption, const auto& seen, const auto& now, const auto& theirs) {
      joining.refuse(seen, now, theirs, GetHoSoSV(edit.student).name + " - " + caption);
    };
    using Of = ConductEdit::Of;
    if (edit.of == Of::Points)
      refuse("Điểm", edit.seen->pointsOf(edit.text), edit.points, is.pointsOf(edit.text));
    if (edit.of == Of::RewardReason)
      refuse("Lý do khen thưởng", edit.seen->rewardReason, edit.text, is.rewardReason);
    if (edit.of == Of::DisciplineForm)
      refuse("Mức Kỷ luật", edit.seen->discipline.formName, GetTieuThuc(edit.text), is.discipline.formName);
    if (edit.of == Of::DisciplineReason)
      refuse("Lý do Kỷ luật", edit.seen->disciplineReason, edit.text, is.disciplineReason);
    if (edit.of == Of::Note) refuse("Ghi chú", edit.seen->note, edit.text, is.note);
  }
  joining.finish();
}

}  // namespace

QString classScore(int criterion) { return 'D' + QString::number(criterion); }

QString selfScore(int criterion) { return classScore(criterion) + '1'; }

int criteriaCounted(const QString& code) { return IsQuyDinhMoi(code) ? kMostCriteria - 1 : kMostCriteria; }

std::optional<double> TermConduct::pointsOf(const QString& component) const {
  return points.contains(component) ? std::optional(points[component]) : std::nullopt;
}

QHash<QString, QString> disciplineReasons(const QStringList& students, int term) {
  QHash<QString, QString> reasons;
  for (const sql::Row row : StudentRows(
           students,
           "select mahs, noidungkl from udeKyLuat where xet = 1 and HocKy = ? and mahs %1 order by ID",
           {term}))
    reasons.insert(row.text(0).trimmed(), row.text(1));
  const QHash<QString, QString> typed = grades::GetLyDoRenLuyen(students, term, kDisciplineReason);
  for (const auto& [student, reason] : typed.asKeyValueRange())
    if (reasons.value(student).isEmpty()) reasons.insert(student, reason);
  return reasons;
}

QHash<QString, TermConduct> loadConduct(const QStringList& students, int term, WithAverage withAverage) {
  const bool averages = withAverage == WithAverage::Yes;
  const QHash<QString, QString> rewards = grades::GetLyDoRenLuyen(students, term, kRewardReason),
                                reasons = disciplineReasons(students, term);
  QHash<QString, TermConduct> all;
  for (const StudentMarks& student : averages ? grades::loadMarks(students) : loadConductBook(students)) {
    TermConduct& conduct = all[student.code] = conductOf(student, term);
    conduct.rewardReason = rewards.value(student.code);
    conduct.disciplineReason = reasons.value(student.code);
    if (averages) conduct.average = grades::averageWhenOver(student, grades::Period::term(term));
  }
  return all;
}

void storeConduct(const QString& command, const QString& classCode, int term,
                  const QList<ConductEdit>& wanted, const Replacing& replacing) {
  QList<ConductEdit> edits = without(replacing.kept, wanted);
  QStringList students;
  for (const ConductEdit& edit : std::as_const(edits)) {
    if (!edit.student.startsWith(classCode))
      throw Refusal("Học viên " + edit.student + " không thuộc lớp này.");
    students += edit.student;
  }
  students.removeDuplicates();
  if (edits.isEmpty()) return;
  sql::Transaction transaction(db());
  lockMarks(students);
  edits = without(passedOverAsClosed(students), edits);
  QMap<QString, QList<ConductEdit>> ofStudent;
  for (const ConductEdit& edit : std::as_const(edits)) ofStudent[edit.student] += edit;
  requireConduct(command, classCode, term);
  requireUnchanged(edits, term);
  requireReplacing(ofStudent, term, replacing);
  storeWords(term, edits, ofStudent.keys());
  QList<ConductMark> marks;
  for (const StudentMarks& student : loadConductBook(ofStudent.keys()))  // with the discipline as it is now
    marks += marksOf(student, term, ofStudent[student.code]);
  grades::storeConductMarks(command, term, marks);
  transaction.commit();
}

QHash<QString, QString> criterionReasons(const QString& student, int term) {
  QHash<QString, QString> reasons;
  for (const sql::Row row :
       db().query("select MaTieuChi, lydo from udeRenluyen where mahs = ? and HocKy = ?", {student, term}))
    reasons.insert(row.text(0).trimmed(), row.text(1));
  return reasons;
}

void saveCriterionReason(const QString& student, int term, const QString& criterion,
                         Edited<QString>& reason) {
  sql::Transaction transaction(db());
  holdStudents({student});
  requireOpenRecords({student});
  requireConduct("rl_ct", student, term);
  Joining joining;
  joining.lay(reason.seen, reason.now, criterionReasons(student, term).value(criterion), "Lý do");
  joining.finish();
  grades::SaveLyDoRenLuyen(term, criterion, {{student, reason.now}});
  transaction.commit();
}

grades::MarkBook loadConductBook(const QStringList& students) {
  return grades::loadMarks(students, {.units = {kTerm, kClassSum, kSelfSum, kRank, kNote}});
}

}  // namespace attendance
