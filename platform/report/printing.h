#pragma once
#include <QList>
#include <QPageSize>

class QPrinter;

namespace report {

class Document;

/// The paper that a printer takes; all sizes are upright.
struct Supply {
  QList<QPageSize> sheets;
  QSize smallest, largest;  ///< in points; any size between them, too. Empty: no others
};

/// What a page goes on: a sheet of its own size, or the next larger one, in whose corner it then stands; one
/// that schools have, if there is such. Invalid when every sheet is too small. `page` is upright, in points.
QPageSize sheetFor(const QSizeF& page, const Supply& supply);

/// `Document::print`, to a printer that takes this paper.
void print(const Document& document, QPrinter& printer, const Supply& supply);

}  // namespace report
