#include "windows/catalog/categorylist.h"

#include <QLabel>
#include <QListWidget>
#include <QSplitter>
#include <QTimer>
#include <QVBoxLayout>

#include "rules/catalog/dictionary.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "widgets/dialogs.h"

using grid::Cell;
using grid::Names;
using grid::RowName;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"ma",      "Mã",            70,  Cell::Text,   Names(RowName::Typed)},
    {"ten",     "Tên gọi",       320, Cell::Text,   grid::MaxLength(255), Names(RowName::Title)},
    {"tenE",    "Tên tiếng Anh", 220, Cell::Text,   grid::MaxLength(255)},
    {"trongso", "Trọng số",      90,  Cell::Number},
    {"defa",    "Mặc định",      70,  Cell::Check},
    {"an",      "Ẩn",            50,  Cell::Check},
    {"madn",    "Ghi chú",       160, Cell::Text,   grid::MaxLength(250)},
};

/// The groups that use a column; codes and names have all.
constexpr struct {
  const char* column;
  const char* groups;
} kUsed[] = {
    {"trongso", "N7 N9 R4 R3 R1 T8 H9 CT KC HA KL HS RL TO CO DO TH HB TU HT KD CD LD"},
    {"defa",    "L1 H1 BV H9 QT VT LP TG PC DO DT CO CV HT TI"},
    {"an",      "T9 TO KC KD"},
    {"tenE",    "KD N5 CN T9 TO CT BV T8 H9 CD HT DT HA"},
    {"madn",    "HT"},
};

/// What the columns mean in a group; an empty caption stays the usual one.
constexpr struct {
  const char* group;
  const char* ten;
  const char* tenE;
  const char* trongso;
  const char* madn;
} kCaptions[] = {
    {"HB", "Mức học bổng",  "",           "Điểm",         ""},
    {"RL", "Xếp loại",      "",           "Điểm",         ""},
    {"N5", "",              "Lưu ý",      "",             ""},
    {"CT", "Tên công ty",   "Liên lạc",   "Tự lo",        ""},
    {"BV", "Tên Bệnh viện", "Địa chỉ",    "",             ""},
    {"HS", "Hệ số",         "",           "Năm",          ""},
    {"KD", "",              "Ghi chú",    "",             ""},
    {"HT", "",              "",           "",             "Ghi chú Quy chế"},
    {"H9", "",              "Địa chỉ",    "Quận/Huyện",   ""},
    {"T8", "",              "Mã quản lý", "Cấp đào tạo",  ""},
    {"DO", "",              "",           "% Miễn giảm",  ""},
    {"TO", "",              "BHYT",       "",             ""},
    {"T9", "",              "BHYT",       "",             ""},
    {"N9", "",              "",           "Năm",          ""},
};

/// The help text of a group.
constexpr struct {
  const char* group;
  const char* text;
} kHelp[] = {
    {"KD", "Trọng số: 0,1 và 0,2 = phần lý thuyết và thực hành của thi lần 1 (nếu để trống, mọi cột trong công thức "
           "thi lần 1 phải có điểm thì mới tính); 1,1 và 1,2 = của thi lần 2; "
           "1 = điểm thi lần 1; 2 = điểm thi lần 2; 91 = trung bình hệ số 1; 92 = trung bình hệ số 2; "
           "97 = trung bình sau thi lần 2; 98 = trung bình kiểm tra; 99 = trung bình lần 1; 100 = điểm tổng kết"},
    {"KL", "Trọng số là mức kỷ luật, từ 1 đến 4; khiển trách là 0,5, không hạ xếp loại"},
    {"KC", "Trọng số=1: Công thức sơ cấp dạng: TBHS + THI*3, điểm không tính lại; khác 1: điểm tính theo công thức"},
    {"LD", "Tên bắt đầu bằng \"Tốt nghiệp\" hoặc trọng số=10: đã tốt nghiệp. Trọng số=10: vẫn nhập được điểm, "
           "hồ sơ lưu hiện màu đen trong danh sách"},
    {"HA", "Trọng số chỉ để tìm tên xếp loại, còn mức điểm theo quy chế: "
           "đổi 8 thành 8,2 thì không còn ai xếp loại Giỏi"},
    {"N7", "Trọng số là màu hiển thị của tình trạng"},
    {"N5", "Ký tự | trong phần lưu ý là dấu xuống dòng"},
};
// clang-format on

QString groupsIn(const TreeChoice& choice) { return choice.kind == "tt" ? choice.code : QString(); }

bool uses(const char* groups, const QString& group) {
  return QString(groups).split(' ').contains(group, Qt::CaseInsensitive);
}

}  // namespace

// clang-format off
const ToolOf<udeTieuThuc> udeTieuThuc::kTools[] = {
    {"refresh", "Đọc lại dữ liệu",                       "refresh", Right::None,   &udeTieuThuc::refresh},
    {"save",    "Lưu danh mục",                          "save",    Right::Edit,   &udeTieuThuc::saveList, true},
    {"addrow",  "Thêm dòng trống",                       "add",     Right::Edit,   &udeTieuThuc::appendRow},
    {"insrow",  "Chèn dòng trống",                       "right",   Right::Edit,   &udeTieuThuc::insertRow},
    {"del",     "Xóa tiêu thức",                         "delete",  Right::Delete, &udeTieuThuc::deleteItem},
    {"doima",   "Đổi mã thông tin",                      "swap",    Right::Edit,   &udeTieuThuc::replaceCode, true},
    {"up",      "Chuyển vị trí lên trên",                "up",      Right::Edit,   &udeTieuThuc::moveUp, true},
    {"down",    "Chuyển vị trí xuống dưới",              "down",    Right::Edit,   &udeTieuThuc::moveDown},
    {"excel",   "Cập nhật dữ liệu từ Windows Clipboard", "excel",   Right::Edit,   &udeTieuThuc::importCells, true},
};
// clang-format on

udeTieuThuc::udeTieuThuc(const TreeChoice& choice)
    : ListWindow("Danh mục tiêu thức", GetRight(catalog::kDictionaryCommand), "udeTieuThuc", kColumns),
      groups_(new QListWidget),
      help_(new QLabel) {
  setTools(kTools);
  help_->setWordWrap(true);
  help_->setMargin(6);

  auto* items = new QWidget;
  auto* layout = new QVBoxLayout(items);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(grid_, 1);
  layout->addWidget(help_);
  auto* splitter = new QSplitter;
  splitter->addWidget(groups_);
  splitter->addWidget(items);
  splitter->setStretchFactor(1, 1);
  splitter->setSizes({260, 700});
  setContent(splitter);

  connect(groups_, &QListWidget::currentItemChanged, this, [this](QListWidgetItem* item) {
    if (item) showGroup(item->data(Qt::UserRole).toString());
  });
  offerGroups(groupsIn(choice));
}

void udeTieuThuc::offerGroups(const QString& codes) {
  offered_ = codes;
  groups_->clear();
  for (const catalog::CategoryGroup& group : catalog::categoryGroups()) {
    if (!codes.isEmpty() && !codes.contains(group.code, Qt::CaseInsensitive)) continue;
    auto* item = new QListWidgetItem(group.name, groups_);
    item->setData(Qt::UserRole, group.code);
    item->setToolTip(group.code);
  }
  groups_->setCurrentRow(0);
}

void udeTieuThuc::choose(const TreeChoice& choice) {
  const QString codes = groupsIn(choice);
  if (codes != offered_ && mayLeaveRows()) offerGroups(codes);
}

void udeTieuThuc::chooseGroup(const QString& code) {
  for (int i = 0; i < groups_->count(); ++i)
    if (groups_->item(i)->data(Qt::UserRole) == code) groups_->setCurrentRow(i);
}

void udeTieuThuc::showGroup(const QString& code) {
  if (code == group_) return;
  // The list marks the other group only after this.
  if (!mayLeaveRows()) return void(QTimer::singleShot(0, this, [this] { chooseGroup(group_); }));
  group_ = code;
  layOut();
  load();
  grid_->setTitle(groups_->currentItem()->text() + ": " + code);
  ResetGridColWidths(*grid_, 50);
}

void udeTieuThuc::layOut() {
  grid_->clear();
  for (const grid::Column& usual : kColumns)
    grid_->changeColumn(usual.key, [&](grid::Column& column) { column = usual; });
  for (const auto& [column, groups] : kUsed) grid_->setColumnVisible(column, uses(groups, group_));
  const auto caption = [&](const char* column, const char* text) {
    if (*text) grid_->changeColumn(column, [&](grid::Column& changed) { changed.caption = text; });
  };
  for (const auto& group : kCaptions) {
    if (group_ != group.group) continue;
    caption("ten", group.ten);
    caption("tenE", group.tenE);
    caption("trongso", group.trongso);
    caption("madn", group.madn);
  }
  if (group_ == "TO" || group_ == "T9")
    grid_->changeColumn("tenE", [](grid::Column& column) { column.kind = Cell::Check; });
  if (group_ == "T8") {
    grid_->changeColumn("trongso", [](grid::Column& column) { column.kind = Cell::List; });
    grid_->setListItems("trongso", [](int) {
      ui::ComboItems levels = categoryItems("CD");
      for (ui::ComboItem& level : levels) level = {.text = level.text, .key = QString::number(level.number)};
      return levels;
    });
  }
  help_->hide();
  for (const auto& [group, text] : kHelp)
    if (group_ == group) {
      help_->setText(text);
      help_->show();
    }
}

sql::Recordset udeTieuThuc::read() { return catalog::loadCategoryItems(group_); }

void udeTieuThuc::store(sql::Recordset& items, const Lines& lines) {
  catalog::saveCategoryItems(items, lines, group_);
}

bool udeTieuThuc::hasLongCode(int row) const {
  return grid_->rowId(row) == 0 && catalog::isTooLong(grid_->text(row, "ma").trimmed(), group_);
}

bool udeTieuThuc::isLeftOut(int row) const { return hasLongCode(row) || ListWindow::isLeftOut(row); }

bool udeTieuThuc::save() {
  if (!ListWindow::save()) return false;
  QStringList left;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (hasLongCode(row)) left += QString("Mã dòng %1 > 6 ký tự.").arg(row);
  if (!left.isEmpty()) ShowInfoMsg(left.join('\n'));
  return true;
}

void udeTieuThuc::dress(int row, const sql::Row& item) {
  grid_->setRowKey(row, item.text("ma").trimmed());
  grid_->setText(row, "ma", item.text("ma").trimmed());
  // Records hold the code: it changes only together with them.
  grid_->setCellLocked(row, "ma", true);
  if (group_ == "T8")
    if (const int level = item.integer("trongso"))
      grid_->setCell(row, "trongso", GetTenTieuThucTrongSo("CD", level), QString::number(level));
}

void udeTieuThuc::deleteItem() {
  const int row = chosenRow(*grid_);
  if (const QString code = grid_->rowKey(row); !code.isEmpty()) {
    if (!AskLoss("Chắc chắn xóa '" + code + " - " + grid_->text(row, "ten") + "' ?")) return;
    catalog::deleteCategoryItem(code);
  }
  removeRow(row);
}

void udeTieuThuc::replaceCode() {
  const int row = chosenRow(*grid_);
  const QString code = grid_->rowKey(row);
  if (code.isEmpty()) return ShowInfoMsg("Mã mới! Có thể sửa dữ liệu trực tiếp");
  const auto newCode = ui::dialogs().input(windowTitle(), "Nhập mã thông tin mới:", code);
  if (!newCode || newCode->trimmed().isEmpty() || *newCode == code) return;
  if (!mayLeaveRows() || !AskLoss("Chắc chắn thay thế mã '" + code + "' bằng '" + *newCode + "' ?")) return;
  catalog::replaceCategoryCode(code, *newCode);
  grid_->setRowKey(row, *newCode);  // and stays the chosen one
  load();
}
