#include <QCheckBox>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/messages.h"
#include "rules/common/texts/classtexts.h"
#include "rules/transcripts/classsheet.h"
#include "windows/base/gridhelpers.h"
#include "windows/marksheet/marksheet.h"

using grades::GraduationLine;
using grades::GraduationSubject;
using grid::Cell;
namespace colour = marksheet::colour;

namespace {

constexpr char kRetaken[] = "lan2", kMean[] = "DTB_TN";
const QColor kAttemptColours[] = {{}, colour::kRestudy, colour::kComputed, colour::kFinal};
const QColor kExempt(0, 128, 128);

/// In higher education graduation marks are whole numbers, and there is no mean.
bool hasWholeMarks(const QString& owner) { return owner.size() == kClassCode && isHigherEducation(owner); }

}  // namespace

void udeDiemNhap_QD22::TaoBangDiemTotNghiep() {
  const QList<GraduationSubject> subjects = grades::GraduationSheet::subjectsOf(owner_);
  QList<grid::Column> columns{{kRetaken, "Thi lại", 45, Cell::Check, grid::Locked}};
  for (int attempt = 1; attempt <= grades::kGraduationAttempts; ++attempt)
    for (const GraduationSubject& subject : subjects) {
      grid::Column column(grades::attemptKey(attempt, subject.code),
                          QString("%1 (L%2)").arg(subject.shortName).arg(attempt), 46, Cell::Number,
                          grid::Centred, grid::Format("0.0"));
      column.back = subject.topic ? colour::kRetake : kAttemptColours[attempt - 1];
      column.locked = subject.computed;
      columns += column;
    }
  columns.append({kMean, "ĐTBTN", 55, Cell::Number, grid::Locked, grid::Centred, grid::Format("0.0"),
                  grid::Back(31, 224, 192)});
  columns.last().hidden = hasWholeMarks(owner_);
  layOut("udediemTN" + levelAndMode(owner_).left(1), columns);
  grid_->setTitle(GetNganhText(owner_).trimmed());
  grid_->setPrintInfo(JoinLayoutValues(owner_, {}, {}));

  requireMarkTable(owner_, transcripts::kNoMarkTable);
  const QStringList codes = codesOf(students_);
  const grades::GraduationSheet sheet(codes);
  const grades::StudyRegister entries(codes, "TN");
  gate_.emplace(entry_, codes);
  const grid::Grid::Loading loading(*grid_);
  for (const ListedStudent& student : std::as_const(students_))
    grid_->setRowColours(addStudent(student), colour::of(entries.entry(student.code, "TN").state));
  showGraduation(sheet.lines());
}

void udeDiemNhap_QD22::showGraduation(const QList<GraduationLine>& lines) {
  if (blank_->isChecked()) return;
  for (const GraduationLine& line : lines) {
    graduation_.insert(line.student, line);
    const int row = grid_->findRow(line.student);
    grid_->setChecked(row, kRetaken, line.retaken);
    for (int column = grid_->column(kRetaken) + 1; column < grid_->column(kMean); ++column)
      marksheet::putMark(*grid_, row, column, grades::markOf(line.marks, grid_->columnAt(column).key));
    marksheet::putMark(*grid_, row, kMean, line.mean);
    for (const QString& subject : line.exempt) {
      grid_->setText(row, grades::attemptKey(1, subject), "M");
      grid_->setCellColours(row, grades::attemptKey(1, subject), kExempt, Qt::white);
    }
  }
}

/// Who isn't admitted to the exam, is exempt from these subjects, or has passed them at an attempt before.
QSet<QString> udeDiemNhap_QD22::notSitting(const QStringList& columns) const {
  const auto isDone = [](const GraduationLine& line, const QString& column) {
    const QString subject = column.mid(grades::attemptKey(1, {}).size());
    bool isDone = line.exempt.contains(subject);
    for (int attempt = 1;
         attempt <= grades::kGraduationAttempts && grades::attemptKey(attempt, subject) != column; ++attempt)
      isDone |= line.marks.value(grades::attemptKey(attempt, subject)) >= grades::kPass;
    return isDone;
  };
  const QStringList students = codesOf(students_);
  const grades::GraduationSheet sheet(students);
  QSet<QString> others = transcripts::notAdmitted(students);
  for (const GraduationLine& line : sheet.lines())
    if (std::ranges::all_of(columns, [&](const QString& column) { return isDone(line, column); }))
      others += line.student;
  return others;
}

void udeDiemNhap_QD22::SavediemTotNghiepDong(const QList<marksheet::EditedCell>& cells) {
  QList<grades::MarkEdit> edits;
  for (const marksheet::EditedCell& cell : cells)
    edits.append({studentAt(cell.row), cell.column, grades::typedMark(cell.text)});
  const auto seen = [this](const grades::MarkEdit& edit) {
    return grades::markOf(graduation_[edit.student].marks, edit.column);
  };
  QList<GraduationLine> stored;
  marksheet::StoredEntry action{entry_, edits};
  marksheet::storeAsEntry(action, [&] {
    stored =
        grades::storeGraduationMarks(entry_, edits, {.heading = tenLop_ + '-' + unit_.text, .seen = seen});
  });
  entries_.append(action);
  showGraduation(stored);
}

QString udeDiemNhap_QD22::notice() const {
  return laTotNghiep() && hasWholeMarks(owner_)
             ? "CHÚ Ý: Điểm tốt nghiệp hệ Cao đẳng, Đại học là một số nguyên."
             : QString();
}
