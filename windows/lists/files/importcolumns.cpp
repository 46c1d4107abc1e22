#include <QRegularExpression>

#include "windows/lists/files/clipimport.h"
#include "windows/lists/files/rowindex.h"

namespace lists {

namespace {

bool areApart(const QStringList& texts) {
  return 10 * QSet(texts.begin(), texts.end()).size() >= 9 * texts.size();
}

/// Another class's codes and names, or those of new people, look like those of the list.
const RowIndex* indexLike(const QStringList& texts, const QList<RowIndex>& indexes) {
  static const QRegularExpression name("^\\p{L}+(?: \\p{L}+)+$");
  if (!areApart(texts)) return nullptr;
  for (const RowIndex& index : indexes) {
    const auto isAlike = [&](const QString& text) {
      return isNameOfPerson(index.column()) ? name.match(text).hasMatch() : index.hasFormOf(text);
    };
    if (2 * std::ranges::count_if(texts, isAlike) > texts.size()) return &index;
  }
  return nullptr;
}

/// Single words, of which a class has many.
bool areGivenNames(const QStringList& texts) {
  static const QRegularExpression word("^\\p{L}+$");
  const auto isWord = [](const QString& text) { return word.match(text).hasMatch(); };
  return 2 * QSet(texts.begin(), texts.end()).size() > texts.size() &&
         2 * std::ranges::count_if(texts, isWord) > texts.size();
}

}  // namespace

ColumnChoice withOwners(const QList<QStringList>& rows, ColumnChoice columns, const grid::Grid& destination) {
  for (const QStringList& row : rows) columns.resize(std::max(columns.size(), row.size()));
  const QList<RowIndex> indexes = rowIndexes(destination);
  const auto isFree = [&](const RowIndex* index) {
    return index && !columns.contains(index->column().key, Qt::CaseInsensitive);
  };
  const auto mayTell = [&](const QString& key) {
    const int chosen = destination.column(key);
    return chosen == 0 || tellsOwner(destination.columnAt(chosen));
  };
  for (qsizetype i = 0; i < columns.size(); ++i)
    if (const RowIndex* index = mayTell(columns[i]) ? indexKnowing(textsOf(rows, i), indexes) : nullptr;
        isFree(index))
      columns[i] = index->column().key;
  // What is left may be names in two columns, and people who aren't here.
  for (qsizetype i = 1; i < columns.size(); ++i) {
    if (!columns[i - 1].isEmpty() || !columns[i].isEmpty()) continue;
    const QStringList given = textsOf(rows, i), whole = textsOf(rows, i - 1, 2);
    const RowIndex* index = indexKnowing(whole, indexes);
    if (!index && areGivenNames(given)) index = indexLike(whole, indexes);
    if (isFree(index) && isNameOfPerson(index->column())) columns[i - 1] = columns[i] = index->column().key;
  }
  for (qsizetype i = 0; i < columns.size(); ++i)
    if (const RowIndex* index = columns[i].isEmpty() ? indexLike(textsOf(rows, i), indexes) : nullptr;
        isFree(index))
      columns[i] = index->column().key;
  return columns;
}

}  // namespace lists
