#include "windows/shell/settings/appearancedialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileInfo>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

#include "rules/common/session.h"
#include "system/machine.h"
#include "widgets/dialogs.h"
#include "widgets/ribbon.h"

qelSkin::qelSkin(QWidget* parent)
    : QDialog(parent),
      before_(shell::readAppearance(gNhanVien)),
      standard_(new QCheckBox("Dùng giao diện mặc định")),
      cboColor_(buildStyles("Màu nền ", before_.windowStyle)),
      cboMenu_(buildStyles("Màu menu ", before_.menuStyle)),
      ribbon_(new ui::Ribbon),
      background_(buildPicture(before_.background)),
      header_(buildPicture(before_.header)) {
  setWindowTitle("Giao diện");
  standard_->setChecked(before_.standard);
  ribbon_->setTabs({{"Xem trước",
                     {{"Ví dụ",
                       {{.key = "a", .caption = "Danh sách", .icon = "list"},
                        {.key = "b", .caption = "Lưu", .icon = "save"},
                        {.key = "c", .caption = "In", .icon = "print"}}}}}});

  auto* save = new QPushButton("Áp dụng và lưu");
  auto* close = new QPushButton("Đóng");
  save->setDefault(true);
  close->setAutoDefault(false);

  auto* layout = new QGridLayout(this);
  layout->setSpacing(10);
  layout->addWidget(standard_, 0, 0, 1, 2);
  layout->addWidget(cboColor_, 1, 0);
  layout->addWidget(cboMenu_, 1, 1);
  layout->addWidget(ribbon_, 2, 0, 1, 2);
  const auto addPicture = [&](const QString& caption, Picture& picture, int column) {
    auto* box = new QGroupBox(caption);
    auto* inside = new QGridLayout(box);
    inside->addWidget(picture.view, 0, 0, 1, 2);
    inside->addWidget(picture.choose, 1, 0);
    inside->addWidget(picture.clear, 1, 1);
    layout->addWidget(box, 3, column);
    connect(picture.choose, &QPushButton::clicked, this, [this, &picture] {
      const QString path =
          ui::dialogs().openFile("Chọn ảnh", "Picture (*.gif *.bmp *.jpg *.png *.ico)", sys::appFolder());
      if (QFileInfo::exists(path)) showPicture(picture, path);
    });
    connect(picture.clear, &QPushButton::clicked, this, [this, &picture] { showPicture(picture, {}); });
  };
  addPicture("Hình nền cửa sổ chính", background_, 0);
  addPicture("Hình tiêu đề", header_, 1);
  auto* buttons = new QHBoxLayout;
  buttons->addStretch();
  buttons->addWidget(save);
  buttons->addWidget(close);
  layout->addLayout(buttons, 4, 0, 1, 2);

  connect(standard_, &QCheckBox::toggled, this, &qelSkin::preview);
  connect(cboColor_, &QComboBox::currentIndexChanged, this, &qelSkin::preview);
  connect(cboMenu_, &QComboBox::currentIndexChanged, this, &qelSkin::preview);
  connect(save, &QPushButton::clicked, this, [this] {
    this->save();
    accept();
  });
  connect(close, &QPushButton::clicked, this, &QDialog::reject);
  preview();
}

QComboBox* qelSkin::buildStyles(const QString& caption, int chosen) {
  auto* styles = new QComboBox;
  QPixmap sample(styles->iconSize());
  for (int style = 1; style <= shell::kColourStyles; ++style) {
    sample.fill(shell::styleColour(style));
    styles->addItem(sample, caption + QString::number(style), style);
  }
  styles->setCurrentIndex(styles->findData(chosen));
  return styles;
}

qelSkin::Picture qelSkin::buildPicture(const QString& path) {
  Picture picture{.view = new QLabel, .choose = new QPushButton("Chọn..."), .clear = new QPushButton("Xoá")};
  picture.view->setFixedSize(260, 130);
  picture.view->setFrameShape(QFrame::StyledPanel);
  picture.view->setAlignment(Qt::AlignCenter);
  for (QPushButton* button : {picture.choose, picture.clear}) button->setAutoDefault(false);
  showPicture(picture, path);
  return picture;
}

void qelSkin::showPicture(Picture& picture, const QString& path) {
  const QPixmap pixmap(path);
  picture.path = pixmap.isNull() ? QString() : path;
  if (pixmap.isNull())
    picture.view->setText("Không có ảnh");
  else
    picture.view->setPixmap(
        pixmap.scaled(picture.view->size(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
}

shell::Appearance qelSkin::appearance() const {
  return {.standard = standard_->isChecked(),
          .windowStyle = cboColor_->currentData().toInt(),
          .menuStyle = cboMenu_->currentData().toInt(),
          .background = background_.path,
          .header = header_.path};
}

void qelSkin::preview() {
  const shell::Appearance chosen = appearance();
  for (QWidget* part : {static_cast<QWidget*>(cboColor_), static_cast<QWidget*>(cboMenu_),
                        static_cast<QWidget*>(background_.choose), static_cast<QWidget*>(background_.clear),
                        static_cast<QWidget*>(header_.choose), static_cast<QWidget*>(header_.clear)})
    part->setEnabled(!chosen.standard);
  shell::applyAppearance(chosen);
  ribbon_->setColour(chosen.standard ? QColor() : shell::styleColour(chosen.menuStyle));
}

void qelSkin::save() {
  shell::writeAppearance(gNhanVien, appearance());
  before_ = appearance();
}

void qelSkin::done(int result) {
  shell::applyAppearance(before_);
  QDialog::done(result);
}
