#pragma once
#include "program/common/lookups/fielddictionary.h"
#include "program/common/windows/childwindow.h"
#include "program/common/windows/gridhelpers.h"
#include "widgets/combolist.h"

class QRadioButton;

/// "Định dạng hiển thị": where the fields of the records show themselves, and, in the second view, who may
/// edit them.
class udeFormat : public ChildWindow {
  Q_OBJECT
 public:
  udeFormat();
  void view(shell::Records records, bool rightsView);
  grid::Grid& fields() { return *grid_; }
  ui::ComboList& staff() { return *staff_; }

 private:
  QWidget* buildHead();
  void run(const std::function<void()>& action);
  void refresh();
  void load();
  void addField(const shell::Field& field, int level);
  void noteRights(int row);
  void showColumns();
  void copyDown(int row, int column);
  bool save() override;
  void saveAll() { save(); }
  void up() { moveField(Move::Up); }
  void down() { moveField(Move::Down); }
  void moveField(Move direction);
  QStringList GetListAccChon() const;

  static const ToolOf<udeFormat> kTools[];
  shell::Records records_ = shell::Records::Students;
  bool rightsView_ = false;
  bool severalStaff_ = false;
  QStringList shownStaff_;            ///< whose rights the grid shows
  QHash<qint64, shell::Field> read_;  ///< by id, as stored
  QRadioButton* students_;
  QRadioButton* people_;
  QRadioButton* display_;
  QRadioButton* editing_;
  QWidget* staffRow_;
  ui::ComboList* staff_;
  grid::Grid* grid_;
};
