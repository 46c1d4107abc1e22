#include "windows/records/priorityreport.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/fees.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/records/reductions.h"
#include "windows/printing/showreport.h"
#include "windows/records/treenode.h"

using grid::Cell;

namespace {

constexpr char kWholeCourse[] = "KHOA";

QString termColumn(int term) { return QString("%1HK").arg(term); }

}  // namespace

const ToolOf<udeUuTien> udeUuTien::kTools[] = {
    {"load", "Đọc danh sách", "refresh", Right::None, &udeUuTien::refresh},
    {"in", "In danh sách", "print", Right::None, &udeUuTien::printList, true},
};

udeUuTien::udeUuTien(const TreeChoice& node)
    : StudentListWindow("Danh sách diện ưu tiên", Right::None),
      periods_(makeList("cboHK", [this] { load(); })),
      onlyReduced_(makeBox("bmCheck1", "Loại bỏ danh sách không miễn giảm", [this] { load(); })),
      node_(node) {
  setTools(kTools);
  addChoices({{"Học kỳ:", periods_}, {{}, onlyReduced_}});
  setContent(grid_);
  load();
}

void udeUuTien::refresh() {
  node_ = nodeNow(node_);
  load();
}

void udeUuTien::offerTerms() {
  periods_->setItems(termItems(terms_) << wholeCourseItem(terms_));
  periods_->selectKey(kWholeCourse);
}

void udeUuTien::load() {
  followResults([this] { load(); });
  const auto cohort = keepCohort(node_.classes);
  const QList<ListedStudent> students = listStudents(node_.code);
  // Under a unit there are majors of every length.
  int terms = GetSoHocKyNganh(node_.code);
  for (const ListedStudent& student : students) terms = std::max(terms, GetSoHocKyNganh(student.code));
  if (std::exchange(terms_, terms) != terms || periods_->items().isEmpty()) offerTerms();
  const int last = periods_->currentNumber(), first = periods_->currentKey() == kWholeCourse ? 1 : last;

  QList<grid::Column> columns{{"NoiSinh", "Nơi sinh", 100}};
  for (int term = first; term <= last; ++term)
    columns.emplaceBack(termColumn(term), QString("Học kỳ %1").arg(term), 145);
  columns.emplaceBack("mg", "Miễn giảm", 95, Cell::Number, grid::Format("### ### ### ###"),
                      grid::Back(255, 223, 192));
  columns.emplaceBack("GH", "Ghi chú", 110);
  layOut("udeUuTien", columns);
  grid_->setTitle(node_.name);

  const auto reductions = records::reductionsOf(codesOf(students));
  const grid::Grid::Loading loading(*grid_);
  for (const ListedStudent& student : students) {
    QMap<int, records::Reduction> own = reductions.value(student.code);
    own.removeIf([&](const auto& term) { return term.key() < first || term.key() > last; });
    if (own.isEmpty() && onlyReduced_->isChecked()) continue;
    const int row = addStudent(student);
    double amount = 0;
    for (const records::Reduction& reduction : own) {
      grid_->setText(row, termColumn(reduction.term), GetTieuThuc(reduction.group));
      amount += GetMienGiam(student.code, reduction.term);
    }
    grid_->setNumber(row, "mg", amount);
    grid_->setText(row, "NoiSinh", GetTenDiaPhuong(student.birthplace));
    if (node_.code.size() < kClassCode) grid_->setText(row, "GH", GetThongTinLop(student.code).name);
  }
  grid_->numberRows();
}

void udeUuTien::printList() {
  ShowReport(*grid_, {.usualTitle = "DANH SÁCH DIỆN ƯU TIÊN",
                      .rptHeaderCenter = grid_->title(),
                      .rptFieldHead = periods_->current().text});
}
