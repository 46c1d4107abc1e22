#include "windows/statistics/promotionwindows.h"

#include <QSplitter>

#include "rules/common/codes.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/visibility.h"
#include "rules/statistics/promotion.h"
#include "windows/printing/showreport.h"

using namespace statistics;

const ToolOf<udeRepLenLop> udeRepLenLop::kTools[] = {
    {"load", "Đọc danh sách", "refresh", Right::None, &udeRepLenLop::load},
    {"in", "In danh sách", "print", Right::Print, &udeRepLenLop::printList, true},
};
const ToolOf<udeXetLLop> udeXetLLop::kTools[] = {
    {"load", "Đọc danh sách", "refresh", Right::None, &udeXetLLop::load},
    {"in", "In danh sách", "print", Right::Print, &udeXetLLop::printList, true},
};

udeRepLenLop::udeRepLenLop()
    : StatisticsWindow("Thống kê sinh viên lên lớp, lưu ban", "rep_LenLop"),
      grid_(addList("uderepLenLop")),
      level_(makeWeightList("cboCap", "CD", true)),
      mode_(makeWeightList("cboHe", "HT", false)) {
  setTools(kTools);
  if (const QString usual = GetDefaultTieuThuc("CD"); !usual.isEmpty()) level_->selectKey(usual);
  mode_->selectNumber(1);
  addChoices({{"Cấp đào tạo:", level_}, {"Hệ:", mode_}});
  setContent(grid_);
  try {
    load();
  } catch (const Refusal& nothingToCount) {
    grid_->setTitle(QString::fromUtf8(nothingToCount.what()));
  }
}

void udeRepLenLop::load() {
  showTable(*grid_, ThongKeLenLop({.level = level_->currentNumber(), .mode = mode_->currentNumber()}));
}

void udeRepLenLop::printList() { print(*grid_); }

udeXetLLop::udeXetLLop()
    : StatisticsWindow("Xét lên lớp lưu ban", "ql_llop"),
      goingOn_(addList("udeXetLLop")),
      repeating_(addList("udeXetLLop")) {
  setTools(kTools);
  ui::ComboItems majors = FillNganhList();
  majors.removeIf([](const ui::ComboItem& major) { return !maySee(major.key); });
  major_ = makeList("cboNganh", majors, [this] { load(); });
  major_->selectKey(chosenNode().code.left(kMajorCode));
  if (major_->currentIndex() < 0) major_->setCurrentIndex(0);
  addChoices({{"Ngành", major_}});
  auto* lists = new QSplitter(Qt::Vertical);
  lists->addWidget(goingOn_);
  lists->addWidget(repeating_);
  setContent(lists);
  load();
}

void udeXetLLop::load() {
  follow([this] {
    const Promotion lists = promotionOf(major_->currentKey());
    showTable(*goingOn_, lists.goingOn);
    showTable(*repeating_, lists.repeating);
  });
}

void udeXetLLop::printList() {
  ShowReport(*goingOn_, {.rptHeaderCenter = goingOn_->title(), .rptFieldHead = major_->currentText()});
}
