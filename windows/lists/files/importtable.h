#pragma once
#include "windows/lists/files/importclues.h"
#include "windows/lists/files/tablenumbers.h"

namespace lists {

bool hasColumn(const grid::Grid& list, const std::function<bool(const grid::Column&)>& which);

/// An imported table beside its list: what each line is, and whom it names there.
class ImportedTable {
 protected:
  /// `firstIsCode` makes a code of the first column, if there is none.
  ImportedTable(const QList<QStringList>& rows, const ColumnChoice& chosen, const grid::Grid& list,
                bool firstIsCode);

  enum class Line : quint8 { Blank, Heading, Sum, Remark, Record };
  /// Whom the codes and the name of a line mean in the list.
  struct Named {
    QString code, name;  ///< as the line has them
    QList<int> byCode, byNumber, byName;
    bool contradicts = false;  ///< two codes are those of two rows
  };

  QString cell(qsizetype row, qsizetype column) const { return rows_[row].value(column).simplified(); }
  QString textOf(qsizetype row, const QList<Clue>& clues) const {
    return clues.isEmpty() ? QString() : fedText(rows_[row], clues[0].feed).simplified();
  }
  bool isFed(const QList<Clue>& clues) const {
    return !clues.isEmpty() &&
           std::ranges::any_of(feeds_, [&](auto& feed) { return feed.to == clues[0].index.columnNumber(); });
  }

  bool isNumbered(qsizetype row) const {
    if (clues_.numbers < 0) return false;
    const QString number = cell(row, clues_.numbers);
    return !number.isEmpty() && number[0].isDigit();
  }
  qsizetype filledCells(qsizetype row) const;
  bool hasValue(qsizetype row) const;
  bool isFollowing(qsizetype row) const {
    return row == 0 || lines_[row - 1] == Line::Heading || lines_[row - 1] == Line::Record;
  }
  Target remark(qsizetype row) const;
  std::optional<bool> isBornAlike(int listed, qsizetype row) const;
  /// The list has names or codes, and the lines have none.
  bool needsPlaces() const {
    return clues_.nameNobody() &&
           hasColumn(list_, [](const auto& column) { return column.names != grid::RowName::None; });
  }

  const QList<QStringList>& rows_;
  const ColumnChoice& chosen_;
  const grid::Grid& list_;
  const QList<Feed> feeds_;
  const QSet<int> aside_;
  const Headings headings_;
  const TableNumbers numbers_;
  Clues clues_;
  qsizetype width_ = 0;  ///< cells that the fullest line has
  QList<Named> named_;
  QList<Line> lines_;

 private:
  void noteAside();
  void noteWidth();
  QString asideForm(const std::function<QString(const Feed&)>& textOf) const;
  Named named(qsizetype row) const;
  void noteBrothers();
  Line classify(qsizetype row) const;
  void notePeopleBetween();

  QSet<QString> asideForms_;  ///< of the list's own headings and sums
};

}  // namespace lists
