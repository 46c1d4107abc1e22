#pragma once
#include <QDialog>
#include <QPointer>

#include "windows/lists/files/clipimport.h"

class QCheckBox;
class QLabel;
class QLineEdit;
namespace ui {
class CommandBar;
struct Tool;
}  // namespace ui

/// "Dữ liệu Clipboard windows": shows the imported cells under a row in which the user says what column of
/// the destination each of them feeds, and beside each line where it goes.
class tmClipImport : public QDialog {
  Q_OBJECT
 public:
  explicit tmClipImport(grid::Grid& destination, const QString& listedClass = {},
                        const std::function<QString()>& openUnit = {});

  void readClipboard();
  /// Captions of the destination over the rows choose their columns.
  void load(QList<QStringList> rows);
  grid::Grid& cells() { return *grid_; }
  void choose(int column, const QString& destinationKey);  ///< of the imported ones, from 1; "" for none
  void recallChoices();                                    ///< of the last import into this grid
  void update();

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;
  void changeEvent(QEvent* event) override;

 private:
  void runTool(const ui::Tool& tool);
  void readFile();
  void openChooser(int column);
  void toUnicode();
  void replace();
  void removeRow();
  void clearCells();
  int columnCount() const;  ///< imported ones
  void setChoice(int column, const QString& destinationKey);
  void followUnit();
  lists::ColumnChoice choices() const;
  QList<QStringList> rows() const;
  void keepChoices() const;
  QList<int> linesThat(lists::Target::Kind kind) const;
  QString namesOf(const QList<int>& rows) const;
  int firstRow() const;
  void decide();
  void showOwners();
  QString question(const QList<QStringList>& imported, const lists::ColumnChoice& columns,
                   const lists::Losses& losses, const QString& sexes) const;
  QString choiceKey(int column) const;

  QPointer<grid::Grid> destination_;
  const QString listedClass_;
  const std::function<QString()> openUnit_;
  QString unit_;           ///< for which the columns are chosen
  QStringList captions_;   ///< over columns that the list doesn't have
  bool hasUnits_ = false;  ///< the imported table has a column for each unit
  ui::CommandBar* bar_;
  grid::Grid* grid_;
  QCheckBox *fromTop_, *byCode_;
  QLineEdit *find_, *with_;
  QLabel *shares_, *answer_;
  qsizetype women_ = -1;    ///< the imported column that ticks them alone
  lists::Targets targets_;  ///< as shown, and as `update` stores them
};
