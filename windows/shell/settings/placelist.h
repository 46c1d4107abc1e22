#pragma once
#include <QWidget>

#include "rules/common/lookups/places.h"
#include "widgets/tree.h"

class QLineEdit;
class QPushButton;
namespace ui {
class TabStrip;
class Tree;
}  // namespace ui

/// "Hệ thống địa phương hành chính": the catalogues of places, schools and military units as trees.
class tmBrowseDP : public QWidget {
  Q_OBJECT
 public:
  tmBrowseDP();
  ui::Tree& tree() { return *tree_; }
  void type(const QString& code, const QString& name);
  void press(const QString& caption);  ///< one of the buttons

 private:
  using Action = void (tmBrowseDP::*)();
  void run(Action action);
  void reload();
  void AddDP();
  void UpdateDP();
  void deleteSelected();
  void transferSchools();
  void findCode();
  void showNode(const QString& key);

  lookups::PlaceKind kind_ = lookups::PlaceKind::Locality;
  ui::TabStrip* tabs_;
  ui::Tree* tree_;
  QLineEdit* code_;
  QLineEdit* name_;
  QHash<QString, QPushButton*> buttons_;
};
