#include "windows/online/surveys/bankpage.h"

#include <QButtonGroup>
#include <QFormLayout>
#include <QLineEdit>
#include <QRadioButton>

#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "widgets/scrolled.h"
#include "windows/online/surveys/questionlist.h"

using surveys::Kind;

namespace {

constexpr int kAnswers = 6;  ///< the "other" answer comes on top
constexpr int kLongestText = 250;
constexpr std::pair<Kind, const char*> kKinds[] = {
    {Kind::One, "Chọn một câu"}, {Kind::Several, "Chọn nhiều câu"}, {Kind::Opinion, "Câu lấy ý kiến"}};
constexpr char kNoQuestion[] = "Chọn một câu hỏi trong ngân hàng.";

}  // namespace

// clang-format off
const ToolOf<BankPage> BankPage::kTools[] = {
    {"load",   "Xem",       "refresh",  Right::None,   &BankPage::chooseGroup, false, "Đọc lại"},
    {"new",    "Tạo mới",   "add",      Right::Edit,   &BankPage::ClearCauHoi},
    {"copy",   "Nhân đôi",  "copy",     Right::Edit,   &BankPage::CopyCauHoi},
    {"save",   "Cập nhật",  "save",     Right::Edit,   &BankPage::saveQuestion},
    {"delete", "Xóa",       "delete",   Right::Delete, &BankPage::deleteQuestion},
    {"groups", "Thêm nhóm", "settings", Right::Edit,   &BankPage::editGroups},
};
// clang-format on

BankPage::BankPage()
    : SitePage(online::kSurveysCommand),
      list_(addList("GridKhaosatGrid1", surveys::questionColumns())),
      groups_(new ui::ComboList) {
  setTools(kTools);
  groups_->setObjectName("CboNhom");
  addChoices({{"Nhóm câu hỏi:", groups_}});
  setContent(split(Qt::Horizontal, {{ui::scrolled(makeEditor()), 4}, {list_, 5}}));
  connect(groups_, &ui::ComboList::chosen, this, [this] { safely([this] { chooseGroup(); }); });
  whenRowChosen(list_, [this](int row) {
    const int number = list_->rowKey(row).toInt();
    if (number == number_) return;
    if (mayLeaveRows()) return LoadCauHoi(number);
    const int shown = list_->findRow(QString::number(number_));
    shown > 0 ? list_->setCurrentCell(shown, 1) : leaveRow(list_);
  });
}

QWidget* BankPage::makeEditor() {
  auto* editor = new QWidget;
  editor->setEnabled(may(Right::Edit));
  auto* form = new QFormLayout(editor);
  const auto addBox = [&](const QString& name, const QString& caption) {
    auto* box = new QLineEdit;
    box->setObjectName(name);
    box->setMaxLength(kLongestText);
    form->addRow(caption, box);
    return box;
  };
  text_ = addBox("txtHoi", "Câu hỏi:");
  details_ = addBox("txtNoiDung", "Nội dung:");
  kinds_ = new QButtonGroup(this);
  auto* choices = new QHBoxLayout;
  for (const auto& [kind, caption] : kKinds) {
    auto* choice = new QRadioButton(caption);
    kinds_->addButton(choice, int(kind));
    choices->addWidget(choice);
  }
  form->addRow(choices);
  for (int box = 1; box <= kAnswers + 1; ++box)
    answerBoxes_ += addBox(QString("txtTraLoi%1").arg(box),
                           box <= kAnswers ? QString("Trả lời %1:").arg(box) : "Trả lời Khác:");
  connect(kinds_, &QButtonGroup::idToggled, this, [this, form] {
    for (QLineEdit* box : std::as_const(answerBoxes_))
      form->setRowVisible(box, Kind(kinds_->checkedId()) != Kind::Opinion);
  });
  countEntry(*editor);
  return editor;
}

void BankPage::start() {
  edit({});
  loadGroups();
  loadList();
}

/// The dictionary may have been edited meanwhile.
void BankPage::loadGroups() {
  const QString chosen = groups_->currentKey();
  reloadCategories();
  groups_->setItems(categoryItems("KS"));
  if (!groups_->selectKey(chosen)) groups_->selectKey(GetDefaultTieuThuc("KS"));
  group_ = groups_->current();
}

void BankPage::loadList() {
  empty(list_);
  surveys::showBank(*list_, group_);
}

/// The question in the editor stays there, so that saving moves it into the other group.
void BankPage::chooseGroup() {
  loadGroups();
  loadList();
}

void BankPage::LoadCauHoi(int number) { edit(surveys::questionsNumbered({number}).value(0)); }

void BankPage::edit(const surveys::Question& question) {
  seen_ = question;
  number_ = question.number;
  text_->setText(question.text);
  details_->setText(question.details);
  kinds_->button(int(question.kind))->setChecked(true);
  answers_.fill({}, kAnswers + 1);
  answers_.last().isOther = true;
  for (int box = 0; const surveys::Answer& answer : question.answers)
    if (answer.isOther || box < kAnswers) answers_[answer.isOther ? kAnswers : box++] = answer;
  for (int box = 0; box <= kAnswers; ++box) answerBoxes_[box]->setText(answers_[box].text);
  for (QLineEdit* box : answerBoxes_ + QList{text_, details_}) box->setCursorPosition(0);
  setChanged(false);
}

void BankPage::ClearCauHoi() {
  if (!mayLeaveRows()) return;
  edit({.kind = Kind(kinds_->checkedId())});
  leaveRow(list_);  // a save shows what is marked there
  text_->setFocus();
}

void BankPage::CopyCauHoi() {
  if (text_->text().isEmpty()) throw Refusal(kNoQuestion);
  for (QLineEdit* box : {text_, details_})
    if (!box->text().isEmpty()) box->setText("*: " + box->text());
  number_ = 0;
  for (surveys::Answer& answer : answers_) answer.number = 0;
  leaveRow(list_);
  setChanged(true);
}

bool BankPage::save() {
  Edited<surveys::Question> question{
      seen_, {number_, text_->text(), details_->text(), Kind(kinds_->checkedId()), group_.key, answers_}};
  for (int box = 0; box <= kAnswers; ++box) question.now.answers[box].text = answerBoxes_[box]->text();
  try {
    int number = 0;
    askBeforeReplacing([&](const Replacing& decided) {
      if (decided.kept.isEmpty()) number = surveys::SaveCauHoi(question, decided);
    });
    if (number == 0) return false;  // the new words can still become a question of their own
    LoadCauHoi(number);
  } catch (const Overtaken&) {
    edit(question.now);
    seen_ = question.seen;
    setChanged(true);
    throw;
  }
  loadList();
  return true;
}

void BankPage::deleteQuestion() {
  if (number_ == 0) throw Refusal(kNoQuestion);
  if (!AskLoss("Chắc chắn xóa câu hỏi này?\n" + text_->text())) return;
  surveys::DeleteCauHoi(number_);
  edit({});
  loadList();
}
