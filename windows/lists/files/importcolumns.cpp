#include <QRegularExpression>

#include "windows/lists/files/clipimport.h"
#include "windows/lists/files/rowindex.h"

namespace lists {

namespace {

using Finding = const RowIndex* (*)(const QStringList& texts, const QList<RowIndex>& indexes);

/// Another class's codes look like those of the list.
const RowIndex* codesLike(const QStringList& texts, const QList<RowIndex>& indexes) {
  for (const RowIndex& index : indexes) {
    const auto isAlike = [&](const QString& text) { return index.hasFormOf(text); };
    if (2 * std::ranges::count_if(texts, isAlike) > texts.size()) return &index;
  }
  return nullptr;
}

/// So do its names, and those of new people.
const RowIndex* namesLike(const QStringList& texts, const QList<RowIndex>& indexes) {
  static const QRegularExpression name("^\\p{L}+(?: \\p{L}+)+$");
  const auto isAlike = [](const QString& text) { return name.match(text).hasMatch(); };
  const bool areApart = 10 * QSet(texts.begin(), texts.end()).size() >= 9 * texts.size();
  if (!areApart || 2 * std::ranges::count_if(texts, isAlike) <= texts.size()) return nullptr;
  const auto found =
      std::ranges::find_if(indexes, [](auto& index) { return isNameOfPerson(index.column()); });
  return found == indexes.end() ? nullptr : &*found;
}

/// Single words, of which a class has many.
bool areGivenNames(const QStringList& texts) {
  static const QRegularExpression word("^\\p{L}+$");
  const auto isWord = [](const QString& text) { return word.match(text).hasMatch(); };
  return 3 * QSet(texts.begin(), texts.end()).size() > texts.size() &&
         2 * std::ranges::count_if(texts, isWord) > texts.size();
}

class Columns {
 public:
  Columns(const QList<QStringList>& rows, const ColumnChoice& chosen, const grid::Grid& list)
      : records_(rows.mid(0, endOfRecords(rows))), indexes_(rowIndexes(list)), list_(list), chosen_(chosen) {
    for (const QStringList& row : rows) chosen_.resize(std::max(chosen_.size(), row.size()));
  }

  const ColumnChoice& chosen() const { return chosen_; }
  bool haveCodes() const {
    return std::ranges::any_of(chosen_, [&](auto& key) { return isCode(list_.columnAt(key)); });
  }
  /// Looks for those that tell by themselves, also where a heading says something else.
  void find(Finding finding) {
    for (qsizetype i = 0; i < chosen_.size(); ++i)
      if (const int column = list_.column(chosen_[i]); column == 0 || tellsOwner(list_.columnAt(column)))
        choose(i, 1, finding(textsOf(records_, i), indexes_));
  }
  void findHalvesOfNames(Finding finding) {
    for (qsizetype i = 1; i < chosen_.size(); ++i)
      if (chosen_[i - 1].isEmpty() && chosen_[i].isEmpty() && areGivenNames(textsOf(records_, i)))
        choose(i - 1, 2, finding(textsOf(records_, i - 1, 2), indexes_));
  }

 private:
  void choose(qsizetype first, qsizetype count, const RowIndex* index) {
    if (!index || chosen_.contains(index->column().key, Qt::CaseInsensitive)) return;
    for (qsizetype i = first; i < first + count; ++i) chosen_[i] = index->column().key;
  }

  const QList<QStringList> records_;
  const QList<RowIndex> indexes_;
  const grid::Grid& list_;
  ColumnChoice chosen_;
};

}  // namespace

ColumnChoice withOwners(const QList<QStringList>& rows, const ColumnChoice& columns,
                        const grid::Grid& destination) {
  Columns found(rows, columns, destination);
  found.find(&indexKnowing);
  found.findHalvesOfNames(&indexKnowing);
  found.find(&codesLike);
  if (found.haveCodes()) return found.chosen();
  found.findHalvesOfNames(&namesLike);
  found.find(&namesLike);
  return found.chosen();
}

}  // namespace lists
