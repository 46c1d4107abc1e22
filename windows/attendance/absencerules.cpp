#include "windows/attendance/absencerules.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>

#include "rules/common/audit.h"
#include "rules/common/lookups/absencerules.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "widgets/combolist.h"
#include "windows/base/closingquestion.h"
#include "windows/base/guarded.h"

namespace {

QSpinBox* addLimit(QGroupBox& limits, const char* name, const QString& caption) {
  auto* box = new QSpinBox;
  box->setObjectName(name);
  box->setRange(0, 100);
  box->setSuffix(" %");
  box->setReadOnly(!gIsAdmin);
  if (!limits.layout()) new QFormLayout(&limits);
  static_cast<QFormLayout*>(limits.layout())->addRow(caption, box);
  return box;
}

}  // namespace

QuydinhTietVang::QuydinhTietVang(const TreeChoice& theClass)
    : levels_(new ui::ComboList),
      modes_(new ui::ComboList),
      name_(new QLabel),
      apart_(new QRadioButton("Xét học lại khi")),
      bySum_(new QRadioButton("Xét theo tuỳ biến")),
      apartLimits_(new QGroupBox),
      sumLimits_(new QGroupBox("Tính gộp Lý thuyết + Thực hành")),
      theory_(addLimit(*apartLimits_, "theory", "Vắng Lý thuyết   >")),
      practice_(addLimit(*apartLimits_, "practice", "Vắng thực hành >")),
      examBan_(addLimit(*sumLimits_, "examBan", "Cấm thi lần 1 khi vắng:")),
      restudy_(addLimit(*sumLimits_, "restudy", "Buộc Học lại khi vắng:")) {
  setWindowTitle("Quy định tiết vắng");
  auto* buttons = new QDialogButtonBox;
  QPushButton* keep = buttons->addButton("  &Lưu", QDialogButtonBox::AcceptRole);
  keep->setObjectName("save");
  keep->setEnabled(gIsAdmin);
  buttons->addButton("Đóng", QDialogButtonBox::RejectRole);
  bySum_->setObjectName("bySum");

  auto* form = new QFormLayout(this);
  form->addRow("Cấp đào tạo:", levels_);
  form->addRow("Hình thức đào tạo:", modes_);
  for (QWidget* line :
       std::initializer_list<QWidget*>{name_, apart_, apartLimits_, bySum_, sumLimits_, buttons})
    form->addRow(line);

  levels_->setItems(categoryItems("CD"));
  modes_->setItems(categoryItems("HT"));
  for (ui::ComboList* list : {levels_, modes_})
    connect(list, &ui::ComboList::chosen, this, [this] {
      guarded("QuydinhTietVang", [&] {
        Regulation chosen = regulation_;
        chosen.level = Level(GetTrongSoTieuThuc(levels_->currentKey()).toInt());
        chosen.mode = StudyMode(GetTrongSoTieuThuc(modes_->currentKey()).toInt());
        showRules(chosen);
      });
    });
  sumLimits_->setEnabled(false);
  connect(bySum_, &QRadioButton::toggled, sumLimits_, &QWidget::setEnabled);
  connect(bySum_, &QRadioButton::toggled, apartLimits_, &QWidget::setDisabled);
  connect(buttons, &QDialogButtonBox::accepted, this, [this] {
    if (guarded("QuydinhTietVang", [this] { save(); })) close();
  });
  connect(buttons, &QDialogButtonBox::rejected, this, &QWidget::close);
  askBeforeClosing(
      *this, {.saveButton = keep, .isChanged = [this] { return isChanged(); }, .save = [this] { save(); }});
  vCaphe(theClass.code);
}

void QuydinhTietVang::vCaphe(const QString& classCode) { showRules(regulationOf(classCode)); }

void QuydinhTietVang::showRules(const Regulation& regulation) {
  showRegulation();  // what is saved first is still the one before
  const auto saves = [this] { return guarded("QuydinhTietVang", [this] { save(); }); };
  if (!AskSaveChanges(isChanged(), saves)) return;
  regulation_ = regulation;
  showRegulation();
  LoadDulieu();
}

void QuydinhTietVang::showRegulation() {
  const Category* level = findCategory("CD", int(regulation_.level));
  const Category* mode = findCategory("HT", int(regulation_.mode));
  levels_->selectKey(level ? level->code : QString());
  modes_->selectKey(mode ? mode->code : QString());
}

void QuydinhTietVang::LoadDulieu() {
  const AbsenceRules rules = LoadQuyDinhTietVang(regulation_);
  name_->setText(GetQuyCheText(regulation_));
  (rules.bySum ? bySum_ : apart_)->setChecked(true);
  theory_->setValue(rules.theory);
  practice_->setValue(rules.practice);
  examBan_->setValue(rules.examBan);
  restudy_->setValue(rules.restudy);
  stored_ = entered();
}

AbsenceRules QuydinhTietVang::entered() const {
  return {theory_->value(), practice_->value(), examBan_->value(), restudy_->value(), bySum_->isChecked()};
}

bool QuydinhTietVang::isChanged() const { return gIsAdmin && stored_ && entered() != *stored_; }

void QuydinhTietVang::save() {
  saveAbsenceRules(regulation_, entered());
  stored_ = entered();
  ShowInfoMsg(
      "Đã lưu. Kết quả đã xét trước đây giữ nguyên.\n"
      "Muốn xét lại lớp nào theo quy định mới, hãy dùng \"Cập nhật điểm học tập\" (thẻ Điểm).");
  WriteAudit(windowTitle() + ": " + levels_->current().text + " -> " + modes_->current().text + " -> Lưu");
}
