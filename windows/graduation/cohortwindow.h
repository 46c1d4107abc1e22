#pragma once
#include "rules/graduation/diplomaregister.h"
#include "windows/shared/students/studentlistwindow.h"

/// A list of graduates that is chosen by level, study mode, cohort and major. It opens on what
/// the main window's tree has chosen, and is read again when the user says so.
class CohortWindow : public StudentListWindow {
  Q_OBJECT
 protected:
  enum class Choosing : bool {
    OneOfEach,  ///< the majors follow the level
    Freely,     ///< "Tất cả" in every list, and majors are ticked
  };
  CohortWindow(const QString& caption, const char* command, Choosing choosing);

  /// Chooses what a class, or a major, is; any other code changes nothing.
  void takeNode(const QString& code);
  void takeTreeNode() { takeNode(treeCode()); }
  virtual void levelChosen();
  /// The unit, major or class of the tree; empty when something else is chosen there.
  static QString treeCode();

  /// Two digits; empty for none or all.
  QString cohort() const;
  QStringList majors() const;
  /// What the tree and the four lists ask of the register, with a part of a name or code.
  graduation::RegisterChoice registerChoice(const QString& search) const;
  /// A box whose Enter runs a tool.
  class QLineEdit* makeSearch(const QString& tool);
  void openDesigner();

  ui::ComboList *levels_, *modes_, *cohorts_, *majors_;

 private:
  const Choosing choosing_;
};
