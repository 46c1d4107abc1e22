#pragma once
#include "grid/grid.h"

namespace grid {

/// What is given to several rows at once leaves headings out, unless there are no other rows among them.
QList<int> withoutHeadings(const Grid& grid, QList<int> rows);

/// Lines that somebody pastes: whose they are, and whether they may go in. It only looks at the grid, as a
/// window does. Its steps:
/// 1. `beginAtCodes`: an examiner's list, pasted on the marks, begins with codes.
/// 2. `matchRows`: captions, headings, sums and notes at the end are left out.
/// 3. `findNamed`: lines that name their rows go there; the others stay in their order.
/// 4. `misplaced`: the first of these keeps everything out, with a word: a column that can't take its words,
///    unclear codes, an unclear blank, a heading, another's row, too many lines, shifted columns, somebody
///    whom the lines may lack.
/// 5. `edits`: each cell is taken or refused by itself.
struct Pasted {
  const Grid& grid;
  /// A line for each row, in which a text and the code of its item stand for each column.
  QList<QStringList> lines, codes = {};
  QStringList keys = {};     ///< of the rows that they were copied from
  QList<int> rows, columns;  ///< from the cursor on; once they are found, those of the lines
  std::function<QSet<QString>(const QStringList& columns)> leftOut = {};  ///< as `Grid::setLeftOut` has it
  mutable std::optional<QSet<QString>> lacked = {};                       ///< what it says, once it was asked
  std::function<bool(int row, int column)> mayEdit = {};  ///< whether the window takes changes there
  bool keepsAtBlanks = false;  ///< a list from elsewhere may know less than this one

  QList<int> owners = {};      ///< the rows that the lines name, 0 where none or several have the name
  QStringList ownerless = {};  ///< texts of last lines without a name, which are left out
  bool isScattered = false;    ///< the rows don't follow each other
  bool needsCodes = false;     ///< each line has to begin with one that is shown
  bool isUnclear = false;      ///< whether codes or marks stand there
  int unclearHeading = 0;      ///< the first whose blank may be that of a row below it

  void fillRows();                         ///< one copied cell goes into each
  void findRows(const QList<int>& shown);  ///< among all that are
  QString misplaced() const;               ///< why the lines can't be meant for these rows, or nothing
  /// The line brings the name or code of its row, or was copied there, so that nobody has to compare them.
  bool isNamed(qsizetype line) const;
  bool areNamed() const;  ///< all of them
  /// What each cell gets. `keeping` gets the rows where a blank could have taken something.
  QList<Grid::Edit> edits(QList<int>& keeping) const;
  QList<int> givenColumns() const;
  QList<int> unlisted() const;  ///< rows below the last line for which the list may have none
  QString namesOf(const QList<int>& rows) const;  ///< the first few, and how many others there are

 private:
  void dropLine(qsizetype line);
  QStringList textsOf(qsizetype column) const;
  qsizetype filledLines() const;
  bool hasAny(const QStringList& line, bool (*isOne)(const Column& about, const QString& text)) const;
  bool showPlaces() const;
  bool dropEnd();
  void matchRows();
  void findOwners(const QList<qsizetype>& telling, const QList<int>& among);
  void findNamed(const QList<int>& among);
  QString unfitColumn() const;
  QString unclearBlank() const;
  QString headingAbove() const;
  QString shiftedColumn() const;
  bool takesAny(int row, const QList<int>& given) const;
  const QSet<QString>& whoIsLeftOut() const;
  QString perhapsShifted() const;
  bool isRecord(int row) const { return grid.rowId(row) != 0 || !grid.rowKey(row).isEmpty(); }
  bool isLocked(int row, int column) const;
  bool tellsWhose(int row, int column) const;
  bool givesOtherName(int row, const QStringList& line) const;
  int codeColumn() const;
  bool areHidden(const QStringList& texts) const;
  void beginAtCodes();
  QStringList takeCaptions();
  QStringList shownCodes() const;
  void compareWithCodes(const QStringList& captions, bool hasMore);
  void moveToCodes(bool isHeaded);
  QString unclearCode() const;
  QString nameAt(int row, int column) const;
  QString nameOf(int row) const;
};

}  // namespace grid
