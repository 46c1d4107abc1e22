#include "program/shell/frmghichu.h"

#include <QFormLayout>
#include <QLabel>

namespace {

constexpr struct {
  const char* meaning;
  QRgb colour;
} kLegend[] = {
    {"Học lần 1", 0xffffff}, {"Học lại", 0xbccff9},  {"Thi lại", 0xd8abe0}, {"Cấm thi", 0xf09e9f},
    {"Chưa thi", 0xffe0c0},  {"Miễn thi", 0x80ff80}, {"Lưu trữ", 0xe0e0e0},
};

}  // namespace

frmGhiChu::frmGhiChu() {
  setWindowTitle("Ghi chú");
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
