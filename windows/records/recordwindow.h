#pragma once
#include <QImage>

#include "rules/common/editedlist.h"
#include "sql/recordset.h"
#include "windows/base/childwindow.h"
#include "windows/base/gridhelpers.h"

class FieldEditors;
class QLabel;
class QListWidget;
class RecordSheet;

/// "Hồ sơ cá nhân": one student's or staff member's whole record, page by page, with the photo.
class udeHoso : public ChildWindow {
  Q_OBJECT
 public:
  /// The choice's code is the person's; its kind "gv" makes an empty code that of staff.
  explicit udeHoso(const TreeChoice& person);
  void choose(const TreeChoice& person) override;
  /// "hoso", a table of the dictionary's pages, or one of `shownPages`; asks about unsaved changes first.
  void openPage(const QString& key);
  /// That of the open page.
  grid::Grid& grid() { return isOnSheet() ? *sheetGrid_ : *pageGrid_; }

 private:
  QWidget* sidePanel();
  void LoadMenuHoso();
  void SetupPage();
  void LoadHoso();
  void LoadTabHoso();
  void showPhotoOfRecord();
  void enableTools();
  bool isOnSheet() const;
  bool isOnListPage() const;
  bool save() override;
  bool SaveHoso();
  bool SaveTabHoso();
  QList<qint64> emptiedRecords() const;
  void storeTab();
  void storePage(sql::Recordset edited, const Lines& lines, const QList<qint64>& deleted);
  void HuyKetQua();
  QString auditSubject() const override { return maHoso_; }

  void savePage() { save(); }
  void reload();
  void addRow();
  void deleteRow();
  void moveUp() { moveRow(Move::Up); }
  void moveDown() { moveRow(Move::Down); }
  void moveRow(Move direction);
  void ChonAnh();
  void removePhoto();

  static const ToolOf<udeHoso> kTools[];
  QString maHoso_, table_, page_;
  sql::Recordset record_, rows_;  ///< the rows are those of the open list page
  QImage chosenPhoto_;            ///< until it is saved
  QLabel *name_, *photo_;
  QListWidget* pages_;
  grid::Grid *sheetGrid_, *pageGrid_;
  RecordSheet* sheet_;
  FieldEditors* editors_;
  bool arranged_ = false;  ///< the page's rows were moved, and not only sorted to look at
};
