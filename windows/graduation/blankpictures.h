#pragma once
#include <QSizeF>

class QPainter;

// What the designer can lay under the fields. One unit of the painter is a millimetre.

namespace graduation {

void paintMillimetreGrid(QPainter& painter, QSizeF sheet);

enum class StockBlank : quint8 { University, College, Defence, Sports };
/// A sketch of a usual blank, as large as `kStandardSheet`, with its gaps where the standard fields lie.
void paintStockBlank(QPainter& painter, StockBlank blank);

}  // namespace graduation
