#pragma once
#include <QGroupBox>

#include "grid/grid.h"
#include "rules/marksheet/restudies.h"

class QLabel;
class QLineEdit;

/// "Quản lý học lại", beside a class's mark sheet: the students of other classes who study the unit again
/// there.
class RestudyPanel : public QGroupBox {
  Q_OBJECT
 public:
  RestudyPanel();
  /// The number of students listed.
  int load(const grades::MarkEntry& entry);

 signals:
  void sheetWanted();  ///< their marks in place of the class's
  void printWanted();
  void listChanged();

 private:
  void LoadSinhVien();
  void findTyped();
  void GetThongTin();
  void enrol(const QStringList& students);
  void remove();

  grades::MarkEntry entry_;
  QLineEdit* typed_;
  ui::ComboList* cboSV_;
  QLabel* lblTen_;
  grid::Grid* gridHL_;
};
