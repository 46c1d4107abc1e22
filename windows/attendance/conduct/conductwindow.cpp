#include "windows/attendance/conduct/conductwindow.h"

#include <QLabel>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/texts/celltexts.h"
#include "rules/grades/standing/rankstatistics.h"
#include "rules/plans/planheads.h"
#include "system/clock.h"

namespace {

/// A term is still assessed when the next one has begun.
constexpr int kMonthsAssessed = 2;

}  // namespace

void ConductWindow::makeTermLists(const std::function<void()>& chosen) {
  const auto keep = [this, chosen] {
    chosen();  // may put the lists back
    chosen_ = years_->currentKey() + digits_->currentKey();
    showTermState();
  };
  years_ = makeList("CboNam", keep);
  digits_ = makeList("cboKy", [this, keep] {
    if (!running_.isEmpty())
      years_->selectNumber(planYear(running_).toInt() - (digits_->currentKey() > planTerm(running_)));
    keep();
  });
  connect(years_, &ui::ComboList::chosen, this, [this] { running_.clear(); });
  // Keys pass one term on the way to the other: the year follows each until the user goes on to the list.
  connect(qApp, &QApplication::focusChanged, &alive_, [this](const QWidget*, const QWidget* now) {
    if (now == grid_ && !unchosen()) running_.clear();
  });
  for (ui::ComboList* list : {years_, digits_})
    connect(list, &ui::ComboList::picked, this, qOverload<>(&QWidget::setFocus));
  digits_->setItems({{.text = "1", .key = "1"}, {.text = "2", .key = "2"}});
  termLabel_ = new QLabel;
  termLabel_->setObjectName("lblHK");
  termLabel_->setStyleSheet("font-weight: bold");
}

void ConductWindow::listYears(const QString& code, const QString& wanted) {
  code_ = code;
  if (!wanted.isEmpty()) chosen_ = wanted;
  const bool isClass = code.size() >= kClassCode;
  const int cohort = cohortYear(code), terms = GetSoHocKyNganh(code), now = sys::today().year();
  years_->setItems(isClass ? schoolYearItems(cohort, cohort + terms / 2) : schoolYearItems(now - 5, now + 5));
  const QString running = plans::planAt(sys::today()).code;
  QString term = plans::planAt(sys::today().addMonths(-kMonthsAssessed)).code;
  if (term.isEmpty() || term.left(kYearAndTerm) > running.left(kYearAndTerm)) term = running;
  if (isClass) {
    const auto termOn = [&](auto& plan) { return std::max(1, std::min(GetHocKyLop(plan, code), terms)); };
    if (grid_->isEditable() && (running.isEmpty() || termOn(term) < termOn(running))) {
      running_ = running;
      return showTermState();
    }
    const SchoolTerm its = GetNamHocTuHocKy(termOn(term), code);
    term = its.year + QString::number(its.term);
  }
  const auto open = [&](const QString& one) {
    digits_->selectKey(planTerm(one) == "1" ? "1" : "2");  // a summer's counts as the second
    return years_->selectKey(planYear(one)) && (!isClass || termOf(code) > 0);
  };
  if (!open(chosen_) && !open(term)) years_->setCurrentIndex(0);
  showTermState();
}

int ConductWindow::termOf(const QString& code) const {
  const int term = GetHocKyLop(years_->currentKey() + digits_->currentKey(), code);
  return term > GetSoHocKyNganh(code) ? 0 : term;
}

QWidget* ConductWindow::unchosen() const {
  return digits_->currentIndex() < 0 ? digits_ : years_->currentIndex() < 0 ? years_ : nullptr;
}

QString ConductWindow::termText() const {
  if (unchosen()) return unchosen() == digits_ ? "Chọn học kỳ" : "Chọn năm học";
  return "Học kỳ: " + digits_->current().text + " - Năm học: " + years_->current().text;
}

void ConductWindow::openSheet() {
  runCommand("rl_ct", {.kind = "lo",
                       .code = code_,
                       .students = {studentAt(grid_->currentRow())},
                       .plan = years_->currentKey() + digits_->currentKey()});
}

void ConductWindow::showTermState() {
  setFocusProxy(unchosen() ? unchosen() : grid_);
  const int term = GetHocKyLop(years_->currentKey() + digits_->currentKey(), code_);
  termLabel_->setText(code_.size() < kClassCode ? QString()
                      : unchosen()              ? termText()
                      : term == 0               ? "Chưa bắt đầu"
                      : termOf(code_) == 0      ? "Đã kết thúc"
                                                : "Học kỳ: " + QString::number(term));
}

void ConductWindow::makeRankList(const char* column) {
  rankColumn_ = column;
  ranks_ = makeList("CboLoai", [this] { CboLoai_Click(); });
}

void ConductWindow::listRanks(const QString& classCode) {
  ui::ComboItems items;
  for (const Category& rank : grades::conductScale(classCode))
    items.append({.text = rank.name, .key = rank.code});
  ranks_->setItems(withAll(items));
  ranks_->setCurrentIndex(0);
}

void ConductWindow::showRank(int row, grid::Grid::Col column, const grades::ConductRank& rank) {
  grid_->setCell(row, column, rank.name.trimmed(), rank.item);
  grid_->setNote(row, column, rank.note);
}

void ConductWindow::showPoints(int row, grid::Grid::Col column, std::optional<double> points) {
  grid_->setText(row, column, numberText(points, "0"));
}

void ConductWindow::CboLoai_Click() {
  const QString rank = ranks_->currentKey();
  showOnly([&](int row) { return rank.isEmpty() || grid_->code(row, rankColumn_) == rank; });
}

void ConductWindow::printWithRanks() {
  QList<grades::RankedStudent> students;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->isRowVisible(row)) students.append({.conduct = grid_->text(row, rankColumn_)});
  QStringList names;
  for (const ui::ComboItem& rank : ranks_->items())
    if (!rank.key.isEmpty()) names += rank.text;
  print({}, grades::ThongKeXepLoai(students, {.conduct = names}));
}
