#include "grid/answer.h"

#include <QApplication>

#include "grid/forms.h"
#include "grid/grid.h"

namespace grid {

QString complaint(Refusal refusal, const Column& column) {
  switch (refusal) {
    case Refusal::Locked:
      return Grid::tr("Ô này không nhập được");
    case Refusal::TooLong:
      return Grid::tr("Chỉ ghi được %1 ký tự").arg(column.maxLength);
    case Refusal::Ambiguous:
      return Grid::tr("Nhiều mục có tên này, hãy nhập mã");
    case Refusal::BadText:
      if (column.kind == Cell::Number)
        return holdsInteger(column) ? Grid::tr("Cần nhập một số nguyên") : Grid::tr("Cần nhập một số");
      if (column.kind == Cell::Date) return Grid::tr("Ngày không hợp lệ, cần nhập dạng ngày/tháng/năm");
      [[fallthrough]];
    default:
      return Grid::tr("Giá trị không hợp lệ");
  }
}

bool Answer::say(const QString& word, bool refuses) {
  if (!awaited_ || (!refuses && !awaited_->row)) return false;
  const QWidget* above = QApplication::activeModalWidget();
  if (above && !above->isAncestorOf(awaited_->grid)) return false;
  if (refuses) awaited_->refusal = Refusal::ByWindow;
  if (awaited_->word.value_or(QString()).isEmpty())
    awaited_->word = word;
  else if (!awaited_->word->contains(word))
    *awaited_->word += u'\n' + word;
  return true;
}

void Answer::userWrites(const Row& row, int column, const QString& text) {
  if (awaited_ && awaited_->row == &row && awaited_->column == column) awaited_->written = text;
}

void Answer::windowWrites(const Row& row, int column) {
  if (awaited_ && awaited_->row == &row && awaited_->column == column)
    awaited_->shown = awaited_->refusal != Refusal::None;
}

void Answer::rowGoes(const Row& row) {
  if (awaited_ && awaited_->row == &row) awaited_->row = nullptr;
}

}  // namespace grid
