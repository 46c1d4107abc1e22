#include "windows/records/numberpanel.h"

#include <QGridLayout>
#include <QRadioButton>
#include <QSpinBox>

#include "rules/common/lookups/choices.h"
#include "system/clock.h"
#include "widgets/combolist.h"
#include "windows/base/guarded.h"

NumberPanel::NumberPanel(int cohort)
    : built_(new QRadioButton("Theo khóa, hệ, ngành")),
      cohorts_(new ui::ComboList),
      count_(new QLabel),
      firstCaption_(new QLabel),
      secondCaption_(new QLabel),
      first_(new QLineEdit),
      second_(new QLineEdit),
      fromStart_(new QCheckBox("Bắt đầu từ số:")),
      start_(new QSpinBox) {
  cohorts_->setItems(yearItems());
  cohorts_->setObjectName("cboKhoa");
  // A very old class has none of those that are offered.
  if (!cohorts_->selectNumber(cohort)) cohorts_->selectNumber(sys::today().year());
  first_->setObjectName("txtHe");
  second_->setObjectName("txtNganh");
  start_->setRange(0, 9999);
  start_->setValue(1);
  auto* give = new QPushButton("Phát sinh");
  auto* close = new QPushButton("Đóng");
  QWidget* const boxes[2][6] = {
      {built_, firstCaption_, first_, cohorts_, count_, give},
      {new QRadioButton("Theo chuỗi ký tự đầu"), secondCaption_, second_, fromStart_, start_, close}};
  auto* places = new QGridLayout(this);
  places->setContentsMargins({});
  for (int row = 0; row < 2; ++row)
    for (int column = 0; column < 6; ++column) places->addWidget(boxes[row][column], row, column);

  built_->setChecked(true);
  showMode();
  connect(built_, &QRadioButton::toggled, this, &NumberPanel::showMode);
  connect(fromStart_, &QCheckBox::toggled, this, &NumberPanel::showMode);
  connect(cohorts_, &ui::ComboList::chosen, this, &NumberPanel::countCohort);
  connect(give, &QPushButton::clicked, this, &NumberPanel::asked);
  connect(close, &QPushButton::clicked, this, &NumberPanel::closed);
}

void NumberPanel::showMode() {
  const bool built = built_->isChecked();
  firstCaption_->setText(built ? "Mã hệ (01 Ký tự):" : "Số ký tự:");
  secondCaption_->setText(built ? "Mã ngành (03 ký tự):" : "Chuỗi ký tự đầu:");
  for (QWidget* box : std::initializer_list<QWidget*>{cohorts_, count_, fromStart_}) box->setEnabled(built);
  start_->setEnabled(!built || fromStart_->isChecked());
}

void NumberPanel::countCohort() {
  guarded("NumberPanel", [&] {
    const QString cohort = cohorts_->current().text;
    count_->setText(
        QString("Số sinh viên khóa %1 : %2").arg(cohort).arg(records::countNumbersOfCohort(cohort)));
  });
}

records::NumberPattern NumberPanel::pattern() const {
  const QString first = first_->text().trimmed(), second = second_->text().trimmed();
  const int start = start_->isEnabled() ? start_->value() : 1;
  return built_->isChecked() ? records::builtPattern(cohorts_->current().text, first, second, start)
                             : records::prefixPattern(first, second, start);
}
