#pragma once
#include "grid/grid.h"
#include "report/control.h"
#include "reportlib/core/reporttemplate.h"

/// A grid's columns and rows on paper: as they stand on the screen, hidden ones left out, with merged cells,
/// caption groups, colours and letters of the cells. Texts too long for their cell take more lines, captions
/// too long for their column stand upright, and where many columns share the paper the letters get smaller.
///
/// A table that keeps its own size has several parts: the rows with as many columns as the paper has room
/// for, then the same rows with the next ones, each part behind the first columns.
class GridTable {
 public:
  /// `splitNames`: the column "HOTEN" shows family and given names apart.
  GridTable(const grid::Grid& grid, const ReportTemplate& layout, bool splitNames);

  /// Narrower than this part of their widths on the screen, columns get their room by what they hold.
  static constexpr double kTight = 0.6;

  int naturalWidth() const { return naturalWidth_; }  ///< in twips; 0 without a visible column
  /// With the smallest letters, and each column as narrow as its texts allow.
  int leastWidth() const;
  /// The columns at the left that tell whose a row is; 0 when no name stands among the first few.
  int columnsUpToName() const;
  void setWidth(int width);  ///< of the paper's printable part

  int partCount() const { return int(parts_.size()); }
  int part() const { return part_; }
  void beginPart(int part);  ///< its headings and rows are the next to be added

  void addHeadings(report::Section& section) const;
  /// Goes to the next visible row, with the ones below it that a merged cell ties to it, and the last
  /// person's with the sums and notes below him: signatures under these alone could belong to any list. False
  /// after the last.
  bool next();
  /// Rows that are tied together stay on one page, unless they would fill more than half of it. Then only
  /// those are added for which the rest of the page has `room`, and `next` stays at the others. What a merged
  /// cell says stands in each part.
  void addRows(report::Section& section, int room, int page);
  /// How many headings of the outline follow each other from the row that `next` went to.
  int headingsAhead() const;

  /// Letters as in the rows.
  report::Font font() const;

 private:
  struct Column {
    int number;  ///< in the grid; 0 for the notes
    int place;   ///< among all columns that are printed
    int left, width;
    QString key;  ///< in capitals
    grid::Cell kind;
  };
  struct Row {
    int number;
    bool shown;
    int top = 0, height = 0;
  };
  struct Place {
    int column, row;  ///< in `columns_` and in the rows that are printed together
    int columns = 1, rows = 1;
  };

  struct PlacedCell {
    report::Control control;
    Place place;
  };

  struct Need {
    int least, whole;  ///< for texts on two lines, and on one
  };

  bool isForSigning(const Column& column) const;
  Need needOf(const Column& column) const;
  bool shareByNeed();
  QString textOf(int row, const Column& column) const;
  report::Control cellAt(int row, const Column& column) const;
  std::vector<Place> placesOf(const std::vector<Row>& rows) const;
  std::vector<Place> placesOfHeading(int row) const;
  int widthOfGroupFrom(int first) const;
  void split();
  std::vector<Row> repeatedRows() const;
  std::vector<PlacedCell> layOut(std::vector<Row>& rows) const;
  void addCell(report::Section& section, report::Control cell, const Column& column, int row) const;
  report::Control heading(const QString& caption, const Column& first, const Column& last,
                          bool upright) const;
  report::Font headingFont() const;
  bool isPerson(int row) const;

  const grid::Grid& grid_;
  const ReportTemplate& layout_;
  const bool splitNames_;
  std::vector<Column> all_;
  std::vector<std::pair<int, int>> parts_;  ///< their first column, and the one behind their last
  int part_ = 0;
  int repeated_ = 0;             ///< first columns that each part has
  int width_ = 0;                ///< of the paper
  std::vector<Column> columns_;  ///< of the part
  int numbers_ = 0;              ///< the visible column with row numbers
  int lastPerson_ = 0;           ///< the last visible row that is no sum or note
  int naturalWidth_ = 0;
  int givenName_;
  double letters_ = 1;        ///< how much smaller than on the screen
  int first_ = 0, last_ = 0;  ///< rows that are tied together
  int done_ = 0;              ///< the last of them that was added
};
