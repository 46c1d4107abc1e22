#include "windows/shared/fields/addresspicker.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QKeyEvent>
#include <QToolButton>

#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/places.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordnews.h"
#include "rules/common/settings.h"
#include "widgets/icons.h"
#include "windows/base/guarded.h"

namespace {

constexpr char kLastProvince[] = "diachitinh", kFirstProvince[] = "02";

// clang-format off
constexpr struct {
  const char *caption, *name, *withoutParent, *unknown;
} kTexts[] = {
    {"Tỉnh/Tphố:",  "",           "",                           ""},
    {"Quận/Huyện:", "Quận/Huyện", "Cần chọn Tỉnh trước",        "Thông tin Quận/Huyện chưa có,Bạn cần Tạo mới?"},
    {"Phường/Xã:",  "Phường/Xã",  "Cần chọn Tỉnh, Huyện trước", "Thông tin Xã/phường chưa có,Bạn cần Tạo mới?"},
};
// clang-format on

}  // namespace

AddressPicker::AddressPicker(const QString& text, QWidget* parent)
    : QDialog(parent), number_(new QLineEdit), street_(new QLineEdit), text_(new QLabel), code_(new QLabel) {
  setWindowTitle("Địa chỉ");
  auto* form = new QFormLayout(this);
  form->addRow("Số nhà:", number_);
  form->addRow("Tổ/Đường:", street_);
  for (const Level level : {Province, District, Commune}) addLevel(*form, level);
  text_->setWordWrap(true);
  text_->setMinimumSize(fontMetrics().averageCharWidth() * 45, fontMetrics().height() * 2);
  form->addRow(code_, text_);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Close);
  form->addRow(buttons);
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

  const lookups::Address address = lookups::TachDiaChi(text);
  number_->setText(address.number);
  street_->setText(address.street);
  choose(address.place.isEmpty() ? GetConfig(kLastProvince, kFirstProvince) : address.place);
  for (QLineEdit* box : {number_, street_}) {
    box->installEventFilter(this);
    connect(box, &QLineEdit::textChanged, this, &AddressPicker::preview);
  }
}

void AddressPicker::addLevel(QFormLayout& form, Level level) {
  QComboBox* box = places_[level] = new QComboBox;
  box->setObjectName(QString("place%1").arg(level));
  box->setEditable(true);
  box->setInsertPolicy(QComboBox::NoInsert);
  box->installEventFilter(this);
  connect(box, &QComboBox::currentIndexChanged, this, [this, level] { fillBelow(level); });
  connect(box, &QComboBox::editTextChanged, this,
          [this, level](const QString& name) { name.isEmpty() ? fillBelow(level) : preview(); });
  auto* line = new QHBoxLayout;
  line->addWidget(box, 1);
  form.addRow(kTexts[level].caption, line);
  if (level == Province) return;
  const auto addButton = [&](const char* icon, const char* does, void (AddressPicker::*run)(Level)) {
    auto* button = new QToolButton;
    button->setIcon(ui::icon(icon));
    button->setToolTip(QString(does) + kTexts[level].name);
    button->setFocusPolicy(Qt::NoFocus);
    connect(button, &QToolButton::clicked, this, [this, run, level] { (this->*run)(level); });
    line->addWidget(button);
  };
  addButton("add", "Thêm ", &AddressPicker::addPlace);
  addButton("save", "Cập nhật ", &AddressPicker::renamePlace);
}

/// Below -1 lie the provinces.
void AddressPicker::fillBelow(int level) {
  for (int below = level + 1; below < kLevels; ++below) {
    QComboBox& box = *places_[below];
    const QSignalBlocker quiet(box);
    box.clear();
    if (const QString parent = codeOf(below - 1); below == Province || !parent.isEmpty())
      for (const ui::ComboItem& place : FillDiaPhuongCon(parent)) box.addItem(place.text, place.key);
    box.setCurrentIndex(-1);
  }
  preview();
}

void AddressPicker::choose(const QString& place) {
  fillBelow(-1);
  for (int level = Province; level < kLevels; ++level)
    places_[level]->setCurrentIndex(places_[level]->findData(place.left(2 + 2 * level)));
}

QString AddressPicker::codeOf(int level) const {
  if (level < Province) return {};
  const QComboBox& box = *places_[level];
  const QString name = box.currentText().simplified();
  if (name == box.itemText(box.currentIndex())) return box.currentData().toString();
  return box.itemData(box.findText(name, Qt::MatchFixedString)).toString();
}

lookups::Address AddressPicker::address() const {
  lookups::Address address{number_->text(), street_->text(), places_[Commune]->currentText(),
                           places_[District]->currentText(), places_[Province]->currentText()};
  for (int level = Commune; level >= Province && address.place.isEmpty(); --level)
    address.place = codeOf(level);
  return address;
}

void AddressPicker::preview() {
  const lookups::Address now = address();
  text_->setText(lookups::GhepDiaChi(now).trimmed());
  code_->setText(now.place);
  code_->setStyleSheet(now.place.size() == 6 ? "color: green" : "color: magenta");
}

/// `change` gives the place to stand on afterwards.
void AddressPicker::changeCatalogue(const std::function<QString()>& change) {
  guarded("AddressPicker", [&] {
    choose(change());
    emit recordNews().placesChanged();
  });
}

void AddressPicker::addPlace(Level level) {
  if (codeOf(level - 1).isEmpty()) return ShowErrorMsg(kTexts[level].withoutParent);
  changeCatalogue([&] { return lookups::addPlaceBelow(codeOf(level - 1), places_[level]->currentText()); });
}

/// The place that was chosen last gets the name that was typed over it.
void AddressPicker::renamePlace(Level level) {
  const QString place = places_[level]->currentData().toString();
  if (place.isEmpty()) return;
  const QString name = places_[level]->currentText().simplified();
  changeCatalogue([&] {
    if (lookups::askBeforeRenaming(place, name))
      lookups::renamePlace(place, name, lookups::PlaceChange::InAddress);
    const QString commune = level == Commune ? place : codeOf(Commune);
    return commune.isEmpty() ? place : commune;
  });
}

/// Enter goes from box to box, and offers to add a name that the list lacks.
bool AddressPicker::eventFilter(QObject* box, QEvent* event) {
  const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
  if (key != Qt::Key_Return && key != Qt::Key_Enter) return QDialog::eventFilter(box, event);
  for (const Level level : {Province, District, Commune}) {
    QComboBox& list = *places_[level];
    if (box != &list || list.currentText().trimmed().isEmpty()) continue;
    if (const QString code = codeOf(level); !code.isEmpty())
      list.setCurrentIndex(list.findData(code));
    else if (level != Province && AskYesNo(kTexts[level].unknown))
      addPlace(level);
  }
  focusNextChild();
  return true;
}

void AddressPicker::accept() {
  guarded("AddressPicker",
          [&] { SetConfig(kLastProvince, codeOf(Province).isEmpty() ? kFirstProvince : codeOf(Province)); });
  QDialog::accept();
}
