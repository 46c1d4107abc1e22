#pragma once
#include "windows/admissions/applicantlist.h"
#include "windows/admissions/boxes.h"

class QLineEdit;

/// "Thống kê hồ sơ tuyển sinh": the records of an intake to read, count and print. Only their long notes can
/// be changed here, by those who may do that in the registration list.
class ts_Tke : public ApplicantList {
  Q_OBJECT
 public:
  ts_Tke();

 private:
  static const ToolOf<ts_Tke> kTools[];
  void offerPackages();
  void loadList();
  QString describe(const admissions::RecordSearch& search) const;
  void dress(int row, const sql::Row& record) override;
  void summarise() override;
  void chooseAsTree();
  void editNote(int row, int column);
  bool save() override;
  void storeEdits(const records::Edits& edits) override;

  admissions::IntakeBoxes* intake_;
  ui::ComboList *packages_, *creators_;
  admissions::DayBoxes handedIn_, created_;
  QLineEdit* fileNumber_;
  admissions::StatusBoxes* status_;
};
