#include "windows/admissions/boxes.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>

#include "rules/admissions/applicants.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/regulation.h"
#include "system/clock.h"
#include "widgets/datebox.h"
#include "widgets/icons.h"
#include "windows/base/guarded.h"
#include "windows/base/smallboxes.h"

namespace admissions {
namespace {

constexpr struct {
  const char *column, *yes, *no, *what;
} kStatuses[] = {
    {"TrungTuyen", "cTT1", "cTT2", "Trúng tuyển"},
    {"NhapHoc", "cNH1", "cNH2", "nhập học"},
    {"_LP", "cLP1", "cLP2", "nộp lệ phí"},
    {"_HP", "cHP1", "cHP2", "nộp học phí Đ1"},
};

}  // namespace

QWidget* together(std::initializer_list<QWidget*> boxes) {
  auto* group = new QWidget;
  auto* line = new QHBoxLayout(group);
  line->setContentsMargins({});
  for (QWidget* box : boxes) line->addWidget(box);
  return group;
}

QWidget* stacked(QWidget* upper, QWidget* lower) {
  auto* pair = new QWidget;
  auto* column = new QVBoxLayout(pair);
  column->setContentsMargins({});
  column->setSpacing(0);
  column->addWidget(upper);
  column->addWidget(lower);
  return pair;
}

ui::ComboList* choiceList(const char* name, const ui::ComboItems& items) {
  auto* list = new ui::ComboList;
  list->setObjectName(name);
  offer(*list, items);
  return list;
}

void offer(ui::ComboList& list, const ui::ComboItems& items) {
  list.setItems(items);
  list.setCurrentIndex(0);
}

TickPair::TickPair(const char* yesName, const char* noName, const QString& what)
    : what(what), yes(tickBox(yesName, "Đã " + what)), no(tickBox(noName, "Chưa " + what)) {}

bool TickPair::lets(bool is) const { return (is ? yes : no)->isChecked(); }

std::optional<bool> TickPair::only() const {
  return yes->isChecked() == no->isChecked() ? std::nullopt : std::optional(yes->isChecked());
}

QWidget* TickPair::widget() const { return stacked(yes, no); }

DayBoxes::DayBoxes(const char* fromName, const char* toName) : from(new ui::DateBox), to(new ui::DateBox) {
  from->setObjectName(fromName);
  to->setObjectName(toName);
  for (ui::DateBox* box : {from, to})
    box->setFixedWidth(box->fontMetrics().horizontalAdvance("00/00/0000") + 42);
}

Days DayBoxes::days() const {
  requireDates({from, to});
  return {from->date(), to->date()};
}

QWidget* DayBoxes::widget() const { return together({from, new QLabel("->"), to}); }

StatusBoxes::StatusBoxes(grid::Grid& list) : list_(list) {
  setToolTip("Trích lọc - Thống kê hồ sơ xét tuyển");
  auto* line = new QHBoxLayout(this);
  line->setContentsMargins({});
  line->setSpacing(16);
  for (const auto& status : kStatuses) {
    const TickPair& pair = pairs_.emplaceBack(status.yes, status.no, status.what);
    line->addWidget(pair.widget());
    for (QCheckBox* box : {pair.yes, pair.no}) connect(box, &QCheckBox::toggled, this, &StatusBoxes::filter);
  }
  UpdateCounters();
}

void StatusBoxes::UpdateCounters() {
  const int name = list_.column("Hoten");  // a row without one is nobody yet
  for (qsizetype i = 0; i < pairs_.size(); ++i) {
    const int column = list_.column(kStatuses[i].column);
    int yes = 0, no = 0;
    for (int row = 1; row <= list_.rowCount(); ++row)
      if (name == 0 || !list_.text(row, name).trimmed().isEmpty())
        ++(list_.number(row, column) > 0 ? yes : no);
    pairs_[i].yes->setText(QString("Đã %1: %2").arg(pairs_[i].what).arg(yes));
    pairs_[i].no->setText(QString("Chưa %1: %2").arg(pairs_[i].what).arg(no));
  }
}

void StatusBoxes::filter() {
  const grid::Grid::Loading loading(list_);
  for (int row = 1; row <= list_.rowCount(); ++row) {
    bool shown = true;
    for (qsizetype i = 0; i < pairs_.size(); ++i)
      if (const int column = list_.column(kStatuses[i].column))
        shown &= pairs_[i].lets(list_.number(row, column) > 0);
    list_.setRowVisible(row, shown);
  }
  list_.numberRows();
}

IntakeBoxes::IntakeBoxes(QWidget& window)
    : QObject(&window),
      year(choiceList("CboNam", withAll(intakeYears()))),
      cohort(choiceList("CboKhoa", {})),
      levels(choiceList("cboCap", withAll(categoryItems("CD"), "0"))),
      majors(choiceList("cboNganh", FillTieuThucT8())),
      wholeSchool(tickBox("chkTTuong", "Xét toàn trường")) {
  if (!year->selectNumber(sys::today().year())) year->setCurrentIndex(0);
  followYear();
  connect(year, &ui::ComboList::chosen, this,
          [this] { guarded(parent()->metaObject()->className(), [this] { followYear(); }); });
  connect(levels, &ui::ComboList::chosen, this,
          [this] { guarded(parent()->metaObject()->className(), [this] { followLevel(); }); });
}

void IntakeBoxes::followYear() {
  offer(*cohort, FillKhoaNam(year->currentNumber() > 0 ? year->current().text : QString()));
  emit yearChanged();
}

void IntakeBoxes::followLevel() {
  offer(*majors, FillTieuThucT8(ticking_.contains(levels) ? 0 : levels->currentNumber()));
}

QWidget* IntakeBoxes::withTicking(ui::ComboList* list) {
  auto* button = new QToolButton;
  button->setObjectName(list->objectName() + "Nhieu");
  button->setIcon(ui::icon("check"));
  button->setToolTip("Chọn nhiều dòng");
  button->setCheckable(true);
  connect(button, &QToolButton::toggled, this, [this, list](bool several) {
    several ? void(ticking_.insert(list)) : void(ticking_.remove(list));
    list->setTickMode(several);
    if (list == levels) guarded(parent()->metaObject()->className(), [this] { followLevel(); });
    list->setFocus();
  });
  return together({list, button});
}

ui::ComboItems IntakeBoxes::chosenIn(const ui::ComboList* list) const {
  return ticking_.contains(list) ? list->tickedItems() : ui::ComboItems{list->current()};
}

Intake IntakeBoxes::intake() const {
  Intake intake{.year = year->currentNumber(),
                .node = wholeSchool->isChecked() ? QString() : currentChoice().code};
  if (cohort->currentKey() != "All") intake.cohort = cohort->currentKey();
  for (const ui::ComboItem& level : chosenIn(levels))
    if (level.number > 0) intake.levels += level.number;
  for (const ui::ComboItem& major : chosenIn(majors))
    if (!major.key.isEmpty()) intake.majors += major.key;
  return intake;
}

void IntakeBoxes::chooseAs(const QString& classCode) {
  if (!levels->selectNumber(int(levelOf(classCode)))) levels->setCurrentIndex(0);
  if (!year->selectNumber(cohortYear(classCode))) year->setCurrentIndex(0);
  followYear();
  followLevel();
  if (!majors->selectKey(GetMaNganhDT(classCode))) majors->setCurrentIndex(0);
}

}  // namespace admissions
