#pragma once
#include "windows/admissions/applicantlist.h"

class DetailPanel;
class QLineEdit;
class QTimer;
namespace ui {
class SideSplitter;
}
namespace admissions {
class StatusBoxes;
}

/// "Danh sách đăng ký": the applicants of a group are typed in here. A new row has its code at once, and the
/// list saves itself a minute after the last edit. On a major it shows those of all its groups and takes no
/// new ones.
class udeListHoSoSV_DK : public ApplicantList {
  Q_OBJECT
 public:
  /// With a student in the choice it opens on that applicant.
  explicit udeListHoSoSV_DK(const TreeChoice& choice);

 private:
  static const ToolOf<udeListHoSoSV_DK> kTools[];
  void addBoxes();
  void connectGrid();

  void LoadApplicants(int limit, const QString& sought = {});
  void loadLatest();
  void loadAll() { LoadApplicants(0); }
  void dress(int row, const sql::Row& applicant) override;
  void summarise() override;
  void markIfMissing(int row, const RecordField& field);
  void markIfUnknown(int row, int column, const QString& word);

  void addApplicant();
  bool isOwn(int row) const;
  bool endsList(int row, int column) const;
  void followEdit(int row, int column);
  void checkFileNumbers();

  const char* neededColumn() const override { return "Hoten"; }
  void tellUnstored(const QString& lines) override;
  bool save() override;
  bool savePanel();
  bool mayReplaceFileNumbers() const;
  void storeEdits(const records::Edits& edits) override;
  void saveUnasked();
  void MakeApplicantCodes();
  void closeEvent(QCloseEvent* event) override;

  void deleteSelected();
  void moveApplicantUp();
  void moveApplicantDown();
  void sortApplicants();
  void importApplicants();
  void moveClipboardHere();
  void togglePanel();
  void followCurrentRow();

  const QString BoPhanma_, title_;
  const QStringList classes_;  ///< of the cohort that it was opened for
  admissions::StatusBoxes* status_;
  ui::ComboList *creators_ = nullptr, *searchFields_ = nullptr;
  QLineEdit* sought_ = nullptr;
  DetailPanel* panel_;
  ui::SideSplitter* splitter_;
  QTimer* Timer1_;
  int limit_ = 0;
  bool ownOnly_ = false;
  bool reordered_ = false;
  admissions::RecordIds reserved_;
  QMap<int, double> numbered_;  ///< rows that got a file number in the running action, with the old one
  double numberBefore_ = 0;
  bool endReached_ = false;
};
