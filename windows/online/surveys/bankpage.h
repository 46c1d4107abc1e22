#pragma once
#include "rules/online/portal/questions.h"
#include "windows/online/sitewindow.h"

class QButtonGroup;
class QLineEdit;

/// "Ngân hàng câu hỏi": the questions of a group, and an editor for one of them.
class BankPage : public SitePage {
  Q_OBJECT
 public:
  BankPage();
  void start() override;
  const ui::ComboItem& group() const { return group_; }

 private:
  static const ToolOf<BankPage> kTools[];
  QWidget* makeEditor();
  void loadGroups();
  void loadList();
  void chooseGroup();
  void editGroups() { runCommand("ql_tieuthuc", {"tt", "KS"}); }
  void LoadCauHoi(int number);
  void edit(const surveys::Question& question);
  void ClearCauHoi();
  void CopyCauHoi();
  void saveQuestion() { save(); }
  bool save() override;
  void deleteQuestion();

  grid::Grid* list_;
  ui::ComboList* groups_;
  QLineEdit *text_, *details_;
  QButtonGroup* kinds_;
  QList<QLineEdit*> answerBoxes_;

  ui::ComboItem group_;             ///< whose questions are listed
  int number_ = 0;                  ///< of the question in the editor
  surveys::Question seen_;          ///< that one as it was read
  QList<surveys::Answer> answers_;  ///< as they were read, one for each box
};
