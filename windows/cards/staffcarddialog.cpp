#include "windows/cards/staffcarddialog.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "report/report.h"
#include "reportlib/core/clsreport.h"
#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "rules/printcentre/staffcardoptions.h"
#include "rules/records/access.h"
#include "widgets/combolist.h"
#include "widgets/dialogs.h"
#include "windows/base/guarded.h"
#include "windows/printing/showreport.h"

intheGV::intheGV(const TreeChoice& choice)
    : staff_(choice.staff),
      cboThe(new ui::ComboList),
      pictureRow_(new QWidget),
      PictureThe(new QLabel),
      txtTen(new QLineEdit),
      back_(new QCheckBox("In mặt sau")) {
  setWindowTitle("Tuỳ chọn in thẻ");
  cboThe->setObjectName("cboThe");
  txtTen->setObjectName("txtTen");
  cboThe->setItems({{.text = "Mẫu thẻ 1", .key = "M1"}, {.text = "Mẫu thẻ 2", .key = "M2"}});
  connect(cboThe, &ui::ComboList::chosen, this,
          [this] { guarded("intheGV", [this] { ShowTemplateOptions(); }); });
  txtTen->setMaxLength(kLongestSetting);
  PictureThe->setFrameShape(QFrame::StyledPanel);
  PictureThe->setScaledContents(true);
  PictureThe->setFixedSize(QSize(19, 8) *
                           fontMetrics().height());  // in the proportions that it has on a card

  auto* picture = new QGridLayout(pictureRow_);
  picture->setContentsMargins({});
  picture->addWidget(PictureThe, 0, 0, 3, 1);
  picture->addWidget(makeButton("Chọn", "Chọn ảnh Logo 100x100 px", [this] { chooseBackground(); }), 0, 1);
  picture->addWidget(makeButton("Xoá", "Xóa ảnh Logo", [this] { showBackground({}); }), 1, 1);
  picture->setRowStretch(2, 1);

  auto* buttons = new QHBoxLayout;
  buttons->addStretch();
  buttons->addWidget(makeButton("Lưu", "Lưu định dạng", [this] { save(); }));
  QPushButton* preview = makeButton("Xem trang in", "Xem trang in mẫu biểu", [this] { PreviewStaffCards(); });
  buttons->addWidget(preview);
  buttons->addWidget(makeButton("Xong", "Đóng cửa sổ", [this] { close(); }));

  auto* form = new QFormLayout(this);
  form->setSizeConstraint(QLayout::SetFixedSize);
  form->addRow("Mẫu thẻ:", cboThe);
  form->addRow("Hình nền", pictureRow_);
  form->addRow("Tên thẻ:", txtTen);
  form->addRow(QString(), back_);
  form->addRow(buttons);
  preview->setDefault(true);

  cboThe->selectKey(printcentre::chosenStaffTemplate());
  ShowTemplateOptions();
}

QPushButton* intheGV::makeButton(const QString& caption, const QString& tip, std::function<void()> run) {
  auto* button = new QPushButton(caption);
  button->setToolTip(tip);
  connect(button, &QPushButton::clicked, this, [run] { guarded("intheGV", run); });
  return button;
}

void intheGV::ShowTemplateOptions() {
  // Background and title belong to a template: without one, no card would print them.
  const QString key = cboThe->currentKey();
  pictureRow_->setEnabled(!key.isEmpty());
  txtTen->setEnabled(!key.isEmpty());
  if (key.isEmpty()) return;
  const printcentre::StaffCardOptions options = printcentre::loadStaffCardOptions(key);
  showBackground(options.background);
  txtTen->setText(options.title);
}

void intheGV::showBackground(const QString& path) {
  background_ = path;
  PictureThe->setPixmap(QPixmap::fromImage(report::loadPicture(path)));
  PictureThe->setToolTip(path);
}

void intheGV::chooseBackground() {
  const QString path = ui::dialogs().openFile("Chọn Logo 100x100", "Picture (*.gif *.bmp *.jpg *.png)", {});
  if (!QFile::exists(path)) return;
  if (report::loadPicture(path).isNull())
    throw Refusal("Không đọc được ảnh, tệp bị hỏng hoặc không phải là ảnh: " + path);
  showBackground(path);
}

void intheGV::save() {
  if (const QString key = cboThe->currentKey(); !key.isEmpty())
    printcentre::SaveCardOptions({key, background_, txtTen->text()});
}

void intheGV::PreviewStaffCards() {
  requireRight(records::kStaffList, Right::Print);
  save();
  if (staff_.isEmpty()) throw Refusal("Chưa chọn ai trong danh sách giảng viên để in thẻ.");
  const Printout cards = gReport().InTheGV(staff_.join(u','), cboThe->currentKey(), back_->isChecked());
  ShowPrintout(cards, cards.document.title());
}
