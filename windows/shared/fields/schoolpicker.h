#pragma once
#include <QDialog>

#include "grid/grid.h"

class QLineEdit;

/// Finds a school of the catalogue by its province and a part of its name.
class SchoolPicker : public QDialog {
  Q_OBJECT
 public:
  /// Opens on a school, or on those of all provinces for an empty code.
  explicit SchoolPicker(const QString& code, QWidget* parent = nullptr);
  /// "school, province" with the school's code; empty when none is chosen.
  ui::ComboItem school() const;
  void accept() override;

 private:
  void LoadTruong(const QString& province);
  void LocTruong(const QString& typed);

  ui::ComboList* provinces_;
  QLineEdit* name_;
  grid::Grid* grid_;
};
