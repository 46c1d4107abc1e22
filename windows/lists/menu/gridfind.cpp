#include "windows/lists/menu/gridfind.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>

#include "windows/lists/menu/gridactions.h"

GridFind::GridFind(grid::Grid& grid)
    : QDialog(&grid),
      grid_(&grid),
      text_(new QLineEdit),
      exact_(new QCheckBox("Phân biệt dấu và chữ hoa")),
      answer_(new QLabel) {
  setWindowTitle("Tìm trong lưới");
  setAttribute(Qt::WA_DeleteOnClose);
  text_->setObjectName("text");
  auto* next = new QPushButton("Tìm tiếp");
  auto* close = new QPushButton("Đóng");
  next->setDefault(true);
  connect(next, &QPushButton::clicked, this, &GridFind::findNext);
  connect(close, &QPushButton::clicked, this, &QWidget::close);

  auto* layout = new QGridLayout(this);
  layout->addWidget(text_, 0, 0);
  layout->addWidget(next, 0, 1);
  layout->addWidget(exact_, 1, 0);
  layout->addWidget(close, 1, 1);
  layout->addWidget(answer_, 2, 0, 1, 2);
  text_->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
  // In the lower right corner, as names stand at the left.
  adjustSize();
  const QWidget& list = *grid.viewport();
  const QPoint corner = list.mapToGlobal(list.rect().bottomRight()) -
                        QPoint(width(), height() + style()->pixelMetric(QStyle::PM_TitleBarHeight));
  const QPoint least = grid.screen()->availableGeometry().topLeft();
  move(std::max(corner.x(), least.x()), std::max(corner.y(), least.y()));
}

void GridFind::findNext() {
  if (!grid_) return;
  const lists::CellPlace place = lists::findText(*grid_, text_->text(), exact_->isChecked());
  answer_->setText(place.row == 0 ? "Không tìm thấy." : QString());
  if (place.row != 0) grid_->setCurrentCell(place.row, place.column);
}
