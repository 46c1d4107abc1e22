#include "grid/picturecolumn.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QMimeData>

namespace grid {
namespace {

/// Pixels that are kept of a picture's longer side: more than a cell prints.
constexpr int kLargest = 600;

/// A copied picture, or a copied file that holds one.
QImage copiedPicture() {
  const QClipboard* clipboard = QGuiApplication::clipboard();
  QImage picture = clipboard->image();
  if (const QMimeData* data = clipboard->mimeData(); picture.isNull() && data && data->hasUrls())
    picture.load(data->urls().value(0).toLocalFile());
  if (std::max(picture.width(), picture.height()) <= kLargest) return picture;
  return picture.scaled(kLargest, kLargest, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}

}  // namespace

PictureColumn::PictureColumn(Grid& grid, const QString& column)
    : QObject(&grid), grid_(grid), column_(column) {
  grid.installEventFilter(this);
}

const PictureColumn* PictureColumn::of(const Grid& grid) {
  return grid.findChild<const PictureColumn*>(QString(), Qt::FindDirectChildrenOnly);
}

QImage PictureColumn::at(int row, int column) const {
  return column == grid_.column(column_) ? pictures_.value(grid_.rowKey(row)) : QImage();
}

bool PictureColumn::eventFilter(QObject*, QEvent* event) {
  if (event->type() != QEvent::KeyPress || grid_.currentRow() == 0 ||
      grid_.currentColumn() != grid_.column(column_))
    return false;
  const auto* key = static_cast<QKeyEvent*>(event);
  const QString row = grid_.rowKey(grid_.currentRow());
  if (key->matches(QKeySequence::Delete) && !(key->modifiers() & Qt::KeypadModifier))
    pictures_.remove(row);
  else if (!key->matches(QKeySequence::Paste))
    return false;
  else if (const QImage picture = copiedPicture(); !picture.isNull())
    pictures_[row] = picture;
  grid_.viewport()->update();
  return true;
}

}  // namespace grid
