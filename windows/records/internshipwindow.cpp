#include "windows/records/internshipwindow.h"

#include <QSplitter>
#include <QStackedWidget>

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/common/messages.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/texts/dates.h"
#include "system/clock.h"
#include "widgets/datebox.h"
#include "widgets/tabstrip.h"
#include "windows/base/listfonts.h"
#include "windows/base/smallboxes.h"
#include "windows/base/storedrows.h"
#include "windows/lists/headingrows.h"
#include "windows/printing/designedlist.h"
#include "windows/printing/showreport.h"
#include "windows/records/partnerlist.h"
#include "windows/records/treenode.h"

using grid::Cell;
using grid::Centred;
using grid::Locked;
using records::Internship;

namespace {

constexpr grid::Trait kTyped = grid::Back(255, 224, 192), kShare = grid::Back(224, 224, 224);
constexpr char kDate[] = "dd/MM/yyyy", kAllCompanies[] = "all";
constexpr int kAttempts = 3;
const QColor kRepeated(240, 158, 159), kTotalRow(159, 186, 226);

// clang-format off
QList<grid::Column> registrationColumns() {
  return {{"stt",       "Stt",                36,  Cell::RowNumber},
          {"masv",      GetMaSVCaption(),     105, Cell::Text,  Locked},
          {"lop",       "Lớp",                100, Cell::Text,  Locked},
          {"HoTen",     "Họ và tên",          155, Cell::Text,  Locked, Names(grid::RowName::Title)},
          {"NgaySinh",  "Ngày sinh",          80,  Cell::Text,  Locked, Centred},
          {"noisinh",   "Nơi sinh",           100, Cell::Text,  Locked},
          {"congty",    "Công ty",            240, Cell::List,  kTyped},
          {"DiaChi",    "Địa chỉ",            200, Cell::Text,  Locked},
          {"dienthoai", "Điện thoại",         90,  Cell::Text,  Locked},
          {"daidien",   "Người đại diện",     130, Cell::Text,  Locked},
          {"mobile",    "Mobile",             90,  Cell::Text,  Locked},
          {"ghichu",    "Ghi chú",            80,  Cell::Text,  Locked},
          {"Nhom",      "Nhóm",               70,  Cell::Text,  Centred, kTyped, grid::MaxLength(50)},
          {"ngayBD",    "Ngày bắt đầu",       95,  Cell::Date,  Centred, kTyped},
          {"ngayKT",    "Ngày kết thúc",      95,  Cell::Date,  Centred, kTyped},
          {"Noidung",   "Nội dung",           150, Cell::Text,  grid::MaxLength(250)},
          {"lock",      "Khóa đăng ký",       60,  Cell::Check, kTyped},
          {"GhichuTT",  "Ghi chú",            120, Cell::Text,  grid::MaxLength(250)}};
}
const grid::Column kCompanyColumns[] = {
    {"a1", "tt",          30,  Cell::Text, Centred},
    {"a2", "Tên công ty", 235, Cell::Text},
    {"st", "SL",          40,  Cell::Number},
};
const grid::Column kCountColumns[] = {
    {"TT",     " ",                         60,  Cell::Text},
    {"KN",     "Ngành/Lớp",                 320, Cell::Text},
    {"SL",     "Số lượng",                  70,  Cell::Number, Centred},
    {"datt",   "Đã thực tập (Theo trường)", 100, Cell::Number, Centred},
    {"pt1",    "%",                         65,  Cell::Number, Centred, kShare, grid::Format("0.00")},
    {"datttt", "Đã thực tập (Tự túc)",      90,  Cell::Number, Centred},
    {"pt2",    "%",                         65,  Cell::Number, Centred, kShare, grid::Format("0.00")},
    {"conlai", "Số chưa thực tập",          80,  Cell::Number, Centred},
    {"pt3",    "%",                         65,  Cell::Number, Centred, kShare, grid::Format("0.00")},
};
// clang-format on

QList<grid::Column> internColumns() {
  QList<grid::Column> columns = registrationColumns();
  columns.removeIf([](const grid::Column& column) { return column.key == "Nhom" || column.key == "lock"; });
  return columns;
}

}  // namespace

// clang-format off
const ToolOf<TT_ThucTap> TT_ThucTap::kTools[] = {
    {"load",   "Xem",               "refresh", Right::None,  &TT_ThucTap::refresh},
    {"save",   "Lưu",               "save",    Right::Edit,  &TT_ThucTap::SaveHoso},
    {"congty", "Danh sách công ty", "unit",    Right::None,  &TT_ThucTap::openPartners, true},
    {"in",     "In",                "print",   Right::Print, &TT_ThucTap::print, true},
    {"inthi",  "in danh sách thi",  "exam",    Right::Print, &TT_ThucTap::PrintCompanyList},
};
// clang-format on

TT_ThucTap::TT_ThucTap(const TreeChoice& node)
    : ChildWindow("Quản lý thực tập", GetRight(records::kInternshipList)),
      tabs_(new ui::TabStrip),
      pages_(new QStackedWidget),
      registered_(addGrid("danhsachthuctap1", registrationColumns())),
      interns_(addGrid("danhsachthuctap2", internColumns())),
      counts_(addGrid("danhsachthuctap3", kCountColumns)),
      companies_(addGrid("congtythuctap4", kCompanyColumns)),
      node_(node) {
  setTools(kTools);
  tabs_->addTab("dangky", "Đăng ký");
  tabs_->addTab("congty", "Công ty - Danh sách");
  tabs_->addTab("thongke", "Thống kê");
  layout()->addWidget(tabs_);
  makeBoxes();
  for (grid::Grid* shown : {interns_, counts_, companies_}) shown->setEditable(false);
  registered_->setFrozen(0, registered_->column("HoTen"));
  registered_->setListCaptions(
      "congty", {"Tên ĐT", "Mã ĐT ", "Địa chỉ", "Điện thoại", "Người đại diện", "Mobile", "Ghi chú"});
  auto* byCompany = new QSplitter;
  byCompany->addWidget(companies_);
  byCompany->addWidget(interns_);
  byCompany->setSizes({3200, 6800});
  for (QWidget* page : std::initializer_list<QWidget*>{registered_, byCompany, counts_})
    pages_->addWidget(page);
  setContent(pages_);

  connect(tabs_, &ui::TabStrip::chosen, this, &TT_ThucTap::guardedLoad);
  connect(companies_, &grid::Grid::currentChanged, this, &TT_ThucTap::LoadHosoCty);
  connect(groups_, &ui::ComboList::chosen, this, &TT_ThucTap::LoadHosoCty);
  connect(registered_, &grid::Grid::changed, this, [this](int row, int column) {
    if (column == registered_->column("congty"))
      showPartner(*registered_, row, registered_->code(row, column));
  });
  load();
}

void TT_ThucTap::makeBoxes() {
  attempts_ = new ui::ComboList;
  attempts_->setObjectName("cboLan");
  attempts_->setItems(countedItems(kAttempts));
  attempts_->selectNumber(attempt_);
  placed_ = tickBox("cCoCty", "Đã bố trí công ty", true);
  unplaced_ = tickBox("cChuaCty", "Chưa bố trí công ty", true);
  registrationBoxes_ = addChoices({{"Lần thực tập:", attempts_}, {{}, placed_}, {{}, unplaced_}});

  groups_ = new ui::ComboList;
  withoutCompany_ = tickBox("ccty", "Chưa bố trí công ty", false);
  withoutDays_ = tickBox("cngay", "Chưa bố trí ngày", false);
  companyBoxes_ = addChoices({{"Nhóm:", groups_}, {{}, withoutCompany_}, {{}, withoutDays_}});

  inPeriod_ = tickBox("bmCheck1", "Từ ngày:", false);
  from_ = new ui::DateBox;
  to_ = new ui::DateBox;
  const int year = sys::today().addMonths(-8).year();
  from_->setDate({year, 9, 1});
  to_->setDate({year + 1, 8, 31});
  periodBoxes_ = addChoices({{{}, inPeriod_}, {{}, from_}, {"đến:", to_}});

  connect(attempts_, &ui::ComboList::chosen, this, &TT_ThucTap::guardedLoad);
  for (QCheckBox* box : {placed_, unplaced_, withoutCompany_, withoutDays_})
    connect(box, &QCheckBox::clicked, this, &TT_ThucTap::guardedLoad);
  const auto choosePeriod = [this] {
    if (tab() != Registration) shown_.clear();  // the registrations have the same one
    guardedLoad();
  };
  connect(inPeriod_, &QCheckBox::clicked, this, choosePeriod);
  for (ui::DateBox* box : {from_, to_}) connect(box, &ui::DateBox::dateChanged, this, choosePeriod);
  allowPeriod();
}

void TT_ThucTap::allowPeriod() {
  for (QWidget* box : std::initializer_list<QWidget*>{from_, to_, withoutDays_})
    box->setEnabled(inPeriod_->isChecked());
}

TT_ThucTap::Tab TT_ThucTap::tab() const { return Tab(pages_->currentIndex()); }

/// The tree has gone on when a date is refused, so its node is read as soon as that is put right.
void TT_ThucTap::choose(const TreeChoice& node) {
  const TreeChoice before = std::exchange(node_, TreeChoice(node));
  if (inPeriod_->isChecked()) requireDates({from_, to_});
  if (mayLeaveRows()) return load();
  node_ = before;
}

void TT_ThucTap::refresh() { choose(nodeNow(node_)); }

/// Tab and attempt are put back when the rows can't be left or a date is none.
void TT_ThucTap::guardedLoad() {
  safely([&] { choose(node_); });
  allowPeriod();
  const QSignalBlocker quiet(tabs_);
  tabs_->setCurrentIndex(tab());
  attempts_->selectNumber(attempt_);
}

void TT_ThucTap::load() {
  followResults([this] { choose(node_); }, Reading::OnReturn);
  const bool staysOnTab = tab() == Registration && tabs_->currentIndex() == Registration;
  if (staysOnTab && !isReadingAnew()) shown_.clear();  // its user reads it by hand
  pages_->setCurrentIndex(tabs_->currentIndex());
  registrationBoxes_->setVisible(tab() == Registration);
  companyBoxes_->setVisible(tab() == Companies);
  periodBoxes_->setVisible(tab() != Counts);
  toolBar().setEnabled("save", tab() == Registration);
  toolBar().setEnabled("inthi", tab() == Companies);
  readPartners();
  const auto cohort = keepCohort(node_.classes);
  tab() == Registration ? LoadHoso() : tab() == Companies ? loadCongty() : showCounts();
}

void TT_ThucTap::readPartners() {
  partners_ = records::loadPartners();
  ui::ComboItems items;
  for (const sql::Row partner : partners_)
    items.append({.text = partner.text("TenDT"),
                  .key = partner.text("MaDT").trimmed(),
                  .more = {partner.text("MaDT"), partner.text("diaChi"), partner.text("DienThoai"),
                           partner.text("DaiDien"), partner.text("mobile"), partner.text("ghichu")}});
  registered_->setListItems("congty", items);
}

QList<ListedStudent> TT_ThucTap::students() const {
  return listStudents(
      node_.code, {"left(udeHoSoSV.mahs, 10) in (select Malop from udeLop where isnull(ketthuc, 0) = 0)"});
}

void TT_ThucTap::showStudent(grid::Grid& grid, int row, const ListedStudent& student,
                             const Internship& internship) {
  grid.setText(row, "masv", student.number);
  grid.setText(row, "lop", GetLopHPInfo(student.code.left(kClassCode)));
  grid.setText(row, "HoTen", student.name);
  grid.setText(row, "NgaySinh", student.birthDate);
  grid.setText(row, "noisinh", GetTenDiaPhuong(student.birthplace));
  showInternship(grid, row, internship);
}

void TT_ThucTap::showInternship(grid::Grid& grid, int row, const Internship& internship) {
  showPartner(grid, row, internship.company);
  if (internship.attempt > 1) grid.setCellColours(row, "congty", kRepeated);
  grid.setText(row, "Nhom", internship.group);
  grid.setText(row, "ngayBD", internship.begins.toString(kDate));
  grid.setText(row, "ngayKT", internship.ends.toString(kDate));
  grid.setText(row, "Noidung", internship.content);
  grid.setChecked(row, "lock", internship.locked);
  grid.setText(row, "GhichuTT", internship.note);
}

void TT_ThucTap::showPartner(grid::Grid& grid, int row, const QString& code) {
  const int partner = code.isEmpty() ? -1 : partners_.find("MaDT", code);
  const auto field = [&](const char* name) {
    return partner < 0 ? QString() : partners_.row(partner).text(name);
  };
  grid.setCell(row, "congty", partner < 0 ? code : field("TenDT"), code);
  for (const char* column : {"DiaChi", "dienthoai", "daidien", "mobile", "ghichu"})
    grid.setText(row, column, field(column));
}

// --- Registration

void TT_ThucTap::LoadHoso() {
  const grid::Grid::Loading loading(*registered_);
  registered_->clear();
  registered_->setTitle(classOrMajor(node_.code, node_.name));
  attempt_ = attempts_->currentNumber();
  seen_.clear();
  for (const Internship& internship : records::internshipsUnder(node_.code))
    if (internship.attempt == attempt_) seen_.insert(internship.student, internship);
  for (const ListedStudent& student : students())
    if (const Internship internship = seen_.value(student.code);
        shown_.contains(student.code) ||
        ((internship.company.isEmpty() ? unplaced_ : placed_)->isChecked() && isInPeriod(internship))) {
      showStudent(*registered_, registered_->addRow(student.code), student, internship);
      shown_ += student.code;
    }
  registered_->numberRows();
}

/// As far as it has days.
bool TT_ThucTap::isInPeriod(const Internship& internship) const {
  if (!inPeriod_->isChecked() || !internship.begins.isValid()) return true;
  return internship.begins >= from_->date() && (!to_->date().isValid() || internship.ends <= to_->date());
}

bool TT_ThucTap::save() {
  grid::Grid& grid = *registered_;
  const bool complete = storeRows(
      grid, changedRows(grid),
      [&](int row) {
        return Edited<Internship>{
            seen_.value(grid.rowKey(row)),
            {grid.rowKey(row), attempt_, grid.code(row, "congty"), grid.text(row, "Nhom").trimmed(),
             DateFromText(grid.text(row, "ngayBD")).date(), DateFromText(grid.text(row, "ngayKT")).date(),
             grid.text(row, "Noidung"), grid.isChecked(row, "lock"), grid.text(row, "GhichuTT")}};
      },
      [this](QList<Edited<Internship>>& edits) { records::saveInternships(attempt_, edits); },
      [&](int row, const Edited<Internship>& edit) {
        seen_.insert(edit.now.student, edit.seen);
        showInternship(grid, row, edit.now);
      });
  setChanged(!complete);
  return complete;
}

// --- Companies

bool TT_ThucTap::touchesPeriod(const Internship& internship) const {
  if (!inPeriod_->isChecked()) return true;
  if (withoutDays_->isChecked()) return !internship.begins.isValid() || internship.ends >= from_->date();
  const auto isInside = [this](QDate day) {
    return day.isValid() && day >= from_->date() && (!to_->date().isValid() || day <= to_->date());
  };
  return isInside(internship.begins) || isInside(internship.ends);
}

void TT_ThucTap::loadCongty() {
  const QString group = groups_->currentKey();
  groups_->setItems(withAll(textItems(records::internshipGroups())));
  if (!groups_->selectKey(group)) groups_->selectKey({});

  QHash<QString, QList<Internship>> ofStudent;
  for (const Internship& internship : records::internshipsUnder(node_.code))
    if ((!internship.company.isEmpty() || withoutCompany_->isChecked()) && touchesPeriod(internship))
      ofStudent[internship.student] += internship;
  ofCompanies_.clear();
  QMap<QString, int> counts;
  for (const ListedStudent& student : students())
    for (const Internship& internship : ofStudent.value(student.code)) {
      ofCompanies_.emplaceBack(student, internship);
      ++counts[internship.company];
    }
  {
    const grid::Grid::Loading loading(*companies_);
    companies_->clear();
    for (const auto& [company, count] : counts.asKeyValueRange()) {
      const int row = companies_->addRow(company), partner = partners_.find("MaDT", company);
      companies_->setText(row, "a2",
                          company.isEmpty() ? "(Chưa bố trí công ty)"
                          : partner < 0     ? company
                                            : partners_.row(partner).text("TenDT"));
      companies_->setNumber(row, "st", count);
    }
    companies_->sort({{"a2"}});
    for (int row = 1; row <= companies_->rowCount(); ++row)
      companies_->setText(row, "a1", QString::number(row));
    const int all = companies_->addRow(kAllCompanies);
    companies_->setText(all, "a2", "Tất cả");
    companies_->setNumber(all, "st", double(ofCompanies_.size()));
    companies_->setRowColours(all, kHeadingRow);
    companies_->setRowFont(all, listFont(ListFont::Heading));
    companies_->setCurrentCell(all, "a2");
  }
  LoadHosoCty();
}

void TT_ThucTap::LoadHosoCty() {
  const int chosen = companies_->currentRow();
  if (chosen == 0) return;
  const QString company = companies_->rowKey(chosen), group = groups_->currentKey();
  const grid::Grid::Loading loading(*interns_);
  interns_->clear();
  interns_->setTitle(companies_->text(chosen, "a2"));
  for (const auto& [student, internship] : std::as_const(ofCompanies_))
    if ((company == kAllCompanies || internship.company == company) &&
        (group.isEmpty() || internship.group.compare(group, Qt::CaseInsensitive) == 0)) {
      const int row = interns_->addRow(student.code);
      interns_->setCode(row, "stt", QString::number(internship.attempt));  // some have a row for each
      showStudent(*interns_, row, student, internship);
    }
  interns_->numberRows();
}

// --- Counts

void TT_ThucTap::showCounts() {
  using Level = records::InternshipCount::Level;
  const QList<records::InternshipCount> lines = records::CountInternships(node_.code);
  const grid::Grid::Loading loading(*counts_);
  counts_->clear();
  for (const records::InternshipCount& line : lines) {
    const int row = counts_->addRow();
    counts_->setRowLevel(row, grid::Group1 * (line.level == Level::Total ? 1 : int(line.level) + 1));
    if (line.level == Level::Class) {
      counts_->setText(row, "KN", "        - " + line.name);
    } else if (line.level == Level::Cohort) {
      counts_->setText(row, "KN", "    + " + cohortTitle(line.name));
      counts_->setRowColours(row, {}, Qt::blue);
    } else {
      counts_->setText(row, "KN", line.name);
      counts_->setRowFont(row, listFont(ListFont::Heading));
      counts_->setRowColours(row, line.level == Level::Unit    ? kHeadingRow
                                  : line.level == Level::Major ? kHighlight
                                                               : kTotalRow);
    }
    counts_->setNumber(row, "SL", line.students);
    if (line.students == 0) continue;
    for (const auto& [column, share, count] :
         {std::tuple("datt", "pt1", line.placedBySchool), std::tuple("datttt", "pt2", line.selfArranged),
          std::tuple("conlai", "pt3", line.without)}) {
      counts_->setNumber(row, column, count);
      counts_->setNumber(row, share, 100.0 * count / line.students);
    }
  }
}

// --- Other windows

void TT_ThucTap::openPartners() {
  if (!partnerList_) {
    partnerList_ = new TT_DoiTac;
    partnerList_->setParent(this, Qt::Dialog);
    connect(partnerList_, &TT_DoiTac::partnersChanged, this, &TT_ThucTap::readPartners);
  }
  partnerList_->show();
  partnerList_->activateWindow();
}

void TT_ThucTap::print() {
  const grid::Grid& shown = tab() == Registration ? *registered_ : tab() == Companies ? *interns_ : *counts_;
  ShowReport(shown, {.usualTitle = tab() == Counts ? "THỐNG KÊ THỰC TẬP" : "DANH SÁCH THỰC TẬP",
                     .rptHeaderCenter = shown.title()});
}

void TT_ThucTap::PrintCompanyList() {
  QStringList codes = shownKeys(*interns_);
  codes.removeDuplicates();  // who went a second time has two rows
  if (codes.isEmpty()) return ShowInfoMsg("Không xác định được danh sách để in");
  (new InChung({.vKey = "TT_ThucTap", .VlistMaHs = codes}, this))->show();
}
