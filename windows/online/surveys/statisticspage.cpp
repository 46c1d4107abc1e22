#include "windows/online/surveys/statisticspage.h"

#include "rules/common/lookups/choices.h"
#include "windows/base/tablerows.h"
#include "windows/online/surveys/questionlist.h"
#include "windows/online/surveys/roundlist.h"

const ToolOf<SurveyStatisticsPage> SurveyStatisticsPage::kTools[] = {
    {"load", "Xem", "refresh", Right::None, &SurveyStatisticsPage::LoadDotGrid},
};

SurveyStatisticsPage::SurveyStatisticsPage()
    : SitePage(online::kSurveysCommand),
      rounds_(addList("khaosatDot", frmAdmin_Khaosat_Dot::columns())),
      results_(addList("GridKhaosatGrid3", surveys::resultColumns())),
      years_(frmAdmin_Khaosat_Dot::makeYears()),
      teachers_(new ui::ComboList) {
  setTools(kTools);
  rounds_->setEditable(false);
  teachers_->setObjectName("cboGV");
  teachers_->setItems(withAll(staffItems()));
  teachers_->setCurrentIndex(0);
  addChoices({{"Năm:", years_}, {"GV:", teachers_}});
  setContent(split(Qt::Horizontal, {{rounds_, 3}, {results_, 5}}));
  whenRowChosen(rounds_, [this](int) { showResults(); });
  connect(years_, &ui::ComboList::chosen, this, [this] { safely([this] { LoadDotGrid(); }); });
  connect(teachers_, &ui::ComboList::chosen, this, [this] { safely([this] { showResults(); }); });
}

void SurveyStatisticsPage::LoadDotGrid() {
  const int current = surveys::currentRound();
  const QString chosen =
      rounds_->currentRow() > 0 ? rounds_->rowKey(rounds_->currentRow()) : QString::number(current);
  empty(rounds_);
  for (const sql::Row round : surveys::LoadDotKhaoSat(years_->currentNumber())) {
    const int row = rounds_->addRow();
    showRecord(*rounds_, row, round);
    rounds_->setRowKey(row, round.text("ID"));
    if (round.integer("ID") == current) frmAdmin_Khaosat_Dot::markCurrent(*rounds_, row);
    rounds_->fitRow(row);
  }
  rounds_->numberRows();
  if (const int row = rounds_->findRow(chosen))
    rounds_->setCurrentCell(row, 1);
  else
    showResults();
}

void SurveyStatisticsPage::showResults() {
  surveys::ShowKetQuaKhaoSat(*results_, rounds_->rowKey(rounds_->currentRow()).toInt(),
                             teachers_->currentKey());
}
