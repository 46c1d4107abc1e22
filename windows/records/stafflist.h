#pragma once
#include "windows/shared/fields/personlist.h"

/// "Danh sách giảng viên": the staff of one unit after the other. Those in the program's clipboard wait there
/// while the user goes to the unit that they are to move into.
class udeListHosoGV : public PersonList {
  Q_OBJECT
 public:
  explicit udeListHosoGV(const TreeChoice& unit);
  void choose(const TreeChoice& unit) override;

 private:
  void LoadDataGV();
  void reload();
  sql::Recordset read() override;
  bool isListed(const RecordField& field) const override;
  void dress(int row, const sql::Row& person) override;
  void storeEdits(const records::Edits& edits) override;

  void addStaff();
  void deleteSelected();
  void clipSelected();
  void clipAll();
  void moveClipboardHere();
  void takeOverOldCode();
  void importStaff();
  void openAccount();
  void printCards();

  static const ToolOf<udeListHosoGV> kTools[];
  QString BoPhanma_, BoPhanten_;
  Condition listed_;
};
