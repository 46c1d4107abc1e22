#include "windows/online/surveys/roundpage.h"

#include <QLabel>

#include "rules/common/messages.h"
#include "widgets/icons.h"
#include "windows/online/surveys/bankpage.h"
#include "windows/online/surveys/questionlist.h"
#include "windows/online/surveys/roundlist.h"

ui::ComboItems roundItems() {
  ui::ComboItems items;
  for (const sql::Row round : surveys::LoadDotKhaoSat(surveys::surveyYear()))
    items.append({round.text("DotKhaoSat"), round.text("ID"), round.integer("ID"), {round.text("NoiDung")}});
  return items;
}

// clang-format off
const ToolOf<RoundPage> RoundPage::kTools[] = {
    {"load",   "Đọc lại",              "refresh",  Right::None, &RoundPage::enter},
    {"add",    "Thêm",                 "right",    Right::Edit, &RoundPage::addQuestion},
    {"remove", "Xoá",                  "left",     Right::Edit, &RoundPage::removeQuestion},
    {"rounds", "Quản lý Đợt khảo sát", "calendar", Right::None, &RoundPage::manageRounds},
    {"run",    "Chọn khảo sát",        "check",    Right::Edit, &RoundPage::runRound},
    {"stop",   "Dừng khảo sát",        "lock",     Right::Edit, &RoundPage::stopRound},
};
// clang-format on

RoundPage::RoundPage(const BankPage& bank)
    : SitePage(online::kSurveysCommand),
      bank_(bank),
      bankList_(addList("GridKhaosatGridNganHang2", surveys::questionColumns())),
      roundList_(addList("GridKhaosatGrid2", surveys::questionColumns())),
      rounds_(new ui::ComboList),
      sign_(new QLabel),
      running_(new QLabel) {
  setTools(kTools);
  rounds_->setObjectName("CboDot");
  rounds_->setHeader({"Tên", "Nội dung"});
  running_->setTextFormat(Qt::PlainText);
  addChoices({{"Đợt khảo sát:", rounds_}, {"", sign_}, {"", running_}});
  setContent(split(Qt::Horizontal, {{bankList_, 1}, {roundList_, 1}}));
  connect(rounds_, &ui::ComboList::chosen, this, [this] { safely([this] { showRound(); }); });
  connect(bankList_, &grid::Grid::activated, this, [this] { DoToolBar("add"); });
}

void RoundPage::enter() {
  surveys::showBank(*bankList_, bank_.group());
  FillDotCombos();
}

bool RoundPage::mayLeave() { return !roundsWindow_ || roundsWindow_->close(); }

void RoundPage::FillDotCombos() {
  const int chosen = rounds_->currentNumber();
  rounds_->setItems(roundItems());
  if (!rounds_->selectNumber(chosen)) rounds_->selectNumber(surveys::currentRound());
  showRound();
  showRunning();
}

void RoundPage::showRound() {
  surveys::showQuestions(*roundList_, surveys::LoadCauHoiDot(rounds_->currentNumber()),
                         "NỘI DUNG KHẢO SÁT ĐỢT: " + rounds_->current().text.toUpper());
}

void RoundPage::showRunning() {
  const int round = surveys::currentRound();
  sign_->setPixmap(ui::icon(round > 0 ? "check" : "lock").pixmap(fontMetrics().height()));
  running_->setText(round > 0 ? "Đang khảo sát: " + surveys::roundName(round)
                              : "Không có đợt nào đang khảo sát");
}

int RoundPage::chosenRound() const {
  if (rounds_->currentNumber() == 0) throw Refusal("Chọn một đợt khảo sát.");
  return rounds_->currentNumber();
}

void RoundPage::addQuestion() {
  const int question = surveys::currentQuestion(*bankList_);
  if (question == 0) throw Refusal("Chọn một câu hỏi trong ngân hàng.");
  if (!surveys::AddCauHoiDot(chosenRound(), question))
    return ShowInfoMsg("Đã có câu hỏi này trong đợt khảo sát");
  showRound();
}

void RoundPage::removeQuestion() {
  const int question = surveys::currentQuestion(*roundList_);
  if (question == 0) throw Refusal("Chọn một câu hỏi trong đợt khảo sát.");
  surveys::RemoveCauHoiDot(chosenRound(), question);
  showRound();
}

void RoundPage::manageRounds() {
  if (!roundsWindow_) {
    roundsWindow_ = new frmAdmin_Khaosat_Dot;
    roundsWindow_->setParent(this, Qt::Dialog);
    connect(roundsWindow_, &frmAdmin_Khaosat_Dot::roundsChanged, this,
            [this] { safely([this] { FillDotCombos(); }); });
  }
  roundsWindow_->show();
  roundsWindow_->activateWindow();
}

void RoundPage::runRound() {
  surveys::setCurrentRound(chosenRound());
  showRunning();
}

void RoundPage::stopRound() {
  surveys::setCurrentRound(0);
  showRunning();
}
