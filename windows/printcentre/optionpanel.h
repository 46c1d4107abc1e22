#pragma once
#include <QWidget>

#include "rules/printcentre/printoptions.h"

namespace printcentre {

/// The boxes of some options, each named as its option. What the user may not change is shown, but locked.
class OptionPanel : public QWidget {
 public:
  /// So many options stand side by side.
  explicit OptionPanel(int abreast);

  /// In place of the former ones, whose changes are dropped unless they were saved.
  void showOptions(const OptionList& options, const Target& target);
  PrintOptions& values() { return values_; }
  /// Saves them, and shows what others have changed meanwhile.
  void saveForPrinting();
  /// As the user would in a list.
  void choose(const QString& name, const QString& key);

 private:
  void makeBoxes();
  QWidget* makeBox(const Option& option);
  QWidget* makeThreeTexts(const Option& option);
  QWidget* makePicture(const Option& option);
  void take(const QString& name, const QString& value);
  void followDependencies();

  const int abreast_;
  PrintOptions values_;
  QWidget* boxes_ = nullptr;
  QHash<QString, QList<QWidget*>> partsOf_;  ///< an option's box and its caption
};

}  // namespace printcentre
