#include "windows/online/surveys/sectionpage.h"

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/storedrows.h"
#include "windows/lists/headingrows.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/online/surveys/questionlist.h"
#include "windows/online/surveys/roundpage.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"ma",      "Mã HP",              130, Cell::Text,   grid::Locked},
    {"hoten",   "Lớp học phần",       300, Cell::Text,   grid::Locked, grid::Names(grid::RowName::Title)},
    {"viettat", "Viết tắt",           100, Cell::Text,   grid::Locked},
    {"sosv",    "Số SV",              50,  Cell::Number, grid::Locked},
    {"gvcn",    "Giáo viên",          170, Cell::List},
    {"chon",    "Chọn nhóm khảo sát", 200, Cell::List,   grid::Back(215, 235, 250)},
};
// clang-format on

}  // namespace

// clang-format off
const ToolOf<SectionPage> SectionPage::kTools[] = {
    {"load", "Xem",      "refresh", Right::None, &SectionPage::load, false, "Xem danh sách lớp học phần"},
    {"save", "Cập nhật", "save",    Right::Edit, &SectionPage::saveSections},
    {"copy", "Copy",     "copy",    Right::Edit, &SectionPage::copyDown},
};
// clang-format on

SectionPage::SectionPage()
    : SitePage(online::kSurveysCommand),
      sections_(addGrid("TreeListLopHP", kColumns)),
      results_(addList("GridKhaosatGrid4", surveys::resultColumns())) {
  setTools(kTools);
  setContent(split(Qt::Vertical, {{sections_, 2}, {results_, 3}}));
  results_->hide();
  sections_->setListCaptions("chon", {"Tên", "Nội dung"});
  connect(sections_, &grid::Grid::changed, this, [this](int unit, int column) {
    if (!sections_->text(unit, column).isEmpty()) fillUnder(*sections_, unit, column);
  });
  whenRowChosen(sections_, [this](int) { results_->hide(); });
  connect(sections_, &grid::Grid::activated, this, [this](int row) { safely([&] { showResults(row); }); });
}

void SectionPage::enter() {
  if (!hasChanges()) load();
}

void SectionPage::load() {
  if (!mayLeaveRows()) return;
  sections_->setListItems("gvcn", staffItems());
  sections_->setListItems("chon", ui::ComboItems(1) + roundItems());
  results_->hide();
  const grid::Grid::Loading loading(*sections_);
  empty(sections_);
  read_.clear();
  QString unitCode;
  for (const surveys::Section& section : surveys::LoadLopHPDot()) {
    if (const QString own = section.code.left(kCourseUnitCode); std::exchange(unitCode, own) != own) {
      const CourseUnit unit = GetHocPhanInfo(own);
      const int heading = sections_->addRow(own);
      sections_->setRowColours(heading, kHeadingRow);
      standForOthers(*sections_, heading);
      sections_->setText(heading, "ma", own);
      sections_->setText(heading, "hoten", unit.name);
      sections_->setText(heading, "viettat", unit.shortName);
    }
    read_.insert(section.code, section);
    const int row = sections_->addRow(section.code);
    sections_->setRowLevel(row, grid::Group1);
    sections_->setText(row, "ma", section.code);
    sections_->setText(row, "hoten", section.name);
    sections_->setNumber(row, "sosv", section.students);
    showSection(row, section);
  }
}

void SectionPage::showSection(int row, const surveys::Section& section) {
  sections_->setCell(row, "gvcn", GetHoTenGV(section.teacher), section.teacher);
  sections_->setCell(row, "chon", section.roundName, QString::number(section.round));
}

void SectionPage::copyDown() {
  const int from = chosenRow(*sections_);
  lists::Edits edits;
  for (int row = from + 1; row <= sections_->rowCount(); ++row)
    if (sections_->rowLevel(row) != grid::Heading && sections_->isRowVisible(row))
      edits.append({row, "chon", sections_->text(from, "chon"), sections_->itemCode(from, "chon")});
  sections_->editCells(lists::decideEdits(*sections_, edits));
}

bool SectionPage::save() {
  QList<int> changed = grid::changedRows(*sections_);
  changed.removeIf([this](int row) { return sections_->rowLevel(row) == grid::Heading; });
  storeRows(
      *sections_, changed,
      [this](int row) {
        const surveys::Section seen = read_[sections_->rowKey(row)];
        Edited<surveys::Section> section{seen, seen};
        section.now.teacher = sections_->code(row, "gvcn");
        section.now.round = sections_->code(row, "chon").toInt();
        section.now.roundName = sections_->text(row, "chon");
        return section;
      },
      surveys::SaveLopHPDot,
      [this](int row, const Edited<surveys::Section>& section) {
        read_[sections_->rowKey(row)] = section.seen;
        showSection(row, section.now);
      });
  setChanged(false);
  return true;
}

void SectionPage::showResults(int row) {
  if (sections_->rowLevel(row) == grid::Heading) return;
  surveys::ShowKetQuaKhaoSat(*results_, sections_->code(row, "chon").toInt(), sections_->code(row, "gvcn"),
                             sections_->rowKey(row));
  results_->show();
}
