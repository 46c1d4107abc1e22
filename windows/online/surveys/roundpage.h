#pragma once
#include <QPointer>

#include "windows/online/sitewindow.h"

class BankPage;
class frmAdmin_Khaosat_Dot;
class QLabel;

/// The rounds of the survey year for a drop-down list; key and number are the round's.
ui::ComboItems roundItems();

/// "Đợt khảo sát": puts a round's questions together from the bank, and says which round the portal runs.
class RoundPage : public SitePage {
  Q_OBJECT
 public:
  explicit RoundPage(const BankPage& bank);
  void enter() override;
  bool mayLeave() override;

 private:
  static const ToolOf<RoundPage> kTools[];
  void FillDotCombos();
  void showRound();
  void showRunning();
  int chosenRound() const;
  void addQuestion();
  void removeQuestion();
  void manageRounds();
  void runRound();
  void stopRound();

  const BankPage& bank_;
  grid::Grid *bankList_, *roundList_;
  ui::ComboList* rounds_;
  QLabel *sign_, *running_;
  QPointer<frmAdmin_Khaosat_Dot> roundsWindow_;
};
