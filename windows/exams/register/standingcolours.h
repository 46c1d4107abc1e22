#pragma once
#include <QColor>

#include "rules/exams/register/eligibility.h"

namespace exams {

/// As the legend `frmGhiChu` explains them; the normal course has none.
inline QColor colourOf(Standing standing) {
  constexpr QRgb kColours[] = {0xc0c0c0, 0x8080ff, 0xf4cf9c, 0xbccff9, 0xd8abe0};
  return standing == Standing::Normal ? QColor() : QColor(kColours[int(standing)]);
}

inline const QString kRestudyPaidQuestion = "Đã nộp lệ phí học lại học phần này. Chắc chắn xóa không?";

}  // namespace exams
