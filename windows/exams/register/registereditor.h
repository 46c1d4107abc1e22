#pragma once
#include "rules/exams/register/classregister.h"
#include "windows/shared/students/studentlistwindow.h"
#include "windows/shared/students/unitchoice.h"

/// "Quá trình học tập": who of a class is exempt, deferred, barred or has to repeat, course unit by course
/// unit; the exemptions from the graduation exam; and what the class missed in all units.
class udeCamThi : public StudentListWindow {
  Q_OBJECT
 public:
  explicit udeCamThi(const TreeChoice& theClass);
  void choose(const TreeChoice& theClass) override;

 private:
  enum class View : quint8 { None, Unit, Graduation, Absences };

  void refresh();
  void load();
  void LoadDanhSachCamThi();
  void loadGraduation();
  void showAbsences();
  void showMissed(int row, const grades::Absences& inClass);
  grades::Absences missedInGroup(int row) const;
  bool showsClass(int row) const;
  grades::Absences shownAbsences(int row) const;
  grades::Absences missedBefore(int row) const;
  QString groupOf(int row) const;
  grades::RegisterEntry entryAt(int row) const;
  QList<exams::RegisterEdit> SaveCamThi() const;
  QList<exams::RegisterEdit> SaveTotNghiep() const;
  void askAboutLostAbsences(QList<exams::RegisterEdit>& edits) const;
  void keepAbsences(exams::RegisterEdit& edit) const;
  QSet<QString> leftOut(const QStringList& columns) const override;
  QString openUnit() const override { return choice_.unit(); }
  bool save() override;
  void saveList() { save(); }
  /// Reads the list anew, with what isn't stored in it.
  void loadWith(const QList<exams::RegisterEdit>& edits);

  void showEntry(int row, const grades::RegisterEntry& entry);
  void showExemption(int row, int column, const grades::RegisterEntry& entry);
  void setState(int row, grades::Process state);
  void checkCell(int row, int column, const QString& text, bool& accept);
  std::optional<grades::Process> stateByAbsences(int row) const;
  void cellChanged(int row, int column);
  void DanhSachCam();
  void filter();
  void clearColumn();
  void importCells() { choice_.requireUnit(), StudentListWindow::importCells(); }
  void help();

  static const ToolOf<udeCamThi> kTools[];
  UnitChoice choice_;
  QString class_;
  View view_ = View::None;
  QString shownTerm_, shownUnit_;  ///< keys of the lists
  QString filteredBy_;             ///< column
  exams::StudiedUnit unit_;
  bool absencesDecide_ = false;
  grades::StudyRegister seen_;
  QStringList
      begun_;  ///< students whose new study has begun; of the others "Học lại" is a tick like any other
  QStringList trail_;  ///< audit rows of the action that is being typed or pasted
};
