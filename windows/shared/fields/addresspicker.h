#pragma once
#include <QDialog>

#include "rules/common/lookups/addresses.h"

class QComboBox;
class QFormLayout;
class QLabel;
class QLineEdit;

/// Builds an address from a house number, a street and the catalogue of places, where a missing district or
/// commune can be added on the spot. Accepting it remembers the province for the next empty address.
class AddressPicker : public QDialog {
  Q_OBJECT
 public:
  explicit AddressPicker(const QString& text, QWidget* parent = nullptr);
  lookups::Address address() const;
  void accept() override;

 protected:
  bool eventFilter(QObject* box, QEvent* event) override;

 private:
  enum Level : int { Province, District, Commune, kLevels };
  void addLevel(QFormLayout& form, Level level);
  void fillBelow(int level);
  void choose(const QString& place);
  QString codeOf(int level) const;  ///< empty while the box holds a name that its list lacks
  void addPlace(Level level);
  void renamePlace(Level level);
  void changeCatalogue(const std::function<QString()>& change);
  void preview();

  QLineEdit *number_, *street_;
  std::array<QComboBox*, kLevels> places_{};
  QLabel *text_, *code_;
};
