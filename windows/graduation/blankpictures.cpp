#include "windows/graduation/blankpictures.h"

#include <QPainter>

#include "rules/graduation/blankfields.h"

namespace graduation {
namespace {

// clang-format off
/// In the order of `StockBlank`.
constexpr struct {
  const char *title, *titleE;
  QRgb paper, ink;
} kBlanks[] = {
    {"BẰNG CỬ NHÂN",                  "THE DEGREE OF BACHELOR",        0xfffbea, 0xb3261e},
    {"BẰNG TỐT NGHIỆP CAO ĐẲNG",      "ADVANCED DIPLOMA",              0xfffdf4, 0x1f4e9c},
    {"CHỨNG CHỈ GIÁO DỤC QUỐC PHÒNG", "DEFENCE EDUCATION CERTIFICATE", 0xf5fbf1, 0x2e6b30},
    {"CHỨNG CHỈ GIÁO DỤC THỂ CHẤT",   "PHYSICAL EDUCATION CERTIFICATE", 0xf3faff, 0x0b7285},
};

/// The printed words, by the field that follows them.
constexpr std::pair<int, const char*> kCaptions[] = {
    {23, "Major:"},          {4, "Ngành:"},    {48, "Speciality:"},   {47, "Chuyên ngành:"},
    {24, "Upon:"},           {7, "Cho:"},      {25, "Date of birth:"}, {8, "Ngày sinh:"},
    {17, "Giới tính:"},      {33, "Classification:"}, {5, "Xếp loại:"}, {31, "Mode of study:"},
    {3, "Hình thức đào tạo:"}, {38, "Từ"},     {41, "đến"},           {10, "ngày"},
    {16, "tháng"},           {0, "năm"},       {12, "Số hiệu:"},      {13, "Số vào sổ:"},
    {35, "Reg. No:"},        {44, "ngày"},
};
// clang-format on

/// Letters are laid out in tenths of a millimetre, since fonts come in whole units.
void write(QPainter& painter, const QRectF& room, Qt::Alignment align, const QString& text, double height,
           bool bold = false) {
  QFont font(BlankField().font);
  font.setPixelSize(qRound(height * 10));
  font.setBold(bold);
  painter.save();
  painter.scale(0.1, 0.1);
  painter.setFont(font);
  painter.drawText(QRectF(room.topLeft() * 10, room.size() * 10), int(align), text);
  painter.restore();
}

}  // namespace

void paintMillimetreGrid(QPainter& painter, QSizeF sheet) {
  for (int at = 0; at <= std::max(sheet.width(), sheet.height()); at += 5) {
    painter.setPen(QPen(QColor(at % 10 == 0 ? 0xb8c7d9 : 0xe2e9f1), 0));
    if (at <= sheet.width()) painter.drawLine(QLineF(at, 0, at, sheet.height()));
    if (at <= sheet.height()) painter.drawLine(QLineF(0, at, sheet.width(), at));
  }
}

void paintStockBlank(QPainter& painter, StockBlank which) {
  const auto& blank = kBlanks[int(which)];
  const QRectF sheet({}, kStandardSheet);
  const double half = sheet.width() / 2;
  painter.fillRect(sheet, QColor(blank.paper));
  for (const auto& [inset, weight] : {std::pair(2.5, 1.0), {4.2, 0.25}}) {
    painter.setPen(QPen(QColor(blank.ink), weight));
    painter.drawRect(sheet.adjusted(inset, inset, -inset, -inset));
  }
  write(painter, {0, 32, half, 12}, Qt::AlignCenter, blank.titleE, 5.6, true);
  write(painter, {half, 32, half, 12}, Qt::AlignCenter, blank.title, 5.6, true);
  painter.setPen(QColor(0x444444));
  write(painter, {0, 8, half, 8}, Qt::AlignCenter, "SOCIALIST REPUBLIC OF VIETNAM", 4.2, true);
  write(painter, {half, 8, half, 8}, Qt::AlignCenter, "CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", 4.2, true);
  const BlankFields fields = standardFields();
  for (const auto& [index, caption] : kCaptions) {
    const QRectF& gap = fields[index].place;
    write(painter, {gap.left() - 51, gap.top(), 50, gap.height()}, Qt::AlignRight | Qt::AlignTop, caption, 4);
  }
}

}  // namespace graduation
