#pragma once
#include "rules/exams/rounds.h"
#include "windows/base/childwindow.h"

class QButtonGroup;
class QCheckBox;
class QLineEdit;
class QListWidget;
namespace ui {
class ComboList;
class DateBox;
}  // namespace ui

/// "Khóa thi": makes, changes and deletes rounds. It floats, since classes are taken from the main tree.
class udeKhoaThi : public ChildWindow {
  Q_OBJECT
 public:
  udeKhoaThi();

 signals:
  void roundsChanged();
  /// The user is done, and has made this round last.
  void roundMade(qint64 round);

 private:
  QWidget* makeForm();
  QWidget* makeLists();
  void LoadKhoaThi();
  void LoadKhoaThiCT(int row);
  void showRound(const exams::Exam& round);
  void showMajors();
  void AddListLop(const QStringList& classes);
  QStringList listedClasses() const;
  bool isFrozen() const;
  void followHeld();
  bool save() override;

  void saveRound() { save(); }
  void newRound();
  void deleteRound();
  void addClasses();
  void removeClass();
  void removeMajor();
  void leave();

  static const ToolOf<udeKhoaThi> kTools[];
  exams::Exam round_;  ///< as it is stored; a new one has no id
  qint64 made_ = 0;

  grid::Grid* rounds_;
  QLineEdit *name_, *note_, *time_, *duration_;
  ui::DateBox* date_;
  ui::ComboList* majors_;
  QListWidget *majorList_, *classList_;
  QButtonGroup* kinds_;
  QCheckBox *held_, *completed_, *published_;
};
