#pragma once
#include <QWidget>

class QCheckBox;
class QLabel;
class QLineEdit;
class QPlainTextEdit;
class QTabWidget;
namespace grid {
class Grid;
}
namespace ui {
class ComboList;
}

/// The main window's right side: the students that the user carries between windows, a search that gathers
/// them, the user's notes, and summaries of records and users.
class RightPanel : public QWidget {
  Q_OBJECT
 public:
  RightPanel();

  /// Shows the program clipboard.
  void LoadClip();
  /// Reads the current user's notes and column captions.
  void readOwn();
  QString notes() const { return savedNotes_; }
  void saveNotes();
  /// Adds what is found to the clipboard.
  void search();

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  QWidget* buildSearch();
  QWidget* buildClipboard();
  QTabWidget* buildPages();
  void fillPage(int page);
  void drop(const QList<int>& rows);

  ui::ComboList* cboFind_;
  QLineEdit* txtTim_;
  QCheckBox* replace_;
  QLabel* count_;
  grid::Grid* grid_;
  grid::Grid *TreeTK_, *TreeUser_;
  QPlainTextEdit* TreeTT_;
  QString savedNotes_;
};
