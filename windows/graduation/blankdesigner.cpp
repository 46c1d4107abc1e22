#include "windows/graduation/blankdesigner.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QScreen>

#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/settings.h"
#include "rules/common/visibility.h"
#include "rules/graduation/diplomaregister.h"
#include "widgets/combolist.h"
#include "widgets/decimalbox.h"
#include "widgets/designsurface.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"
#include "windows/graduation/blankpictures.h"
#include "windows/printing/showreport.h"

using namespace graduation;

namespace {

enum Backdrop : quint8 { None = 1, Squares, Own, FirstStock };
const char* const kBackdrops[] = {"Không nền",  "Nền lưới",     "Nền mẫu tự chọn", "Nền mẫu DH",
                                  "Nền mẫu CD", "Nền mẫu GDQP", "Nền mẫu GDTC"};

const QColor kUnprinted(192, 0, 0), kCapitals(0, 0, 255), kBold(255, 255, 128), kPlain(228, 235, 252);
constexpr char kHideSetting[] = "AnThongtin";
constexpr double kLongestSheet = 1000;

/// Whoever may print from the register or its book prints here, too.
int designerRights() {
  return GetRight(kBlankDesigner) | ((GetRight(kRegister) | GetRight(kRegisterBook)) & Right::Print);
}

QFont fontOf(const BlankField& field) {
  QFont font(field.font);
  font.setPointSizeF(field.size);
  font.setBold(field.bold);
  font.setItalic(field.italic);
  return font;
}

QImage pictureAt(const QString& path) { return path.isEmpty() ? QImage() : QImage(path); }

/// In millimetres, by the resolution that its file names.
QSizeF sizeOf(const QImage& picture) {
  return {1000.0 * picture.width() / std::max(picture.dotsPerMeterX(), 1),
          1000.0 * picture.height() / std::max(picture.dotsPerMeterY(), 1)};
}

}  // namespace

TN_ThietKePhoi::TN_ThietKePhoi()
    : ChildWindow("Thiết kế Mẫu in", designerRights()),
      surface_(new ui::DesignSurface(this)),
      blanks_(new ui::ComboList(this)),
      backdrops_(new ui::ComboList(this)) {
  using W = TN_ThietKePhoi;
  // clang-format off
  static const ToolOf<W> kTools[] = {
      {"them", "Thêm loại thẻ mới",                 "add",    Right::Edit,   &W::add},
      {"xoa",  "Xóa thẻ",                           "delete", Right::Delete, &W::remove},
      {"luu",  "Lưu thông tin định dạng",           "save",   Right::Edit,   &W::saveBlank},
      {"in",   "In bằng trong danh sách clipboard", "print",  Right::Print,  &W::print, true},
  };
  // clang-format on
  setTools(kTools);
  makeSheetBoxes();
  setContent(surface_);
  layout()->addWidget(makeFieldPanel());

  surface_->setLocked(!may(Right::Edit));
  surface_->setBackdrop([this](QPainter& painter) { paintBackdrop(painter); });
  connect(surface_, &ui::DesignSurface::selectionChanged, this, &W::showSelection);
  connect(surface_, &ui::DesignSurface::placed, this,
          [this](int, QRectF place) { changeField([&](BlankField& field) { field.place = place; }); });

  blanks_->setItems(LoadCboMauIn());
  hideUnprinted_->setChecked(GetConfig(kHideSetting, "0") == "1");
  load(blanks_->items().value(0).number);
  resize(QSize(1120, 860).boundedTo(screen()->availableSize() * 0.92).expandedTo({1020, 620}));
}

// --- Boxes

QDoubleSpinBox* TN_ThietKePhoi::makeNumber(const char* name, double from, double to, const QString& unit) {
  auto* box = new ui::DecimalBox(this);
  box->setObjectName(name);
  box->setRange(from, to);
  box->setDecimals(unit == "mm" ? 1 : 0);
  box->setSuffix(' ' + unit);
  box->setKeyboardTracking(false);
  box->setEnabled(may(Right::Edit));
  connect(box, &QDoubleSpinBox::valueChanged, this, [this] {
    touch();
    LayoutTrang();
  });
  return box;
}

QCheckBox* TN_ThietKePhoi::makeTick(const char* name, const QString& caption,
                                    std::function<void(bool)> clicked) {
  auto* box = new QCheckBox(caption, this);
  box->setObjectName(name);
  connect(box, &QCheckBox::clicked, this, [this, clicked](bool on) { safely([&] { clicked(on); }); });
  return box;
}

void TN_ThietKePhoi::makeSheetBoxes() {
  blanks_->setObjectName("bmCombo1");
  blanks_->setMinimumWidth(fontMetrics().averageCharWidth() * 32);
  connect(blanks_, &ui::ComboList::chosen, this, [this](const ui::ComboItem& blank) {
    safely([&] { chooseBlank(blank.number); });
    blanks_->selectNumber(seen_.id);
  });
  backdrops_->setObjectName("cboNen");
  for (int number = None; const char* name : kBackdrops)
    backdrops_->addItem({.text = name, .number = number++});
  backdrops_->selectNumber(None);
  connect(backdrops_, &ui::ComboList::chosen, this, &TN_ThietKePhoi::LayoutTrang);
  auto* picture = new QPushButton(ui::icon("picture"), {}, this);
  picture->setObjectName("bmButton1");
  picture->setToolTip("Chọn hình nền cho mẫu in");
  connect(picture, &QPushButton::clicked, this, [this] { safely([this] { choosePicture(); }); });

  width_ = makeNumber("txtRong", 10, kLongestSheet, "mm");
  height_ = makeNumber("txtCao", 10, kLongestSheet, "mm");
  marginLeft_ = makeNumber("txtTrai", -99, 999, "mm");
  marginTop_ = makeNumber("txtTren", -99, 999, "mm");
  shiftLeft_ = makeNumber("txtleft", -9999, 9999, "twip");
  shiftTop_ = makeNumber("txtTop", -9999, 9999, "twip");
  for (QDoubleSpinBox* shift : {shiftLeft_, shiftTop_}) {
    shift->setSingleStep(28);
    shift->setToolTip("Dời mọi thông tin khi in; 1 mm = 56,7 twip");
  }
  landscape_ = makeTick("bmCheck3", "In ngang", [this](bool) { touch(); });
  spread_ = makeTick("bmCheck9", "Giãn chữ (Dành cho máy in kim)", [this](bool) { touch(); });
  stretch_ = makeTick("bmCheck1", "Thay đổi kích thước", [this](bool) { LayoutTrang(); });
  hideUnprinted_ = makeTick("chkAn", "Ẩn/Hiện những thông tin không in", [this](bool on) {
    showFields();
    if (may(Right::Edit)) SetConfig(kHideSetting, on ? "1" : "0");
  });
  for (QWidget* box : std::initializer_list<QWidget*>{landscape_, spread_, picture})
    box->setEnabled(may(Right::Edit));

  addChoices({{"Mẫu in:", blanks_},
              {"Kiểu nền:", backdrops_},
              {{}, picture},
              {{}, stretch_},
              {{}, hideUnprinted_},
              {{}, spread_}});
  addChoices({{"Rộng:", width_},
              {"Cao:", height_},
              {"Trái:", marginLeft_},
              {"Trên:", marginTop_},
              {"Tịnh tiến Trái:", shiftLeft_},
              {"Trên:", shiftTop_},
              {{}, landscape_}});
}

/// Under the sheet, where it keeps its room: the field that was just clicked must not move away.
QWidget* TN_ThietKePhoi::makeFieldPanel() {
  unprinted_ = makeTick("bmCheck2", "Không in", [this](bool on) {
    changeField([&](BlankField& field) {
      field.printed = !on;
      field.capitals = false;
    });
  });
  capitals_ = makeTick("bmCheck4", "IN HOA",
                       [this](bool on) { changeField([&](BlankField& field) { field.capitals = on; }); });
  bold_ = makeTick("bmCheck7", "In đậm",
                   [this](bool on) { changeField([&](BlankField& field) { field.bold = on; }); });
  auto* font = new QPushButton("Font", this);
  font->setToolTip("Font chữ");
  connect(font, &QPushButton::clicked, this, &TN_ThietKePhoi::ChonFont);
  fieldPlace_ = new QLabel(this);

  fieldPanel_ = new QWidget(this);
  auto* line = new QHBoxLayout(fieldPanel_);
  line->setContentsMargins(8, 4, 8, 4);
  line->setSpacing(14);
  for (QWidget* box :
       std::initializer_list<QWidget*>{new QLabel("Tùy chọn:"), unprinted_, capitals_, bold_, font})
    line->addWidget(box);
  line->addWidget(fieldPlace_, 1);
  QSizePolicy keepsRoom = fieldPanel_->sizePolicy();
  keepsRoom.setRetainSizeWhenHidden(true);
  fieldPanel_->setSizePolicy(keepsRoom);
  fieldPanel_->setEnabled(may(Right::Edit));
  return fieldPanel_;
}

// --- The sheet

void TN_ThietKePhoi::chooseBlank(int id) {
  if (mayLeaveRows()) load(id);
}

void TN_ThietKePhoi::load(int id) {
  showBlank(id > 0 ? loadBlank(id) : Blank());
  surface_->select(-1);
  showSelection();
}

void TN_ThietKePhoi::showBlank(const Blank& blank) {
  seen_ = blank;
  const QSizeF sheet = seen_.sheet.isEmpty() ? kStandardSheet : seen_.sheet;
  width_->setValue(sheet.width());
  height_->setValue(sheet.height());
  marginLeft_->setValue(seen_.margin.x());
  marginTop_->setValue(seen_.margin.y());
  shiftLeft_->setValue(seen_.shift.x());
  shiftTop_->setValue(seen_.shift.y());
  landscape_->setChecked(seen_.landscape);
  spread_->setChecked(seen_.spread);
  ownPicture_ = pictureAt(ownPath_ = seen_.ownPicture);
  sheetPicture_ = pictureAt(seen_.sheetPicture);
  for (const auto [index, field] : seen_.fields.asKeyValueRange()) fields_[index] = field;

  blanks_->selectNumber(seen_.id);
  for (const char* tool : {"xoa", "luu"}) toolBar().setEnabled(tool, seen_.id > 0);
  showFields();
  showSelection();
  LayoutTrang();
  setChanged(false);
}

Blank TN_ThietKePhoi::designed() const {
  Blank blank = seen_;
  blank.sheet = {width_->value(), height_->value()};
  blank.margin = {marginLeft_->value(), marginTop_->value()};
  blank.shift = QPointF(shiftLeft_->value(), shiftTop_->value()).toPoint();
  blank.landscape = landscape_->isChecked();
  blank.spread = spread_->isChecked();
  blank.ownPicture = ownPath_;
  for (int index = 0; index < kBlankFields; ++index) blank.fields[index] = fields_[index];
  return blank;
}

void TN_ThietKePhoi::LayoutTrang() { surface_->setSheet(designed().wholeSheet()); }

void TN_ThietKePhoi::paintBackdrop(QPainter& painter) const {
  painter.drawImage(QRectF({}, sizeOf(sheetPicture_)), sheetPicture_);
  painter.translate(marginLeft_->value(), marginTop_->value());
  const QSizeF sheet(width_->value(), height_->value());
  const bool stretched = stretch_->isChecked();
  const int chosen = backdrops_->currentNumber();
  if (chosen == Squares) paintMillimetreGrid(painter, sheet);
  if (chosen == Own) painter.drawImage(QRectF({}, stretched ? sheet : sizeOf(ownPicture_)), ownPicture_);
  if (chosen < FirstStock) return;
  if (stretched)
    painter.scale(sheet.width() / kStandardSheet.width(), sheet.height() / kStandardSheet.height());
  paintStockBlank(painter, StockBlank(chosen - FirstStock));
}

void TN_ThietKePhoi::choosePicture() {
  const QString path = ui::dialogs().openFile("Chọn Logo", "Picture (*.gif *.bmp *.jpg *.png)", ownPath_);
  if (path.isEmpty()) return;
  const QImage picture(path);
  if (picture.isNull()) throw Refusal("Không đọc được hình: " + path);
  ownPath_ = path;
  ownPicture_ = picture;
  backdrops_->selectNumber(Own);
  touch();
  LayoutTrang();
}

// --- Fields

void TN_ThietKePhoi::showField(int index) {
  const BlankField& field = fields_[index];
  const QString text = field.capitals ? designerText(index).toUpper() : designerText(index);
  surface_->setField(index, {.place = field.place,
                             .text = encodings_.encoded(text, field.font),
                             .font = fontOf(field),
                             .fore = !field.printed   ? kUnprinted
                                     : field.capitals ? kCapitals
                                                      : QColor(Qt::black),
                             .back = field.bold ? kBold : kPlain,
                             .align = field.align,
                             .hidden = !field.printed && hideUnprinted_->isChecked()});
}

void TN_ThietKePhoi::showFields() {
  for (int index = 0; index < kBlankFields; ++index) showField(index);
}

void TN_ThietKePhoi::showSelection() {
  const int index = surface_->selected();
  fieldPanel_->setVisible(index >= 0);
  if (index < 0) return;
  const BlankField& field = fields_[index];
  unprinted_->setChecked(!field.printed);
  capitals_->setChecked(field.capitals);
  bold_->setChecked(field.bold);
  capitals_->setEnabled(field.printed);
  bold_->setEnabled(field.printed);
  fieldPlace_->setText(QString("%1 · %2 %3 · trái %4, trên %5 · %6 × %7 mm")
                           .arg(designerText(index), field.font)
                           .arg(field.size)
                           .arg(field.place.x(), 0, 'f', 1)
                           .arg(field.place.y(), 0, 'f', 1)
                           .arg(field.place.width(), 0, 'f', 1)
                           .arg(field.place.height(), 0, 'f', 1));
}

void TN_ThietKePhoi::changeField(const std::function<void(BlankField&)>& change) {
  const int index = surface_->selected();
  if (index < 0) return;
  change(fields_[index]);
  showField(index);
  showSelection();
  touch();
  surface_->setFocus();
}

void TN_ThietKePhoi::ChonFont() {
  if (surface_->selected() < 0) return;
  const std::optional<QFont> font = ui::dialogs().chooseFont(fontOf(fields_[surface_->selected()]));
  if (!font) return;
  changeField([&](BlankField& field) {
    field.font = font->family();
    field.size = font->pointSizeF();
    field.bold = font->bold();
    field.italic = font->italic();
  });
}

/// Without a blank there is nothing that a change could be saved into.
void TN_ThietKePhoi::touch() { setChanged(seen_.id > 0); }

// --- Tools

void TN_ThietKePhoi::add() {
  const QString name = ui::dialogs().input("Mẫu in", "Nhập tên Mẫu in", {}).value_or("").trimmed();
  if (name.isEmpty() || !mayLeaveRows()) return;
  const int id = addBlank(name);
  blanks_->setItems(LoadCboMauIn());
  load(id);
  touch();
}

void TN_ThietKePhoi::remove() {
  if (!AskLoss("Chắc chắn xóa Mẫu in này\n" + blanks_->current().text)) return;
  deleteBlank(seen_.id);
  blanks_->setItems(LoadCboMauIn());
  load(0);
}

bool TN_ThietKePhoi::save() {
  // A size that is still being typed counts, though a tool doesn't take the focus.
  for (QDoubleSpinBox* box : findChildren<QDoubleSpinBox*>()) box->interpretText();
  Edited<Blank> blank{seen_, designed()};
  storeAndShow(
      blank, [&] { SaveMauIn(blank); },
      [&] {
        showBlank(blank.now);
        seen_ = blank.seen;
        setChanged(true);
      });
  setChanged(false);
  return true;
}

void TN_ThietKePhoi::print() {
  if (seen_.id == 0) throw Refusal("Phải xác định loại in cần in");
  if (may(Right::Edit)) save();
  QStringList students = clippedStudents();
  students.removeIf([](const QString& student) { return !maySee(student); });
  if (students.isEmpty()) throw Refusal("Không có sinh viên nào trong clipboard");
  ShowPrintout(printDesignedBlank(seen_.id, students), "In bằng");
}
