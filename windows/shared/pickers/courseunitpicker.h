#pragma once
#include <QDialog>
#include <functional>

#include "grid/grid.h"
#include "widgets/combolist.h"

class QLabel;

/// "Chọn học phần": takes course units from any faculty's list, one or several at a time, until it is closed.
class udeNganhSel : public QDialog {
  Q_OBJECT
 public:
  explicit udeNganhSel(QWidget* parent);
  /// Asks for one of these terms with each unit.
  void offerTerms(int terms);
  /// Lists the units of a faculty, as choosing it does.
  void chooseFaculty(const QString& code);
  /// Units that the window has already are named, and not given to it again.
  void leaveOut(std::function<bool(const QString& unit)> isKnown) { isKnown_ = std::move(isKnown); }

  ui::ComboList& faculties() { return *faculties_; }
  ui::ComboList& terms() { return *terms_; }
  grid::Grid& grid() { return *grid_; }
  void confirm();  ///< as its button and a double click do

 signals:
  void DataSelect(const QString& courseUnit, int term);

 private:
  void showUnits();
  std::function<bool(const QString& unit)> isKnown_ = [](const QString&) { return false; };
  ui::ComboList* faculties_;
  QLabel* termLabel_;
  ui::ComboList* terms_;
  grid::Grid* grid_;
};
