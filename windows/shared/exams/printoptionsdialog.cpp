#include "windows/shared/exams/printoptionsdialog.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTabBar>

#include "rules/common/audit.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "widgets/combolist.h"
#include "widgets/dialogs.h"
#include "windows/base/closingquestion.h"
#include "windows/base/guarded.h"

using exams::Paper;
using exams::PrintOptions;

namespace {

constexpr const char* kPapers[] = {"Danh sách thi", "Đối chiếu phách", "Phách - điểm", "Thẻ dự thi"};

// clang-format off
/// As they stand under a list.
constexpr struct {
  const char* name;
  QString PrintOptions::*text;
  int row, column, columns;
} kTexts[] = {
    {"slbaithi",    &PrintOptions::slbaithi,    0, 0, 3},
    {"coi1",        &PrintOptions::coi1,        2, 0, 1},
    {"coi2",        &PrintOptions::coi2,        2, 1, 1},
    {"QuanLyKyThi", &PrintOptions::QuanLyKyThi, 2, 2, 1},
    {"cham1",       &PrintOptions::cham1,       3, 0, 1},
    {"cham2",       &PrintOptions::cham2,       3, 1, 1},
    {"tnNguoiKy",   &PrintOptions::tnNguoiKy,   3, 2, 1},
    {"ktra",        &PrintOptions::ktra,        4, 0, 1},
};

constexpr struct {
  const char* caption;
  bool PrintOptions::*on;
  Scope scope;
} kSwitches[] = {
    {"Ghi chú tên lớp ",                        &PrintOptions::withClass,          Scope::User},
    {"Ghi chú thi tốt nghiệp (trong hồ sơ SV)", &PrintOptions::withGraduationNote, Scope::User},
    {"Ghi chú Miễn thi, cấm thi...",            &PrintOptions::withBans,           Scope::User},
    {"Không in ngày sinh, nơi sinh",            &PrintOptions::withoutBirth,       Scope::User},
    {"Không In cột \"Số tờ\"",                  &PrintOptions::withoutSheets,      Scope::School},
    {"Không In cột \"Số đề\"",                  &PrintOptions::withoutQuestions,   Scope::School},
};
// clang-format on

QSpinBox* countBox(int least, int most) {
  auto* box = new QSpinBox;
  box->setRange(least, most);
  return box;
}

}  // namespace

udeInThiTN::udeInThiTN(bool isTotnghiep, const QString& term)
    : graduation_(isTotnghiep),
      forSchool_(exams::maySetPapers()),
      examTerm_(term),
      title_(new ui::ComboList),
      term_(new QLineEdit),
      blankRows_(countBox(0, 200)),
      rowHeight_(countBox(0, 5000)),
      block_(countBox(1, 255)) {
  setWindowTitle("Tùy chọn báo cáo");
  auto* tabs = new QTabBar;
  for (const char* paper : kPapers) tabs->addTab(paper);
  connect(tabs, &QTabBar::currentChanged, this,
          [this](int tab) { guarded("udeInThiTN", [&] { turnTo(Paper(tab + 1)); }); });
  title_->setItems(ui::ComboItems{{}} + categoryItems("TD"));
  connect(title_, &ui::ComboList::chosen, this, [this] { paperEdited_ = true; });

  auto* rows = new QHBoxLayout;
  rows->addWidget(blankRows_);
  rows->addWidget(new QLabel("Độ cao dòng"));
  rows->addWidget(rowHeight_);
  rows->addStretch();
  auto* form = new QFormLayout(this);
  form->addRow(tabs);
  form->addRow("Tên báo cáo", title_);
  form->addRow("Học kỳ:", term_);
  form->addRow(makeTexts());
  form->addRow("Số dòng trống", rows);
  form->addRow(makeSwitches());
  form->addRow(makeCodes());
  for (QLineEdit* box : texts_ + QList{term_}) {
    box->setMaxLength(kLongestSetting);
    connect(box, &QLineEdit::textEdited, this, [this] { paperEdited_ = true; });
  }

  auto* buttons = new QDialogButtonBox;
  form->addRow(buttons);
  const auto addButton = [&](const QString& caption, std::function<void()> run) {
    QPushButton* button = buttons->addButton(caption, QDialogButtonBox::ActionRole);
    connect(button, &QPushButton::clicked, this, [=, this] {
      WriteAudit(windowTitle() + " -> " + caption);
      guarded("udeInThiTN", run);
    });
    return button;
  };
  QPushButton* save = addButton("&Lưu", [this] { luuIn(); });
  save->setToolTip("Lưu định dạng");
  addButton("&Xong", [this] { close(); });
  loadIn();
  askBeforeClosing(
      *this, {.saveButton = save, .isChanged = [this] { return isChanged(); }, .save = [this] { luuIn(); }});
}

void udeInThiTN::ask(bool isTotnghiep, const QString& term) {
  udeInThiTN dialog(isTotnghiep, term);
  ui::dialogs().run(dialog);
}

QWidget* udeInThiTN::makeTexts() {
  auto* frame = new QGroupBox("Thông tin cuối danh sách");
  auto* places = new QGridLayout(frame);
  for (int column = 0; column < 3; ++column)
    places->addWidget(new QLabel(QString("Cột %1").arg(column + 1)), 1, column, Qt::AlignHCenter);
  for (const auto& [name, text, row, column, columns] : kTexts) {
    texts_ += new QLineEdit;
    texts_.last()->setObjectName(name);
    places->addWidget(texts_.last(), row, column, 1, columns);
  }
  frame->setEnabled(forSchool_);
  return frame;
}

QWidget* udeInThiTN::makeSwitches() {
  auto* frame = new QWidget;
  auto* places = new QGridLayout(frame);
  places->setContentsMargins({});
  for (const auto& [caption, on, scope] : kSwitches) {
    auto* box = new QCheckBox(caption);
    box->setEnabled(forSchool_ || scope == Scope::User);
    places->addWidget(box, int(switches_.size() % 3), int(switches_.size() / 3));
    switches_ += box;
  }
  return frame;
}

QWidget* udeInThiTN::makeCodes() {
  auto* frame = new QGroupBox("Phát sinh số phách");
  random_ = new QRadioButton("Phát sinh ngẫu nhiên theo khoảng (PHÁCH->TÚI).            Khoảng:");
  ascending_ = new QRadioButton("Phát sinh tăng dần theo thứ tự túi (TÚI->PHÁCH).");
  auto* places = new QGridLayout(frame);
  places->addWidget(random_, 0, 0);
  places->addWidget(block_, 0, 1);
  places->addWidget(ascending_, 1, 0);
  places->setColumnStretch(2, 1);
  block_->setEnabled(false);
  connect(random_, &QRadioButton::toggled, block_, &QWidget::setEnabled);
  frame->setEnabled(forSchool_);
  return frame;
}

void udeInThiTN::loadIn() {
  for (int tab = 0; tab < int(std::size(kPapers)); ++tab) {
    PrintOptions& read = seen_[Paper(tab + 1)] =
        exams::loadPrintOptions(graduation_, Paper(tab + 1), examTerm_);
    title_->selectText(read.title);  // whose item may be gone
    read.title = title_->current().text;
  }
  const PrintOptions& options = seen_[paper_];
  showPaper(options);
  blankRows_->setValue(options.blankRows);
  rowHeight_->setValue(options.rowHeight);
  for (qsizetype i = 0; i < switches_.size(); ++i) switches_[i]->setChecked(options.*kSwitches[i].on);
  const exams::CodeOptions codes = exams::loadCodeOptions();
  (codes.random ? random_ : ascending_)->setChecked(true);
  block_->setValue(codes.block);
  stored_ = ofAllPapers();
}

/// What doesn't change with the tab.
QVariantList udeInThiTN::ofAllPapers() const {
  QVariantList values{blankRows_->value(), rowHeight_->value(), random_->isChecked(), block_->value()};
  for (const QCheckBox* box : switches_) values += box->isChecked();
  return values;
}

bool udeInThiTN::isChanged() const { return paperEdited_ || !edited_.isEmpty() || ofAllPapers() != stored_; }

void udeInThiTN::turnTo(Paper paper) {
  const PrintOptions next = edited_.value(paper, seen_[paper]);
  if (std::exchange(paperEdited_, edited_.remove(paper) > 0)) edited_[paper_] = shown();
  paper_ = paper;
  showPaper(next);
}

void udeInThiTN::showPaper(const PrintOptions& options) {
  title_->selectText(options.title);
  title_->setEnabled(forSchool_ || paper_ == Paper::List);
  term_->setText(options.tnhocky);
  term_->setEnabled(forSchool_ && paper_ != Paper::List && !examTerm_.isEmpty());
  for (qsizetype i = 0; i < texts_.size(); ++i) {
    texts_[i]->setText(options.*kTexts[i].text);
    texts_[i]->setCursorPosition(0);
  }
}

PrintOptions udeInThiTN::withCommon(PrintOptions options) const {
  options.blankRows = blankRows_->value();
  options.rowHeight = rowHeight_->value();
  for (qsizetype i = 0; i < switches_.size(); ++i) options.*kSwitches[i].on = switches_[i]->isChecked();
  return options;
}

PrintOptions udeInThiTN::shown() const {
  PrintOptions options{.title = title_->current().text, .tnhocky = term_->text()};
  for (qsizetype i = 0; i < texts_.size(); ++i) options.*kTexts[i].text = texts_[i]->text();
  return options;
}

void udeInThiTN::luuIn() {
  QMap<Paper, PrintOptions> papers = edited_;
  papers[paper_] = shown();
  sql::Transaction transaction(db());
  for (const auto& [paper, options] : papers.asKeyValueRange())
    exams::savePrintOptions(graduation_, paper, {seen_[paper], withCommon(options)}, examTerm_);
  exams::saveCodeOptions({random_->isChecked(), block_->value()});
  transaction.commit();
  edited_.clear();
  paperEdited_ = false;
  loadIn();
}
