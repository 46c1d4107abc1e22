#include "windows/admissions/countwindow.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QSplitter>
#include <QToolButton>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "system/clock.h"
#include "widgets/datebox.h"
#include "widgets/icons.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/smallboxes.h"
#include "windows/shared/dataupkeep.h"

using namespace admissions;
using grid::Cell;

namespace {

enum class Form : quint8 { Comparison, Sources, Funnel };

// clang-format off
constexpr struct Kind {
  const char *key, *caption;
  Form form;
  CountBy by;
  const char* layout;
} kKinds[] = {
    {"nguontin",     "Thống kê theo Nguồn tin",                      Form::Comparison, CountBy::Source,         "tsThongkeNguonTin"},
    {"nguontintinh", "Thống kê theo Tỉnh -Nguồn tin",                Form::Sources,    CountBy::Home,           "tsThongkeNguontin_Tinh"},
    {"dctinh",       "Thống kê Tỉnh (theo địa chỉ)",                 Form::Comparison, CountBy::Home,           "tsThongkeTinh_diaChi"},
    {"tntinh",       "Thống kê Tỉnh (theo trường THPT)",             Form::Comparison, CountBy::SchoolProvince, "tsThongkeTinh_truong"},
    {"nganh",        "Thống kê theo Ngành",                          Form::Comparison, CountBy::Major,          "tsThongkeNganh"},
    {"nganhxeplop",  "Ngành: Nộp HS ->Lệ Phí ->HP -> Xếp lớp",       Form::Funnel,     CountBy::Major,          "ViewNganh_DaXeplop"},
    {"tntinhnop",    "Trường THPT: Nộp HS ->Lệ Phí ->HP -> Xếp lớp", Form::Funnel,     CountBy::SchoolProvince, "ViewTinh_Truong_nop"},
};

const grid::Column kKindColumns[] = {
    {"stt",      "stt",         30,  Cell::RowNumber},
    {"mau",      "Tên mẫu",     220},
};

const grid::Column kRecordColumns[] = {
    {"~tt",      "TT",          36,  Cell::RowNumber, grid::Back(188, 207, 249)},
    {"mahs",     "Mã HS",       105},
    {"lop",      "Lớp",         110},
    {"sohs",     "Số HS",       55,  Cell::Number, grid::Format("00000")},
    {"masv",     "Mã SV",       90},
    {"hoten",    "Họ và tên",   160},
    {"NgaySinh", " Ngày sinh",  80},
    {"NoiSinh",  " Nơi sinh ",  110},
    {"DiaChi",   "Địa chỉ ",    420},
    {"Mobile",   "mobile",      90},
    {"TNPTTH",   "Trường PTTH", 200},
    {"ghichu",   "Ghi chú",     80},
};
// clang-format on

constexpr char kDate[] = "dd/MM/yyyy";

}  // namespace

const ToolOf<ts_Tke_SoLuong> ts_Tke_SoLuong::kTools[] = {
    {"open", "Đọc dữ liệu", "refresh", Right::None, &ts_Tke_SoLuong::runKind},
};

ts_Tke_SoLuong::ts_Tke_SoLuong()
    : ChildWindow("Thống kê % ", GetRight("ts_tinh")),
      intake_(new IntakeBoxes(*this)),
      earlier_("N1", "N2"),
      later_("N3", "N4"),
      handedIn_("cNopHS1", "cNopHS2", "nộp hồ sơ"),
      paidFee_("cLP1", "cLP2", "nộp lệ phí"),
      paidTuition_("cHP1", "cHP2", "nộp học phí Đ1"),
      yearsOnly_(tickBox("bmCheck1", "Chỉ hiện năm trên tiêu đề")),
      Grid_(addGrid("tsThongketinh", {})),
      GridMau_(addGrid("tsThongkeMau", kKindColumns)),
      GridTruong_(addGrid("ViewTinh_TruongCT", {})),
      GridCT_(addGrid("tsThongke_HoSo", withCaption(kRecordColumns, "masv", options().tenGoiMaSV))) {
  setTools(kTools);
  // It rewrites records of the whole school.
  if (gIsAdmin)
    addTool(
        {.key = "toiuu", .caption = "Tối ưu dữ liệu", .icon = "database"}, Right::None,
        [this] { refreshRecords(); }, true);
  showTools();
  addBoxes();
  addGrids();
  safely([this] { runKind(); });
}

void ts_Tke_SoLuong::addBoxes() {
  const auto tie = [this](ui::DateBox* later, ui::DateBox* earlier, QDate day) {
    later->setDate(day);
    earlier->setDate(day.addYears(-1));
    // Also while it is typed: the counts can be read before the box is left.
    connect(later, &ui::DateBox::textChanged, this,
            [later, earlier] { earlier->setDate(later->date().addYears(-1)); });
    for (ui::DateBox* box : {later, earlier}) box->setToolTip("So sánh Ngày tạo HS:");
  };
  tie(later_.from, earlier_.from, sys::today().addYears(-1).addDays(1));
  tie(later_.to, earlier_.to, sys::today());
  addChoices({{"Năm:", intake_->year},
              {"Khoá:", intake_->cohort},
              {"Cấp đào tạo:", intake_->withTicking(intake_->levels)},
              {"Ngành/Nghề:", intake_->majors}});
  auto* periods = new QWidget;
  auto* lines = new QFormLayout(periods);
  lines->setContentsMargins({});
  lines->setVerticalSpacing(2);
  lines->addRow("Năm trước:", earlier_.widget());
  lines->addRow("Năm sau:", later_.widget());
  addChoices({{{}, periods},
              {{}, stacked(intake_->wholeSchool, yearsOnly_)},
              {{}, together({handedIn_.widget(), paidFee_.widget(), paidTuition_.widget()})}});
}

void ts_Tke_SoLuong::addGrids() {
  GridMau_->setObjectName("GridMau");
  GridTruong_->setObjectName("GridTruong");
  GridCT_->setObjectName("GridCT");
  for (grid::Grid* grid : {Grid_, GridMau_, GridTruong_, GridCT_}) {
    grid->setEditable(false);
    if (grid != GridCT_) grid->setToolTip("Nhấn đúp để xem chi tiết");
  }
  for (const Kind& kind : kKinds) {
    const int row = GridMau_->addRow(kind.key, &kind - kKinds);
    GridMau_->setText(row, "mau", kind.caption);
    GridMau_->fitRow(row);
  }
  GridMau_->numberRows();
  GridMau_->setCurrentCell(1, "mau");

  auto *counts = new QSplitter, *all = new QSplitter(Qt::Vertical);
  counts->addWidget(GridMau_);
  counts->addWidget(Grid_);
  counts->addWidget(closable(GridTruong_));
  counts->setStretchFactor(1, 1);
  counts->setStretchFactor(2, 1);
  const int character = fontMetrics().averageCharWidth();
  counts->setSizes({38 * character, 60 * character, 60 * character});
  all->addWidget(counts);
  all->addWidget(closable(GridCT_));
  all->setSizes({3000, 2000});
  all->setFocusProxy(GridMau_);
  setContent(all);

  connect(GridMau_, &grid::Grid::activated, this, [this] { DoToolBar("open"); });
  connect(Grid_, &grid::Grid::activated, this,
          [this](int row, int column) { safely([&] { openCount(row, column); }); });
  connect(GridTruong_, &grid::Grid::activated, this, [this](int row, int column) {
    safely([&] { ShowApplicants(*GridTruong_, schools_, row, column); });
  });
}

/// Hidden until the grid has something to show, and again by the button beside it.
QWidget* ts_Tke_SoLuong::closable(grid::Grid* grid) {
  auto* frame = new QWidget(this);
  auto* hide = new QToolButton;
  hide->setIcon(ui::icon("close"));
  hide->setToolTip("Ẩn bớt chức năng");
  hide->setAutoRaise(true);
  connect(hide, &QToolButton::clicked, frame, &QWidget::hide);
  auto* line = new QHBoxLayout(frame);
  line->setContentsMargins({});
  line->setSpacing(0);
  line->addWidget(grid, 1);
  line->addWidget(hide, 0, Qt::AlignTop);
  frame->hide();
  return frame;
}

QString ts_Tke_SoLuong::daysText(const QString& format) const {
  const Days days = later_.days();
  return "Từ ngày: " + days.from.toString(format) + " đến ngày: " + days.to.toString(format);
}

void ts_Tke_SoLuong::showSheet(grid::Grid& grid, const CountSheet& sheet, const QString& layoutName,
                               const QString& title) {
  grid.setLayoutName(layoutName);
  setColumns(grid, sheet.gridColumns());
  grid.setTitle(title);
  sheet.show(grid);
}

void ts_Tke_SoLuong::runKind() {
  if (GridMau_->currentRow() == 0) return;
  const int chosen = int(GridMau_->rowId(GridMau_->currentRow()));
  const Kind& kind = kKinds[chosen];
  const bool compared = kind.form == Form::Comparison, brief = yearsOnly_->isChecked();
  const auto captionOf = [brief](const Days& days) {
    return brief ? QString::number((days.to.isValid() ? days.to : sys::today()).year())
                 : days.from.toString(kDate) + " -" + days.to.toString(kDate);
  };
  const CountFilter filter{intake_->intake(), handedIn_.only(), paidFee_.only(), paidTuition_.only()};
  const bool ofMajors = kind.by == CountBy::Major;
  CountSheet sheet = compared ? comparison("Thông tin", captionOf(earlier_.days()), captionOf(later_.days()))
                     : kind.form == Form::Sources
                         ? bySources()
                         : funnel(ofMajors ? "Hệ" : "Mã", ofMajors ? "Tên ngành" : "Tỉnh");
  if (ofMajors) sheet.names[1].width = 80;  // a level in place of a code
  if (ofMajors || kind.by == CountBy::Source) sheet.names.last().width = 200;
  sheet.keepsEmpty = kind.form != Form::Funnel || ofMajors;
  sheet.rows =
      dealOut(readCounted(filter, later_.days(), compared ? std::optional(earlier_.days()) : std::nullopt),
              kind.by, countGroups(kind.by, filter.intake));

  kind_ = chosen;
  sheet_ = sheet;
  days_ = brief ? '\n' + daysText(kDate) : QString();
  // What was opened from the last counts doesn't belong to these.
  for (const grid::Grid* grid : {GridTruong_, GridCT_}) grid->parentWidget()->hide();
  showSheet(*Grid_, sheet_, kind.layout,
            withRecordKinds(kind.caption) + (brief && compared ? '\n' + daysText("dd/MM") : days_));
}

void ts_Tke_SoLuong::openCount(int row, int column) {
  const CountRow counted = sheet_.rowAt(*Grid_, row);
  if (kKinds[kind_].by == CountBy::SchoolProvince && !counted.group.key.isEmpty())
    showSchools(counted);
  else
    ShowApplicants(*Grid_, sheet_, row, column);
}

void ts_Tke_SoLuong::showSchools(const CountRow& province) {
  const bool compared = kKinds[kind_].form == Form::Comparison;
  schools_ = sheet_;
  schools_.names.last().caption = "Tên trường";
  schools_.names.last().width = 170;
  schools_.keepsEmpty = false;
  if (compared) schools_.restName = province.group.name + '*';
  schools_.rows =
      dealOut(province.members, CountBy::School, countGroups(CountBy::School, {}, province.group.key));
  showSheet(*GridTruong_, schools_, compared ? "ViewTinh_TruongCT" : "ViewTinh_Truong_NopCT",
            province.group.name + days_);
  GridTruong_->parentWidget()->show();
}

void ts_Tke_SoLuong::ShowApplicants(const grid::Grid& grid, const CountSheet& sheet, int row, int column) {
  const grid::Grid::Loading loading(*GridCT_);
  GridCT_->clear();
  QList<Counted> records = sheet.behind(grid, row, column);
  const bool isWhole = records.removeIf([](const Counted& one) { return !one.isSeen; }) == 0;
  GridCT_->setTitle(withScope(grid.text(row, "ten"), isWhole));
  for (const Counted& record : std::as_const(records)) {
    const int line = GridCT_->addRow(record.code);
    GridCT_->setText(line, "mahs", record.code);
    GridCT_->setText(line, "lop", GetLopHPInfo(record.code.left(kClassCode)));
    if (record.fileNumber > 0) GridCT_->setNumber(line, "sohs", record.fileNumber);
    GridCT_->setText(line, "masv", record.number);
    GridCT_->setText(line, "hoten", record.name);
    GridCT_->setText(line, "NgaySinh", record.birthDate);
    GridCT_->setText(line, "NoiSinh", GetTenDiaPhuong(record.birthplace));
    GridCT_->setText(line, "DiaChi", record.address);
    GridCT_->setText(line, "Mobile", record.mobile);
    GridCT_->setText(line, "TNPTTH", GetTenDiaPhuong(record.school));
  }
  GridCT_->numberRows();
  GridCT_->parentWidget()->show();
}

void ts_Tke_SoLuong::refreshRecords() {
  const int year = intake_->year->currentNumber();
  UpdateHoSoKhoa(year > 0 ? QString::number(year).right(2) : QString());
  ShowInfoMsg("Đã tối ưu dữ liệu.");
}
