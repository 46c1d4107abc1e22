#pragma once
#include <QColor>
#include <QHash>
#include <QList>
#include <functional>
#include <optional>

// What every statistic gives: an outline of rows with counts under named columns.

namespace statistics {

namespace tint {
inline constexpr QColor kBlue(188, 207, 249), kGreen(128, 255, 128), kMagenta(255, 0, 255), kRed(255, 0, 0),
    kSalmon(240, 158, 159), kPeach(255, 224, 192), kGrey(224, 224, 224), kSteel(159, 185, 226);
}

struct TableColumn {
  enum class Kind : quint8 { Text, Serial, Count, Share, Divider };
  QString key, caption;
  int width = 60;
  Kind kind = Kind::Count;
  QColor tint;
  QString part, whole;  ///< of a share: keys of the two counts
  QString format;
};
TableColumn textColumn(const QString& key, const QString& caption, int width);
TableColumn serialColumn(const QString& key, const QString& caption = "TT");
TableColumn countColumn(const QString& key, const QString& caption, QColor tint = {}, int width = 70);
TableColumn shareColumn(const QString& key, const QString& caption, const QString& part, const QString& whole,
                        const QString& format, QColor tint = {});
TableColumn divider(const QString& key);

/// Counts by the keys of their columns; a cell without one stays empty.
using Counts = QHash<QString, int>;
void add(Counts& to, const Counts& more);

struct TableRow {
  int level = 0;  ///< 0, 16, 32 ...; a row heads those of higher levels that follow it
  QString key;
  QHash<QString, QString> texts;
  Counts counts;
  QColor tint;  ///< headings and sums have one
  QColor ink;
  bool bold = false;
  bool folded = false;            ///< what it heads is shown on demand
  QHash<QString, QColor> marked;  ///< cells that stand out
  /// Of a folded row: makes the rows that it heads when they are asked for, as most never are.
  std::function<QList<TableRow>()> details;

  /// A count, or a share in per cent; nothing where its base is 0.
  std::optional<double> figure(const TableColumn& column) const;
};

struct Table {
  QString title;
  QList<TableColumn> columns;
  QList<TableRow> rows;
  int namingColumns = 0;  ///< stay in sight while a wide table is scrolled

  /// Adds the counts of every row into the rows that head it, and gives the sum of all.
  Counts sumIntoHeadings();
  /// The row "Tổng cộng", named in that column.
  void addTotal(const QString& column, const Counts& counts, QColor tint);
};

}  // namespace statistics
