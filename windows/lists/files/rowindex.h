#pragma once
#include <QHash>
#include <QSet>

#include "grid/grid.h"

namespace lists {

/// Lines of a list that are no records of their own: its sums and headings.
QSet<int> linesAside(const grid::Grid& list);

bool isBirthDate(const grid::Column& column);
/// The school's own, beside the code, and the web account. Students may get new ones, and teachers count them
/// with their own.
bool isStudentNumber(const grid::Column& column);
/// Brothers may have their mother's.
bool isIdentityCard(const grid::Column& column);
/// The class of people, which an import only compares.
bool isClass(const grid::Column& column);
/// Nothing where a part is missing, or some program has put the month before the day.
std::optional<bool> isSameBirthDate(const QString& one, const QString& other);
/// Whether day and month have changed places.
bool isTurnedDate(const QString& one, const QString& other);
/// Marks and running numbers are short, as some codes are.
bool isShortNumber(const QString& text);
/// The same for all ways to part a person's code or number: "26.0101.0004", also without its zeros. Behind
/// the number in the record that he left behind when he changed his major stands "_C".
QString personCodeForm(const QString& text);
/// Whether it can tell whose a row is, be it by its place.
bool tellsOwner(const grid::Column& column);

/// The rows of a list by what one of its columns says: a code, a name or a birth date, in whatever form other
/// programs write it.
class RowIndex {
 public:
  RowIndex(const grid::Grid& list, int column, const QSet<int>& aside);

  int columnNumber() const { return column_; }
  const grid::Column& column() const { return list_->columnAt(column_); }
  /// A name without accents may be that of several people.
  QList<int> rows(const QString& text) const;
  int size() const { return size_; }  ///< rows that have a text there
  /// Whether these are all codes of the list, each once, in any order.
  bool hasExactly(const QStringList& texts) const;

 private:
  QString formOf(const QString& text) const;

  const grid::Grid* list_;
  int column_, size_ = 0;
  QHash<QString, QList<int>> rows_;
  QHash<QString, QList<int>> plain_;  ///< by names without their accents
};

/// Of each column that tells whose the rows are, also of hidden ones: by codes and names, and by birth dates
/// among namesakes.
QList<RowIndex> rowIndexes(const grid::Grid& list);

}  // namespace lists
