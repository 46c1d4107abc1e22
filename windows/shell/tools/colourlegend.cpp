#include "windows/shell/tools/colourlegend.h"

#include <QFormLayout>
#include <QLabel>

namespace {

constexpr struct {
  const char* meaning;
  QRgb colour;
} kLegend[] = {
    {"Học lần 1", 0xffffff}, {"Học lại", 0xbccff9},  {"Thi lại", 0xd8abe0}, {"Cấm thi", 0xf4cf9c},
    {"Chưa thi", 0x8080ff},  {"Miễn thi", 0xc0c0c0}, {"Lưu trữ", 0xffff00},
};

}  // namespace

frmGhiChu::frmGhiChu() {
  setWindowTitle("Ghi chú");
  setMinimumWidth(fontMetrics().averageCharWidth() * 36);  // for the title beside the frame's buttons
  auto* layout = new QFormLayout(this);
  for (const auto& entry : kLegend) {
    auto* sample = new QLabel;
    sample->setFixedSize(fontMetrics().averageCharWidth() * 8, fontMetrics().height());
    sample->setFrameShape(QFrame::Box);
    sample->setAutoFillBackground(true);
    sample->setPalette(QPalette(QColor(entry.colour)));
    layout->addRow(sample, new QLabel(entry.meaning));
  }
}
