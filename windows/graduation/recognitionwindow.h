#pragma once
#include "rules/graduation/recognition.h"
#include "windows/graduation/cohortwindow.h"

class QLabel;
namespace ui {
class DateBox;
}

/// "Danh sách tốt nghiệp": a cohort with its results, from which graduates go into the diploma register and
/// the archive.
class TN_udeCongNhanTN : public CohortWindow {
  Q_OBJECT
 public:
  explicit TN_udeCongNhanTN(const TreeChoice& node = {});
  void choose(const TreeChoice& node) override;

 private:
  void makePanel();
  void levelChosen() override;
  void showRegulation();
  graduation::Cohort chosenCohort() const;

  void analyseClass();
  void ChonQuyDinh();
  void showResults(const graduation::Cohort& cohort, const QString& onlyClass);
  void LoadDanhSach(const QList<ListedStudent>& students);
  void filter();
  void takeTypedRank(int row);
  void takeTypedMark(int row);
  void showPanel();
  void saveAndArchive();
  QList<graduation::Recognised> shownGraduates(const grades::Waiting& waiting) const;
  graduation::Recorded store(const QList<graduation::Recognised>& graduates, const QStringList& leaving = {},
                             const records::Archiving& archiving = {});
  bool save() override;
  QString noteSaved(const grades::Waiting& waiting);
  void printList();
  void XemThongTinAnh();

  ui::ComboList *outcomes_, *reasons_;
  QCheckBox *retakenOnly_, *archives_;
  QLabel* regulation_;
  QWidget* panel_;
  ui::DateBox* day_;
  QLineEdit* note_;
  QHash<QString, graduation::Standing> standings_;
  QHash<QString, transcripts::Graduation> decided_;  ///< and saved since the list was read
};
