#include "windows/shell/main/onlinepanel.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QSpinBox>
#include <QToolButton>

#include "grid/grid.h"
#include "rules/administration/onlineregistrations.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/joining.h"
#include "rules/common/messages.h"
#include "rules/common/rights.h"
#include "rules/common/settings.h"
#include "sql/connection.h"
#include "sql/waiting.h"
#include "system/clock.h"
#include "widgets/combolist.h"
#include "widgets/datebox.h"
#include "widgets/icons.h"
#include "windows/base/boxsettings.h"
#include "windows/base/commands.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/base/menucall.h"
#include "windows/shared/students/webapplications.h"

using grid::Cell;

namespace {

constexpr char kWindow[] = "udeMain";
constexpr char kPeriod[] = "hengiodoctuyensinh";
constexpr grid::Trait kNames = grid::Names(grid::RowName::Title);

// What the applicant wrote is locked; what the school notes about him is not.
// clang-format off
const grid::Column kColumns[] = {
    {"MaHS",           "MaHS",             50,  Cell::Text, grid::Locked},
    {"Openning",       "Đợt",              40,  Cell::Text, grid::Locked},
    {"FirstName",      "Họ",               130, Cell::Text, grid::Locked, kNames},
    {"LastName",       "Tên",              60,  Cell::Text, grid::Locked, kNames},
    {"BirthDate",      "Ngày sinh",        90,  Cell::Text, grid::Locked},
    {"Sex",            "Giới tính",        60,  Cell::Text, grid::Locked},
    {"Email",          "Email",            140, Cell::Text, grid::Locked, kNames},
    {"Phone",          "Điện thoại",       90,  Cell::Text, grid::Locked},
    {"Address",        "Địa chỉ",          140, Cell::Text, grid::Locked},
    {"GraduatedYear",  "Năm TN",           60,  Cell::Text, grid::Locked},
    {"EducationLevel", "Cấp đào tạo",      90,  Cell::Text, grid::Locked},
    {"MajorCode",      "Mã Ngành",         80,  Cell::Text, grid::Locked},
    {"Major",          "Ngành",            160, Cell::Text, grid::Locked},
    {"Method",         "Phương thức",      90,  Cell::Text, grid::Locked},
    {"Score_1",        "Môn 1",            50,  Cell::Text, grid::Locked},
    {"Score_2",        "Môn 2",            50,  Cell::Text, grid::Locked},
    {"Score_3",        "Môn 3",            50,  Cell::Text, grid::Locked},
    {"Score_Average",  "Tổng điểm",        70,  Cell::Text, grid::Locked},
    {"Result",         "Kết quả",          90,  Cell::Text, grid::Locked},
    {"CreatedDate",    "Ngày tạo",         120, Cell::Text, grid::Locked},
    {"Note",           "Ghi chú",          120, Cell::Text, grid::Locked},
    {"DtPhuHuynh",     "ĐT phụ huynh",     90,  Cell::Text, grid::Locked},
    {"facebook",       "Facebook",         90,  Cell::Text, grid::MaxLength(250)},
    {"zalo",           "Zalo",             90,  Cell::Text, grid::MaxLength(250)},
    {"nguyenvong",     "Nguyện vọng",      100, Cell::Text, grid::MaxLength(250)},
    {"timhieuthem",    "Tìm hiểu thêm",    100, Cell::Text, grid::MaxLength(250)},
    {"nghequantam1",   "Nghề quan tâm 1",  110, Cell::Text, grid::MaxLength(250)},
    {"nghequantam2",   "Nghề quan tâm 2",  110, Cell::Text, grid::MaxLength(250)},
    {"Nguoiphutrach",  "Người phụ trách",  110, Cell::Text, grid::MaxLength(50)},
    {"Lienhe1",        "Liên hệ lần 1",    140, Cell::Memo, grid::MaxLength(administration::kLongestNote)},
    {"Lienhe2",        "Liên hệ lần 2",    140, Cell::Memo, grid::MaxLength(administration::kLongestNote)},
    {"Lienhe3",        "Liên hệ lần 3",    140, Cell::Memo, grid::MaxLength(administration::kLongestNote)},
};
// clang-format on

const QColor kTakenOver(0xd8, 0xab, 0xe0);

QString shownField(const sql::Row& row, const QString& key) {
  if (key == "MaHS" && isNobody(row.text(key))) return "Đã xóa";
  if (key == "BirthDate") return row.date(key).toString("dd/MM/yyyy");
  if (key == "Sex" && !row[key].isNull()) return row.flag(key) ? "Nam" : "Nữ";
  if (key == "Result") return row.flag(key) ? "Trúng tuyển" : "";
  if (key == "CreatedDate") return row.dateTime(key).toString("dd/MM/yyyy HH:mm");
  return row.text(key);
}

}  // namespace

OnlinePanel::OnlinePanel() : GridTSonline_(new grid::Grid) {
  setObjectName("Pic_G");
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(buildFilters());
  layout->addWidget(GridTSonline_, 1);
  GridTSonline_->setFrameShape(QFrame::NoFrame);
  GridTSonline_->setLayoutName("tsOnline");
  GridTSonline_->setObjectName("GridTSonline");
  GridTSonline_->setColumns(kColumns);
  GridTSonline_->showWhole(
      {"MaHS", "Openning", "FirstName"});  // the first two are empty until somebody is taken over
  LoadGridLayout(*GridTSonline_);
  connect(GridTSonline_, &grid::Grid::menuRequested, this, [this](int, int column, QPoint at) {
    openGridMenu(
        {.grid = *GridTSonline_, .column = column, .rights = rights_, .window = "udeMain", .at = at});
  });
  connect(GridTSonline_, &grid::Grid::changed, this, [this](int row, int column) {
    changed_.append({row, column});
  });
  connect(GridTSonline_, &grid::Grid::changesFinished, this, &OnlinePanel::saveCells);
  clock_.setInterval(1000);
  connect(&clock_, &QTimer::timeout, this, &OnlinePanel::tick);
}

QWidget* OnlinePanel::buildFilters() {
  chkMoi_ = new QCheckBox("Danh sách mới");
  chkDa_ = new QCheckBox("Đã xử lý (Chuyển)");
  bmCheck2_ = new QCheckBox("Tự đọc lại sau (phút)");
  bmCheck2_->setObjectName("bmCheck2");
  cboNganh_ = new ui::ComboList;
  cboNganh_->setObjectName("cboNganh");
  CboDot_ = new ui::ComboList;
  bmNgay1_ = new ui::DateBox;
  bmNgay2_ = new ui::DateBox;
  txtseach_ = new QLineEdit;
  txtseach_->setPlaceholderText("Họ tên - Mobile - Email, Enter");
  txtGio_ = new QSpinBox;
  txtGio_->setRange(1, 999);
  txtGio_->setEnabled(false);
  time_ = new QLabel("P");

  auto* filters = new QWidget;
  auto* layout = new QGridLayout(filters);
  layout->setContentsMargins(8, 6, 8, 6);
  layout->setHorizontalSpacing(6);
  layout->setVerticalSpacing(4);
  const auto button = [&](const char* caption, const char* icon, void (OnlinePanel::*run)()) {
    auto* button = new QPushButton(ui::icon(icon), caption);
    connect(button, &QPushButton::clicked, this,
            [this, run] { guarded("tsOnline", [&] { (this->*run)(); }); });
    return button;
  };
  const auto small = [](const char* icon, const char* tip) {
    auto* button = new QToolButton;
    button->setIcon(ui::icon(icon));
    button->setAutoRaise(true);
    button->setToolTip(tip);
    return button;
  };
  wide_ = small("swap", "Mở rộng hoặc thu hẹp");
  wide_->setCheckable(true);
  connect(wide_, &QToolButton::toggled, this, [this](bool wide) {
    constexpr int kUpToTheName = 4;
    GridTSonline_->setFrozen(0, wide ? kUpToTheName : 0);
    emit widened(wide);
  });
  QToolButton* close = small("close", "Đóng");
  connect(close, &QToolButton::clicked, this, &OnlinePanel::closed);

  auto* buttons = new QHBoxLayout;
  buttons->addWidget(button("Đọc", "refresh", &OnlinePanel::refresh));
  buttons->addWidget(button("Chuyển", "right", &OnlinePanel::takeOver));
  buttons->addWidget(button("Xóa", "delete", &OnlinePanel::remove));
  buttons->addStretch();
  buttons->addWidget(wide_);
  buttons->addWidget(close);
  layout->addLayout(buttons, 0, 0, 1, 4);
  layout->addWidget(new QLabel("Ngành"), 1, 0);
  layout->addWidget(cboNganh_, 1, 1);
  layout->addWidget(new QLabel("Đợt"), 1, 2);
  layout->addWidget(CboDot_, 1, 3);
  layout->addWidget(new QLabel("Từ ngày"), 2, 0);
  layout->addWidget(bmNgay1_, 2, 1);
  layout->addWidget(new QLabel("đến"), 2, 2);
  layout->addWidget(bmNgay2_, 2, 3);
  layout->addWidget(txtseach_, 3, 0, 1, 4);
  auto* states = new QHBoxLayout;
  for (QWidget* part : {static_cast<QWidget*>(chkMoi_), static_cast<QWidget*>(chkDa_)})
    states->addWidget(part);
  states->addStretch();
  layout->addLayout(states, 4, 0, 1, 4);
  auto* again = new QHBoxLayout;
  for (QWidget* part :
       {static_cast<QWidget*>(bmCheck2_), static_cast<QWidget*>(txtGio_), static_cast<QWidget*>(time_)})
    again->addWidget(part);
  again->addStretch();
  layout->addLayout(again, 5, 0, 1, 4);
  layout->setColumnStretch(1, 3);
  layout->setColumnStretch(3, 2);

  connect(txtseach_, &QLineEdit::returnPressed, this, &OnlinePanel::refresh);
  for (const ui::ComboList* list : {cboNganh_, CboDot_})
    connect(list, &ui::ComboList::chosen, this, &OnlinePanel::refresh);
  for (const QCheckBox* state : {chkMoi_, chkDa_})
    connect(state, &QCheckBox::clicked, this, &OnlinePanel::refresh);
  for (const ui::DateBox* day : {bmNgay1_, bmNgay2_})
    connect(day, &ui::DateBox::dateChanged, this, &OnlinePanel::refresh);
  connect(bmCheck2_, &QCheckBox::clicked, this, [this] {
    SaveCheckSetting(kWindow, *bmCheck2_);
    savePeriod();
  });
  connect(bmCheck2_, &QCheckBox::toggled, txtGio_, &QWidget::setEnabled);
  connect(txtGio_, &QSpinBox::editingFinished, this, &OnlinePanel::savePeriod);
  return filters;
}

void OnlinePanel::open() {
  rights_ = GetRight(administration::kOnlineCommand);
  GridTSonline_->setEditable(allows(rights_, Right::Edit));
  GridTSonline_->setCopyAllowed(allows(rights_, Right::Print));
  ApplyColCaptions(*GridTSonline_, "udeMain");
  const QDate today = sys::today();
  bmNgay1_->setDate(today.addMonths(-1));
  bmNgay2_->setDate(today);
  LoadCheckSetting(kWindow, *bmCheck2_);
  const int period = GetConfig(kPeriod, "5", Scope::User).toInt();
  txtGio_->setValue(period > 0 ? period : 5);
  try {
    fillLists();
  } catch (const sql::Error& error) {
    return ShowErrorMsg("Không mở được dữ liệu tuyển sinh trực tuyến.\n" + error.message());
  }
  refresh();
}

void OnlinePanel::narrow() { wide_->setChecked(false); }

void OnlinePanel::fillLists() {
  cboNganh_->setItems(administration::registeredMajors());
  cboNganh_->selectText("Tất cả");
  CboDot_->setItems(administration::registeredOpenings());
  CboDot_->selectText("Tất cả");
}

void OnlinePanel::refresh() try {
  const QDate before = std::exchange(read_, sys::today());
  if (before != read_ && bmNgay2_->date() == before) bmNgay2_->setDate(read_);
  const sql::Recordset rows = administration::readRegistrations({.waiting = chkMoi_->isChecked(),
                                                                 .taken = chkDa_->isChecked(),
                                                                 .major = cboNganh_->currentKey(),
                                                                 .text = txtseach_->text().trimmed(),
                                                                 .opening = CboDot_->currentKey(),
                                                                 .from = bmNgay1_->date(),
                                                                 .to = bmNgay2_->date()});
  const int place = GridTSonline_->currentColumn();
  const qint64 current = place ? GridTSonline_->rowId(GridTSonline_->currentRow()) : 0;
  const grid::Grid::Loading loading(*GridTSonline_);
  GridTSonline_->clear();
  for (const sql::Row row : rows) {
    const int number = GridTSonline_->addRow(row.text("mahs"), row["ID"].integer());
    for (const grid::Column& column : kColumns)
      GridTSonline_->setText(number, column.key, shownField(row, column.key));
    if (!row.text("mahs").isEmpty()) GridTSonline_->setRowColours(number, kTakenOver);
    if (row["ID"].integer() == current) GridTSonline_->setCurrentCell(number, place);
  }
  startClock();
} catch (const std::exception& failure) {
  clock_.stop();  // or the same box would come again and again
  ShowError(failure, "tsOnline");
}

QList<qint64> OnlinePanel::selectedIds() const {
  QList<qint64> ids;
  for (const int row : chosenRows(*GridTSonline_)) ids += GridTSonline_->rowId(row);
  return ids;
}

void OnlinePanel::takeOver() {
  if (!allows(rights_, Right::Edit)) return ShowNoRightMsg();
  const TreeChoice group = currentChoice();
  if (group.kind != "lo" || !isApplicant(group.code))
    return ShowInfoMsg("Chọn một nhóm tuyển sinh trong cây trước.");
  ChuyenHoSoWeb(selectedIds(), group.code);
  refresh();
}

void OnlinePanel::remove() {
  if (!allows(rights_, Right::Delete)) return ShowNoRightMsg();
  const QList<qint64> ids = selectedIds();
  if (!AskLoss("Chắc chắn xóa các dòng đang chọn?" +
               RowNames(*GridTSonline_, GridTSonline_->selectedRows(), "LastName")))
    return;
  administration::deleteRegistrations(ids);
  refresh();
}

void OnlinePanel::saveCells() try {
  const QList<std::pair<int, int>> cells = std::exchange(changed_, {});
  QList<administration::RegistrationEdit> edits;
  for (const auto& [row, column] : cells) {
    const auto text = [&, row = row](grid::Grid::Col field) { return GridTSonline_->text(row, field); };
    const grid::Column& field = GridTSonline_->columnAt(column);
    edits.append({GridTSonline_->rowId(row), field.key,
                  text("FirstName") + ' ' + text("LastName") + " - " + field.caption,
                  GridTSonline_->textBefore(row, column).value_or(QString()), text(column)});
  }
  GridTSonline_->forgetChanges();
  try {
    administration::saveRegistrations(edits);
  } catch (const Overtaken& overtaken) {
    // The rows stay where they are, since a refused text waits in its cell.
    for (qsizetype i = 0; i < cells.size(); ++i)
      GridTSonline_->setText(cells[i].first, cells[i].second, edits[i].now);
    const bool areKept = std::ranges::none_of(edits, [](const auto& edit) { return edit.now == edit.seen; });
    areKept ? ShowErrorMsg(overtaken.what()) : ShowRefusal(overtaken.what());
  }
} catch (const std::exception& failure) {
  ShowError(failure, "tsOnline");
  refresh();
}

void OnlinePanel::savePeriod() {
  SetConfig(kPeriod, bmCheck2_->isChecked() ? QString::number(txtGio_->value()) : "0", {}, Scope::User);
  startClock();
}

void OnlinePanel::startClock() {
  seconds_ = 0;
  if (bmCheck2_->isChecked()) return clock_.start();
  clock_.stop();
  time_->setText("P");
}

void OnlinePanel::tick() {
  if (!isVisible()) return clock_.stop();
  const int left = txtGio_->value() * 60 - ++seconds_;
  time_->setText(QString::number(std::max(left, 0)) + " giây");
  // Who is typing in a cell is not disturbed.
  if (left > 0 || GridTSonline_->isCellOpen()) return;
  const QScopedValueRollback unasked(sql::isUnasked, true);
  refresh();
}
