#pragma once
#include <QRectF>
#include <QString>
#include <array>

// The fields that can be placed on a pre-printed blank. Their numbers are those of the printer's texts
// (blanktexts.h).

namespace graduation {

constexpr int kBlankFields = 50;

struct BlankField {
  QRectF place;  ///< in millimetres from the sheet's corner
  QString font = "Times New Roman";
  double size = 12;  ///< points
  bool bold = false, italic = false, capitals = false;
  bool printed = true;
  Qt::Alignment align = Qt::AlignLeft;  ///< as stored; the designer shows it and leaves it alone

  bool operator==(const BlankField&) const = default;
};
using BlankFields = std::array<BlankField, kBlankFields>;

/// What stands in a field while it is designed: "Họ Và Tên", "dd VS".
QString designerText(int index);

/// Where a new blank begins: a sheet of two halves, English at the left and Vietnamese at the right, with the
/// fields that few blanks have along the lower edge, not printed.
constexpr QSizeF kStandardSheet(250, 170);
BlankFields standardFields();

}  // namespace graduation
