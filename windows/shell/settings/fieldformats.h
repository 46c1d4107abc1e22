#pragma once
#include "rules/common/lookups/fielddictionary.h"
#include "widgets/combolist.h"
#include "windows/base/childwindow.h"
#include "windows/base/gridhelpers.h"

class QRadioButton;

/// "Định dạng hiển thị": where the fields of the records show themselves, and, in the second view, who may
/// edit them.
class udeFormat : public ChildWindow {
  Q_OBJECT
 public:
  udeFormat();
  void view(lookups::Records records, bool rightsView);
  grid::Grid& fields() { return *grid_; }
  ui::ComboList& staff() { return *staff_; }

 private:
  QWidget* buildHead();
  void run(const std::function<void()>& action);
  void refresh();
  void load();
  void addField(const lookups::Field& field, int level);
  void showChoices(int row, const lookups::Field& field);
  void noteRights(int row);
  void showColumns();
  void copyDown(int row, int column);
  void saveRights(const QList<int>& rows);
  bool save() override;
  void saveAll() { save(); }
  void up() { moveField(Move::Up); }
  void down() { moveField(Move::Down); }
  void moveField(Move direction);
  QStringList GetListAccChon() const;

  static const ToolOf<udeFormat> kTools[];
  lookups::Records records_ = lookups::Records::Students;
  bool rightsView_ = false;
  bool severalStaff_ = false;
  QStringList shownStaff_;              ///< whose rights the grid shows
  QHash<qint64, lookups::Field> read_;  ///< by id, as stored
  QRadioButton* students_;
  QRadioButton* people_;
  QRadioButton* display_;
  QRadioButton* editing_;
  QWidget* staffRow_;
  ui::ComboList* staff_;
  grid::Grid* grid_;
};
