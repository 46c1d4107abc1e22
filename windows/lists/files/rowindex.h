#pragma once
#include <QHash>
#include <QSet>

#include "grid/grid.h"

namespace lists {

/// Lines of a list that are no records of their own: its sums and headings.
QSet<int> linesAside(const grid::Grid& list);

bool isBirthDate(const grid::Column& column);
/// Whether it can tell whose a row is, be it by its place.
bool tellsOwner(const grid::Column& column);

/// The rows of a list by what one of its columns says: a code, a name or a birth date, in whatever form other
/// programs write it.
class RowIndex {
 public:
  RowIndex(const grid::Grid& list, int column, const QSet<int>& aside);

  const grid::Column& column() const { return list_->columnAt(column_); }
  QList<int> rows(const QString& text) const;
  bool hasFormOf(const QString& code) const;  ///< digits and letters stand where one of its codes has them
  int size() const { return size_; }          ///< rows that have a text there

 private:
  QString formOf(const QString& text) const;

  const grid::Grid* list_;
  int column_, size_ = 0;
  QHash<QString, QList<int>> rows_;
  QSet<QString> codeForms_;
};

/// Of each shown column that tells whose the rows are: by codes and names, and by birth dates among
/// namesakes.
QList<RowIndex> rowIndexes(const grid::Grid& list);

/// The texts of an imported column, or of two that have the halves of names; of long files only the first.
QStringList textsOf(const QList<QStringList>& rows, qsizetype column, qsizetype columns = 1);

/// The index that knows at least half of the texts, or nothing. A short number may be anything.
const RowIndex* indexKnowing(const QStringList& texts, const QList<RowIndex>& indexes);

/// What stands under a list or between its rows, in place of a name or code: "Tổng số: 19", "Người lập".
bool isRemark(const QString& text);
/// The place of the first imported row under the list, where its sums begin, or who signed it.
qsizetype endOfRecords(const QList<QStringList>& rows);

}  // namespace lists
