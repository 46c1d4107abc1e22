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

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  using Action = void (tmBrowseDP::*)();
  void run(Action action);
  void show(const QString& code, const QString& name);
  /// Asks about a typed name that isn't stored; false when it stays.
  bool mayLeave();
  void refresh();
  void chooseKind(lookups::PlaceKind kind);
  void reload();
  void AddDP();
  void UpdateDP();
  void deleteSelected();
  void transferSchools();
  void findCode();
  void showNode(QString key);

  lookups::PlaceKind kind_ = lookups::PlaceKind::Locality;
  ui::TabStrip* tabs_;
  ui::Tree* tree_;
  QLineEdit* code_;
  QLineEdit* name_;
  QString shownCode_, shownName_;  ///< as they are stored
  QHash<QString, QPushButton*> buttons_;
};
