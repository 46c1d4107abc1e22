#include "windows/shell/settings/optionsdialog.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTabWidget>
#include <QToolButton>

#include "rules/common/audit.h"
#include "rules/common/database.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/rights.h"
#include "rules/common/session.h"
#include "system/clock.h"
#include "widgets/combolist.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"
#include "widgets/passwordbox.h"
#include "windows/base/closingquestion.h"
#include "windows/base/guarded.h"
#include "windows/base/listfonts.h"
#include "windows/shell/start/login.h"

using administration::Option;
using Kind = administration::OptionKind;
using Page = administration::OptionPage;
using Place = administration::OptionPlace;

udeOption::udeOption(QWidget* parent)
    : QDialog(parent),
      mayEdit_(allows(GetRight(administration::kOptionsCommand), Right::Edit)),
      stored_(administration::readOptions()) {
  setWindowTitle("Tuỳ chọn hệ thống");
  auto* pages = new QTabWidget;
  pages->addTab(buildPage(Page::School), "Thông tin trường");
  pages->addTab(buildPage(Page::General), "Tuỳ chọn chung");
  pages->addTab(buildPage(Page::Reports), "Báo cáo, in ấn");
  pages->addTab(buildPage(Page::Data), "Dữ liệu web");

  auto* save = new QPushButton("Lưu");
  auto* close = new QPushButton("Đóng");
  save->setDefault(true);
  close->setAutoDefault(false);
  auto* buttons = new QHBoxLayout;
  buttons->addStretch();
  buttons->addWidget(save);
  buttons->addWidget(close);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(pages);
  layout->addLayout(buttons);
  connect(save, &QPushButton::clicked, this, [this] {
    WriteAudit(windowTitle() + " -> Lưu");
    guarded("Luu", [&] {
      this->save();
      accept();
    });
  });
  connect(close, &QPushButton::clicked, this, &QWidget::close);
  askBeforeClosing(
      *this,
      {.saveButton = save, .isChanged = [this] { return isChanged(); }, .save = [this] { this->save(); }});

  // Only random codes come in segments.
  auto* random = findChild<QCheckBox*>("ChonPhach");
  QWidget* segment = control("OptionsSoDoan");
  segment->setEnabled(random->isChecked());
  connect(random, &QCheckBox::toggled, segment, &QWidget::setEnabled);
}

/// The groups stand in two columns, each under the shorter one.
QWidget* udeOption::buildPage(Page page) {
  QList<std::pair<QString, QGridLayout*>> groups;
  auto* widget = new QWidget;
  auto* columns = new QHBoxLayout(widget);
  QVBoxLayout* column[] = {new QVBoxLayout, new QVBoxLayout};
  int lines[] = {0, 0};
  for (QVBoxLayout* one : column) columns->addLayout(one, 1);
  const auto addBox = [&](QWidget* box, int height) {
    const int shorter = lines[1] < lines[0];
    column[shorter]->addWidget(box);
    lines[shorter] += height;
  };

  const auto options = administration::schoolOptions();
  for (auto first = options.begin(); first != options.end();) {
    const auto next =
        std::find_if(first, options.end(), [&](const Option& o) { return o.group != first->group; });
    if (first->page == page && (!first->adminOnly || gIsAdmin)) {
      auto* box = new QGroupBox(QString::fromUtf8(first->group));
      auto* layout = new QGridLayout(box);
      layout->setColumnStretch(1, 1);
      std::for_each(first, next, [&](const Option& option) { addOption(option, *layout); });
      addBox(box, int(next - first) + 2);
    }
    first = next;
  }
  if (page == Page::Reports) addBox(buildPlaceAndDate(), 4);
  if (page == Page::Data && mayEdit_) {
    auto* show = new QPushButton("Cho xem tất cả điểm trên web");
    show->setAutoDefault(false);
    connect(show, &QPushButton::clicked, this, &udeOption::showMarks);
    addBox(show, 2);
  }
  for (QVBoxLayout* one : column) one->addStretch();
  return widget;
}

void udeOption::addOption(const Option& option, QGridLayout& layout) {
  Control control{.option = &option};
  QWidget* editor = buildEditor(option, administration::valueOf(option, stored_), control);
  // As the editor has it: a value that it can't show, such as a plan that has ended, stays until it is
  // changed.
  control.stored = control.value();
  editor->setEnabled(administration::mayWrite(option));
  const int row = layout.rowCount();
  if (option.kind == Kind::Check) {
    layout.addWidget(editor, row, 0, 1, 2);
  } else {
    layout.addWidget(new QLabel(QString::fromUtf8(option.caption)), row, 0);
    layout.addWidget(editor, row, 1);
  }
  controls_.append(std::move(control));
}

QWidget* udeOption::buildEditor(const Option& option, const QString& stored, Control& control) {
  const auto tell = [this, &option](const QString& value) { changed(option, value); };
  switch (option.kind) {
    case Kind::Check: {
      auto* box = new QCheckBox(QString::fromUtf8(option.caption));
      box->setObjectName(option.key);
      box->setChecked(stored.toInt() != 0);
      control.value = [box] { return box->isChecked() ? QString("1") : QString("0"); };
      connect(box, &QCheckBox::toggled, this, [tell](bool on) { tell(on ? "1" : "0"); });
      return box;
    }
    case Kind::Number: {
      auto* box = new QSpinBox;
      box->setObjectName(option.key);
      box->setRange(1, 255);
      box->setValue(stored.toInt());
      control.value = [box] { return QString::number(box->value()); };
      connect(box, &QSpinBox::valueChanged, this, [tell](int value) { tell(QString::number(value)); });
      return box;
    }
    case Kind::Plan: {
      auto* list = new ui::ComboList;
      list->setObjectName(option.key);
      list->setItems(FillKeHoach());
      list->selectKey(stored);
      control.value = [list] { return list->currentKey(); };
      return list;
    }
    default: {
      QLineEdit* box = option.kind == Kind::Password ? new ui::PasswordBox : new QLineEdit;
      box->setText(stored);
      box->setObjectName(option.key);
      box->setMaxLength(kLongestSetting);
      const bool isLong = option.page == Page::School && option.kind == Kind::Text;
      box->setMinimumWidth(fontMetrics().averageCharWidth() * (isLong ? 52 : 24));
      box->setCursorPosition(0);
      control.value = [box] { return box->text().trimmed(); };
      connect(box, &QLineEdit::textChanged, this, tell);
      if (option.kind == Kind::Font) box->setPlaceholderText("Theo chương trình");
      return option.kind == Kind::Text || option.kind == Kind::Password ? box : buildChosen(option, box);
    }
  }
}

QWidget* udeOption::buildChosen(const Option& option, QLineEdit* box) {
  auto* choose = new QToolButton;
  choose->setIcon(ui::icon(option.kind == Kind::Font ? "edit" : "folder"));
  connect(choose, &QToolButton::clicked, this, [&option, box] {
    if (option.kind == Kind::Font) {
      if (const auto font = ui::dialogs().chooseFont(listFont(ListFont::Rows)))
        box->setText(textOfFont(*font));
      return;
    }
    const QString path = option.kind == Kind::Folder
                             ? ui::dialogs().chooseFolder("Chọn thư mục", box->text())
                             : ui::dialogs().openFile(QString::fromUtf8(option.title),
                                                      "Picture (*.gif *.bmp *.jpg *.png)", box->text());
    if (QFileInfo::exists(path)) box->setText(path);
  });
  auto* both = new QWidget;
  auto* layout = new QHBoxLayout(both);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(4);
  layout->addWidget(box, 1);
  layout->addWidget(choose);
  return both;
}

QWidget* udeOption::buildPlaceAndDate() {
  const shell::PlaceAndDate line = shell::readPlaceAndDate();
  place_ = new QLineEdit(line.typed);
  place_->setObjectName("cuoibc");
  chkNgay_ = new QCheckBox("Điền ngày hiện tại");
  chkNgay_->setObjectName("cuoibcHT");
  chkNgay_->setChecked(line.fillIn);
  storedLine_ = placeAndDate();
  auto* printed = new QLabel;
  const auto show = [this, printed] {
    const shell::PlaceAndDate line = placeAndDate();
    printed->setText(shell::placeAndDate(line.typed, sys::today(), line.fillIn));
  };
  connect(place_, &QLineEdit::textChanged, this, show);
  connect(chkNgay_, &QCheckBox::toggled, this, show);
  show();
  auto* box = new QGroupBox("Địa danh, ngày tháng dưới báo cáo");
  auto* layout = new QVBoxLayout(box);
  layout->addWidget(place_);
  layout->addWidget(chkNgay_);
  layout->addWidget(printed);
  return box;
}

shell::PlaceAndDate udeOption::placeAndDate() const {
  return {.typed = place_->text(), .fillIn = chkNgay_->isChecked()};
}

void udeOption::changed(const Option& option, const QString& value) {
  if (option.place != Place::Workstation) return;
  guarded("udeOption", [&] { administration::writeOption(option, value); });
}

bool udeOption::isChanged() const {
  return placeAndDate() != storedLine_ || std::ranges::any_of(controls_, [](const Control& control) {
           return control.option->place != Place::Workstation && control.value() != control.stored;
         });
}

void udeOption::save() {
  sql::Transaction transaction(db());
  for (const Control& control : std::as_const(controls_))
    if (const QString value = control.value();
        control.option->place != Place::Workstation && value != control.stored)
      administration::writeOption(*control.option, value);
  shell::savePlaceAndDate(placeAndDate(), storedLine_);
  transaction.commit();
  // Only now, so that a save that failed is done whole the next time.
  for (Control& control : controls_)
    if (control.option->place != Place::Workstation) control.stored = control.value();
  storedLine_ = placeAndDate();
  shell::loadSchool();
  shell::usePlaceAndDate(placeAndDate());
}

void udeOption::showMarks() try {
  if (!AskYesNo("Cho sinh viên xem tất cả các cột điểm trên web?")) return;
  WriteAudit(windowTitle() + " -> Cho xem tất cả điểm trên web");
  administration::showAllMarksOnWeb();
  ShowInfoMsg("Đã cho xem tất cả điểm trên web.");
} catch (const std::exception& failure) {
  ShowError(failure, "viewWeb");
}
