#include "windows/admissions/noticepagepanel.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QSpinBox>

#include "windows/admissions/boxes.h"
#include "windows/base/smallboxes.h"

using namespace admissions;

namespace {

constexpr char kLegend[] =
    "<<HPHK12016.1>>: Hiển thị học phí học kỳ 1 năm học 2016-2017. Xem một học kỳ\n"
    "<<HPHK12016.2>>: Hiển thị học phí hai học kỳ liên tiếp\n"
    "| : Chèn một dòng (Enter)\n"
    "<<LOP>>: Hiển thị Tên lớp\n"
    "<<NGANH>>: Hiển thị Tên ngành\n"
    "<<TÊN_DỮ LIỆU>>: Lấy thông tin từ hồ sơ sinh viên\n"
    "<<KHOAHOC>>: Hiển thị Khoá học\n"
    "<<CAP>>: Cấp đào tạo\n"
    "<<HE>>: Hình thức đào tạo\n"
    "<<KHOA>>: Tên khoa\n"
    "Alignment: 0: Trái ; 1. Giữa ; 2: Phải";

constexpr int kLongestMeasure = 20000;  // twips; more than any of the papers

}  // namespace

NoticePagePanel::NoticePagePanel(bool editable)
    : lineSpacing_(measure()),
      topMargin_(measure()),
      withLogo_(tickBox("chkLogo", "In logo")),
      withFrame_(tickBox("chkKhung", "In khung hình:")),
      withoutSchool_(tickBox("chkKhongTruong", "Không in: Tên trường, Số:... và Ngày ...")) {
  auto* settings = new QGroupBox("Tuỳ biến");
  settings->setEnabled(editable);
  auto* places = new QGridLayout(settings);
  const char* const sides[] = {"Trái", "Trên", "Rộng", "Cao"};
  for (int side = 0; side < 4; ++side) {
    places->addWidget(new QLabel(sides[side]), 0, side + 1);
    places->addWidget(logo_[side] = measure(), 1, side + 1);
    places->addWidget(frame_[side] = measure(), 2, side + 1);
  }
  places->addWidget(withLogo_, 1, 0);
  places->addWidget(withFrame_, 2, 0);
  places->addWidget(new QLabel("Giãn dòng:"), 3, 0);
  places->addWidget(lineSpacing_, 3, 1);
  places->addWidget(new QLabel("Cao trên"), 4, 0);
  places->addWidget(topMargin_, 4, 1);
  places->addWidget(withoutSchool_, 5, 0, 1, 5);
  for (QCheckBox* box : {withLogo_, withFrame_, withoutSchool_})
    connect(box, &QCheckBox::toggled, this, &NoticePagePanel::edited);

  auto* legend = new QLabel(kLegend);
  legend->setTextFormat(Qt::PlainText);
  legend->setWordWrap(true);
  legend->setTextInteractionFlags(Qt::TextSelectableByMouse);
  auto* tags = new QGroupBox("Ký hiệu");
  (new QVBoxLayout(tags))->addWidget(legend);

  auto* both = new QWidget;
  auto* column = new QVBoxLayout(both);
  column->addWidget(settings);
  column->addWidget(tags);
  column->addStretch();
  setWidget(both);
  setWidgetResizable(true);
  setFrameShape(QFrame::NoFrame);
  setMinimumWidth(both->minimumSizeHint().width() + 20);
}

QSpinBox* NoticePagePanel::measure() {
  auto* box = new QSpinBox;
  box->setRange(-kLongestMeasure, kLongestMeasure);
  box->setButtonSymbols(QAbstractSpinBox::NoButtons);
  connect(box, &QSpinBox::valueChanged, this, &NoticePagePanel::edited);
  return box;
}

NoticePage NoticePagePanel::page() const {
  const auto rectOf = [](const Place& place) {
    return QRect(place[0]->value(), place[1]->value(), place[2]->value(), place[3]->value());
  };
  return {rectOf(logo_),          rectOf(frame_),          lineSpacing_->value(),      topMargin_->value(),
          withLogo_->isChecked(), withFrame_->isChecked(), withoutSchool_->isChecked()};
}

void NoticePagePanel::setPage(const NoticePage& page) {
  const QSignalBlocker notEdited(this);
  for (const auto& [place, rect] : {std::pair(logo_, page.logo), std::pair(frame_, page.frame)}) {
    place[0]->setValue(rect.left());
    place[1]->setValue(rect.top());
    place[2]->setValue(rect.width());
    place[3]->setValue(rect.height());
  }
  lineSpacing_->setValue(page.lineSpacing);
  topMargin_->setValue(page.topMargin);
  withLogo_->setChecked(page.withLogo);
  withFrame_->setChecked(page.withFrame);
  withoutSchool_->setChecked(page.withoutSchool);
}
