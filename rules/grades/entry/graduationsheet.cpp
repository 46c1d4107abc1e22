#include "rules/grades/entry/graduationsheet.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/persons/studentrows.h"
#include "rules/grades/book/graduates.h"
#include "rules/grades/entry/unitsheet.h"
#include "rules/grades/standing/graduation.h"
#include "system/numberformat.h"

namespace grades {
namespace {

const QString kGraduation = "TN";

bool isTotal(const MarkRow& row) { return row.lan == Lan::Final; }

}  // namespace

QString attemptKey(int attempt, const QString& subject) {
  return (attempt == 1 ? kGraduation : 'T' + QString::number(attempt)) + subject;
}

QString ownSheet(int attempt, const QString& subject) { return 'L' + QString::number(attempt) + subject; }

QString attemptOf(const QString& ownSheet) { return attemptKey(ownSheet.mid(1, 1).toInt(), ownSheet.mid(2)); }

QList<GraduationSubject> GraduationSheet::subjectsOf(const QString& code) {
  QList<GraduationSubject> subjects;
  for (const sql::Row row :
       db().query("select * from udeNganhdiem where manganh = ? order by MaDiem", {code.left(kMajorCode)}))
    subjects.append({row.text("MaDiem").trimmed().toUpper(), row.text("tendiem"), row.text("VietTat"),
                     row.number("heso"), !row.text("macongthuc").trimmed().isEmpty(), row.flag("chuyende"),
                     row.text("macongthuc").trimmed()});
  return subjects;
}

GraduationSheet::GraduationSheet(const QStringList& students) {
  QStringList codes{kGraduation};
  QHash<QString, RowFormulas> formulas;  // of the subjects' own sheets
  for (const QString& student : students) {
    if (index_.contains(student)) continue;
    index_.insert(student, lines_.size());
    lines_.append({.student = student});
    const QString major = student.left(kMajorCode);
    if (subjects_.contains(major)) continue;
    for (const GraduationSubject& subject : subjects_[major] = subjectsOf(major)) {
      if (!subject.computed) continue;
      if (formulas.isEmpty())
        for (const auto& [code, set] : loadFormulas().asKeyValueRange()) formulas[code] = usableFormulas(set);
      for (int attempt = 1; attempt <= kGraduationAttempts; ++attempt)
        codes += ownSheet(attempt, subject.code);
    }
  }
  codes.removeDuplicates();
  rows_.emplace(students, codes);
  for (const sql::Row row : StudentRows(
           students,
           "select mahs, mahp from udeMienThi where mahs %1 and mahp like 'TN%' and isnull(Loai, 0) = 0"))
    lines_[index_.value(row.text(0).trimmed())].exempt += row.text(1).trimmed().mid(2).toUpper();

  QStringList classes;
  for (const GraduationLine& line : std::as_const(lines_)) classes += line.student.left(kClassCode);
  classes.removeDuplicates();
  examined_ = examinedSubjects(classes, settledOf(classes));

  for (GraduationLine& line : lines_) {
    const Marks stored = rows_->marks(line.student, kGraduation);
    for (const GraduationSubject& subject : subjects_[line.student.left(kMajorCode)])
      for (int attempt = 1; attempt <= kGraduationAttempts; ++attempt) {
        const QString key = attemptKey(attempt, subject.code);
        std::optional<double> mark = markOf(stored, key);
        if (subject.computed) {
          UnitMarks own = rows_->rows(line.student, ownSheet(attempt, subject.code));
          if (formulas[subject.formulaSet].leaveOutAwaited(own)) mark.reset();
          const auto final = std::ranges::find_if(own, isTotal);
          if (final != own.end()) mark = final->value;
        }
        if (mark) line.marks.insert(key, sys::roundHalfUp(*mark, 1));
      }
    for (const MarkRow& row : rows_->rows(line.student, kGraduation))
      if (isTotal(row)) line.note = row.result;
    diemTongKetTotNghiep(line);
  }
}

bool GraduationSheet::hasMarks(const QString& student) const {
  return !line(student).marks.isEmpty() ||
         std::ranges::any_of(rows_->rows(student, kGraduation),
                             [](const MarkRow& row) { return row.value && !isTotal(row); });
}

const GraduationSubject* GraduationSheet::subject(const QString& student, const QString& key) const {
  for (const GraduationSubject& subject : subjects_.at(student.left(kMajorCode)))
    for (int attempt = 1; attempt <= kGraduationAttempts; ++attempt)
      if (attemptKey(attempt, subject.code) == key) return &subject;
  return nullptr;
}

void GraduationSheet::diemTongKetTotNghiep(GraduationLine& line) const {
  line.retaken = hasRetaken(line.marks).value_or(false);
  const auto bestMark = [&](const GraduationSubject& subject) {
    double best = 0;
    for (int attempt = 1; attempt <= kGraduationAttempts; ++attempt)
      best = std::max(best, line.marks.value(attemptKey(attempt, subject.code)));
    return best;
  };
  const auto isMarked = [&](const GraduationSubject& subject) {
    return std::ranges::any_of(line.marks.keys(),
                               [&](const QString& key) { return key.mid(2) == subject.code; });
  };
  const auto examined = examined_.constFind(classKey(line.student));
  const auto isLeftOut = [&](const GraduationSubject& subject) {
    const bool isOthers = examined != examined_.cend() && !examined->contains(subject.code);
    return line.exempt.contains(subject.code) || (isOthers && bestMark(subject) == 0);
  };
  const QList<GraduationSubject>& subjects = subjects_.at(line.student.left(kMajorCode));
  double sum = 0, weight = 0;
  std::optional<double> topic;
  line.needless.clear();
  for (const GraduationSubject& subject : subjects) line.needless += subject.code;
  for (const GraduationSubject& subject : countingSubjects(subjects, isLeftOut, bestMark)) {
    if (subject.topic) topic = bestMark(subject);
    sum += bestMark(subject) * subject.weight;
    weight += subject.weight;
    line.needless -= subject.code;
  }
  // A 0 fails a topic, too, unless he has sat the subjects in its place.
  if (!topic && sum == 0)
    for (const GraduationSubject& subject : subjects)
      if (subject.topic && isMarked(subject) && !isLeftOut(subject)) line.needless -= subject.code;
  if (line.marks.isEmpty())
    line.mean.reset();
  else
    line.mean = topic.value_or(weight > 0 ? sys::roundHalfUp(sum / weight, 1) : 0);
}

void GraduationSheet::enter(const QString& student, const QString& key, std::optional<double> mark) {
  Marks& marks = lines_[index_.value(student)].marks;
  if (mark)
    marks[key] = sys::roundHalfUp(*mark, 1);
  else
    marks.remove(key);
  recompute(student);
}

void GraduationSheet::setNote(const QString& student, const QString& note) {
  lines_[index_.value(student)].note = note;
  recompute(student);
}

void GraduationSheet::recompute(const QString& student) {
  GraduationLine& line = lines_[index_.value(student)];
  diemTongKetTotNghiep(line);
  const Marks stored = rows_->marks(student, kGraduation);
  for (const GraduationSubject& subject : subjects_.at(student.left(kMajorCode)))
    for (int attempt = 1; attempt <= kGraduationAttempts; ++attempt)
      if (const QString key = attemptKey(attempt, subject.code);
          markOf(line.marks, key) != markOf(stored, key))
        rows_->put(student, kGraduation, key, Lan::None, markOf(line.marks, key));
  const MarkRow total{.component = line.retaken ? kAfterRetake : "",
                      .lan = Lan::Final,
                      .value = line.mean,
                      .result = line.note};
  rows_->put(student, kGraduation, isTotal,
             line.mean || !line.note.isEmpty() ? std::optional(total) : std::nullopt);
}

void renewGraduationMeans(QStringList students) {
  students.removeDuplicates();
  students.removeIf([](const QString& student) { return markTable(student).isEmpty(); });
  if (students.isEmpty()) return;
  lockMarks(students);
  GraduationSheet sheet(students);
  for (const QString& student : std::as_const(students))
    if (sheet.hasMarks(student)) sheet.recompute(student);
  sheet.save();
}

void passOnToGraduation(const QString& unit, const UnitSheet& from, const QStringList& students) {
  const MarkColumn* final = from.columnOfWeight(Lan::Final);
  if (!isGraduationUnit(unit) || !final || students.isEmpty()) return;
  GraduationSheet sheet(students);
  for (const QString& student : students)
    sheet.enter(student, attemptOf(unit), from.stored(student, final->key));
  sheet.save();
}

}  // namespace grades
