#include "windows/records/bilinguallist.h"

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/persons/listedstudents.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/settings.h"
#include "rules/common/texts/celltexts.h"
#include "rules/records/students.h"
#include "windows/base/storedrows.h"
#include "windows/lists/menu/gridactions.h"

using grid::Cell;
using grid::MaxLength;
using grid::Names;
using grid::RowName;
using records::PersonalData;

namespace {

// clang-format off
const QList<grid::Column> kColumns = {
    {"~tt",      "TT",                32,  Cell::Text, grid::Locked, grid::Centred},
    {"mahs",     "Lớp",               100, Cell::Text, grid::Locked},
    {"Hoten",    "Họ Tên",            160, Cell::Text, MaxLength(250), Names(RowName::Title)},
    {"ngaysinh", "Ngày sinh",         95,  Cell::Text, MaxLength(50)},
    {"Noisinh",  "Nơi sinh",          110, Cell::Text, MaxLength(250)},
    {"DiaChi",   "Địa chỉ",           460, Cell::Text, MaxLength(250)},
    {"SoCMND",   "Số CMND",           105, Cell::Text, grid::Locked},
    {"ngayCap",  "Ngày cấp",          85,  Cell::Text, MaxLength(50)},
    {"NoiCap",   "Nơi cấp",           110, Cell::Text, MaxLength(250)},
    {"TGdaotao", "Thời gian đào tạo", 90,  Cell::Text, MaxLength(250)},
};
constexpr std::pair<const char*, QString PersonalData::*> kData[] = {
    {"Hoten", &PersonalData::name},      {"ngaysinh", &PersonalData::birthDate}, {"Noisinh", &PersonalData::birthplace},
    {"DiaChi", &PersonalData::address},  {"ngayCap", &PersonalData::cardDate},   {"NoiCap", &PersonalData::cardPlace},
    {"TGdaotao", &PersonalData::duration},
};
// clang-format on

const QColor kVietnamese(224, 224, 224);

void showData(grid::Grid& grid, int row, const PersonalData& data) {
  for (const auto& [column, part] : kData) grid.setText(row, column, data.*part);
}

PersonalData dataOf(const grid::Grid& grid, int row) {
  PersonalData data;
  for (const auto& [column, part] : kData) data.*part = grid.text(row, column).trimmed();
  return data;
}

bool isEnglish(const grid::Grid& grid, int row) { return !grid.isCellLocked(row, "Hoten"); }

/// Short courses are known by their days.
QString titleOf(const QString& classCode) {
  if (!learnsTrade(classCode)) return classTitle(classCode);
  const SchoolClass about = GetThongTinLop(classCode);
  const Major major = majorOf(classCode);
  QString title = "Lớp: " + about.name + " - " + major.name;
  if (!major.duration.isEmpty()) title += "\nThời gian đào tạo: " + major.duration;
  return joinFilled({title, daysText(about.begins, about.ends)}, ", ");
}

}  // namespace

// clang-format off
const ToolOf<udeListHoso_SongNgu> udeListHoso_SongNgu::kTools[] = {
    {"refresh", "Đọc lại dữ liệu",       "refresh", Right::None,  &udeListHoso_SongNgu::LoadSongNgu},
    {"chuyen",  "Chuyển sang không dấu", "swap",    Right::None,  &udeListHoso_SongNgu::convert},
    {"save",    "Lưu danh sách hồ sơ",   "save",    Right::Edit,  &udeListHoso_SongNgu::saveList},
    {"in",      "In danh sách",          "print",   Right::Print, &udeListHoso_SongNgu::printList, true},
};
// clang-format on

udeListHoso_SongNgu::udeListHoso_SongNgu(const TreeChoice& choice)
    : StudentListWindow("Danh sách song ngữ", GetRight("ql_song")),
      BoPhanma_(choice.code),
      dateFormat_(new QLineEdit(records::englishDateForm())) {
  setTools(kTools);
  addChoices({{"Dạng ngày tiếng Anh:", dateFormat_}});
  setContent(grid_);
  layOutAll("udehosoSongNgu", kColumns);
  grid_->setEditable(may(Right::Edit));
  LoadSongNgu();
}

void udeListHoso_SongNgu::LoadSongNgu() {
  if (!mayLeaveRows()) return;
  followResults([this] { LoadSongNgu(); }, Reading::OnReturn);
  const QList<records::BilingualStudent> students = records::loadBilingual(listedIn(BoPhanma_));
  const grid::Grid::Loading loading(*grid_);
  grid_->setTitle(withRecordKinds(titleOf(BoPhanma_)));
  grid_->clear();
  seen_.clear();
  for (int number = 0; const records::BilingualStudent& student : students) {
    seen_.insert(student.code, student);
    // Id and code tell the two rows apart when the list is read anew.
    const int own = grid_->addRow(student.code, 1), english = grid_->addRow(student.code, 2);
    grid_->setText(own, "~tt", QString::number(++number));
    grid_->setCode(english, "~tt", "EN");
    grid_->setText(own, "mahs", GetLopHPInfo(student.code.left(kClassCode)));
    grid_->setRowColours(own, kVietnamese);
    grid_->setRowLocked(own);
    showData(*grid_, own, student.vietnamese);
    showData(*grid_, english, student.english);
    for (const int row : {own, english}) grid_->setText(row, "SoCMND", student.identityCard);
  }
}

/// By the rows' keys, as the list may have been sorted. Only what differs from an earlier conversion was
/// typed.
void udeListHoso_SongNgu::convert() {
  const QString before = records::englishDateForm();
  if (!dateFormat_->isModified()) dateFormat_->setText(before);
  const QString format = dateFormat_->text();
  QHash<QString, PersonalData> vietnamese;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!isEnglish(*grid_, row)) vietnamese.insert(grid_->rowKey(row), dataOf(*grid_, row));
  lists::Edits converted, typed;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (!isEnglish(*grid_, row) || grid_->isRowHidden(row)) continue;
    const PersonalData own = vietnamese.value(grid_->rowKey(row)), is = dataOf(*grid_, row),
                       was = records::inEnglish(own, before), now = records::inEnglish(own, format);
    for (const auto& [column, part] : kData)
      if (is.*part != now.*part) (is.*part == was.*part ? converted : typed).append({row, column, now.*part});
  }
  const lists::Edits edits = converted + lists::decideEdits(*grid_, typed);
  for (const grid::Grid::Edit& edit : edits) {
    grid_->setText(edit.row, edit.column, edit.text);
    grid_->setRowChanged(edit.row, true);
  }
  keepDateFormat();
  if (!edits.isEmpty()) setChanged(grid_->isEditable());
}

/// Only what somebody typed: diplomas follow it, too.
void udeListHoso_SongNgu::keepDateFormat() {
  if (!dateFormat_->isModified() || !may(Right::Edit)) return;
  SetConfig(records::kEnglishDates, dateFormat_->text());
  dateFormat_->setModified(false);
}

bool udeListHoso_SongNgu::save() {
  keepDateFormat();
  const bool complete = storeRows(
      *grid_, changedRows(*grid_),
      [this](int row) {
        const records::BilingualStudent& student = seen_[grid_->rowKey(row)];
        Edited<records::BilingualStudent> edit{student, student};
        edit.now.english = dataOf(*grid_, row);
        return edit;
      },
      records::saveEnglish,
      [this](int row, const Edited<records::BilingualStudent>& edit) {
        seen_[edit.now.code] = edit.seen;
        showData(*grid_, row, edit.now.english);
      });
  setChanged(!complete);
  return complete;
}
