#include "windows/statistics/recordsearch.h"

#include <QButtonGroup>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/session.h"
#include "rules/common/texts/classtexts.h"
#include "rules/statistics/storedlists.h"
#include "sql/connection.h"
#include "widgets/dialogs.h"
#include "widgets/scrolled.h"
#include "widgets/sidesplitter.h"
#include "windows/base/fieldgrid.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/treetabs.h"
#include "windows/shared/conditions/conditioneditor.h"

using namespace statistics;
using grid::Cell;

// clang-format off
const ToolOf<udeThongke> udeThongke::kTools[] = {
    {"in",        "In Mẫu biểu",               "print",  Right::Print,  &udeThongke::printForms},
    {"dotim",     "Dò tìm lớp/đơn vị quản lý", "tree",   Right::Print,  &udeThongke::findInTree, true},
    {"clip",      "Danh sách Clipboard",       "paste",  Right::Print,  &udeThongke::ShowClipList, true},
    {"delall",    "Xóa tất cả Clipboard",      "clear",  Right::Delete, &udeThongke::removeFromClipboard},
    {"toclipd",   "Chọn vào Clipboard",        "user",   Right::Print,  &udeThongke::clipCurrent, true},
    {"toclipall", "Chọn tất cả vào Clipboard", "users",  Right::Print,  &udeThongke::clipAll},
    {"luu",       "Lưu báo cáo",               "save",   Right::Edit,   &udeThongke::saveSearch, true},
    {"mo",        "Mở báo cáo",                "folder", Right::Edit,   &udeThongke::openSearch},
};
// clang-format on

namespace {

/// In the order of `Persons`; the last leaves the persons as they are and sets the tree's node aside.
constexpr const char* kOptions[] = {"SV đào tạo", "SV tuyển sinh", "Giảng viên", "Tất cả"};
constexpr int kEverywhere = 3;

const grid::Column kColumns[] = {
    {"~tt", "TT", 40, Cell::RowNumber, grid::Centred},
    {"mahs", "Mã", 100, Cell::Text, grid::Tag("202")},
    {"Lop", "Lớp", 120},
};

}  // namespace

udeThongke::udeThongke()
    : StatisticsWindow("Tìm kiếm và thống kê", kSearchCommand),
      grid_(addList("ThongKe")),
      counts_(addList("ThongKe_Hoso")) {
  setTools(kTools);
  auto* splitter = new ui::SideSplitter(ui::scrolled(makePanel()), grid_);
  splitter->setPanelWidth(fontMetrics().horizontalAdvance('0') * 50);
  setContent(splitter);
  connect(counts_, &grid::Grid::activated, this, [this](int row) { safely([&] { showCounted(row); }); });
  setPersons(isApplicant(chosenNode().code) ? Persons::Applicants : Persons::Students);
  options_->button(int(persons_))->setChecked(true);
}

QWidget* udeThongke::makePanel() {
  auto* options = new QGridLayout;
  options_ = new QButtonGroup(this);
  for (int option = 0; option <= kEverywhere; ++option) {
    options_->addButton(new QRadioButton(kOptions[option]), option);
    options->addWidget(options_->button(option), option / 2, option % 2);
  }
  connect(options_, &QButtonGroup::idClicked, this,
          [this](int option) { safely([&] { takeOption(option); }); });
  auto* boxes = new QFormLayout;
  boxes->addRow("Cấp ĐT:", level_ = makeWeightList("cboCap", "CD", true));
  boxes->addRow("Hình thức ĐT:", mode_ = makeWeightList("cboHe", "HT", true));

  auto* tabs = new QTabWidget;
  const auto addTab = [&](const char* caption, std::initializer_list<QWidget*> parts,
                          void (udeThongke::*run)()) {
    auto* button = new QPushButton(caption);
    button->setToolTip("Tìm dữ liệu");
    connect(button, &QPushButton::clicked, this, [this, run] { safely([&] { (this->*run)(); }); });
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(6, 6, 6, 6);
    for (QWidget* part : parts) column->addWidget(part);
    column->addWidget(button);
    tabs->addTab(page, caption);
  };
  conditions_ = new ConditionEditor;
  connect(conditions_, &ConditionEditor::cleared, this, [this] { shown_.reset(); });
  countField_ = makeList("cboFindTK", {}, [this] { CountByField(); });
  countField_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
  addTab("Tìm kiếm", {conditions_}, &udeThongke::find);
  addTab("Thống kê", {new QLabel("Thống kê số lượng theo mục:"), countField_, counts_},
         &udeThongke::CountByField);

  auto* panel = new QWidget;
  auto* column = new QVBoxLayout(panel);
  column->setContentsMargins(6, 6, 2, 4);
  column->addLayout(options);
  column->addLayout(boxes);
  column->addWidget(tabs, 1);
  return panel;
}

void udeThongke::takeOption(int option) {
  if (option == kEverywhere) return;
  setPersons(Persons(option));
  showTree(persons_ == Persons::Applicants);
}

void udeThongke::setPersons(Persons persons) {
  persons_ = persons;
  const bool ofStaff = persons == Persons::Staff;
  const QString table = tableOf(persons);
  level_->setEnabled(!ofStaff);
  mode_->setEnabled(!ofStaff);
  conditions_->setFields(table, byCaption(searchableFields(
                                    table, {ofStaff ? "ViewList = 1 and Kieu <> '203'"
                                                    : "(ViewList = 1 or Tuyensinh = 1) and Kieu <> '203'"})));

  countable_ = countableFields(persons);
  countField_->setItems(fieldChoices(countable_));
  showTable(*counts_, {" Kết quả thống kê hồ sơ"});
  countedRows_.clear();

  listed_ = searchableFields(table, {persons == Persons::Applicants ? "Tuyensinh = 1" : "ViewList = 1"});
  listed_.removeIf([](const RecordField& field) {
    return isField(field.name, {"mahs"}) || fieldKind(field.kind) == FieldKind::Memo;
  });
  QList<grid::Column> columns(std::begin(kColumns), std::end(kColumns) - ofStaff);
  for (const RecordField& field : std::as_const(listed_)) columns += fieldColumn(field);
  setColumns(*grid_, columns);
  grid_->setTitle(" Kết quả tìm kiếm");
  shown_.reset();
}

bool udeThongke::ignoresNode() const { return options_->checkedId() == kEverywhere; }

QString udeThongke::soughtNode() const {
  if (persons_ == Persons::Staff) return chosenStaff();
  const QString node = chosenNode().code;
  if (persons_ == Persons::Applicants) return isApplicant(node) ? node : "2";
  return isApplicant(node) ? "1" : node;
}

Search udeThongke::asked(bool underNode) const {
  return {.persons = persons_,
          .node = underNode ? soughtNode() : QString(),
          .level = level_->currentNumber(),
          .mode = mode_->currentNumber(),
          .lists = gListChoice,
          .rows = conditions_->rows()};
}

/// Students are sought under the node also with "Tất cả".
void udeThongke::find() {
  const Search search = asked(persons_ != Persons::Staff || !ignoresNode());
  if (search.rows.isEmpty()) throw Refusal("Phải chọn điều kiện");
  showFound(search);
}

void udeThongke::choose(const TreeChoice& choice) {
  if (choice.saved != 0) safely([&] { LoadDSFind(storedSearch(choice.saved)); });
}

void udeThongke::LoadDSFind(Search search) {
  if (search.persons != persons_) takeOption(int(search.persons));
  if (!ignoresNode()) options_->button(int(persons_))->setChecked(true);
  level_->selectNumber(search.level);
  mode_->selectNumber(search.mode);
  conditions_->setRows(search.rows);
  const Search here = asked(!ignoresNode());
  if (isWithin(here, search)) {
    search.node = here.node;
    search.lists.classes = here.lists.classes;
  }
  if (isWithin(search, here)) return showFound(search);
  grid_->clear();
  grid_->setTitle(" Báo cáo này tìm ở nơi khác, không thuộc " + chosenNode().name);
  shown_.reset();
}

void udeThongke::showFound(const Search& search) {
  const sql::Recordset records = findRecords(persons_, conditionOf(search), listed_);
  grid_->clear();
  addRecords(records);
  const QString title = QString(" Kết quả tìm kiếm: %1 hồ sơ").arg(records.rowCount());
  grid_->setTitle(persons_ == Persons::Staff ? title : withCountedKinds(title, search.lists));
  shown_ = search;
}

void udeThongke::addRecords(const sql::Recordset& records) {
  const grid::Grid::Loading loading(*grid_);
  const int first = grid_->rowCount() + 1;
  for (const sql::Row record : records) {
    const QString code = record.text(0).trimmed();
    const int row = grid_->addRow(code);
    if (persons_ != Persons::Staff) grid_->setText(row, "Lop", GetThongTinLop(code).name);
  }
  FillFieldGrid(*grid_, records, first);
  grid_->numberRows();
}

void udeThongke::CountByField() {
  if (countField_->currentIndex() < 0) return;
  const Search search = asked(!ignoresNode());
  FieldCount count =
      countByField(persons_, conditionOf(search), countable_[countField_->currentIndex()], false);
  count.table.title = ignoresNode() ? kOptions[kEverywhere] : GetNganhText(search.node, chosenNode().name);
  if (!cohortUnder(search.node, search.lists).isEmpty()) count.table.title = withCohort(count.table.title);
  if (persons_ != Persons::Staff) count.table.title += '\n' + withCountedKinds({}, search.lists);
  showTable(*counts_, count.table);
  counted_ = search;
  countedRows_ = count.counted;
}

void udeThongke::showCounted(int row) {
  if (row < 1) return;
  Search search = counted_;
  if (const auto& value = countedRows_[counts_->rowId(row)].value)
    search.rows = narrowed(search.rows, *value);
  showFound(search);
}

QStringList& udeThongke::clipboard() const { return persons_ == Persons::Staff ? gClipGV : gClipSV; }

void udeThongke::toClipboard(const QStringList& codes) {
  persons_ == Persons::Staff ? AddClipList2(codes) : AddClipList(codes);
}

void udeThongke::printForms() {
  const QStringList codes = shownKeys(*grid_);
  // Given nobody, the print centre stays with those that it had before.
  if (codes.isEmpty()) throw Refusal("Không có hồ sơ nào để in.");
  TreeChoice found;
  (persons_ == Persons::Staff ? found.staff : found.students) = codes;
  runCommand("rep_rpt", found);
}

void udeThongke::findInTree() { FindTreeNode(grid_->rowKey(chosenRow(*grid_))); }

void udeThongke::ShowClipList() {
  if (persons_ != Persons::Staff) clippedStudents();  // drops who is gone
  grid_->clear();
  shown_.reset();
  const Condition seen = conditionOf(Search{.persons = persons_});
  const sql::InList around = aroundStudents(clipboard());
  addRecords(findRecords(persons_, seen && Condition{"mahs " + around.sql, around.values}, listed_));
  // In the clipboard's own order.
  QHash<QString, QString> places;
  for (const QString& code : std::as_const(clipboard()))
    places.insert(code.trimmed().toUpper(), QString::number(places.size()).rightJustified(6, '0'));
  for (int row = grid_->rowCount(); row > 0; --row)
    if (!places.contains(grid_->rowKey(row).toUpper())) grid_->removeRow(row);
  grid_->sort({{"mahs"}}, [&](const QString& code) { return places.value(code.trimmed().toUpper()); });
  grid_->numberRows();
  grid_->setTitle(" Danh sách Clipboard");
}

void udeThongke::removeFromClipboard() {
  const QStringList codes = shownKeys(*grid_);
  const QSet<QString> found(codes.begin(), codes.end());
  clipboard().removeIf([&](const QString& code) { return found.contains(code); });
  if (persons_ != Persons::Staff) LoadClip();
  ShowClipList();
}

void udeThongke::clipCurrent() { toClipboard({grid_->rowKey(chosenRow(*grid_))}); }

void udeThongke::clipAll() { toClipboard(shownKeys(*grid_)); }

void udeThongke::saveSearch() {
  if (!shown_) throw Refusal("Không có nội dung báo cáo");
  const QString title = ui::dialogs().input(gAppName, "Tên báo cáo", {}).value_or(QString());
  if (!title.trimmed().isEmpty()) storeSearch(title, *shown_);
}

void udeThongke::openSearch() { runCommand("clip_mo", {.kind = kSearchCommand}); }
