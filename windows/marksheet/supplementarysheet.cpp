#include "windows/marksheet/supplementarysheet.h"

#include <QCheckBox>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/persons/takers.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "rules/exams/register/eligibility.h"
#include "rules/marksheet/supplementary.h"
#include "system/numberformat.h"
#include "windows/base/gridhelpers.h"

using grades::MarkColumn;
using grades::Process;
using grades::UnitSheet;

namespace {

/// In the final mark's column, by the register's kind.
constexpr const char* kMarkers[] = {"M", "C", "CT", "HL"};

/// Whoever has studied the unit again has a mark behind his marker.
bool hasPassed(const grades::MarkLine& line, const QString& final) {
  if (line.state == Process::Deferred || line.state == Process::Banned) return false;
  const grades::Mark mark{sys::roundHalfUp(line.marks.value(final), 1), line.result()};
  return line.state == Process::Exempt || mark.passes();
}

}  // namespace

// clang-format off
const ToolOf<udeBTVH> udeBTVH::kTools[] = {
    {"refresh", "Đọc lại dữ liệu",     "refresh", Right::None,  &udeBTVH::refresh},
    {"thilai",  "Lọc danh sách ĐTK<5", "filter",  Right::Print, &udeBTVH::listRetakes, true},
    {"in",      "In danh sách",        "print",   Right::Print, &udeBTVH::print,       true},
};
// clang-format on

udeBTVH::udeBTVH() : StudentListWindow("Bảng điểm BTVH", GetRight(marksheet::kSupplementaryCommand)) {
  if (rights() == Right::None) throw Refusal("Không có quyền truy cập");
  setTools(kTools);
  blank_ = makeBox("bmCheck2", "In danh sách trống", [this] {
    readMarks();
    showMarks();
  });
  addChoices({{"", blank_}});
  setContent(grid_);
  connect(grid_, &grid::Grid::editing, this,
          [this](int row, int, bool& allow) { allow = !studentAt(row).isEmpty(); });
  marksheet::takeMarks(*grid_, [this](const QList<marksheet::EditedCell>& cells) { store(cells); });
  tellStoredAtOnce(*grid_);
  refresh();
}

void udeBTVH::refresh() {
  students_ = clippedStudents();
  students_.removeIf([](const QString& code) { return !maySee(code) || GetHoSoSV(code).code.isEmpty(); });
  units_.clear();
  for (const QString& unit : marksheet::supplementaryUnits()) units_.append({unit, {}});
  readMarks();

  QList<grid::Column> columns;
  QStringList faults;
  for (const auto& [unit, sheet] : std::as_const(units_)) {
    const QString name = GetHocPhanInfo(unit).name;
    if (sheet.fault() != UnitSheet::Fault::None)
      faults += sheet.faultText() + (sheet.fault() == UnitSheet::Fault::NoFormula ? ": " + name : QString());
    for (const MarkColumn& mark : sheet.columns()) {
      if (mark.isTest()) continue;
      grid::Column column(unit + mark.key, mark.caption, 46, grid::Cell::Number, grid::Centred,
                          grid::Format("0.0"));
      column.group = name;
      column.formula = mark.formula;
      columns += column;
    }
  }
  layOut("udeBangdiembtvh", columns);
  for (const QString& code : std::as_const(students_)) {
    const Student student = GetHoSoSV(code);
    const int row = addStudent(
        {.code = code, .name = student.name, .number = GetMaSV(code), .birthDate = student.birthDate});
    grid_->setText(row, "~stt", QString::number(gClipSV.indexOf(code) + 1));
  }
  showMarks();
  if (!faults.isEmpty()) ShowErrorMsg(faults.join('\n'));
}

void udeBTVH::readMarks() {
  QStringList units;
  for (const auto& [unit, sheet] : std::as_const(units_)) units += unit;
  const grades::SheetData data(units, {}, students_);
  for (auto& [unit, sheet] : units_) sheet = UnitSheet(data, unit, {}, students_);
}

void udeBTVH::showMarks() {
  const bool blank = blank_->isChecked();
  grid_->setEditable(may(Right::Edit) && !blank);
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const QString student = studentAt(row);
    if (student.isEmpty()) continue;
    for (const auto& [unit, sheet] : std::as_const(units_))
      for (const MarkColumn& column : sheet.columns()) {
        const QString key = unit + column.key;
        marksheet::putMark(*grid_, row, key, blank ? std::nullopt : sheet.stored(student, column.key));
        const Process state = sheet.line(student).state;
        if (blank || column.weight != grades::Lan::Final || state == Process::Normal) continue;
        grid_->setText(row, key, kMarkers[int(state)]);
        grid_->setCellColours(row, key, marksheet::colour::of(state));
      }
  }
}

QSet<QString> udeBTVH::leftOut(const QStringList& columns) const {
  QSet<QString> others = StudentListWindow::leftOut(columns);
  for (const auto& [unit, sheet] : units_) {
    QStringList ofUnit;
    for (const QString& column : columns)
      if (column.startsWith(unit)) ofUnit += column.mid(kCourseUnitCode);
    if (ofUnit.isEmpty()) continue;
    const Remarks notTaking = besideTakers(unit, students_);
    QHash<QString, grades::MarkLine> lines;
    for (const grades::MarkLine& line : sheet.lines())
      if (!notTaking.contains(line.student)) lines.insert(line.student, line);
    others |=
        QSet<QString>(notTaking.keyBegin(), notTaking.keyEnd()) | exams::notListedFor(ofUnit, unit, lines);
  }
  return others;
}

void udeBTVH::store(const QList<marksheet::EditedCell>& cells) {
  setChanged(false);
  safely([&] {
    QMap<QString, QList<grades::MarkEdit>> edits;
    for (const marksheet::EditedCell& cell : cells)
      edits[cell.column.left(kCourseUnitCode)].append(
          {studentAt(cell.row), cell.column.mid(kCourseUnitCode), grades::typedMark(cell.text)});
    bool computed = true;
    const auto seen = [this](const QString& unit, const grades::MarkEdit& edit) {
      const auto shown = std::ranges::find(units_, unit, &std::pair<QString, grades::UnitSheet>::first);
      return shown->second.stored(edit.student, edit.column);
    };
    const Replacing decided = askBeforeReplacing(
        [&](const Replacing& now) { computed = marksheet::storeSupplementaryMarks(edits, now, seen); });
    if (!decided.kept.isEmpty()) grid::Grid::refuse({});
    if (!computed) ShowErrorMsg("Kiểm tra lại công thức tính điểm của môn học này");
  });
  safely([this] { readMarks(); });
  showMarks();
}

void udeBTVH::listRetakes() {
  grid_->setEditable(false);  // cells are emptied that hold marks
  QSet<int> failing;
  for (const auto& [unit, sheet] : std::as_const(units_))
    for (const MarkColumn& column : sheet.columns()) {
      const QString key = unit + column.key;
      const bool isFinal = column.weight == grades::Lan::Final;
      grid_->setColumnVisible(key, isFinal);
      for (int row = 1; isFinal && row <= grid_->rowCount(); ++row) {
        if (hasPassed(sheet.line(studentAt(row)), column.key)) {
          marksheet::putMark(*grid_, row, key, {});
          grid_->setCode(row, key, "passed");
        }
        if (!grid_->code(row, key).isEmpty()) continue;
        failing += row;
        if (grid_->text(row, key) != "C") grid_->setCellColours(row, key, marksheet::colour::kLow);
      }
    }
  showOnly([&](int row) { return failing.contains(row); });
}
