#include "windows/shell/main/banner.h"

#include <QFileInfo>
#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QToolButton>

#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "system/machine.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"
#include "windows/base/commands.h"
#include "windows/shell/tools/photoviewer.h"

namespace {

constexpr int kHeight = 28;
constexpr int kRoomForNames = 400;  ///< in a narrower window the place belongs to what waits for the user

/// A long name takes two lines of smaller letters, or else as many words as have room.
class SchoolName : public QLabel {
 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    constexpr int kWrapped = Qt::AlignVCenter | Qt::TextWordWrap;
    const auto fits = [&](const QString& words, int above = 0) {
      const QRect needed = painter.boundingRect(rect(), kWrapped, words);
      return needed.width() <= width() && needed.height() + above <= height();
    };
    constexpr int kAccents = 4;  // those of capitals stand higher than their line
    QString shown = text();
    if (!fits(shown, kAccents)) {
      QFont smaller = font();
      smaller.setPointSizeF(0.8 * smaller.pointSizeF());
      painter.setFont(smaller);
    }
    for (qsizetype words = shown.count(' '); words > 0 && !fits(shown); --words)
      shown = text().section(' ', 0, words - 1) + " …";
    painter.drawText(rect(), kWrapped, shown);
  }
};

QToolButton* pictureButton(const QString& tip) {
  auto* button = new QToolButton;
  button->setAutoRaise(true);
  button->setFixedSize(kHeight, kHeight);
  button->setIconSize({kHeight - 4, kHeight - 4});
  button->setToolTip(tip);
  button->setFocusPolicy(Qt::NoFocus);
  return button;
}

QPushButton* counter(const char* icon, const QString& tip, const QString& command) {
  auto* button = new QPushButton;
  button->setIcon(ui::icon(icon));
  button->setToolTip(tip);
  button->setFocusPolicy(Qt::NoFocus);
  button->hide();
  QObject::connect(button, &QPushButton::clicked, button, [command] { runCommand(command, {}); });
  return button;
}

}  // namespace

Banner::Banner()
    : logo_(pictureButton("Chọn Logo 100x100")),
      name_(new SchoolName),
      header_(new QLabel),
      user_(new QLabel),
      butYeucau_(counter("mail", "Yêu cầu mới trên web", "sys_web")),
      butDiem_(counter("mark", "Điểm mới nhập qua web", "ql_tdonline")),
      photo_(pictureButton("Xem ảnh")) {
  QFont font = name_->font();
  font.setBold(true);
  name_->setFont(font);
  name_->setMinimumWidth(0);
  name_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
  user_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  photo_->hide();

  auto* layout = new QHBoxLayout(this);
  layout->setContentsMargins(8, 0, 10, 0);
  layout->addWidget(logo_);
  layout->addWidget(name_, 1);
  layout->addWidget(header_);
  layout->addWidget(butYeucau_);
  layout->addWidget(butDiem_);
  layout->addWidget(user_);
  layout->addWidget(photo_);

  connect(logo_, &QToolButton::clicked, this, &Banner::chooseLogo);
  connect(photo_, &QToolButton::clicked, this, [this] {
    ViewHinh view(photoOf_, photo_->icon().pixmap(600), this);
    ui::dialogs().run(view);
  });
}

void Banner::showSchool() {
  name_->setText(schoolName().toUpper());
  name_->setToolTip((name_->text() + '\n' + gDiaChi).trimmed());
  user_->setText(gHoTen);
  user_->setToolTip(gTenDonVi);
  const QPixmap logo(iniFile().read("Option", "LogoTruong"));
  logo_->setIcon(logo.isNull() ? ui::icon("unit") : QIcon(logo));
}

void Banner::showHeader(const QPixmap& picture) {
  header_->setPixmap(picture.isNull() ? picture
                                      : picture.scaled(kRoomForNames / 2, kHeight, Qt::KeepAspectRatio,
                                                       Qt::SmoothTransformation));
}

void Banner::chooseLogo() {
  const QString path =
      ui::dialogs().openFile("Chọn Logo 100x100", "Picture (*.gif *.bmp *.jpg *.png)", sys::appFolder());
  if (!QFileInfo::exists(path)) return;
  iniFile().write("Option", "LogoTruong", path);
  showSchool();
}

void Banner::showPhoto(const QPixmap& photo, const QString& code) {
  photoOf_ = code;
  photo_->setIcon(photo);
  photo_->setVisible(!photo.isNull());
}

void Banner::showRequests(int count) { showCounter(butYeucau_, count); }
void Banner::showMarks(int count) { showCounter(butDiem_, count); }

void Banner::showCounter(QPushButton* button, int count) {
  button->setText("(" + QString::number(count) + ")");
  button->show();
  photo_->hide();
}

void Banner::resizeEvent(QResizeEvent* event) {
  QWidget::resizeEvent(event);
  for (QLabel* label : {name_, header_}) label->setVisible(width() >= kRoomForNames);
}
