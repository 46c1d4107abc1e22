#pragma once
#include "rules/admissions/selection.h"
#include "windows/admissions/applicantlist.h"
#include "windows/admissions/boxes.h"

class QLineEdit;

/// "Danh sách xét tuyển": the applicants of a group with their scores. Whoever is left after the filters is
/// admitted, and gets a notice.
class udeListHoSoSV_XT : public ApplicantList {
  Q_OBJECT
 public:
  explicit udeListHoSoSV_XT(const TreeChoice& choice);

 private:
  static const ToolOf<udeListHoSoSV_XT> kTools[];
  void addBoxes();
  void BuildSelectionGrid();

  void LoadSelectionList();
  void ShowClipboardInList();
  void listAnew(const admissions::RecordIds& ids, bool ofClipboard);
  void dress(int row, const sql::Row& applicant) override;

  void takeFormula();
  void followFormula();
  void showFormula(const QString& stored);
  void summarise() override;
  void filter();
  void judge();
  void judgeAnew();
  void showEverybody();
  void FilterByScore();
  void SearchSelectionList();
  void search();
  void chooseConditions();

  void admitShown();
  qsizetype admittedUnseen() const;
  bool isLeftOut(int row) const override;
  double storedTotal(int row) const;
  bool storeTotals(const QList<int>& rows);
  bool save() override;
  void storeEdits(const records::Edits& edits) override;
  void GenerateNoticeNumbers();
  void PrintAdmissionNotices();
  void moveClipboardHere();
  void moveClipboardIntoClass();
  void allocate();

  const QString BoPhanma_;
  admissions::TickPair admitted_, paidFee_, paidTuition_;
  QLineEdit *formulaBox_, *scoreBox_, *searchBox_;
  ui::ComboList *signs_, *searchFields_;
  QString storedFormula_;  ///< as it was read
  admissions::ScoreFormula formula_;
  QHash<qint64, double> totalsAsRead_;
  bool ofClipboard_ = false;
  bool saves_ = false;  ///< the totals of unchanged rows stay as they are stored
  QString title_;

  // By what the list is filtered.
  QString scoreSign_;
  double scoreLimit_ = 0;
  QString sought_, soughtIn_;
  QList<admissions::ColumnRules> conditions_;
  /// Each filter keeps the codes that it hides; a row shows when none does.
  QSet<QString> failedScore_, failedSearch_, failedConditions_;
};
