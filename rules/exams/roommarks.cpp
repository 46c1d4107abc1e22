#include "rules/exams/roommarks.h"

#include <cmath>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/joining.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "rules/exams/admission.h"
#include "rules/exams/anonymising.h"
#include "rules/exams/guards.h"
#include "rules/grades/register/bans.h"
#include "rules/grades/register/retakes.h"
#include "sql/optionalvalue.h"

namespace exams {
namespace {

using Sheet = MarkedSubject::Sheet;

/// The name comes from data: only a score of the field dictionary that the records have passes.
QString scoreColumn(const QString& field) {
  if (!std::ranges::count(entranceSubjects(), field, &Subject::code))
    throw Refusal("Chọn học phần nhập điểm");
  return db().column("udeHoSoSV", field);
}

/// A course unit has one formula, a graduation subject one in each major.
template <class Item>
QList<QList<Item>> byFormula(const MarkedSubject& subject, const QList<Item>& items, auto student) {
  if (!grades::isGraduationUnit(subject.unit)) return {items};
  QMap<QString, QList<Item>> majors;
  for (const Item& item : items) majors[std::invoke(student, item).left(kMajorCode)] += item;
  return majors.values();
}

RoomSheet formulaSheet(const MarkedSubject& subject, const QStringList& students) {
  RoomSheet sheet;
  for (const QStringList& some : byFormula(subject, students, std::identity())) {
    const grades::UnitSheet marks(subject.unit, {}, some);
    for (const grades::MarkColumn& column : marks.columns())
      if (!std::ranges::count(sheet.columns, column.key, &grades::MarkColumn::key)) sheet.columns += column;
    if (!marks.columns().isEmpty() || sheet.columns.isEmpty()) sheet.fault = marks.faultText();
    for (const grades::MarkLine& line : marks.lines()) {
      sheet.lines[line.student].marks = line.marks;
      if (line.studiesAgain) sheet.lines[line.student].firstStudy = line.firstStudy;
    }
  }
  return sheet;
}

RoomSheet attemptSheet(const MarkedSubject& subject, const QStringList& students) {
  RoomSheet sheet;
  for (int attempt = 1; attempt <= grades::kGraduationAttempts; ++attempt)
    sheet.columns += grades::MarkColumn{.key = grades::attemptKey(attempt, subject.code),
                                        .caption = QString("%1 (L%2)").arg(subject.name).arg(attempt)};
  const grades::GraduationSheet marks(students);
  for (const grades::GraduationLine& line : marks.lines())
    sheet.lines.insert(line.student, {.marks = line.marks, .note = line.note});
  return sheet;
}

RoomSheet fieldSheet(const MarkedSubject& subject, const QStringList& students) {
  RoomSheet sheet{.columns = {{.key = subject.code, .caption = subject.name, .pattern = "0.00"}}};
  const QString column = scoreColumn(subject.code);
  for (const sql::Row row :
       StudentRows(students, "select mahs, " + column + " from udeHoSoSV where mahs %1")) {
    RoomLine& line = sheet.lines[row.text(0).trimmed()];
    if (!row.isNull(1)) line.marks.insert(subject.code, row.number(1));
  }
  return sheet;
}

using Candidates = QHash<QString, Candidate>;  // by student

Candidates candidatesIn(qint64 round, const QString& subject) {
  Candidates found;
  for (const Candidate& one : candidatesOf(round, subject)) found.insert(one.student, one);
  return found;
}

/// Whether the user is named to mark all of them.
bool requireMarker(const Candidates& candidates, const QStringList& students) {
  bool named = true;
  for (const QString& student : students) {
    if (!candidates.contains(student)) throw Refusal("Thí sinh không còn trong khóa thi.");
    const QString teacher = candidates[student].teacher;
    if (!teacher.isEmpty() && teacher != gMaHs && !mayKeep(student))
      throw Refusal("Điểm của phòng thi này do giáo viên khác nhập.");
    named &= teacher == gMaHs;
  }
  return named;
}

QStringList studentsIn(const RoomEdits& edits) {
  QStringList students = edits.notes.keys();
  for (const grades::MarkEdit& edit : edits.marks) students += edit.student;
  return students;
}

std::optional<double> seenMark(const RoomEdits& edits, const grades::MarkEdit& edit) {
  return grades::markOf(edits.seen.value(edit.student).marks, edit.column);
}

/// The mark store looks after the marks of formulas and attempts itself.
void requireUnchanged(const MarkedSubject& subject, const RoomEdits& edits, const Candidates& candidates,
                      const NameOf& nameOf) {
  if (edits.seen.isEmpty()) return;
  const bool scores = subject.sheet == Sheet::Field;
  const QStringList students = studentsIn(edits);
  const RoomSheet stored = scores || (subject.sheet == Sheet::Attempts && !edits.notes.isEmpty())
                               ? loadRoomSheet(subject, students)
                               : RoomSheet();
  Joining joining;
  const auto refuse = [&](const QString& student, const QString& what, const auto& seen, const auto& now,
                          const auto& is) {
    joining.refuse(seen, now, is, (nameOf ? nameOf(student) : GetHoSoSV(student).name) + " - " + what);
  };
  for (const grades::MarkEdit& edit : edits.marks)
    if (scores)
      refuse(edit.student, subject.name, seenMark(edits, edit), edit.mark,
             grades::markOf(stored.lines.value(edit.student).marks, subject.code));
  for (const auto& [student, note] : edits.notes.asKeyValueRange())
    refuse(student, "Ghi chú", edits.seen.value(student).note.value_or(QString()), note,
           stored.lines.value(student).note.value_or(candidates.value(student).note));
  joining.finish();
}

/// For messages to somebody who sees the codes `codeOf` in place of names.
NameOf calledByCode(const Candidates& candidates, const std::function<int(const QString& student)>& codeOf) {
  return [=](const QString& student) {
    const QString number = candidates.value(student).number;
    if (const int code = codeOf(student); code > 0) return "số phách " + QString::number(code);
    return number.isEmpty() ? "một thí sinh" : "số báo danh " + number;
  };
}

/// Those of the `edited` who have left. Of a course unit also those who are banned from its exam, or had it
/// in a study before. Who types by code can't see that, so they don't keep the others from their marks.
QSet<QString> keptOut(qint64 exam, const QString& unit, const QList<grades::MarkEdit>& marks,
                      const QStringList& edited, const NameOf& nameOf) {
  QStringList examined;
  for (const grades::MarkEdit& edit : marks)
    if (const int sitting = sittingOf(edit.column);
        edit.mark && sitting >= grades::Lan::First && sitting <= grades::Lan::Third)
      examined += edit.student;
  Remarks leftOut = whoHasLeft(edited, nameOf), refused;
  for (const QString& student : unit.isEmpty() ? QSet<QString>() : grades::bannedFrom(unit, examined)) {
    leftOut.insert(student, "bị cấm thi");
    refused.insert(student, "Không nhập được điểm thi cho thí sinh bị cấm thi");
  }
  const QStringList again =
      unit.size() == kCourseUnitCode ? grades::haveMarksAside(edited, unit) : QStringList();
  for (const auto& [student, seat] : seatsIn(exam, unit, again).asKeyValueRange()) {
    if (!seat.ofEarlierStudy) continue;
    leftOut.insert(student, "nay học lại, kỳ thi này thuộc lần học trước");
    refused.insert(student, "Kỳ thi này thuộc lần học trước, không nhập được điểm cho thí sinh nay học lại");
  }
  const QSet<QString> passed = passedOver(leftOut, edited, nameOf);
  if (passed.isEmpty() && !refused.isEmpty()) throw Refusal(linesOf(refused, nameOf).join('\n'));
  return passed;
}

/// Without those who have gone elsewhere since the user read the list.
RoomEdits ofCandidates(const Candidates& candidates, RoomEdits edits, const QStringList& students,
                       const NameOf& nameOf) {
  Remarks gone;
  for (const QString& student : students)
    if (!candidates.contains(student)) gone.insert(student, "không còn trong khóa thi");
  const QSet<QString> passed = passedOver(gone, students, nameOf);
  edits.marks = without(passed, edits.marks);
  for (const QString& student : passed) edits.notes.remove(student);
  return edits;
}

/// Takes out the marks that the user saw there already, and gives them. Only the mark store asks what they
/// count for.
QList<grades::MarkEdit> takeSeen(QList<grades::MarkEdit>& marks, const grades::StoreOptions& options) {
  const auto isSeen = [&](const grades::MarkEdit& edit) { return options.isSeen(edit); };
  QList<grades::MarkEdit> seen = marks;
  seen.removeIf(std::not_fn(isSeen));
  marks.removeIf(isSeen);
  return seen;
}

/// Without those in whose lines nothing was entered. A 0 counts, since it outlives a ban where it may be
/// entered.
RoomEdits withoutUnchanged(RoomEdits edits, const grades::StoreOptions& options) {
  QSet<QString> changed;
  for (const grades::MarkEdit& edit : std::as_const(edits.marks))
    if (!options.isSeen(edit)) changed += edit.student;
  edits.marks.removeIf(
      [&](const grades::MarkEdit& edit) { return edit.mark > 0 && !changed.contains(edit.student); });
  return edits;
}

RoomEdits withoutKeptOut(qint64 round, const MarkedSubject& subject, RoomEdits edits, const NameOf& nameOf) {
  // The note of a graduation result is a part of it, any other the candidate's.
  const bool withNotes = subject.sheet == Sheet::Attempts;
  QStringList edited = withNotes ? edits.notes.keys() : QStringList();
  for (const grades::MarkEdit& edit : std::as_const(edits.marks)) edited += edit.student;
  const QSet<QString> passed =
      keptOut(round, subject.sheet == Sheet::Formula ? subject.code : QString(), edits.marks, edited, nameOf);
  edits.marks = without(passed, edits.marks);
  for (const QString& student : withNotes ? passed : QSet<QString>()) edits.notes.remove(student);
  return edits;
}

/// Of the major's graduation subjects those with a formula, once for each attempt.
QList<MarkedSubject> withFormulas(const QString& major) {
  QList<MarkedSubject> subjects;
  for (const grades::GraduationSubject& one : grades::GraduationSheet::subjectsOf(major))
    for (int attempt = 1; one.computed && attempt <= grades::kGraduationAttempts; ++attempt)
      subjects += MarkedSubject{Sheet::Formula, one.code,
                                one.name + " (điểm thành phần" +
                                    (attempt > 1 ? QString(", thi lại L%1)").arg(attempt) : QString(")")),
                                grades::ownSheet(attempt, one.code), one.weight};
  return subjects;
}

/// Those of sittings or attempts.
QList<grades::MarkColumn> sittingsAmong(QList<grades::MarkColumn> columns) {
  if (std::ranges::any_of(columns, &grades::MarkColumn::isExam))
    columns.removeIf([](const grades::MarkColumn& column) { return !column.isExam(); });
  return columns;
}

/// Its own column, and those of the parts that it is computed from.
bool isOfSitting(const grades::MarkColumn& column, const grades::MarkColumn& sitting) {
  return column.key == sitting.key || (sitting.isExam() && std::ceil(column.weight) == sitting.weight);
}

/// The marks of exams before this one that the edits would change, by student.
QMap<QString, QString> earlierMarks(const Exam& exam, const MarkedSubject& subject,
                                    const QList<grades::MarkEdit>& edits) {
  if (grades::isGraduationUnit(subject.unit)) return {};  // its sheet is one attempt's
  QStringList students, besideOwn;  // marks of the exam's own column, if it has one, or of others
  for (const grades::MarkEdit& edit : edits)
    (exam.column.isEmpty() || edit.column == exam.column ? students : besideOwn) += edit.student;
  QHash<QString, Seat> seats = seatsIn(exam.id, subject.code, students);
  seats.removeIf([](const auto& seat) { return seat->marksBehind == 0; });
  const RoomSheet sheet = loadRoomSheet(subject, seats.keys() + besideOwn);
  QMap<QString, QString> earlier;
  for (const grades::MarkEdit& edit : edits) {
    const grades::Marks& marks = sheet.lines.value(edit.student).marks;
    const auto column = std::ranges::find(sheet.columns, edit.column, &grades::MarkColumn::key);
    const std::optional<double> mark = grades::markOf(marks, edit.column);
    if (column == sheet.columns.end() || !mark || mark == edit.mark) continue;
    int behind = seats.value(edit.student).marksBehind;
    for (const grades::MarkColumn& sitting : sittingsAmong(sheet.columns))
      if (marks.contains(sitting.key) && (sitting.lan() < sittingOf(exam.column) || behind-- > 0) &&
          isOfSitting(*column, sitting))
        earlier.insert(edit.student, column->caption + ' ' + column->text(mark));
  }
  return earlier;
}

void storeScores(const QString& field, const QList<grades::MarkEdit>& edits) {
  QList<sql::Params> rows;
  QStringList applicants;
  for (const grades::MarkEdit& edit : edits) {
    applicants += edit.student;
    rows += sql::Params{sql::orNull(edit.mark), edit.student};
  }
  requireApplicants(applicants);
  requireOpenRecords(applicants);
  db().execMany("update udeHoSoSV set " + scoreColumn(field) + " = ? where mahs = ?", rows);
}

/// The typed marks that one in this column would replace. A test's mark replaces the typed mean, too.
QString typedBefore(const grades::UnitSheet& sheet, const grades::MarkColumn& column,
                    const QString& student) {
  const auto* mean = column.isTest() ? sheet.columnOfWeight(grades::Lan::Assessment) : nullptr;
  QStringList typed;
  for (const grades::MarkColumn* one : {&column, mean})
    if (const auto mark = one ? sheet.stored(student, one->key) : std::nullopt;
        mark && !sheet.isMade(student, *one))
      typed += one->caption + ' ' + one->text(mark);
  return typed.join(", ");
}

/// The typed marks beside the sittings that the edits would replace, by student. Only of columns where most
/// of what was `pasted` does so: that may belong to another one. Some of it may stand there already.
QMap<QString, QString> marksOfOthers(const MarkedSubject& subject, const QList<grades::MarkEdit>& edits,
                                     const QList<grades::MarkEdit>& pasted) {
  QMap<QString, QString> changed;
  if (subject.sheet != Sheet::Formula || edits.size() < 2) return changed;
  QMap<QString, QMap<QString, QString>> losing;  // by column
  QSet<QString> named;                           // by the mark store, as they would lose a typed final mark
  for (const QList<grades::MarkEdit>& some : byFormula(subject, edits, &grades::MarkEdit::student)) {
    const grades::UnitSheet sheet(subject.unit, {}, studentsIn({.marks = some}));
    for (const grades::MarkEdit& edit : some) {
      const grades::MarkColumn* column = sheet.column(edit.column);
      if (!grades::givenMark(sheet, edit).isEmpty()) named += edit.student;
      if (!column || column->isExam() || !edit.mark) continue;
      if (sheet.stored(edit.student, column->key) == edit.mark) continue;
      if (const QString typed = typedBefore(sheet, *column, edit.student); !typed.isEmpty())
        losing[column->key].insert(edit.student, typed);
    }
  }
  for (const auto& [column, here] : losing.asKeyValueRange()) {
    const qsizetype all = std::ranges::count_if(
        pasted, [&column](const grades::MarkEdit& edit) { return edit.column == column && edit.mark; });
    if (all > 1 && 2 * here.size() > all) changed.insert(here);
  }
  changed.removeIf([&](const auto& one) { return named.contains(one.key()); });
  return changed;
}

}  // namespace

QList<MarkedSubject> markedSubjects(const Exam& round) {
  QList<MarkedSubject> subjects;
  if (round.kind == Kind::Entrance) {
    for (const auto& [code, name] : entranceSubjects()) subjects += MarkedSubject{Sheet::Field, code, name};
  } else if (round.kind == Kind::Graduation) {
    for (const auto& [code, name] : graduationSubjects(round.majors))
      subjects += MarkedSubject{Sheet::Attempts, code, name};
    QStringList majors;
    for (const QString& classCode : round.classes) majors += classCode.left(kMajorCode);
    majors.removeDuplicates();
    for (const QString& major : std::as_const(majors))
      for (const MarkedSubject& own : withFormulas(major))
        if (!std::ranges::count(subjects, own.name, &MarkedSubject::name)) subjects += own;
  } else {
    for (const auto& [code, name] : examinedUnits(round.id))
      subjects += MarkedSubject{Sheet::Formula, code, name, code, GetHocPhanInfo(code).credits};
  }
  return subjects;
}

RoomSheet loadRoomSheet(const MarkedSubject& subject, const QStringList& students) {
  if (students.isEmpty()) return {};
  return (subject.sheet == Sheet::Formula    ? formulaSheet
          : subject.sheet == Sheet::Attempts ? attemptSheet
                                             : fieldSheet)(subject, students);
}

QString columnToFill(const Exam& exam, const MarkedSubject& subject, const QList<grades::MarkColumn>& columns,
                     const QStringList& students) {
  const QList<grades::MarkColumn> sittings = sittingsAmong(columns);
  if (sittings.isEmpty()) return {};
  QMap<int, int> candidates;  // by their sittings
  if (!grades::isGraduationUnit(subject.unit))
    for (const Seat& seat : seatsIn(exam.id, subject.code, students)) ++candidates[seat.sitting];
  const auto most = std::ranges::max_element(candidates);
  const qsizetype sitting = most == candidates.end() ? 1 : most.key();
  const auto own = std::ranges::find(columns, exam.column, &grades::MarkColumn::key);
  const grades::MarkColumn& next =
      own != columns.end() ? *own : sittings[std::min(sitting, sittings.size()) - 1];
  const auto typed = std::ranges::find_if(columns, [&](const grades::MarkColumn& column) {
    return !column.isComputed() && isOfSitting(column, next);
  });
  return typed == columns.end() ? next.key : typed->key;
}

void storeRoomMarks(qint64 round, const MarkedSubject& subject, const RoomEdits& given,
                    const Replacing& replacing) {
  sql::Transaction transaction(db());
  requireRight(grades::kExamRoomCommand, Right::Edit);
  const Exam exam = lockExam(round);
  if (exam.completed) throw Refusal("Khóa thi đã hoàn thành, không thể sửa được");
  grades::StoreOptions options{.replacing = replacing};
  if (!given.seen.isEmpty())
    options.seen = [&](const grades::MarkEdit& edit) { return seenMark(given, edit); };
  const RoomEdits entered = withoutUnchanged(given, options);
  const QStringList students = studentsIn(entered);
  lockMarks(students);
  const Candidates candidates = candidatesIn(round, subject.code);
  if (given.byCode)
    options.nameOf = calledByCode(candidates, [&](const QString& one) { return given.seen.value(one).code; });
  RoomEdits present = ofCandidates(candidates, entered, students, options.nameOf);
  const grades::MarkEntry entry{.command = grades::kExamRoomCommand,
                                .unit = subject.unit,
                                .examiner = requireMarker(candidates, studentsIn(present))};
  const QList<grades::MarkEdit> standing = takeSeen(present.marks, options);
  RoomEdits edits = withoutKeptOut(round, subject, present, options.nameOf);
  QMap<QString, QString> earlier = earlierMarks(exam, subject, edits.marks),
                         others = marksOfOthers(subject, edits.marks, given.marks);
  for (const QString& student : std::as_const(edits.agreed)) others.remove(student);
  // Who would lose a mark of each kind is named once, with both.
  for (auto [student, mark] : earlier.asKeyValueRange())
    if (others.value(student, mark) != mark) mark += ", " + others.take(student);
  if (replacing.kept.intersects({others.keyBegin(), others.keyEnd()})) return;  // the list belongs elsewhere
  requireDecided(replacing, "Phần lớn đã có điểm khác:", others, options.nameOf);
  requireDecided(replacing, "Đã có điểm của kỳ thi trước:", earlier, options.nameOf);
  edits.marks = without(replacing.kept, edits.marks);
  for (const QString& student : replacing.kept) edits.notes.remove(student);
  for (const grades::MarkEdit& edit : edits.marks)
    requireSameCode(candidates.value(edit.student), edits.seen.value(edit.student).code);
  requireUnchanged(subject, edits, candidates, options.nameOf);
  if (subject.sheet == Sheet::Field) storeScores(subject.code, edits.marks);
  if (subject.sheet == Sheet::Formula)
    for (const QList<grades::MarkEdit>& some :
         byFormula(subject, edits.marks + standing, &grades::MarkEdit::student))
      grades::storeMarks(entry, some, options);
  if (subject.sheet == Sheet::Attempts) {
    grades::storeGraduationMarks(entry, edits.marks, options);
    grades::storeGraduationNotes(entry, edits.notes);
  }

  QList<sql::Params> notes;
  if (subject.sheet != Sheet::Attempts)
    for (const auto& [student, note] : edits.notes.asKeyValueRange())
      notes += sql::Params{note, round, subject.code, student};
  db().execMany("update udeKhoaThiCT set Ghichu = ? where maKT = ? and mahp = ? and mahs = ?", notes);
  transaction.commit();
}

QList<grades::MarkEdit> typedByCode(qint64 exam, const QString& unit, const QList<grades::MarkEdit>& marks,
                                    const QHash<QString, int>& codes, grades::StoreOptions& options) {
  const Candidates candidates = candidatesIn(exam, unit);
  options.nameOf = calledByCode(candidates, [=](const QString& one) { return codes.value(one); });
  QList<grades::MarkEdit> entered = marks;
  takeSeen(entered, options);
  QStringList edited;
  for (const grades::MarkEdit& edit : std::as_const(entered)) edited += edit.student;
  const QList<grades::MarkEdit> kept = without(keptOut(exam, unit, entered, edited, options.nameOf), marks);
  for (const grades::MarkEdit& edit : kept)
    requireSameCode(candidates.value(edit.student), codes.value(edit.student));
  return kept;
}

}  // namespace exams
