#include "windows/printcentre/optionpanel.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>

#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "system/machine.h"
#include "widgets/combolist.h"
#include "widgets/dialogs.h"

namespace printcentre {
namespace {

QHBoxLayout* lineIn(QWidget* box) {
  auto* line = new QHBoxLayout(box);
  line->setContentsMargins({});
  return line;
}

}  // namespace

OptionPanel::OptionPanel(int abreast) : abreast_(abreast) { lineIn(this); }

void OptionPanel::showOptions(const OptionList& options, const Target& target) {
  values_.loadIn(options, target);
  makeBoxes();
}

void OptionPanel::saveForPrinting() {
  if (values_.saveForPrinting()) makeBoxes();
}

void OptionPanel::makeBoxes() {
  delete boxes_;
  partsOf_.clear();
  boxes_ = new QWidget;
  auto* table = new QGridLayout(boxes_);
  table->setContentsMargins({});
  table->setVerticalSpacing(4);
  int place = 0;
  for (const Option& option : values_.options()) {
    const int row = place / abreast_, column = place++ % abreast_ * 2;
    QWidget* box = makeBox(option);
    box->setObjectName(option.name);
    box->setToolTip(maySet(option) ? option.tip : "Thiết lập chung của toàn trường; bạn không có quyền sửa.");
    partsOf_[option.name] = {box};
    table->setColumnStretch(column + 1, 1);
    if (option.box == Box::Tick) {
      table->addWidget(box, row, column, 1, 2);
      continue;
    }
    auto* caption = new QLabel(option.caption);
    partsOf_[option.name] += caption;
    table->addWidget(caption, row, column);
    table->addWidget(box, row, column + 1);
  }
  layout()->addWidget(boxes_);
  followDependencies();
  boxes_->show();
  // New boxes would come behind the window's buttons.
  QWidget* before = previousInFocusChain();
  while (!(before->focusPolicy() & Qt::TabFocus) && before != this) before = before->previousInFocusChain();
  for (QWidget* box : boxes_->findChildren<QWidget*>())
    if (box->focusPolicy() & Qt::TabFocus && box->window() == window())  // a list's items have their own
      setTabOrder(std::exchange(before, box), box);
}

void OptionPanel::choose(const QString& name, const QString& key) {
  auto* list = findChild<ui::ComboList*>(name);
  if (!list || !std::ranges::count(list->items(), key, &ui::ComboItem::key) || !list->selectKey(key)) return;
  values_.follow(name, key);
  followDependencies();
}

QWidget* OptionPanel::makeBox(const Option& option) {
  const QString name = option.name, value = values_.value(name);
  switch (option.box) {
    case Box::Text: {
      auto* box = new QLineEdit(value);
      box->setMaxLength(kLongestSetting);
      box->setCursorPosition(0);
      if (option.neverEmpty) box->setPlaceholderText(option.preset);
      connect(box, &QLineEdit::textChanged, this, [=, this](const QString& text) { take(name, text); });
      return box;
    }
    case Box::Number: {
      auto* box = new QSpinBox;
      box->setRange(0, option.most);
      box->setValue(qRound(value.toDouble()));
      connect(box, &QSpinBox::valueChanged, this,
              [=, this](int number) { take(name, QString::number(number)); });
      return box;
    }
    case Box::Tick: {
      auto* box = new QCheckBox(option.caption);
      box->setChecked(value == option.on);
      connect(box, &QCheckBox::toggled, this,
              [=, this](bool on) { take(name, on ? option.on : option.off); });
      return box;
    }
    case Box::List: {
      auto* box = new ui::ComboList;
      box->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
      box->setItems(values_.items(name));
      box->selectKey(value);
      connect(box, &ui::ComboList::chosen, this,
              [=, this](const ui::ComboItem& item) { take(name, item.key); });
      return box;
    }
    case Box::ThreeTexts:
      return makeThreeTexts(option);
    case Box::Picture:
      return makePicture(option);
  }
  Q_UNREACHABLE();
}

QWidget* OptionPanel::makeThreeTexts(const Option& option) {
  constexpr int kLongest = 50;
  auto* box = new QWidget;
  QHBoxLayout* line = lineIn(box);
  for (int part = 0; part < 3; ++part) {
    auto* text = new QLineEdit(values_.value(option.name).section('|', part, part));
    text->setMaxLength(kLongest);
    line->addWidget(text);
    connect(text, &QLineEdit::textChanged, this, [this, box, name = option.name] {
      QStringList parts;
      for (const QLineEdit* one : box->findChildren<QLineEdit*>()) parts += one->text().remove('|');
      take(name, parts.join('|'));
    });
  }
  return box;
}

QWidget* OptionPanel::makePicture(const Option& option) {
  auto* box = new QWidget;
  auto* picture = new QLabel;
  picture->setFixedSize(96, 64);
  picture->setAlignment(Qt::AlignCenter);
  picture->setFrameShape(QFrame::StyledPanel);
  const auto use = [this, picture, name = option.name](const QString& path) {
    const QPixmap found(path);
    picture->setPixmap(found.isNull()
                           ? found
                           : found.scaled(picture->size(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
    picture->setToolTip(path);
    values_.set(name, path);
  };
  use(values_.value(option.name));

  auto* choose = new QPushButton("Chọn");
  auto* remove = new QPushButton("Xoá");
  connect(choose, &QPushButton::clicked, this, [use] {
    const QString path =
        ui::dialogs().openFile("Chọn hình nền", "Picture (*.gif *.bmp *.jpg *.png)", sys::appFolder());
    if (path.isEmpty()) return;
    QPixmap(path).isNull() ? ShowErrorMsg("Không đọc được ảnh '" + path + "'") : use(path);
  });
  connect(remove, &QPushButton::clicked, this, [use] { use({}); });
  QHBoxLayout* line = lineIn(box);
  for (QWidget* part : std::initializer_list<QWidget*>{picture, choose, remove}) line->addWidget(part);
  line->addStretch();
  return box;
}

void OptionPanel::take(const QString& name, const QString& value) {
  values_.set(name, value);
  followDependencies();
}

/// What a tick switches off stays in sight; what belongs to another model doesn't.
void OptionPanel::followDependencies() {
  const OptionList& options = values_.options();
  for (const Option& option : options) {
    const auto other = std::ranges::find(options, option.dependsOn, &Option::name);
    for (QWidget* part : partsOf_.value(option.name)) {
      part->setEnabled(maySet(option) && values_.counts(option));
      if (other != options.end() && other->box == Box::List) part->setVisible(values_.counts(option));
    }
  }
}

}  // namespace printcentre
