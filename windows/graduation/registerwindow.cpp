#include "windows/graduation/registerwindow.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>

#include "grid/listing.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/settings.h"
#include "rules/common/texts/celltexts.h"
#include "rules/common/texts/classtexts.h"
#include "rules/grades/results/graduationresult.h"
#include "rules/graduation/diplomas.h"
#include "widgets/combolist.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/storedrows.h"
#include "windows/lists/menu/gridactions.h"

using namespace graduation;
using grid::Cell;
using grid::Locked;
using grid::MaxLength;

namespace {

// Behind the running number and the student number.
// clang-format off
const grid::Column kColumns[] = {
    {"hoten11",   "Họ và Tên /Ngày sinh /Nơi sinh",      205, Cell::Text, Locked, grid::Names(grid::RowName::Title)},
    {"lop",       "Lớp /Ngành /Hệ đào tạo /Cấp đào tạo", 215, Cell::Text, Locked},
    {"diemTN",    "Điểm TN",             45,  Cell::Number, Locked, grid::Back(255, 224, 192)},
    {"Xeploai",   "Xếp hạng tốt nghiệp", 80,  Cell::Text, Locked},
    {"DanhHieu",  "Danh hiệu",           90,  Cell::List},
    {"SoHieu",    "Số hiệu",             85,  Cell::Text, MaxLength(50)},
    {"SovaoSo",   "Số vào sổ",           85,  Cell::Text, MaxLength(50)},
    {"ngayvaoSo", "Ngày vào sổ",         90,  Cell::Date},
    {"SoQD",      "Số quyết định",       130, Cell::Text, MaxLength(250)},
    {"namTN",     "Năm tốt nghiệp",      60,  Cell::Text, MaxLength(50), grid::Centred},
    {"ngayCap",   "Ngày cấp",            90,  Cell::Date},
    {"lanCap",    "Lần cấp",             40,  Cell::Text, MaxLength(4), grid::Centred},
    {"CVNguoiKy", "Chức vụ Người ký",    105, Cell::Text, MaxLength(100)},
    {"NguoiKy1",  "NGƯỜI CẤP (VN)",      130, Cell::Text, MaxLength(50)},
    {"NguoiKy2",  "NGƯỜI CẤP (E) ",      130, Cell::Text, MaxLength(50)},
    {"KyNhan",    "Ký nhận",             45,  Cell::Check},
};
// clang-format on

constexpr int kRowHeight = 72;  // four lines
constexpr char kTitle[] = "DanhHieu", kPhotos[] = "anh", kOrderSetting[] = "sapxepbang";
constexpr char kAll[] = "99", kRecognised[] = "DA";

QList<grid::Column> columnsAfter(const QList<grid::Column>& studentColumns) {
  return studentColumns.mid(0, 2) + QList<grid::Column>(std::begin(kColumns), std::end(kColumns));
}

}  // namespace

TN_udeVanBang::TN_udeVanBang(const TreeChoice& node)
    : CohortWindow("Danh sách cấp bằng tốt nghiệp", kRegister, Choosing::OneOfEach),
      outcomes_(makeList("CboLoai", [this] { Loc(); })),
      inClassOrder_(makeBox(
          "bmCheck1", "Sắp xếp theo thứ tự lớp",
          [this] { SetConfig(kOrderSetting, inClassOrder_->isChecked() ? "1" : "0", {}, Scope::User); })),
      search_(makeSearch("doc")) {
  using W = TN_udeVanBang;
  // clang-format off
  static const ToolOf<W> kTools[] = {
      {"lop",        "Phân tích lớp",                   "class",    Right::None,   &W::takeTreeNode},
      {"doc",        "Đọc hồ sơ văn bằng",              "refresh",  Right::None,   &W::LoadVanBang, true},
      {"copy",       "Copy cột từ dòng hiện tại",       "copy",     Right::Edit,   &W::copyDown, true},
      {"tang",       "Phát sinh tăng dần theo cột",     "down",     Right::Edit,   &W::showNumbering, true},
      {"xoahs",      "Xóa hồ sơ này",                   "delete",   Right::Delete, &W::removeLines, true},
      {"luu",        "Lưu thông tin thay đổi",          "save",     Right::Edit,   &W::saveChanges, true},
      {"chent",      "Chèn trước cột dán ảnh ",         "left",     Right::Edit,   &W::photosBefore, true},
      {"chens",      "Chèn sau cột dán ảnh ",           "right",    Right::Edit,   &W::photosAfter},
      {"xoa",        "Xóa cột dán ảnh ",                "clear",    Right::Edit,   &W::removePhotos},
      {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",     Right::Print,  &W::clipSelected, true},
      {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",    Right::Print,  &W::clipAll},
      {"in",         "In bằng tốt nghiệp theo Mẫu",     "print",    Right::Print,  &W::openDesigner, true},
  };
  // clang-format on
  setTools(kTools);
  outcomes_->setItems(withAll({{.text = "Công nhận tốt nghiệp", .key = kRecognised},
                               {.text = "Không công nhận tốt nghiệp", .key = "KH"}},
                              kAll));
  outcomes_->selectKey(kAll);
  inClassOrder_->setChecked(GetConfig(kOrderSetting, "0", Scope::User) == "1");
  addChoices({{"Cấp đào tạo:", levels_},
              {"Hình thức:", modes_},
              {"Khóa:", cohorts_},
              {"Ngành:", majors_},
              {"Loại", outcomes_},
              {"Tìm tên hoặc mã:", search_},
              {{}, inClassOrder_}});
  makeNumbering();
  setContent(grid_);
  lists::setBooks(*grid_, [this](int row, const QString& column) {
    return bookOf(column, studentAt(row), grid_->text(row, "namTN"));
  });
  TN_udeVanBang::choose(node);
}

void TN_udeVanBang::choose(const TreeChoice& node) {
  if (!mayLeaveRows()) return;
  takeNode(node.code);
  search_->clear();
  read();
}

void TN_udeVanBang::makeNumbering() {
  const auto box = [this](const char* name) {
    auto* made = new QLineEdit(this);
    made->setObjectName(name);
    made->setMaximumWidth(fontMetrics().averageCharWidth() * 16);
    connect(made, &QLineEdit::returnPressed, this, [this] { safely([this] { PhatSinhTang(); }); });
    return made;
  };
  prefix_ = box("bmSText1");
  start_ = box("bmSText2");
  suffix_ = box("bmSText3");
  auto *apply = new QPushButton("Phát sinh", this), *close = new QPushButton("Đóng", this);
  apply->setObjectName("bmButton1");
  apply->setToolTip("Phát sinh tăng dần theo số bắt đầu tính từ ô hiện tại");
  numbering_ = addChoices({{"Chuỗi trước:", prefix_},
                           {"Số bắt đầu:", start_},
                           {"Chuỗi sau:", suffix_},
                           {{}, apply},
                           {{}, close}});
  numbering_->setAccessibleName("Phát sinh chuỗi");
  numbering_->hide();
  connect(apply, &QPushButton::clicked, start_, &QLineEdit::returnPressed);
  connect(close, &QPushButton::clicked, numbering_, &QWidget::hide);
}

// --- Reading

void TN_udeVanBang::LoadVanBang() {
  if (mayLeaveRows()) read();
}

void TN_udeVanBang::read() {
  RegisterChoice choice = registerChoice(search_->text());
  choice.inClassOrder = inClassOrder_->isChecked();
  QList<RegisterLine> lines = registerLines(choice);
  // Whoever asks for his diploma again may be of any cohort and mode.
  if (lines.isEmpty() && !choice.search.isEmpty())
    lines = registerLines({.search = choice.search, .inClassOrder = choice.inClassOrder});
  delete photos_;
  layOutAll("VanBangTN", columnsAfter(studentColumns()));
  grid_->setFrozen(0, grid_->column("hoten11"));
  grid_->setListItems(kTitle, categoryItems("DH"));
  grid_->setEditable(may(Right::Edit));
  seen_.clear();
  {
    const grid::Grid::Loading loading(*grid_);
    for (const RegisterLine& line : lines) addLine(line);
  }
  Loc();
}

void TN_udeVanBang::addLine(const RegisterLine& line) {
  const int row = grid_->addRow(line.student);
  grid_->setRowHeight(row, kRowHeight);
  showPerson(row, line);
  showFacts(row, line.facts);
  seen_[line.student] = line.facts;
}

void TN_udeVanBang::showPerson(int row, const RegisterLine& line) {
  const QString& code = line.student;
  grid_->setCell(row, "mahs", line.number, code);
  grid_->setCell(row, "hoten11", "Tên: " + line.name, line.name);
  grid_->setSecondLine(row, "hoten11",
                       "Mã: " + line.number + "\nNgày sinh: " + line.birthDate +
                           "\nNơi sinh: " + GetTenDiaPhuong(line.birthplace));
  grid_->setText(row, "lop", "Lớp: " + GetThongTinLop(code).name);
  grid_->setSecondLine(row, "lop",
                       "Ngành: " + GetTenNganh(code) + "\nHình thức: " + GetTenHeDT(code) +
                           "\nCấp đào tạo: " + GetTenCapDT(code));
  grid_->setText(row, "diemTN", numberText(line.mark, regulationOf(code).formats.graduation));
}

/// What a colleague corrected in their records, or recognised, belongs to what he entered in the register.
void TN_udeVanBang::showPersons(const QStringList& students) {
  for (const RegisterLine& line : registerLines({.students = students}))
    if (const int row = grid_->findRow(line.student)) showPerson(row, line);
}

void TN_udeVanBang::showFacts(int row, const Facts& facts) {
  for (const auto [key, text] : facts.asKeyValueRange())
    key == kTitle ? grid_->setCell(row, key, GetTieuThuc(text), text) : grid_->setText(row, key, text);
}

void TN_udeVanBang::Loc() {
  const QString wanted = outcomes_->currentKey();
  showOnly([&](int row) {
    return wanted == kAll || isRecognised(grid_->text(row, "Xeploai")) == (wanted == kRecognised);
  });
}

// --- Writing

Facts TN_udeVanBang::factsAt(int row) const {
  Facts facts = seen_.value(studentAt(row));
  for (auto [key, text] : facts.asKeyValueRange())
    text = key == kTitle ? grid_->code(row, key) : grid_->text(row, key).trimmed();
  return facts;
}

QList<DiplomaEdit> TN_udeVanBang::edits() const {
  QList<DiplomaEdit> edits;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (const DiplomaEdit edit{studentAt(row), seen_.value(studentAt(row)), factsAt(row)};
        edit.now != edit.seen)
      edits += edit;
  return edits;
}

bool TN_udeVanBang::save() {
  const QList<DiplomaEdit> all = edits();
  const auto studentsOf = [](const QList<DiplomaEdit>& some) {
    QStringList students;
    for (const DiplomaEdit& edit : some) students += edit.student;
    return students;
  };
  const bool complete = storeWhereMeant(studentsOf(all), [&](const QSet<QString>& leftOut) {
    QList<DiplomaEdit> changed = without(leftOut, all);
    storeAndShow(
        changed, [&] { SaveVanBang(changed); },
        [&](qsizetype i) {
          if (i == 0) showPersons(studentsOf(changed));
          const int row = grid_->findRow(changed[i].student);
          seen_[changed[i].student] = changed[i].seen;
          if (!changed[i].now.isEmpty()) return showFacts(row, changed[i].now);
          grid_->removeRow(row);
          renumber();
        });
  });
  setChanged(!complete);
  return complete;
}

/// The other rows stay as they are, with what was typed into them.
void TN_udeVanBang::removeLines() {
  const QList<int> rows = chosenRows(*grid_);
  const QStringList students = selectedStudents();
  if (!AskLoss("Chắc chắn xóa những dòng này?" + RowNames(*grid_, rows, "hoten11"))) return;
  deleteDiplomas(students);
  for (const QString& student : students) grid_->removeRow(grid_->findRow(student));
  renumber();
  setChanged(!edits().isEmpty());
}

QSet<QString> TN_udeVanBang::leftOut(const QStringList&) const {
  const Remarks failed = notMeantFor(Purpose::Diploma, shownStudents());
  return {failed.keyBegin(), failed.keyEnd()};
}

// --- Filling a column

int TN_udeVanBang::columnToFill() const {
  const int column = grid_->currentColumn();
  if (column == 0 || grid_->currentRow() == 0) throw Refusal("xác định ô (cell) Copy");
  if (photos_) throw Refusal("Xóa cột Hình ảnh trước khi sửa danh sách.");
  if (grid_->isCellLocked(grid_->currentRow(), column))
    throw Refusal("Không sửa được cột " + grid_->columnAt(column).caption);
  return column;
}

void TN_udeVanBang::copyDown() {
  columnToFill();
  const Remarks leftOut = notMeantFor(Purpose::Diploma, rowKeys(*grid_, lists::rowsToFill(*grid_).mid(1)));
  lists::copyDown(*grid_, {}, {leftOut.keyBegin(), leftOut.keyEnd()});
  if (!leftOut.isEmpty()) ShowInfoMsg(leftOutText(leftOut));
}

void TN_udeVanBang::showNumbering() {
  numbering_->show();
  start_->selectAll();
  start_->setFocus();
}

void TN_udeVanBang::PhatSinhTang() {
  const grid::Column column = grid_->columnAt(columnToFill());
  if (column.kind != Cell::Text) throw Refusal("Không phát sinh số được cho cột " + column.caption);
  const QString start = start_->text().trimmed();
  bool isNumber = false;
  const qint64 first = start.toLongLong(&isNumber);
  if (!isNumber) throw Refusal("Phải điền số bắt đầu.");
  QList<int> rows = grid::shownRows(*grid_);
  rows.removeIf([this](int row) { return row < grid_->currentRow(); });
  const Remarks leftOut = notMeantFor(Purpose::Diploma, rowKeys(*grid_, rows));
  rows.removeIf([&](int row) { return leftOut.contains(studentAt(row)); });
  const auto numberAt = [&](int step) {
    const QString number =
        prefix_->text() + QString::number(first + step).rightJustified(start.size(), u'0') + suffix_->text();
    if (number.size() > column.maxLength)
      throw Refusal(QString("%1 chỉ được dài tối đa %2 ký tự.").arg(column.caption).arg(column.maxLength));
    return number;
  };
  const lists::Edits cells = lists::decideNumbers(*grid_, grid_->column(column.key), rows,
                                                  [&](const QList<int>& some, const lists::IsKept& isKept) {
                                                    return lists::numbersBeside(some, isKept, numberAt);
                                                  });
  QList<DiplomaEdit> planned;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    planned.append({studentAt(row), seen_.value(studentAt(row)), factsAt(row)});
  for (const grid::Grid::Edit& cell : cells) planned[cell.row - 1].now[column.key] = cell.text;
  requireFreeNumbers(planned);
  grid_->editCells(cells);
  numbering_->hide();
  grid_->setFocus();
  if (!leftOut.isEmpty()) ShowInfoMsg(leftOutText(leftOut));
}

// --- The photo column

void TN_udeVanBang::ChenCotAnh(int beside) {
  chosenRow(*grid_);
  const int current = grid_->currentColumn();
  if (photos_) throw Refusal("Đã có cột hình ảnh (Chỉ được chèn 1 cột)");
  const QList<int> order = grid_->columnOrder();
  const int before = order.value(order.indexOf(current) + beside);
  grid_->addColumn({kPhotos, "Hình ảnh", 70});
  grid_->moveColumn(kPhotos, before);
  photos_ = new grid::PictureColumn(*grid_, kPhotos);
  grid_->setEditable(false);
}

void TN_udeVanBang::removePhotos() {
  if (!photos_ || grid_->currentColumn() != grid_->column(kPhotos)) throw Refusal("Chỉ xóa cột Hình ảnh");
  delete photos_;
  grid_->removeColumn(kPhotos);
  grid_->setEditable(true);
}
