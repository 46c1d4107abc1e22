#include "windows/attendance/conduct/conductwindow.h"

#include <QLabel>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/settings.h"
#include "rules/common/texts/celltexts.h"
#include "rules/grades/standing/rankstatistics.h"
#include "rules/plans/planheads.h"
#include "system/clock.h"

namespace {

/// What the user chose last, "20252", and when; the school's own value is of an older version.
constexpr char kTermSetting[] = "renluyenHocKy", kDay[] = "dd/MM/yyyy";
/// A term is still assessed when the next one has begun, so it opens then, but not half a year later.
constexpr int kMonthsKept = 2;

}  // namespace

void ConductWindow::makeTermLists(const std::function<void()>& chosen) {
  const auto keep = [this, chosen] {
    chosen();  // may put the lists back
    SetConfig(kTermSetting, years_->currentKey() + digits_->currentKey(), sys::today().toString(kDay),
              Scope::User);
    showTermState();
  };
  years_ = makeList("CboNam", keep);
  digits_ = makeList("cboKy", keep);
  for (ui::ComboList* list : {years_, digits_})
    connect(list, &ui::ComboList::picked, grid_, qOverload<>(&QWidget::setFocus));
  digits_->setItems({{.text = "1", .key = "1"}, {.text = "2", .key = "2"}});
  termLabel_ = new QLabel;
  termLabel_->setObjectName("lblHK");
  termLabel_->setStyleSheet("font-weight: bold");
}

void ConductWindow::listYears(const QString& code, const QString& wanted,
                              bool (*isDone)(const QString& code, const QString& term)) {
  code_ = code;
  const QString shown = years_->currentKey() + digits_->currentKey();
  const QDate before = sys::today().addMonths(-kMonthsKept);
  const auto [present, begins, ends, note] = plans::planAt(sys::today());
  QString day, last = GetConfig(kTermSetting, {}, Scope::User, &day);
  const QDate chosenOn = QDate::fromString(day, kDay);
  if (!present.isEmpty() && (chosenOn < before || last > present)) last.clear();
  QString recent = plans::planAt(before).code;
  const bool goesOn = GetHocKyLop(present, code) <= GetSoHocKyNganh(code);
  if (isDone && goesOn && recent.left(kYearAndTerm) < present.left(kYearAndTerm) && isDone(code, recent)) {
    recent = present;
    if (chosenOn < begins) last = present;
  }
  const int cohort = cohortYear(code), now = sys::today().year();
  years_->setItems(code.size() >= kClassCode ? schoolYearItems(cohort, cohort + GetSoHocKyNganh(code) / 2)
                                             : schoolYearItems(now - 5, now + 5));
  const QStringList terms{wanted, last, recent, shown, present};
  const auto term = std::ranges::find_if(terms, [&](const QString& one) {  // the first that is offered
    return years_->selectKey(planYear(one));
  });
  if (term == terms.end()) years_->setCurrentIndex(0);
  // A summer's counts as the second.
  digits_->selectKey(term == terms.end() || planTerm(*term) == "1" ? "1" : "2");
  showTermState();
}

int ConductWindow::termOf(const QString& code) const {
  const int term = GetHocKyLop(years_->currentKey() + digits_->currentKey(), code);
  return term > GetSoHocKyNganh(code) ? 0 : term;
}

QString ConductWindow::termText() const {
  return "Học kỳ: " + digits_->current().text + " - Năm học: " + years_->current().text;
}

void ConductWindow::openSheet() {
  runCommand("rl_ct", {.kind = "lo",
                       .code = code_,
                       .students = {studentAt(grid_->currentRow())},
                       .plan = years_->currentKey() + digits_->currentKey()});
}

void ConductWindow::showTermState() {
  const int term = GetHocKyLop(years_->currentKey() + digits_->currentKey(), code_);
  termLabel_->setText(code_.size() < kClassCode ? QString()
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
