#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <set>

#include "grid/private.h"
#include "system/savefile.h"

namespace grid {
namespace {

constexpr QLatin1String kKind("grid layout");
constexpr qint64 kLargestFile = 1 << 20;

struct StoredColumn {
  int number;  ///< in the grid
  int width;
  bool visible;
};
struct StoredLayout {
  std::vector<StoredColumn> columns;
  bool verticalLines = true;
};

/// The columns of a layout file in their order, without those that the grid no longer has; nothing when any
/// part of the file is not what `saveLayout` writes.
std::optional<StoredLayout> readLayout(const QString& path, const Grid& grid) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly) || file.size() > kLargestFile) return {};
  const QJsonObject layout = QJsonDocument::fromJson(file.readAll()).object();
  if (layout[QLatin1String("kind")] != kKind || !layout[QLatin1String("columns")].isArray()) return {};
  StoredLayout stored{.verticalLines = layout[QLatin1String("verticalLines")].toBool(true)};
  std::set<int> seen;
  for (const QJsonValue value : layout[QLatin1String("columns")].toArray()) {
    const QJsonObject column = value.toObject();
    const QJsonValue key = column[QLatin1String("key")], visible = column[QLatin1String("visible")];
    const int width = column[QLatin1String("width")].toInt(-1);
    if (!key.isString() || !visible.isBool() || width < 1 || width > 5000) return {};
    const int number = grid.column(key.toString());
    if (number && seen.insert(number).second) stored.columns.push_back({number, width, visible.toBool()});
  }
  return stored;
}

}  // namespace

void Grid::saveLayout(const QString& path) const {
  QJsonArray columns;
  for (const int number : d->table.order()) {
    const Column& column = d->table.column(number);
    columns.append(QJsonObject{{QStringLiteral("key"), column.key},
                               {QStringLiteral("width"), column.width},
                               {QStringLiteral("visible"), !column.hidden}});
  }
  const QJsonObject layout{{QStringLiteral("kind"), kKind},
                           {QStringLiteral("verticalLines"), d->view.verticalLines},
                           {QStringLiteral("columns"), columns}};
  sys::saveFile(path, [&](QIODevice& file) { file.write(QJsonDocument(layout).toJson()); });
}

bool Grid::loadLayout(const QString& path) {
  const auto layout = readLayout(path, *this);
  if (!layout) return false;
  QList<int> order;
  for (const StoredColumn& column : layout->columns) {
    order << column.number;
    d->table.changeColumn(column.number, [&column](ColumnData& stored) {
      stored.sized = stored.sized || stored.width != column.width;
      stored.width = column.width;
      stored.hidden = !column.visible;
    });
  }
  d->view.verticalLines = layout->verticalLines;
  setColumnOrder(order);
  return true;
}

}  // namespace grid
