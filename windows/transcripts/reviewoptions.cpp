#include "windows/transcripts/reviewoptions.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLineEdit>
#include <QPushButton>

#include "rules/common/audit.h"
#include "rules/common/messages.h"
#include "rules/transcripts/decisions.h"
#include "windows/base/closingquestion.h"
#include "windows/base/guarded.h"

using transcripts::ReviewOptions;

namespace {

/// "%1" is the pass mark of exam and assessment under regulation 22.
constexpr struct {
  const char* name;
  bool ReviewOptions::*field;
  const char* caption;
  const char* tip;
} kSwitches[] = {
    {"dvhthoclai", &ReviewOptions::dvhthoclai,
     "Tính học lại vào ĐVHT nợ khi xét hạ bậc bằng tốt nghiệp. Lấy điểm cao nhất trong các lần học.",
     "1. Nếu học lại nhưng không thi lại,\n"
     "     vẫn cộng ĐVHT vào số ĐVHT nợ để xét giảm bậc xếp loại bằng Tốt Nghiệp.\n"
     "2. Lấy điểm cao nhất trong các lần học để tính điểm TB học kỳ, năm học, toàn khoá."},
    {"xetduthi5", &ReviewOptions::xetduthi5, "Đ.thi<5 được thiTN (Hệ nghề)",
     "Không xét điểm thi <5 khi xét điều kiện dự thi tốt nghiệp"},
    {"CTBHS", &ReviewOptions::cTBHS3, "Không kiểm tra điểm TBHS < %1 và điểm thi < %1", ""},
    {"isThaythehoctiep", &ReviewOptions::isThaythehoctiep, "Thay thế \"Học tiếp\" bằng: ", ""},
};
constexpr int kLongestResult = 50;

}  // namespace

void udeBangDiemToanKhoa_op::open(QWidget& caller, const QString& command) {
  QWidget* owner = caller.window();
  auto* dialog = owner->findChild<udeBangDiemToanKhoa_op*>();
  if (!dialog || dialog->isHidden()) dialog = new udeBangDiemToanKhoa_op(owner, command);
  dialog->command_ = command;
  dialog->show();
  dialog->raise();
  dialog->activateWindow();
}

udeBangDiemToanKhoa_op::udeBangDiemToanKhoa_op(QWidget* owner, QString command)
    : QDialog(owner), command_(std::move(command)), txtHTiep_(new QLineEdit(this)) {
  setWindowTitle("Tùy chọn xét kết quả học tập");
  setAttribute(Qt::WA_DeleteOnClose);
  const ReviewOptions options = transcripts::loadReviewOptions();
  const QString floor = QString::number(
      passMarks({.number = RegulationNumber::Decision22, .mode = StudyMode::FullTime22}, false).exam);
  auto* places = new QGridLayout(this);
  for (const auto& line : kSwitches) {
    auto* box = new QCheckBox(QString(line.caption).replace("%1", floor));
    box->setObjectName(line.name);
    box->setToolTip(line.tip);
    box->setChecked(options.*line.field);
    const bool withText = line.field == &ReviewOptions::isThaythehoctiep;
    places->addWidget(box, int(boxes_.size()), 0, 1, withText ? 1 : 2);
    boxes_ << box;
  }
  txtHTiep_->setMaxLength(kLongestResult);
  txtHTiep_->setText(options.Thaythehoctiep);
  txtHTiep_->setEnabled(options.isThaythehoctiep);
  connect(boxes_.last(), &QCheckBox::toggled, txtHTiep_, &QWidget::setEnabled);
  places->addWidget(txtHTiep_, int(boxes_.size()) - 1, 1);
  places->setColumnStretch(1, 1);
  setTabOrder(boxes_.last(), txtHTiep_);

  auto* buttons = new QDialogButtonBox;
  places->addWidget(buttons, int(boxes_.size()), 0, 1, 2);
  QPushButton* save = buttons->addButton("&Lưu", QDialogButtonBox::AcceptRole);
  save->setObjectName("save");
  save->setToolTip("Lưu định dạng");
  save->setDefault(true);
  buttons->addButton("&Xong", QDialogButtonBox::RejectRole)->setToolTip("Đóng cửa sổ");
  connect(save, &QPushButton::clicked, this,
          [this] { guarded("udeBangDiemToanKhoa_op", [this] { this->save(); }); });
  connect(buttons, &QDialogButtonBox::rejected, this, &QWidget::close);
  stored_ = enteredIn(*this);
  askBeforeClosing(*this, {.saveButton = save,
                           .isChanged = [this] { return enteredIn(*this) != stored_; },
                           .save = [this] { this->save(); }});
}

void udeBangDiemToanKhoa_op::save() {
  ReviewOptions options{.Thaythehoctiep = txtHTiep_->text()};
  for (qsizetype i = 0; i < boxes_.size(); ++i) options.*kSwitches[i].field = boxes_[i]->isChecked();
  transcripts::saveReviewOptions(options, command_);
  stored_ = enteredIn(*this);
  WriteAudit(windowTitle() + " -> Lưu");
}
