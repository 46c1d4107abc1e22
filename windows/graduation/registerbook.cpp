#include "windows/graduation/registerbook.h"

#include <QLineEdit>

#include "reportlib/core/gridmeasures.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/texts/dates.h"
#include "rules/graduation/diplomas.h"
#include "widgets/combolist.h"
#include "windows/base/gridhelpers.h"

using namespace graduation;
using grid::Cell;
using grid::Centred;

namespace {

// clang-format off
const QList<grid::Column> kColumns = {
    {"~stt",        "TT",                     36,  Cell::RowNumber, Centred},
    {"mahs",        "Mã SV",                  105, Cell::Text, Centred, grid::Names(grid::RowName::Code)},
    {"hoten",       "Họ và tên người học",    160, Cell::Text, grid::Names(grid::RowName::Title)},
    {"NgaySinh",    "Ngày tháng năm sinh",    85,  Cell::Text, Centred},
    {"Noisinh",     "Quê quán",               130},
    {"GioiTinh",    "Giới tính",              42,  Cell::Text, Centred},
    {"DanToc",      "Dân tộc",                55,  Cell::Text, Centred},
    {"QuocTich",    "Quốc tịch",              70,  Cell::Text, Centred},
    {"Khoa",        "Khóa tuyển sinh",        50,  Cell::Text, Centred},
    {"nganh",       "Ngành/Nghề đào tạo",     140},
    {"namTN",       "Năm tốt nghiệp",         55,  Cell::Text, Centred},
    {"chuyennganh", "Chuyên ngành đào tạo",   90},
    {"Xeploai",     "Xếp hạng tốt nghiệp",    80,  Cell::Text, Centred},
    {"ketqua",      "Kết quả",                42,  Cell::Text, Centred},
    {"hinhthuc",    "Hình thức đào tạo",      90,  Cell::Text, Centred},
    {"SoHieu",      "Số hiệu văn bằng, chứng chỉ",       85,  Cell::Text, Centred},
    {"SoQD",        "Số quyết định tốt nghiệp",          130, Cell::Text, Centred},
    {"SovaoSo",     "Số vào sổ cấp văn bằng, chứng chỉ", 95,  Cell::Text, Centred},
    {"sobansao",    "Số bản sao",                        45,  Cell::Text, Centred},
    {"ngayCap",     "Ngày nhận",                         90,  Cell::Date, grid::Tag(kByHand)},
    {"Nguoinhan",   "Người nhận văn bằng ký nhận,ghi rõ họ tên", 165, Cell::Text, grid::Tag(kForSigning)},
    {"gc",          "Ghi chú",                           70,  Cell::Text, grid::Tag(kByHand)},
};
// clang-format on

constexpr int kRowHeight = 55;  // room for a signature

/// Anew, too: what is chosen stays so, even if no line has it any more.
void offer(ui::ComboList& list, const QList<RegisterCount>& counts, const QStringList& header,
           const QString& none = "Chưa có") {
  ui::ComboItems items;
  ui::ComboItem chosen = list.currentIndex() > 0 ? list.current() : ui::ComboItem();
  for (const RegisterCount& count : counts) {
    QStringList more{QString::number(count.lines)};
    if (header.size() > 2) more.prepend(count.year);
    items.append({.text = count.value.isEmpty() ? none : count.value, .key = count.value, .more = more});
  }
  if (!chosen.text.isEmpty() && !std::ranges::count(items, chosen.text, &ui::ComboItem::text)) {
    chosen.more.last() = "0";
    items += chosen;
  }
  list.setHeader(header);
  list.setItems(withAll(items));
  if (!list.selectText(chosen.text)) list.setCurrentIndex(0);
}

/// Nothing for "Tất cả".
std::optional<QString> chosenIn(const ui::ComboList& list) {
  return list.currentIndex() > 0 ? std::optional(list.currentKey()) : std::nullopt;
}

}  // namespace

TN_TKVanbang::TN_TKVanbang()
    : CohortWindow("Thống kê văn bằng - chứng chỉ", kRegisterBook, Choosing::Freely),
      years_(makeList("CboNamTN")),
      decisions_(makeList("cboQuyetDinh")),
      ranks_(makeList("CboLoai", [this] { LoadThongKe(); })),
      search_(makeSearch("doc1")) {
  using W = TN_TKVanbang;
  // clang-format off
  static const ToolOf<W> kTools[] = {
      {"lop",        "Phân tích lớp",                   "class",   Right::None,  &W::takeTreeNode},
      {"doc1",       "Đọc mẫu cấp phát văn bằng",       "refresh", Right::None,  &W::LoadThongKe, true},
      {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",    Right::Print, &W::clipSelected, true},
      {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",   Right::Print, &W::clipAll},
      {"in",         "In bằng tốt nghiệp theo Mẫu",     "print",   Right::Print, &W::openDesigner, true},
  };
  // clang-format on
  setTools(kTools);
  addChoices({{"Cấp đào tạo:", levels_},
              {"Hình thức:", modes_},
              {"Năm vào trường:", cohorts_},
              {"Ngành:", majors_},
              {"Năm tốt nghiệp:", years_},
              {"Quyết định TN:", decisions_},
              {"Xếp loại:", ranks_},
              {"Tìm tên hoặc mã:", search_}});
  setContent(grid_);

  // The day of receipt can be filled in for the print, and for nothing else.
  grid_->setEditable(true);
  connect(grid_, &grid::Grid::editing, this,
          [this](int, int column, bool& allow) { allow = column == grid_->column("ngayCap"); });
  connect(grid_, &grid::Grid::changed, this, [this] { setChanged(false); });
  LoadThongKe();
}

void TN_TKVanbang::LoadThongKe() {
  offer(*years_, countByYear(), {"Năm TN", "S.lượng"});
  offer(*decisions_, countByDecision(), {"Quyết định", "Năm TN", "S.lượng"}, "Chưa có Quyết định");
  offer(*ranks_, countByRank(), {"Xếp loại", "S.lượng"});
  RegisterChoice choice = registerChoice(search_->text());
  choice.year = chosenIn(*years_);
  choice.decision = chosenIn(*decisions_);
  choice.rank = chosenIn(*ranks_);
  const QList<RegisterLine> lines = registerLines(choice);
  layOutAll("MauVanBang", withCaption(kColumns, "mahs", GetMaSVCaption()));
  grid_->setTitle(title());
  const grid::Grid::Loading loading(*grid_);
  for (const RegisterLine& line : lines) addLine(line);
  renumber();
}

QString TN_TKVanbang::title() const {
  QString title;
  if (chosenIn(*cohorts_)) title += "Khóa: " + cohorts_->currentText() + ';';
  if (chosenIn(*modes_)) title += "    Hình thức đào tạo: " + modes_->currentText() + ';';
  if (chosenIn(*levels_)) title += "    cấp đào tạo: " + levels_->currentText();
  if (chosenIn(*decisions_)) title += '\n' + decisions_->currentText();
  return title.trimmed();
}

void TN_TKVanbang::addLine(const RegisterLine& line) {
  const QString& code = line.student;
  const int row = addStudent(
      {.code = code, .name = line.name, .number = line.number, .birthDate = ParseDateText(line.birthDate)});
  grid_->setRowHeight(row, kRowHeight);
  const QString rank = line.facts["Xeploai"];
  const std::pair<const char*, QString> cells[] = {
      {"Noisinh", GetTenDiaPhuong(line.birthplace)},
      {"GioiTinh", line.male ? "Nam" : "Nữ"},
      {"DanToc", GetTieuThuc(line.ethnicity)},
      {"QuocTich", line.nationality.isEmpty() ? "Việt Nam" : GetTieuThuc(line.nationality)},
      {"Khoa", GetNamHocLop(code).left(4)},
      {"nganh", GetTenNganh(code)},
      {"chuyennganh", GetTieuThuc(line.specialisation)},
      {"ketqua", !rank.isEmpty() && isRecognised(rank) ? "Đạt" : ""},
      {"hinhthuc", GetTenTieuThucTrongSo("HT", int(studyModeOf(code)))},
  };
  for (const auto& [key, text] : cells) grid_->setText(row, key, text);
  for (const char* key : {"namTN", "Xeploai", "SoHieu", "SoQD", "SovaoSo"})
    grid_->setText(row, key, line.facts[key]);
}
