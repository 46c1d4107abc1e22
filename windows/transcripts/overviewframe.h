#pragma once
#include "reportlib/core/sheetreport.h"
#include "rules/transcripts/figures.h"
#include "windows/shared/students/studentlistwindow.h"

class QLineEdit;
class QSpinBox;

namespace transcripts {

/// What the two overviews of a class share: a sheet that is printed and exported as it stands, the period,
/// the sizes of its cells, and the tools that hide and show its parts.
class OverviewFrame : public StudentListWindow {
  Q_OBJECT
 protected:
  struct Kind {
    const char* command;
    const char* caption;
    const char* reading;       ///< caption of the tool "open"
    const char* printOptions;  ///< their file
    const char* sizesKey;      ///< behind the keys of the school's width and height
    int width, height;         ///< until the school has its own
  };
  OverviewFrame(const Kind& kind, const QString& classCode);
  /// To be called behind the window's own reading tools.
  void finishTools();
  /// Reads the latest term with marks; to be called when the window is complete.
  void showLatestTerm();

  virtual void Loaddiem() = 0;
  virtual void periodChanged() = 0;
  virtual void applySizes() = 0;
  virtual void keepTexts() const = 0;  ///< those over the sheet
  virtual SheetShape shape() const = 0;

  std::optional<Period> chosenPeriod() const;
  ReportTemplate printOptions() const;
  void closeEvent(QCloseEvent* event) override;
  void keepSizes() const;
  /// Titles, sizes and hidden columns are the school's. Whoever may not edit keeps changes for himself.
  static QString kept(const QString& key, const QString& preset = {});
  void keep(const QString& key, const QString& value, const QString& preset = {}) const;

  /// Empties the sheet and gives it columns of these widths, and rows.
  void beginSheet(const QList<int>& widths, int rows);
  struct Look {
    double size = 0;  ///< 0: that of the sheet
    bool bold = false, italic = false, underline = false;
    grid::Align align = grid::Align::Centre;
    QColor back = {};
  };
  /// Writes one cell, or one merged of several.
  void PutTitleCell(const grid::Grid::Range& cells, const QString& text, const Look& look);
  void put(int row, int column, const QString& text, const Look& look) {
    PutTitleCell({row, column, row, column}, text, look);
  }
  void drawLines(const grid::Grid::Range& cells, Qt::Edges edges, grid::Border border);
  void drawTable(const grid::Grid::Range& cells);
  /// Number, code, name, and day and place of birth in the first five columns.
  void putStudent(int row, int number, const ListedStudent& student);
  static QStringList studentCaptions();

  const Kind kind_;
  const QString class_;
  const Regulation regulation_;
  ui::ComboList* cboHK_;
  QLineEdit* txtTieuDe_;
  QSpinBox *width_, *height_;  ///< of the columns of marks and the rows of students

 private:
  void choosePeriod();
  void read();
  QString printOptionsFile() const;
  void requireSheet() const;
  void exportSheet();
  void freeze();
  void hideRows();
  void showRows();
  void hideColumns();
  void showColumns();
  void addLastRow();
  void editPrintOptions();
  void printSheet();

  // What the user has done to the sheet since it was read.
  int addedRows_ = 0;
  std::optional<std::pair<int, int>> frozen_;  ///< rows and columns
};

inline constexpr QColor kSheetHeading(214, 228, 244);

}  // namespace transcripts
