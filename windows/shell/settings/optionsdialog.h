#pragma once
#include <QDialog>
#include <functional>

#include "rules/administration/schooloptions.h"
#include "windows/shell/main/placeanddate.h"

class QCheckBox;
class QGridLayout;
class QLabel;
class QLineEdit;

/// The options of the school, the user and this workstation. What belongs to the workstation holds at once,
/// the rest when it is saved; the school's options need the right to edit them.
class udeOption : public QDialog {
  Q_OBJECT
 public:
  explicit udeOption(QWidget* parent = nullptr);
  /// Writes what was changed, in one transaction, and lets it hold.
  void save();
  /// The control of an option, by its key.
  QWidget* control(const QString& key) const { return findChild<QWidget*>(key); }

 private:
  struct Control {
    const administration::Option* option;
    std::function<QString()> value;
    QString stored;
  };
  QWidget* buildPage(administration::OptionPage page);
  void addOption(const administration::Option& option, QGridLayout& layout);
  QWidget* buildEditor(const administration::Option& option, const QString& stored, Control& control);
  /// The box with a button that opens the dialog for a picture, folder or font.
  QWidget* buildChosen(const administration::Option& option, QLineEdit* box);
  QWidget* buildPlaceAndDate();
  shell::PlaceAndDate placeAndDate() const;
  void changed(const administration::Option& option, const QString& value);
  void showMarks();
  bool isChanged() const;

  bool mayEdit_;
  const StoredSettings stored_;
  QList<Control> controls_;
  shell::PlaceAndDate storedLine_;
  QLineEdit* place_;
  QCheckBox* chkNgay_;
};
