#include "windows/statistics/recordcounts.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QRadioButton>

#include "grid/listing.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/persons/recordfilters.h"
#include "widgets/sidesplitter.h"
#include "windows/base/gridhelpers.h"

using namespace statistics;

// clang-format off
const ToolOf<udeTK_Hoso> udeTK_Hoso::kTools[] = {
    {"In",         "Lọc dữ liệu",                     "refresh", Right::Print, &udeTK_Hoso::count},
    {"Chitiet",    "Xem chi tiết",                    "eye",     Right::None,  &udeTK_Hoso::ShowDetail, true},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",    Right::Print, &udeTK_Hoso::clipSelected},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",   Right::Print, &udeTK_Hoso::clipAll},
};
// clang-format on

namespace {

constexpr char kTitle[] = " Kết quả thống kê hồ sơ";

Table detailTable(const QString& title) {
  return {title,
          {serialColumn("stt", "stt"), textColumn("ma", "Mã số", 110), textColumn("tenLop", "Đơn vị", 170),
           textColumn("ten", "Họ tên", 200)}};
}

}  // namespace

udeTK_Hoso::udeTK_Hoso()
    : StatisticsWindow("Thống kê hồ sơ", "rep_tkeHS"),
      counts_(addList("ThongKe_Hoso")),
      details_(addList("ThongKe_Hosoct")),
      field_(makeList("cboFind", {}, [this] { count(); })),
      cohort_(makeList("cboKhoa", years())),
      perUnit_(new QCheckBox("Thống kê theo khoa")) {
  setTools(kTools);
  auto* options = new QWidget;
  auto* line = new QHBoxLayout(options);
  line->setContentsMargins({});
  for (const auto& [caption, persons] :
       {std::pair("Sinh viên", Persons::Students), std::pair("Giảng viên", Persons::Staff)}) {
    auto* option = new QRadioButton(caption);
    option->setChecked(persons == persons_);
    connect(option, &QRadioButton::clicked, this,
            [this, chosen = persons] { safely([&] { setPersons(chosen); }); });
    line->addWidget(option);
  }
  addChoices({{"", options}, {"Loại thống kê:", field_}, {"Khóa:", cohort_}, {"", perUnit_}});
  auto* splitter = new ui::SideSplitter(counts_, details_);
  splitter->setPanelWidth(fontMetrics().horizontalAdvance('0') * 50);
  setContent(splitter);
  connect(counts_, &grid::Grid::activated, this, [this] { safely([&] { ShowDetail(); }); });
  setPersons(persons_);
}

void udeTK_Hoso::setPersons(Persons persons) {
  persons_ = persons;
  fields_ = countableFields(persons);
  field_->setItems(fieldChoices(fields_));
  cohort_->selectNumber(0);
  cohort_->setEnabled(persons != Persons::Staff);
  showTable(*counts_, {kTitle});
  showTable(*details_, detailTable(kTitle));
  if (field_->selectKey("GioiTinh")) count();
}

void udeTK_Hoso::count() {
  if (field_->currentIndex() < 0) return;
  const TreeChoice node = chosenNode();
  const bool ofStaff = persons_ == Persons::Staff;
  Condition where = conditionOf(
      Search{.persons = persons_, .node = ofStaff ? chosenStaff() : node.code, .lists = gListChoice});
  if (!ofStaff) where = where && Intake{cohort_->currentKey()}.of("udeHoSoSV.mahs");
  if (!ofStaff && !perUnit_->isChecked()) where = where && inRunningClasses();
  const RecordField& field = fields_[field_->currentIndex()];
  FieldCount count = countByField(persons_, where, field, perUnit_->isChecked());
  const QString ended = perUnit_->isChecked() ? "Gồm cả lớp đã kết thúc" : kWithoutEnded;
  // The panel is narrow.
  count.table.title = withScope(
      ofStaff ? node.name : node.name + '\n' + ended + '\n' + withCountedKinds({}), where, ofStaff);
  showTable(*counts_, count.table);
  showTable(*details_, detailTable(kTitle));
  counted_ = {where, field, count.counted};
}

void udeTK_Hoso::ShowDetail() {
  const int row = chosenRow(*counts_);
  const Counted& counted = counted_.rows[counts_->rowId(row)];
  Condition where = counted_.where && codesUnder("mahs", counted.unit);
  if (counted.value) where = where && testOf(tableOf(persons_), counted_.field, *counted.value);
  const bool ofStaff = persons_ == Persons::Staff;
  Table table = detailTable(counts_->columnAt(2).caption + ": " + counts_->text(row, 2));
  for (const sql::Row record : findRecords(persons_, where, {{"Hoten"}, {ofStaff ? "mahs" : "masv"}})) {
    const QString code = record.text("mahs").trimmed();
    table.rows.append({.key = code,
                       .texts = {{"stt", QString::number(record.index() + 1)},
                                 {"ma", ofStaff ? code : GetMaSVFromRs(record)},
                                 {"tenLop", ofStaff ? GetTenDonViMa(code) : GetThongTinLop(code).name},
                                 {"ten", record.text("Hoten")}}});
  }
  showTable(*details_, table);
}

void udeTK_Hoso::clip(const QList<int>& rows) {
  const QStringList codes = rowKeys(*details_, rows);
  persons_ == Persons::Staff ? AddClipList2(codes) : AddClipList(codes);
}

void udeTK_Hoso::clipSelected() { clip(details_->selectedRows()); }

void udeTK_Hoso::clipAll() { clip(shownRows(*details_)); }
