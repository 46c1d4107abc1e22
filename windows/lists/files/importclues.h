#pragma once
#include "windows/lists/files/clipimport.h"
#include "windows/lists/files/rowindex.h"

namespace lists {

/// An imported column, or both halves of people's names, that tells by a column of the list whose lines are.
struct Clue {
  Feed feed;
  RowIndex index;
  bool isSure;  ///< half of its texts are in the list, or half of the list is in it
};

/// All that tell: the columns that have most of their texts in the list, or else the chosen ones. What was
/// chosen for names, or for codes that are typed, comes first.
struct Clues {
  QList<Clue> codes, names, births;
  QList<Clue> studentNumbers;  ///< at most one, in which some are those of the list; or else identity cards
  qsizetype numbers = -1;      ///< the imported column that counts the lines

  Clues(const QList<QStringList>& rows, const ColumnChoice& chosen, const grid::Grid& list);
  bool nameNobody() const { return codes.isEmpty() && names.isEmpty() && studentNumbers.isEmpty(); }
};

/// What an imported column has, without blank cells.
QStringList textsOf(const QList<QStringList>& rows, const Feed& feed);

}  // namespace lists
