#include "windows/transcripts/decisionpanel.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

#include "rules/common/messages.h"
#include "system/clock.h"
#include "widgets/combolist.h"
#include "widgets/datebox.h"

namespace transcripts {
namespace {

using Groups = QList<std::pair<QString, Outcome>>;

Groups groupsOf(const Review& review) {
  if (review.admits())
    return {{"Đủ điều kiện dự thi", Outcome::Admitted},
            {review.by22() ? "Không đủ điều kiện dự thi" : "Không đủ điều kiện", Outcome::NotAdmitted}};
  if (review.period.isWholeCourse()) return {{"Đạt", Outcome::Passed}, {"Không đạt", Outcome::Failed}};
  if (review.by22())
    return {{"Học tiếp", Outcome::Continues},
            {"Điều chỉnh tiến độ", Outcome::Adjusted},
            {"Buộc thôi học", Outcome::Dismissed}};
  Groups groups{
      {"Học tiếp", Outcome::Continues}, {"Ngừng học", Outcome::Paused}, {"Thôi học", Outcome::Dismissed}};
  // Universities and colleges pause those whose progress the others adjust.
  if (review.regulation.graduation != GraduationRule::College)
    groups.insert(1, {"Điều chỉnh tiến độ", Outcome::Adjusted});
  return groups;
}

}  // namespace

DecisionPanel::DecisionPanel()
    : QGroupBox("Thông tin lưu trữ"),
      CboXet_(new ui::ComboList),
      cboLydo_(new ui::ComboList),
      day_(new ui::DateBox),
      txtGhiChu_(new QLineEdit) {
  CboXet_->setObjectName("CboXet");
  cboLydo_->setObjectName("cboLydo");
  txtGhiChu_->setObjectName("txtGhiChu");
  CboXet_->setMinimumWidth(fontMetrics().averageCharWidth() * 24);
  cboLydo_->setItems(categoryItems("LD"));
  const Category* usual = findCategory("LD", 1);
  cboLydo_->selectKey(usual ? usual->code : GetDefaultTieuThuc("LD"));
  day_->setDate(sys::today());
  day_->setFixedWidth(fontMetrics().horizontalAdvance("00/00/0000") * 5 / 3);

  auto* line = new QHBoxLayout(this);
  const std::pair<const char*, QWidget*> boxes[] = {
      {"Lọc DS", CboXet_}, {"Lý do lưu", cboLydo_}, {"Ngày lưu", day_}, {"Ghi chú", txtGhiChu_}};
  for (const auto& [caption, box] : boxes) {
    line->addWidget(new QLabel(caption));
    line->addWidget(box, box == txtGhiChu_);
  }
  auto* apply = new QPushButton("&Lưu");
  auto* close = new QPushButton("Bỏ &qua");
  apply->setObjectName("bmButton1");
  line->addWidget(apply);
  line->addWidget(close);
  setFocusProxy(CboXet_);
  connect(CboXet_, &ui::ComboList::chosen, this, &DecisionPanel::groupChosen);
  connect(apply, &QPushButton::clicked, this, &DecisionPanel::applied);
  connect(close, &QPushButton::clicked, this, &QWidget::hide);
}

void DecisionPanel::offerGroups(const Review& review) {
  ui::ComboItems items{{.text = "Tất cả"}};
  for (const auto& [name, outcome] : groupsOf(review)) items.append({.text = name, .number = int(outcome)});
  CboXet_->setItems(items);
  CboXet_->selectNumber(int(Outcome::None));
}

Outcome DecisionPanel::group() const { return Outcome(CboXet_->currentNumber()); }

QString DecisionPanel::groupName() const { return CboXet_->current().text; }

Decision DecisionPanel::decision() const {
  if (group() == Outcome::None || cboLydo_->currentKey().isEmpty()) throw Refusal("Chọn loại lưu trữ");
  if (!day_->date().isValid()) throw Refusal("Ngày lưu không hợp lệ.");
  return {.reason = cboLydo_->currentKey(), .day = day_->date(), .note = txtGhiChu_->text()};
}

}  // namespace transcripts
