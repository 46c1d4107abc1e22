#include "windows/printcentre/storedtexteditor.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>

#include "reportlib/core/storedtext.h"
#include "rules/common/messages.h"
#include "rules/common/rights.h"
#include "widgets/combolist.h"
#include "windows/printcentre/printswitch.h"

namespace printcentre {
namespace {

// clang-format off
constexpr struct {
  const char* caption;
  QString StoredText::*part;
} kLines[] = {
    {"Tiêu đề:",          &StoredText::TieuDe},
    {"Về việc:",          &StoredText::VeViec},
    {"Kính gửi:",         &StoredText::KinhGui},
    {"Dòng tiếp theo:",   &StoredText::VeViec2},
    {"Chức vụ người ký:", &StoredText::NguoiKy},
    {"Chức vụ ký thay:",  &StoredText::KyThay},
    {"Tên người ký:",     &StoredText::ten},
};
// clang-format on
constexpr int kLinesAboveBody = 4, kLongestLine = 250;

}  // namespace

StoredTextEditor::StoredTextEditor(Runner run)
    : run_(std::move(run)),
      list_(new ui::ComboList),
      body_(new QPlainTextEdit),
      bold_(new QCheckBox("In đậm nội dung")) {
  list_->setObjectName(kStoredTextBox);
  list_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
  auto* unfold = new QPushButton("Cấu hình");
  unfold->setEnabled(allows(GetRight(kPrintCommand), Right::Edit));
  QWidget* editor = makeEditor();
  auto* head = new QHBoxLayout;
  head->addWidget(list_, 1);
  head->addWidget(unfold);
  auto* column = new QVBoxLayout(this);
  column->setContentsMargins({});
  column->addLayout(head);
  column->addWidget(editor);
  editor->hide();
  showText(SetNoticeDefaults());

  connect(unfold, &QPushButton::clicked, this, [=] {
    editor->setVisible(editor->isHidden());
    unfold->setText(editor->isHidden() ? "Cấu hình" : "Ẩn");
  });
  connect(list_, &ui::ComboList::chosen, this, [this](const ui::ComboItem& item) {
    run_(item.text, [this, id = item.number] {
      list_->selectNumber(int(shown_.id));  // stays where the text can't be left
      if (mayLeave()) open(id);
    });
  });
}

QWidget* StoredTextEditor::makeEditor() {
  auto* editor = new QWidget;
  auto* form = new QFormLayout(editor);
  form->setContentsMargins({});
  form->setVerticalSpacing(3);
  body_->setObjectName("ND");
  body_->setToolTip("<<HOTEN>>, <<LOP>>, <<NGANH>> ... được thay bằng thông tin của từng sinh viên");
  body_->setTabChangesFocus(true);
  body_->setFixedHeight(10 * fontMetrics().lineSpacing());
  for (const auto& line : kLines) {
    if (lines_.size() == kLinesAboveBody) form->addRow(body_);
    lines_ += new QLineEdit;
    lines_.last()->setMaxLength(kLongestLine);
    form->addRow(line.caption, lines_.last());
  }

  auto* buttons = new QHBoxLayout;
  buttons->setSpacing(6);
  buttons->addWidget(bold_, 1);
  const auto add = [&](const char* caption, std::function<void()> action) {
    auto* button = new QPushButton(caption);
    connect(button, &QPushButton::clicked, this, [=, this] { run_(caption, action); });
    buttons->addWidget(button);
  };
  add("Tạo mới", [this] {
    if (mayLeave()) open(0);
  });
  add("Lưu", [this] { save(); });
  add("Đọc DL", [this] { open(shown_.id); });
  form->addRow(buttons);
  return editor;
}

void StoredTextEditor::load(qint64 before) {
  if (entered() != shown_) return;
  const qint64 chosen = shown_.id > 0 ? shown_.id : before;
  open(findStoredText(chosen) ? chosen : LoadCboBC().value(0).number);
}

void StoredTextEditor::open(qint64 id) {
  list_->setItems(LoadCboBC());
  list_->selectNumber(int(id));
  showText(findStoredText(id).value_or(SetNoticeDefaults()));
}

void StoredTextEditor::showText(const StoredText& text) {
  shown_ = text;
  for (int i = 0; i < lines_.size(); ++i) {
    lines_[i]->setText(text.*kLines[i].part);
    lines_[i]->setCursorPosition(0);
  }
  body_->setPlainText(plainText(text.NoiDung));
  body_->document()->setModified(false);
  bold_->setChecked(text.bold);
}

StoredText StoredTextEditor::entered() const {
  StoredText text = shown_;
  for (int i = 0; i < lines_.size(); ++i) text.*kLines[i].part = lines_[i]->text();
  if (body_->document()->isModified()) text.NoiDung = body_->toPlainText();  // else it keeps its styles
  text.bold = bold_->isChecked();
  return text;
}

void StoredTextEditor::save() {
  Edited<StoredText> text{shown_, entered()};
  std::optional<qint64> id;
  try {
    id = SaveBaoCao(text);
  } catch (const Overtaken&) {
    showText(text.now);
    shown_ = text.seen;
    body_->document()->setModified(text.now.NoiDung != text.seen.NoiDung);
    throw;
  }
  if (!id && AskYesNo("Thông báo này đã bị xóa ở máy khác. Lưu thành thông báo mới?")) {
    text.now.id = 0;
    id = SaveBaoCao(text);
  }
  if (id) open(*id);
}

bool StoredTextEditor::mayLeave() {
  return AskSaveChanges(entered() != shown_, [this] {
    save();
    return true;
  });
}

std::optional<qint64> StoredTextEditor::textToPrint() {
  return mayLeave() ? std::optional(shown_.id) : std::nullopt;
}

}  // namespace printcentre
