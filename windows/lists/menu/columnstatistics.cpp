#include "windows/lists/menu/columnstatistics.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QVBoxLayout>
#include <numeric>

#include "grid/listing.h"
#include "widgets/combolist.h"
#include "windows/base/guarded.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/printing/showreport.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",     "TT",       35,  Cell::RowNumber, grid::Centred},
    {"value",   "Giá trị",  220, Cell::Text,      grid::Locked},
    {"rows",    "Số lượng", 80,  Cell::Number,    grid::Locked},
    {"percent", "Tỷ lệ %",  80,  Cell::Number,    grid::Locked, grid::Format("0.0")},
};
// clang-format on

constexpr int kMostBars = 15;
constexpr int kWidth = 900, kTitle = 40, kThickest = 40, kAllBars = 375;  // of the chart, in pixels

}  // namespace

Sheet_TK::Sheet_TK(grid::Grid& source, int column, bool mayPrint)
    : source_(source), values_(new grid::Grid), picture_(new QLabel) {
  setWindowTitle("Thống kê");
  ui::ComboItems columns;
  for (const int shown : shownColumns(source))
    columns.append({.text = QString(source.columnAt(shown).caption).replace('\n', ' '), .number = shown});
  auto* chooser = new ui::ComboList;
  chooser->setItems(columns);
  chooser->selectNumber(column);
  connect(chooser, &ui::ComboList::chosen, this, [this](const ui::ComboItem& item) { count(item.number); });
  values_->setColumns(kColumns);
  values_->setCopyAllowed(mayPrint);

  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
  if (mayPrint)
    connect(buttons->addButton("In danh sách kèm biểu đồ", QDialogButtonBox::ActionRole),
            &QPushButton::clicked, this, &Sheet_TK::print);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(chooser);
  layout->addWidget(values_, 1);
  layout->addWidget(picture_);
  layout->addWidget(buttons);
  resize(fontMetrics().averageCharWidth() * 90, fontMetrics().height() * 42);
  count(column);
}

void Sheet_TK::count(int column) {
  const QList<lists::ValueCount> counts = lists::countValues(source_, column);
  int total = 0;
  for (const lists::ValueCount& value : counts) total += value.rows;
  {
    const grid::Grid::Loading loading(*values_);
    values_->clear();
    for (const lists::ValueCount& value : counts) {
      const int row = values_->addRow();
      values_->setText(row, "value", value.text.isEmpty() ? QString("(trống)") : value.text);
      values_->setNumber(row, "rows", value.rows);
      values_->setNumber(row, "percent", 100.0 * value.rows / total);
    }
    values_->numberRows();
  }
  values_->setTitle(QString("%1: %2 dòng, %3 giá trị")
                        .arg(QString(source_.columnAt(column).caption).replace('\n', ' '))
                        .arg(total)
                        .arg(counts.size()));
  drawChart();
}

void Sheet_TK::drawChart() {
  // Of many values those that stand in the most rows, still in the order of the table.
  QList<int> bars(values_->rowCount());
  std::iota(bars.begin(), bars.end(), 1);
  QString title = values_->title();
  if (bars.size() > kMostBars) {
    std::ranges::stable_sort(bars, std::greater(), [&](int row) { return values_->number(row, "rows"); });
    bars.resize(kMostBars);
    std::ranges::sort(bars);
    title += QString(" (%1 giá trị nhiều nhất)").arg(kMostBars);
  }
  double most = 1;
  for (const int row : bars) most = std::max(most, values_->number(row, "rows"));
  const int line = std::min(kThickest, kAllBars / std::max(1, int(bars.size())));

  chart_ = QImage(kWidth, kTitle + line * int(bars.size()) + 5, QImage::Format_RGB32);
  chart_.fill(Qt::white);
  QPainter painter(&chart_);
  painter.setRenderHint(QPainter::Antialiasing);
  QFont font("Times New Roman");
  font.setPixelSize(18);
  painter.setFont(font);
  painter.drawText(QRect(0, 0, kWidth, kTitle), Qt::AlignCenter, title);
  int widest = 0;
  for (const int row : bars)
    widest = std::max(widest, painter.fontMetrics().horizontalAdvance(values_->text(row, "value")));
  const int captions = std::clamp(widest + 12, kWidth / 4, kWidth / 2), room = kWidth - captions - 90;
  int top = kTitle;
  for (const int row : bars) {
    const QString caption =
        painter.fontMetrics().elidedText(values_->text(row, "value"), Qt::ElideRight, captions - 10);
    painter.drawText(QRect(0, top, captions - 8, line), Qt::AlignRight | Qt::AlignVCenter, caption);
    const int length = std::max(1, int(room * values_->number(row, "rows") / most));
    painter.fillRect(captions, top + line / 6, length, line * 2 / 3, QColor(70, 120, 180));
    painter.drawText(QRect(captions + length + 8, top, 80, line), Qt::AlignLeft | Qt::AlignVCenter,
                     values_->text(row, "rows"));
    top += line;
  }
  painter.end();
  picture_->setPixmap(QPixmap::fromImage(chart_.scaledToWidth(640, Qt::SmoothTransformation)));
}

void Sheet_TK::print() {
  guarded("Sheet_TK-print", [&] {
    ShowReport(source_, {.rptHeaderCenter = source_.title(), .picture = chart_});
    accept();
  });
}
