#include "rules/grades/entry/markstore.h"

#include <cmath>

#include "rules/common/accountscope.h"
#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/markstates.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/messages.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/rights.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "rules/grades/register/studyplaces.h"
#include "sql/columntexts.h"
#include "system/numberformat.h"

namespace grades {
namespace {

constexpr double kBestMark = 10;
const QString kNoNumber = "Nhập dữ liệu kiểu số [0,1..9] và dấu [.]";
const QString kOwnAverages =
    "Điểm trung bình, tổng kết được tính từ các điểm nên khác danh sách "
    "(muốn lấy của danh sách thì dán riêng cột đó)";
const QString kColumnGone = "Cột điểm này vừa bị xóa ở máy khác. Hãy đọc lại bảng điểm.";

QStringList studentsIn(const auto& edits) {
  QStringList students;
  for (const auto& edit : edits) students += edit.student;
  students.removeDuplicates();
  return students;
}

/// Whether an edit goes ahead. Without a list for the reasons, one that doesn't ends the action.
bool admitted(const MarkEdit& edit, QString reason, const StoreOptions& options) {
  if (reason.isEmpty() && edit.mark && !(*edit.mark >= 0 && *edit.mark <= kBestMark))
    reason = "Điểm phải từ 0 đến 10: " + sys::formatNumber(*edit.mark, {});
  if (reason.isEmpty()) return true;
  if (!options.refused) throw Refusal(reason);
  *options.refused += reason;
  return false;
}

void requireUnchanged(const MarkEdit& edit, std::optional<double> stored, const EntryGate& gate,
                      const StoreOptions& options) {
  if (!options.seen || stored == options.seen(edit) || stored == edit.mark) return;
  throw Refusal("Điểm của " + (options.nameOf ? options.nameOf(edit.student) : gate.nameOf(edit.student)) +
                " vừa được người khác " + (stored ? "sửa thành " + sys::formatNumber(*stored, {}) : "xóa") +
                ". Hãy xem lại rồi nhập lại.");
}

QString auditText(const MarkEdit& edit, std::optional<double> before, const QString& subject,
                  const MarkColumn& column, const EntryGate& gate, const StoreOptions& options) {
  if (options.audit) return options.audit(edit, before);
  const QString heading =
      options.heading.isEmpty() ? GetThongTinLop(edit.student).name + '-' + subject : options.heading;
  return heading + " :" + gate.nameOf(edit.student).leftJustified(30, ' ', true) +
         " - Cột: " + column.caption + " -> Điểm: " + column.text(edit.mark);
}

Remarks exemptAmong(const QList<MarkEdit>& edits, const UnitSheet& sheet) {
  Remarks exempt;
  for (const MarkEdit& edit : edits)
    if (const MarkColumn* column = sheet.column(edit.column);
        column && EntryGate::isExempt(sheet.line(edit.student), *column))
      exempt.insert(edit.student, "được miễn học phần");
  return exempt;
}

/// Who studies the unit again elsewhere stands on his class's sheet all the same. A list for the class has
/// his old marks.
Remarks studyingElsewhere(const MarkEntry& entry, const UnitSheet& sheet) {
  if (entry.command != kMarkSheetCommand || entry.owner.size() != kClassCode) return {};
  QStringList again;
  for (const MarkLine& line : sheet.lines())
    if (line.studiesAgain) again += line.student;
  Remarks elsewhere;
  for (const QString& student : studyElsewhere(entry.unit, again, entry.owner))
    elsewhere.insert(student, "đang học lại ở nhóm hoặc lớp khác");
  return elsewhere;
}

/// Who has left, here or altogether, or has reasons of his own doesn't keep the others from their marks.
QList<MarkEdit> withoutLeftOut(const QList<MarkEdit>& edits, Remarks leftOut, const EntryGate& gate,
                               const StoreOptions& options) {
  if (options.refused) return edits;  // the caller tells of them
  leftOut.insert(gate.whoIsGone(options.nameOf));
  const QStringList edited = studentsIn(edits);
  leftOut.removeIf([&](const auto& remark) { return !edited.contains(remark.key()); });
  return without(passedOver(leftOut, edited, options.nameOf), edits);
}

/// Whether both are for the same exam, or for the same part of it: theory 0.1 and 1.1, practice 0.2 and 1.2.
bool areOfOneExam(const MarkColumn& one, const MarkColumn& other) {
  return std::max(one.weight, other.weight) <= Lan::Third &&
         std::abs(std::remainder(one.weight - other.weight, 1)) < 0.01;
}

/// What he had in earlier sittings and studies, as the column shows it.
QStringList hadBefore(const UnitSheet& sheet, const QString& student, const MarkColumn& column) {
  const QList<Marks> studies = sheet.earlierStudies(student);
  QStringList marks;
  for (const MarkColumn& other : sheet.columns()) {
    if (other.key != column.key && !areOfOneExam(other, column)) continue;
    for (const Marks& study : studies) marks += column.text(markOf(study, other.key));
    if (other.weight < column.weight) marks += column.text(sheet.stored(student, other.key));
  }
  return marks;
}

QStringList hadBefore(const GraduationLine& line, const QString& key) {
  QStringList marks;
  for (int attempt = 1; attempt <= kGraduationAttempts; ++attempt) {
    const QString other = attemptKey(attempt, key.mid(2));
    if (other == key) break;
    marks += MarkColumn().text(markOf(line.marks, other));
  }
  return marks;
}

/// Whether a tool has to leave the student's mark until the user has decided; then it is among the `others`.
/// The column would round the new one to what it shows. One that he `hadBefore` may be the very mark that the
/// tool brings once more.
bool isOther(const MarkEdit& edit, const MarkColumn& column, std::optional<double> before,
             const Replacing& decided, QMap<QString, QString>& others, const QStringList& hadBefore) {
  if (decided.allowed.contains(edit.student)) return false;
  const QString mark = column.text(before), now = column.text(edit.mark);
  if (before ? mark == now : now.isEmpty() || !hadBefore.contains(now)) return false;
  others.insert(edit.student, before ? mark : now + " (như lần trước)");
  return true;
}

void requireOthersDecided(const StoreOptions& options, const QMap<QString, QString>& others) {
  if (options.others) requireDecided(*options.others, "Đã có điểm khác:", others, options.nameOf);
}

/// The average after the second sitting goes with that sitting, typed or not.
QString withoutSitting(const UnitSheet& sheet, const MarkEdit& edit, const MarkColumn& column) {
  if (!edit.mark || column.weight != Lan::AfterRetake) return {};
  const MarkColumn* second = sheet.columnOfWeight(Lan::Second);
  if (second && sheet.stored(edit.student, second->key)) return {};
  return "Chưa có điểm thi lần 2, chưa nhập được: " + column.caption;
}

/// The averages of a list are as old as it is.
struct OldAverages {
  QList<MarkEdit> made;            ///< in whose place the sheet has its own
  QHash<QString, QString> finals;  ///< typed final marks that a list would replace by others, by student
};

/// In the order of the sheet's columns, the computed ones behind the others, which would replace them, and
/// the averages last.
void sortByColumns(QList<MarkEdit>& edits, const UnitSheet& sheet) {
  std::ranges::stable_sort(edits, {}, [&](const MarkEdit& edit) {
    const MarkColumn* column = sheet.column(edit.column);
    const bool isComputed = column && column->isComputed();
    return std::tuple(isComputed, isComputed && !column->isExam(), column);
  });
}

/// Takes out what the sheet makes itself, if marks from which that follows come with it, whoever's they are.
OldAverages takeOldAverages(const UnitSheet& sheet, QList<MarkEdit>& edits) {
  QSet<QString> marked;
  for (const MarkEdit& edit : std::as_const(edits))
    if (const MarkColumn* column = sheet.column(edit.column);
        column && edit.mark &&
        (!isFollowing(*column, sheet.columns()) ||
         (column->isExam() && !sheet.isMade(edit.student, *column))))
      marked += edit.student;
  OldAverages old;
  if (marked.isEmpty()) return old;
  edits.removeIf([&](const MarkEdit& edit) {
    const MarkColumn* column = sheet.column(edit.column);
    if (!column || !isFollowing(*column, sheet.columns())) return false;
    const bool isMade = sheet.isMade(edit.student, *column);
    if (isMade)
      old.made += edit;
    else if (column->weight == Lan::Final && marked.contains(edit.student) &&
             !sheet.hasAlready(edit.student, *column, edit.mark))
      old.finals.insert(edit.student, column->text(sheet.stored(edit.student, column->key)));
    return isMade;
  });
  return old;
}

/// Also who was absent and gets no mark, but nobody who is left out.
void nameWhoDiffers(const UnitSheet& sheet, const QList<MarkEdit>& averages, const Remarks& elsewhere,
                    const EntryGate& gate, const NameOf& nameOf) {
  Remarks differing;
  for (const MarkEdit& edit : averages)
    if (const MarkLine& line = sheet.line(edit.student);
        edit.mark && !sheet.hasAlready(edit.student, *sheet.column(edit.column), edit.mark) &&
        line.state != Process::Exempt && !elsewhere.contains(edit.student) && gate.refusal(line).isEmpty())
      differing.insert(edit.student, kOwnAverages);
  if (!differing.isEmpty())
    db().afterCommit([told = linesOf(differing, nameOf).join('\n')] { ShowInfoMsg(told); });
}

/// What the user saw there already is no entry: where he may not make one it goes without a word, and who is
/// left out for others is named.
QList<MarkEdit> entriesAmong(QList<MarkEdit> edits, const MarkEntry& entry, const UnitSheet& sheet,
                             Remarks leftOut, const EntryGate& gate, const StoreOptions& options) {
  edits.removeIf([&](const MarkEdit& edit) {
    const MarkColumn* column = sheet.column(edit.column);
    if (!column || !options.isSeen(edit)) return false;
    const MarkLine& line = sheet.line(edit.student);
    const bool isCorrected = markOf(line.marks, column->key) != edit.mark;  // by a colleague, since
    return (entry.command == kExamRoomCommand && (isCorrected || line.state == Process::Banned)) ||
           leftOut.contains(edit.student) || !gate.refusal(line, *column).isEmpty();
  });
  leftOut.insert(exemptAmong(edits, sheet));
  return withoutLeftOut(edits, leftOut, gate, options);
}

UnitSheet sheetToWrite(const MarkEntry& entry, const QStringList& students) {
  lockMarks(students);
  UnitSheet sheet(entry.unit, entry.owner, students);
  if (sheet.columns().isEmpty()) throw Refusal(sheet.faultText());
  return sheet;
}

void requireConduct(const QString& command, const QString& classCode, int term, int rights) {
  if (const QString reason = conductRefusal(command, classCode, term, rights); !reason.isEmpty())
    throw Refusal(reason);
}

}  // namespace

std::optional<double> typedMark(const QString& text) {
  if (text.trimmed().isEmpty()) return {};
  const std::optional<double> number = sys::parseNumber(text.trimmed());
  if (!number || *number < 0) throw Refusal(kNoNumber);
  if (*number <= kBestMark) return number;
  if (*number > kBestMark * 10 || *number != std::floor(*number))
    throw Refusal(kNoNumber + "\nĐiểm phải từ 0 đến 10: " + text.trimmed());
  return *number / 10;
}

QString givenMark(const UnitSheet& sheet, const MarkEdit& edit) {
  const MarkColumn* column = sheet.column(edit.column);
  return column ? sheet.replacedBy(edit.student, *column, edit.mark) : QString();
}

QList<MarkLine> storeMarks(const MarkEntry& entry, const QList<MarkEdit>& edits,
                           const StoreOptions& options) {
  if (edits.isEmpty()) return {};
  const QStringList students = studentsIn(edits);
  sql::Transaction transaction(db());
  UnitSheet sheet = sheetToWrite(entry, students);
  const EntryGate gate(entry, students);
  QList<MarkEdit> wanted = without(options.replacing.kept, edits);
  sortByColumns(wanted, sheet);
  const OldAverages old = takeOldAverages(sheet, wanted);
  const Remarks elsewhere = options.barred ? Remarks() : studyingElsewhere(entry, sheet);
  wanted = entriesAmong(wanted, entry, sheet, elsewhere, gate, options);
  for (const MarkEdit& edit : wanted)
    if (const MarkColumn* column = sheet.column(edit.column);
        column && !gate.gone().contains(edit.student) &&
        !(column->isComputed() && sheet.isMade(edit.student, *column)))
      requireUnchanged(edit, markOf(sheet.line(edit.student).marks, column->key), gate, options);
  QStringList audit, changed;
  QMap<QString, QString> given, others;
  const auto enter = [&](const MarkEdit& edit) {
    const MarkColumn* column = sheet.column(edit.column);
    QString reason = column ? gate.refusal(sheet.line(edit.student), *column) : kColumnGone;
    if (reason.isEmpty()) reason = withoutSitting(sheet, edit, *column);
    if (!admitted(edit, reason, options)) return;
    const std::optional<double> before = sheet.stored(edit.student, column->key);
    if ((before && options.barred) ||
        (options.others &&
         isOther(edit, *column, before, *options.others, others, hadBefore(sheet, edit.student, *column))))
      return;
    if (const QString mark =
            column->weight == Lan::Final ? old.finals.value(edit.student) : givenMark(sheet, edit);
        !mark.isEmpty() && !options.replacing.allowed.contains(edit.student)) {
      if (options.refused)
        *options.refused += "Học viên đã có điểm nhập tay hoặc điểm chuyển.";
      else if (!options.barred)
        given.insert(edit.student, mark);
      return;
    }
    if (options.barred)
      sheet.enterBarred(edit.student, *column);
    else
      sheet.enter(edit.student, *column, edit.mark);
    changed += edit.student;
    audit += auditText(edit, before, GetHocPhanInfo(entry.unit).name, *column, gate, options);
  };
  for (const MarkEdit& edit : wanted) enter(edit);
  // Where the list takes away the marks from which the sheet made an average, its own is all there is.
  for (const MarkEdit& edit : old.made)
    if (const MarkColumn& column = *sheet.column(edit.column);
        edit.mark && !sheet.isMade(edit.student, column) && withoutSitting(sheet, edit, column).isEmpty())
      enter(edit);
  requireOthersDecided(options, others);
  if (!given.isEmpty()) throw WouldReplace(kGivenMarkGoes, given, options.nameOf);
  sheet.save();
  passOnToGraduation(entry.unit, sheet, changed);
  WriteAudit(audit);
  nameWhoDiffers(sheet, old.made, elsewhere, gate, options.nameOf);
  transaction.commit();
  return sheet.lines();
}

QList<MarkLine> recomputeMarks(const MarkEntry& entry, const QStringList& students) {
  if (students.isEmpty()) return {};
  sql::Transaction transaction(db());
  UnitSheet sheet = sheetToWrite(entry, students);
  const EntryGate gate(entry, students);
  const Remarks archived = archivedAmong(students);
  QStringList changed, audit;
  for (const QString& student : students) {
    const MarkLine line = sheet.line(student);
    const auto open = [&](const MarkColumn& column) { return gate.refusal(line, column).isEmpty(); };
    if (archived.contains(student) || !line.isRecomputed() || std::ranges::none_of(sheet.columns(), open))
      continue;
    audit += sheet.takeBackZeros(student, open);
    sheet.recompute(student);
    changed += student;
  }
  sheet.save();
  passOnToGraduation(entry.unit, sheet, changed);
  WriteAudit(audit);
  transaction.commit();
  return sheet.lines();
}

QList<GraduationLine> storeGraduationMarks(const MarkEntry& entry, const QList<MarkEdit>& edits,
                                           const StoreOptions& options) {
  if (edits.isEmpty()) return {};
  const QStringList students = studentsIn(edits);
  sql::Transaction transaction(db());
  lockMarks(students);
  GraduationSheet sheet(students);
  const EntryGate gate({entry.command, "TN", entry.owner, entry.examiner}, students);
  const QList<MarkEdit> wanted = withoutLeftOut(edits, {}, gate, options);
  for (const MarkEdit& edit : wanted)
    requireUnchanged(edit, markOf(sheet.line(edit.student).marks, columnKey(edit.column)), gate, options);
  QStringList audit;
  QMap<QString, QString> others;
  for (const MarkEdit& edit : wanted) {
    const QString key = columnKey(edit.column);
    const GraduationSubject* subject = sheet.subject(edit.student, key);
    QString reason = subject ? gate.graduationRefusal(edit.student) : kColumnGone;
    if (reason.isEmpty() && subject->computed)
      reason = "Môn này nhập điểm theo công thức riêng: " + subject->name;
    if (!admitted(edit, reason, options)) continue;
    const std::optional<double> before = markOf(sheet.line(edit.student).marks, key);
    if (options.others &&
        isOther(edit, {}, before, *options.others, others, hadBefore(sheet.line(edit.student), key)))
      continue;
    sheet.enter(edit.student, key, edit.mark);
    const QString attempt = key.startsWith("TN") ? "1" : key.mid(1, 1);
    audit += auditText(edit, before, "Tốt nghiệp", {.caption = subject->shortName + " (L" + attempt + ')'},
                       gate, options);
  }
  requireOthersDecided(options, others);
  sheet.save();
  WriteAudit(audit);
  transaction.commit();
  return sheet.lines();
}

void storeGraduationNotes(const MarkEntry& entry, const QHash<QString, QString>& byStudent) {
  if (byStudent.isEmpty()) return;
  const QStringList students = byStudent.keys();
  sql::Transaction transaction(db());
  lockMarks(students);
  const EntryGate gate({entry.command, "TN", entry.owner, entry.examiner}, students);
  GraduationSheet sheet(students);
  for (const auto& [student, note] : byStudent.asKeyValueRange()) {
    if (const QString reason = gate.graduationRefusal(student); !reason.isEmpty()) throw Refusal(reason);
    sheet.setNote(student, note);
  }
  sheet.save();
  transaction.commit();
}

void recomputeGraduation(const MarkEntry& entry, const QStringList& students) {
  sql::Transaction transaction(db());
  lockMarks(students);
  const EntryGate gate({entry.command, "TN", entry.owner, entry.examiner}, students);
  const Remarks archived = archivedAmong(students);
  GraduationSheet sheet(students);
  for (const QString& student : students)
    if (!archived.contains(student) && gate.graduationRefusal(student).isEmpty() && sheet.hasMarks(student))
      sheet.recompute(student);
  sheet.save();
  transaction.commit();
}

QString conductRefusal(const QString& command, const QString& classCode, int term, int rights) {
  const bool byRight = allows(GetRight(command), rights) && !userScope().isOwnTeaching() && maySee(classCode);
  if (!byRight && !IsGVChuNhiem(classCode)) return "Không có quyền cập nhật";
  if (IsLockedRL(classCode, QString::number(term))) return "Điểm rèn luyện của học kỳ này đã khóa.";
  return {};
}

void storeConductMarks(const QString& command, int term, const QList<ConductMark>& marks) {
  static const QStringList kPoints{"RLHK", "RLLO", "RLSV"}, kWords{"RLXL", "RLGCGC"};
  constexpr int kLongestNote = 20;
  if (term <= 0 || marks.isEmpty()) return;
  const QStringList students = studentsIn(marks);
  sql::Transaction transaction(db());
  holdStudents(students);
  QStringList classes;
  for (const QString& student : students) classes += student.left(kClassCode);
  classes.removeDuplicates();
  for (const QString& classCode : std::as_const(classes))
    requireConduct(command, classCode, term, Right::Edit);

  MarkRows rows(students, kPoints + kWords);
  QMap<QString, QStringList> written;
  for (const ConductMark& mark : marks) {
    const bool words = kWords.contains(mark.code);
    if (!words && !kPoints.contains(mark.code)) throw std::invalid_argument("no code of conduct marks");
    if (mark.component.size() > kLongestNote) throw Refusal("Ghi chú chỉ được dài 20 ký tự.");
    MarkRow row{.component = mark.component, .lan = term};
    if (mark.points) row.value = sys::roundHalfUp(*mark.points, 0);
    const auto is = [&](const MarkRow& old) {
      return old.lan == term && (words || columnKey(old.component) == columnKey(mark.component));
    };
    rows.put(mark.student, mark.code, is, row);
    written[mark.student] += mark.code + ' ' + mark.component +
                             (words || !row.value ? QString() : " = " + sys::formatNumber(*row.value, "0"));
  }
  rows.save();
  QStringList audit;
  for (const auto& [student, texts] : written.asKeyValueRange())
    audit += QString("Điểm rèn luyện học kỳ %1 - %2: %3").arg(term).arg(student, texts.join("; "));
  WriteAudit(audit);
  transaction.commit();
}

void deleteConductMarks(const QString& command, const QString& classCode, int term) {
  sql::Transaction transaction(db());
  lockMarks({classCode});
  requireConduct(command, classCode, term, Right::Delete);
  const QString table = requireMarkTable(classCode);
  const Condition theirs = inClass("mahs", classCode) && Condition{"mahp like 'RL%' and lan = ?", {term}};
  QList<Condition> kept;
  for (const QString& student : lockedRecords(sql::codesIn(
           db().query("select distinct mahs from " + table + " where " + theirs.sql, theirs.values))))
    kept += Condition{"mahs = ?", {student}};
  const Condition stays = anyOf(kept);
  db().exec("delete from " + table + " where " + theirs.sql + " and not (" + stays.sql + ')',
            theirs.values + stays.values);
  WriteAudit(QString("Xóa điểm rèn luyện học kỳ %1 - %2").arg(term).arg(classCode));
  transaction.commit();
}

}  // namespace grades
