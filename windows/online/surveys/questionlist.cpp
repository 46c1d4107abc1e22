#include "windows/online/surveys/questionlist.h"

#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "windows/base/listfonts.h"
#include "windows/lists/headingrows.h"
#include "windows/online/colours.h"

using grid::Cell;

namespace surveys {
namespace {

int addLine(grid::Grid& grid, const Question& question, int level, const QString& text) {
  const int row = grid.addRow(QString::number(question.number));
  grid.setRowLevel(row, level);
  grid.setText(row, "noidungTL", text);
  grid.fitRow(row);
  return row;
}

void addQuestion(grid::Grid& grid, const Question& question, int place, const QColor& colour) {
  const int row = addLine(grid, question, grid::Heading, question.details);
  grid.setRowColours(row, colour);
  grid.setRowFont(row, listFont(ListFont::Heading));
  grid.setText(row, "stt", QString::number(place));
  grid.setText(row, "ma", QString::number(question.number));
  grid.setText(row, "nhom", question.text);
  grid.fitRow(row);
}

void addTally(grid::Grid& grid, const Question& question, const Answer& answer, const Tally& tally) {
  const int row = addLine(grid, question, grid::Group1, answer.text);
  if (tally.total > 0) grid.setNumber(row, "Ts", tally.total);
  if (tally.chosen > 0) {
    grid.setNumber(row, "chon", tally.chosen);
    grid.setNumber(row, "Ptram", 100.0 * tally.chosen / tally.total);
  }
  for (const QString& text : tally.texts)
    grid.setRowColours(addLine(grid, question, grid::Group2, "     - " + text), {}, Qt::red);
}

}  // namespace

QList<grid::Column> questionColumns() {
  // clang-format off
  return {
      {"stt",       "Stt",                       45,  Cell::Text, grid::Locked, grid::Centred},
      {"ma",        "Mã Câu hỏi",                50,  Cell::Text, grid::Locked, grid::Centred},
      {"nhom",      "Câu hỏi",                   190, Cell::Text, grid::Locked},
      {"noidungTL", "Nội dung chi tiết/Trả lời", 230, Cell::Text, grid::Locked, grid::Back(215, 235, 250)},
  };
  // clang-format on
}

QList<grid::Column> resultColumns() {
  // clang-format off
  return questionColumns() + QList<grid::Column>{
      {"Ts",    "Tổng số", 45, Cell::Number, grid::Locked, grid::Centred},
      {"chon",  "Số chọn", 45, Cell::Number, grid::Locked, grid::Centred},
      {"Ptram", " Tỷ lệ%", 55, Cell::Number, grid::Locked, grid::Centred, grid::Format("0.00"), grid::Back(255, 224, 192)},
  };
  // clang-format on
}

void showQuestions(grid::Grid& grid, const QList<Question>& questions, const QString& title) {
  const grid::Grid::Loading loading(grid);
  grid.clear();
  grid.setTitle(title);
  for (int place = 0; const Question& question : questions) {
    addQuestion(grid, question, ++place, kHeadingRow);
    if (question.kind == Kind::Opinion) continue;
    for (const Answer& answer : question.answers) {
      const int row = addLine(grid, question, grid::Group1, answer.text);
      if (answer.isOther) grid.setCellColours(row, "noidungTL", online::kMarked);
    }
  }
}

void showBank(grid::Grid& grid, const ui::ComboItem& group) {
  showQuestions(grid, LoadNganHangCauHoi(group.key), "NGÂN HÀNG CÂU HỎI: " + group.text.toUpper());
}

int currentQuestion(const grid::Grid& grid) {
  const int row = grid.currentRow();
  return row > 0 && grid.rowLevel(row) == grid::Heading ? grid.rowKey(row).toInt() : 0;
}

void ShowKetQuaKhaoSat(grid::Grid& grid, int round, const QString& teacher, const QString& section) {
  const grid::Grid::Loading loading(grid);
  grid.clear();
  grid.setTitle(roundName(round) + (section.isEmpty() ? QString() : " - " + GetTenLopHP(section)) +
                (teacher.isEmpty() ? QString() : "\nGV: " + GetHoTenGV(teacher)));
  for (int place = 0; const auto& [question, tallies, opinions] : resultsOf(round, teacher, section)) {
    addQuestion(grid, question, ++place, question.kind == Kind::Opinion ? online::kPink : kHighlight);
    for (int answer = 0; answer < tallies.size(); ++answer)
      addTally(grid, question, question.answers[answer], tallies[answer]);
    for (int number = 0; const QString& opinion : opinions)
      grid.setText(addLine(grid, question, grid::Group1, opinion), "ma", QString::number(++number));
  }
}

}  // namespace surveys
