#include "windows/catalog/curriculumeditor.h"

#include <QCloseEvent>

#include "rules/admissions/applicants.h"
#include "rules/catalog/courseunits.h"
#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "widgets/dialogs.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/base/tablerows.h"
#include "windows/lists/headingrows.h"
#include "windows/shared/pickers/courseunitpicker.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",         "TT",             30,  Cell::RowNumber, grid::Centred, grid::Back(224, 233, 233)},
    {"MaHP",        "Mã HP",          105,  Cell::Text,  grid::Names(grid::RowName::Title)},
    {"TenHP",       "Tên học phần",   240, Cell::Text,   grid::MaxLength(99), grid::Names(grid::RowName::Title)},
    {"Heso",        "Số ĐVHT",        50,  Cell::Number},
    {"SoGio",       "Số tiết",        50,  Cell::Number},
    {"MaCongThuc",  "Công thức điểm", 230, Cell::List,   grid::Tag("KC")},
    {"LyThuyet",    "LT",             40,  Cell::Number},
    {"ThucHanh",    "TH",             40,  Cell::Number},
    {"tietkiemtra", "KT",             40,  Cell::Number},
    {"DoAn",        "DA",             40,  Cell::Number},
    {"BaiTL",       "BTL",            40,  Cell::Text,   grid::Centred},
    {"maTT",        "TT",             60,  Cell::List,   grid::Tag("TU")},
    {"VietTat",     "Viết tắt",       90,  Cell::Text,   grid::MaxLength(255)},
    {"GhiChu",      "Ghi chú",        140, Cell::Text,   grid::MaxLength(255)},
};
// clang-format on

constexpr const char* kSummed[] = {"Heso", "SoGio", "LyThuyet", "ThucHanh"};

// Keys of the headings and of the components below them.
constexpr const char* kCredits = "h";
constexpr const char* kExam = "x";
constexpr const char* kSubject = "xx";
constexpr const char* kTopicHeading = "y";
constexpr const char* kTopic = "yy";
constexpr const char* kTotal = "t";

const QColor kTotalColour(240, 158, 159);
const QColor kElective(200, 200, 24), kRequired(0, 192, 192), kAlternative(0, 0, 255);

constexpr const char* kCopiedMajor = "macopynganh";

bool isComponent(const QString& key) { return key == kSubject || key == kTopic; }

QString classNames(const QStringList& classes) {
  return GetLopHPListText(classes.join(',')).replace('\n', ", ");
}

/// A curriculum is mostly revised for the next cohort, and those before it go on with their plans. Nothing
/// when the user cancelled.
std::optional<QStringList> classesToFollow(const QStringList& planning) {
  if (planning.isEmpty()) return planning;
  const std::optional<bool> follow =
      AskLossOrCancel("Học phần này còn trong kế hoạch học tập thực tế của các lớp: " + classNames(planning) +
                      "\nBỏ học phần khỏi kế hoạch của các lớp này?");
  if (!follow) return {};
  return *follow ? planning : QStringList();
}

}  // namespace

// clang-format off
const ToolOf<udeNganh> udeNganh::kTools[] = {
    {"refresh", "Đọc lại dữ liệu",                   "refresh", Right::None,   &udeNganh::refresh},
    {"save",    "Lưu danh mục học phần",             "save",    Right::Edit,   &udeNganh::saveList, true},
    {"delK",    "Xóa học phần (Không xoá điểm)",     "delete",  Right::Delete, &udeNganh::deleteKeepingMarks, true},
    {"del",     "Xóa học phần (Xoá điểm)",           "clear",   Right::Delete, &udeNganh::deleteWithMarks},
    {"up",      "Chuyển vị trí học phần lên trên",   "up",      Right::Edit,   &udeNganh::moveUp, true},
    {"down",    "Chuyển vị trí học phần xuống dưới", "down",    Right::Edit,   &udeNganh::moveDown},
    {"chon",    "Chọn học phần chính",               "add",     Right::Edit,   &udeNganh::chooseUnits, true},
    {"Tuchon",  "Chọn học phần thay thế",            "swap",    Right::Edit,   &udeNganh::chooseAlternatives},
    {"newthi",  "Thêm môn thi/Chuyên đề tốt nghiệp", "exam",    Right::Edit,   &udeNganh::addComponent, true},
    {"copy",    "Copy danh mục học phần",            "copy",    Right::None,   &udeNganh::copyCode, true},
    {"paste",   "Paste danh mục học phần",           "paste",   Right::Edit,   &udeNganh::paste},
    {"dotim",   "Dò tìm học phần",                   "search",  Right::None,   &udeNganh::findFaculty, true},
};
// clang-format on

udeNganh::udeNganh(const TreeChoice& major)
    : ChildWindow("Khung chương trình", GetRight("ql_nganh")),
      major_(major.code.trimmed()),
      name_(GetTenNganh(major_)),
      newRegulation_(IsQuyDinhMoi(major_)),
      grid_(addGrid("udenganh" + major_.left(kUnitCode), kColumns)) {
  setTools(kTools);
  grid_->changeColumn("Heso", [&](grid::Column& column) { column.caption = creditsWord(major_); });
  ApplyColCaptions(*grid_, metaObject()->className());
  offerLists(*grid_);
  grid_->setFrozen(0, grid_->column("TenHP"));
  setContent(grid_);
  QString title = QString("Ngành: %1(%2) ").arg(name_, major_);
  if (const QString official = admissions::GetMaNganhDT(major_); !official.isEmpty())
    title += "Mã quản lý: " + official;
  grid_->setTitle(title);

  connect(grid_, &grid::Grid::editing, this,
          [this](int row, int column, bool& allow) { allow = allow && mayEdit(row, column); });
  connect(grid_, &grid::Grid::changing, this, [this](int, int column, const QString& text, bool& accept) {
    if (column != grid_->column("MaHP") || (text.toInt() >= 1 && text.toInt() <= 99)) return;
    ShowRefusal("Chỉ nhận giá trị từ 1 đến 99");
    accept = false;
  });
  connect(grid_, &grid::Grid::changesFinished, this, &udeNganh::TinhTongKhung);
  LoadKhung();
}

// --- Reading -----------------------------------------------------------------------------------------------

void udeNganh::LoadKhung() {
  curriculum_ = catalog::loadCurriculum(major_);
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  if (curriculum_.terms > 0) {
    // Terms beyond the major's number, as after copying from a longer one, must not hide their units.
    int terms = curriculum_.terms;
    for (const sql::Row unit : curriculum_.units) terms = std::max(terms, unit.integer("HocKy"));
    for (int term = 1; term <= terms; ++term) showTerm(term);
    addHeading(kCredits, "Tổng " + grid_->columnAt("Heso").caption, kTotalColour);
    addHeading(kExam, "Môn thi tốt nghiệp", kHighlight);
    showComponents(false);
    addHeading(kTopicHeading, "Chuyên đề tốt nghiệp", kHighlight);
    showComponents(true);
    addHeading(kTotal, "Tổng cộng", kTotalColour);
    TinhTongKhung();
  }
  setChanged(false);
}

void udeNganh::refresh() {
  if (mayLeaveRows()) LoadKhung();
}

void udeNganh::addHeading(const QString& key, const QString& caption, const QColor& colour, int term) {
  const int row = grid_->addRow(key, term);
  grid_->setRowLevel(row, grid::Heading);
  grid_->setRowLocked(row);
  grid_->setRowColours(row, colour);
  grid_->setText(row, term > 0 ? "MaHP" : "TenHP", caption);
  QFont font = grid_->font();
  font.setBold(true);
  grid_->setRowFont(row, font);
}

void udeNganh::showTerm(int term) {
  addHeading({}, QString("HK %1").arg(term), kHeadingRow, term);
  int number = 0;
  for (const sql::Row unit : curriculum_.units) {
    if (unit.integer("HocKy") != term) continue;
    const int details = curriculum_.details.find("mahp", unit["mahp"]);
    if (details < 0) continue;
    const sql::Row course = curriculum_.details.row(details);
    const int row = grid_->addRow(course.text("mahp").trimmed());
    showCourse(row, course, grid::Group1);
    grid_->setCell(row, "~tt", QString::number(++number), unit.text("tuChon").trimmed());
    showAlternatives(row);
  }
}

void udeNganh::showCourse(int row, const sql::Row& course, int level) {
  showRecord(*grid_, row, course);
  grid_->setRowId(row, 0);
  grid_->setText(row, "BaiTL", course.flag("BaiTL") ? "x" : "");
  grid_->setRowLevel(row, level);
  if (level == grid::Group2)
    grid_->setRowColours(row, {}, kAlternative);
  else if (course.flag("hpdieukien"))
    grid_->setRowColours(row, kRequired);
  else if (course.flag("tuChon"))
    grid_->setRowColours(row, kElective);
}

void udeNganh::showAlternatives(int row) {
  for (const QString& code : grid_->code(row, "~tt").split(',', Qt::SkipEmptyParts)) {
    const int details = curriculum_.details.find("mahp", code.trimmed());
    if (details < 0) continue;
    const int alternative = grid_->addRow(grid_->rowKey(row));
    showCourse(alternative, curriculum_.details.row(details), grid::Group2);
  }
}

void udeNganh::showComponents(bool topics) {
  for (const sql::Row component : curriculum_.components) {
    if (component.flag("chuyende") != topics) continue;
    const int row = grid_->addRow(topics ? kTopic : kSubject, component["ID"].integer());
    dressComponent(row, component.text("MaDiem").trimmed(), component.number("heso"));
    grid_->setText(row, "TenHP", component.text("tendiem"));
    const QString formula = component.text("macongthuc").trimmed();
    grid_->setCell(row, "MaCongThuc", GetTieuThuc(formula), formula);
    if (const double practice = component.number("thuchanh")) grid_->setNumber(row, "ThucHanh", practice);
    grid_->setText(row, "VietTat", component.text("VietTat"));
  }
}

void udeNganh::dressComponent(int row, const QString& number, double credits) {
  grid_->setRowLevel(row, grid::Group1);
  grid_->setText(row, "MaHP", number);
  grid_->setNumber(row, "Heso", credits);
  for (int column = 1; column <= grid_->columnCount(); ++column)
    grid_->setCellLocked(row, column, !mayEdit(row, column));
}

/// Sums of the terms and parts, of all terms, and of everything but the topic. Users may have sorted the
/// rows.
void udeNganh::TinhTongKhung() {
  for (const char* column : kSummed) {
    for (int row = 1; row <= grid_->rowCount(); ++row)
      if (grid_->rowLevel(row) == grid::Heading) grid_->setText(row, column, {});
    grid_->sumIntoHeadings(column, grid::Group1);
    double terms = 0;
    for (int row = 1; row <= grid_->rowCount(); ++row)
      if (isTerm(row)) terms += grid_->number(row, column);
    grid_->setNumber(grid_->findRow(kCredits), column, terms);
    const double total = terms + grid_->number(grid_->findRow(kExam), column);
    if (total != 0) grid_->setNumber(grid_->findRow(kTotal), column, total);
  }
}

bool udeNganh::isTerm(int row) const {
  return grid_->rowLevel(row) == grid::Heading && grid_->rowId(row) > 0;
}

/// Where a row that joins the others under a heading is inserted.
int udeNganh::endOf(int heading) const {
  int row = heading + 1;
  while (row <= grid_->rowCount() && grid_->rowLevel(row) != grid::Heading) ++row;
  return row;
}

void udeNganh::numberTerms() {
  int number = 0;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (grid_->rowLevel(row) == grid::Heading) number = 0;
    if (grid_->rowLevel(row) == grid::Group1 && !isComponent(grid_->rowKey(row)))
      grid_->setText(row, "~tt", QString::number(++number));
  }
}

// --- Changing ----------------------------------------------------------------------------------------------

/// Course units are changed in their faculty's list; here only what belongs to the graduation exam. The
/// number of a stored component stays, since its marks are kept under it.
bool udeNganh::mayEdit(int row, int column) const {
  const QString key = grid_->rowKey(row), field = grid_->columnAt(column).key;
  if (!isComponent(key)) return false;
  if (field == "TenHP" || field == "VietTat") return true;
  if (key == kTopic) return false;
  return field == "Heso" || field == "MaCongThuc" || field == "ThucHanh" ||
         (field == "MaHP" && grid_->rowId(row) == 0);
}

bool udeNganh::save() {
  QList<catalog::StudiedUnit> units;
  QList<catalog::Component> components;
  QList<int> componentRows;
  QStringList withoutShortName;
  int term = 0;
  for (int place = 0; const int row : grid_->rowsInOrder()) {
    const QString key = grid_->rowKey(row);
    ++place;
    if (grid_->rowLevel(row) == grid::Heading) {
      term = int(grid_->rowId(row));
    } else if (isComponent(key)) {
      components.append({.id = grid_->rowId(row),
                         .number = grid_->text(row, "MaHP"),
                         .name = grid_->text(row, "TenHP"),
                         .shortName = grid_->text(row, "VietTat"),
                         .credits = grid_->number(row, "Heso"),
                         .practice = grid_->number(row, "ThucHanh"),
                         .formula = grid_->code(row, "MaCongThuc"),
                         .isTopic = key == kTopic,
                         .order = place});
      componentRows += row;
      if (components.last().shortName.trimmed().isEmpty()) withoutShortName += components.last().name;
    } else if (grid_->rowLevel(row) == grid::Group1) {
      units.append({key, term, place, grid_->code(row, "~tt").split(',', Qt::SkipEmptyParts)});
    }
  }
  const Replacing decided = askBeforeReplacing([&](const Replacing& now) {
    if (now.kept.isEmpty()) catalog::saveCurriculum(curriculum_, units, components, now);
  });
  if (!decided.kept.isEmpty()) return false;
  for (int i = 0; i < components.size(); ++i) grid_->setRowId(componentRows[i], components[i].id);
  setChanged(false);
  if (!withoutShortName.isEmpty())
    ShowInfoMsg("Đã lưu. Chưa có mã viết tắt của môn tốt nghiệp: " + withoutShortName.join(", "));
  return true;
}

void udeNganh::deleteRow(catalog::Marks marks) {
  const int row = grid_->currentRow();
  const QString key = grid_->rowKey(row);
  if (row == 0 || key.isEmpty() || grid_->rowLevel(row) == grid::Heading) return;
  if (grid_->rowLevel(row) == grid::Group2) {
    if (marks == catalog::Marks::Keep) return;
    grid_->removeRow(row);
    RebuildTuChon(grid_->findRow(key));
    return setChanged(true);
  }

  const catalog::PlansWithUnit classes = catalog::plansWithUnit(major_, key);
  QString question = "Chắc chắn xóa học phần này ?" + RowNames(*grid_, {row}, "TenHP");
  if (marks == catalog::Marks::Delete) {
    const QString unit = isComponent(key) ? "TN" + grid_->text(row, "MaHP") : key;
    question =
        "Khi xóa học phần này, ĐIỂM của học phần này trong tất cả các lớp cũng bị xóa "
        "(THẬN TRỌNG nếu học phần đã nhập điểm). \n" +
        question + QString("\nSố điểm đã nhập: %1").arg(catalog::marksOfUnit(major_, unit));
    if (!classes.withResults.isEmpty())
      question += "\nCác lớp đã kết thúc hoặc đã có điểm: " + classNames(classes.withResults);
  }
  if (!AskLoss(question)) return;
  if (!isComponent(key)) {
    const std::optional<QStringList> following = classesToFollow(classes.others);
    if (!following) return;
    catalog::deleteFromCurriculum(curriculum_, key, marks, *following);
  } else if (grid_->rowId(row) != 0) {
    const Replacing decided = askBeforeReplacing([&](const Replacing& now) {
      if (now.kept.isEmpty()) catalog::deleteComponent(curriculum_, grid_->rowId(row), marks, now);
    });
    if (!decided.kept.isEmpty()) return;
  }

  grid_->removeRow(row);
  while (!isComponent(key) && grid_->rowLevel(row) == grid::Group2) grid_->removeRow(row);
  numberTerms();
  TinhTongKhung();
}

/// Units move in their term, with the units that may replace them; these move under their unit.
void udeNganh::moveRow(int direction) {
  const int row = grid_->currentRow(), level = grid_->rowLevel(row);
  if (row == 0 || level == grid::Heading) return;
  const auto behind = [&](int unit) {
    do ++unit;
    while (grid_->rowLevel(unit) > level || (grid_->rowLevel(unit) == level && grid_->isRowHidden(unit)));
    return unit;
  };
  // Moving down is moving what follows up.
  const int lower = direction > 0 ? behind(row) : row;
  int upper = direction > 0 ? row : row - 1;
  while (upper > 0 &&
         (grid_->rowLevel(upper) > level || (grid_->rowLevel(upper) == level && grid_->isRowHidden(upper))))
    --upper;
  if (upper < 1 || lower > grid_->rowCount() || grid_->rowLevel(upper) != level ||
      grid_->rowLevel(lower) != level)
    return;
  const int moved = behind(lower) - lower;
  for (int i = 0; i < moved; ++i)
    for (int at = lower + i; at > upper + i; --at) grid_->swapRows(at, at - 1);
  grid_->setCurrentCell(direction > 0 ? row + moved : upper, grid_->currentColumn());
  if (level == grid::Group2) RebuildTuChon(grid_->findRow(grid_->rowKey(row)));
  numberTerms();
  setChanged(true);
}

void udeNganh::RebuildTuChon(int row) {
  QStringList codes;
  for (int below = row + 1; grid_->rowLevel(below) == grid::Group2; ++below)
    codes += grid_->text(below, "MaHP");
  grid_->setCode(row, "~tt", codes.join(','));
}

bool udeNganh::isKnown(const QString& code) const {
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->rowLevel(row) != grid::Heading && !isComponent(grid_->rowKey(row)) &&
        (grid_->text(row, "MaHP") == code || grid_->code(row, "~tt").split(',').contains(code)))
      return true;
  return false;
}

void udeNganh::addCourseUnit(const QString& code, int term) {
  const sql::Recordset course = catalog::loadCourseUnit(code);
  if (course.isEmpty()) return;
  int heading = 1;
  while (heading <= grid_->rowCount() && !(isTerm(heading) && grid_->rowId(heading) == term)) ++heading;
  if (heading > grid_->rowCount()) return;
  const int row = endOf(heading);
  grid_->insertRow(row, code);
  showCourse(row, course.first(), grid::Group1);
  grid_->setCurrentCell(row, "TenHP");
  numberTerms();
  TinhTongKhung();
  setChanged(true);
  WriteAudit("Thêm học phần: " + course.first().text("TenHP").toUpper() + " Vào ngành: " + name_);
}

void udeNganh::addAlternative(const QString& code) {
  int row = grid_->currentRow();
  if (grid_->rowLevel(row) == grid::Group2) row = grid_->findRow(grid_->rowKey(row));
  if (row == 0) return;
  int below = row + 1;
  while (grid_->rowLevel(below) == grid::Group2) ++below;
  const sql::Recordset course = catalog::loadCourseUnit(code);
  if (course.isEmpty()) return;
  grid_->insertRow(below, grid_->rowKey(row));
  showCourse(below, course.first(), grid::Group2);
  RebuildTuChon(row);
  setChanged(true);
  WriteAudit("Thêm học phần thay thế: " + grid_->text(row, "TenHP") + " Vào ngành: " + name_);
}

void udeNganh::chooseUnits() {
  if (major_.size() < 5) return ShowErrorMsg("Cần chọn khoa để cập nhật học phần mới");
  if (curriculum_.terms == 0)
    return ShowErrorMsg("Phải nhập số học kỳ của ngành trong danh sách ngành trước");
  if (!picker_) {
    picker_ = new udeNganhSel(window());
    picker_->setAttribute(Qt::WA_DeleteOnClose);
    picker_->chooseFaculty(major_.left(kUnitCode));
    picker_->leaveOut([this](const QString& code) { return isKnown(code); });
    connect(picker_, &udeNganhSel::DataSelect, this, &udeNganh::addCourseUnit);
    connect(this, &QObject::destroyed, picker_, &QWidget::close);
  }
  picker_->offerTerms(curriculum_.terms);
  int heading = grid_->currentRow();
  while (heading > 1 && grid_->rowLevel(heading) != grid::Heading) --heading;
  if (isTerm(heading)) picker_->terms().selectNumber(int(grid_->rowId(heading)));
  picker_->show();
  picker_->raise();
}

void udeNganh::chooseAlternatives() {
  const int row = grid_->currentRow();
  if (grid_->rowLevel(row) != grid::Group1 || row == 0 || isComponent(grid_->rowKey(row)))
    return ShowErrorMsg("Cần chọn học phần cụ thể để bổ sung học phần thay thế");
  udeNganhSel picker(this);
  picker.chooseFaculty(major_.left(kUnitCode));
  picker.leaveOut([this](const QString& code) { return isKnown(code); });
  picker.setWindowTitle("Chọn học phần thay thế cho " + grid_->text(row, "~tt") + ":" +
                        grid_->text(row, "MaHP"));
  connect(&picker, &udeNganhSel::DataSelect, this, [this](const QString& code) { addAlternative(code); });
  ui::dialogs().run(picker);
}

void udeNganh::addComponent() {
  const QString key = grid_->rowKey(grid_->currentRow());
  if (grid_->rowCount() == 0) return;
  const bool isTopic = newRegulation_ && key == kTopicHeading;
  if (newRegulation_ && key != kExam && !isTopic)
    return ShowInfoMsg("Chọn dòng <<Môn thi tốt nghiệp>> hoặc dòng <<Chuyên đề tốt nghiệp>>");
  if (isTopic && grid_->findRow(kTopic) > 0) return ShowInfoMsg("Đã có dòng <<Chuyên đề tốt nghiệp>>.");

  int number = 0;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->rowKey(row) == kSubject) number = std::max(number, int(grid_->number(row, "MaHP")));
  const int row = endOf(grid_->findRow(isTopic ? kTopicHeading : kExam));
  grid_->insertRow(row, isTopic ? kTopic : kSubject);
  dressComponent(row, QString::number(isTopic ? catalog::kTopicNumber : catalog::nextSubject(major_, number)),
                 isTopic ? 2 : 1);
  grid_->setCurrentCell(row, "TenHP");
  grid_->setFocus();
  TinhTongKhung();
  setChanged(true);
}

void udeNganh::copyCode() { SetConfig(kCopiedMajor, major_, {}, Scope::User); }

void udeNganh::paste() {
  const QString source = GetConfig(kCopiedMajor, {}, Scope::User);
  if (source.isEmpty()) return ShowErrorMsg("Chưa xác định mã ngành cần copy");
  if (source == major_) return ShowErrorMsg("Không copy một ngành vào chính nó được");
  if (!AskLoss("Chắc chắn copy khung chương trình đào tạo mã ngành '" + source +
               "' thành khung chương trình mã ngành '" + major_ + "' ?") ||
      !mayLeaveRows())
    return;
  catalog::copyCurriculum(source, major_);
  LoadKhung();
  tellOfMissingTerms();
}

/// The plans of the classes show the terms that the major has.
void udeNganh::tellOfMissingTerms() {
  QList<int> units;
  int term = 0;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->rowLevel(row) == grid::Heading)
      term = int(grid_->rowId(row));
    else if (grid_->rowLevel(row) == grid::Group1 && term > curriculum_.terms)
      units += row;
  if (!units.isEmpty())
    ShowInfoMsg(QString("Ngành này chỉ có %1 học kỳ, kế hoạch của các lớp sẽ không có những học phần sau:")
                    .arg(curriculum_.terms) +
                RowNames(*grid_, units, "TenHP"));
}

void udeNganh::findFaculty() {
  const int row = grid_->currentRow();
  const QString key = grid_->rowKey(row);
  if (row == 0 || grid_->rowLevel(row) == grid::Heading || isComponent(key))
    return ShowErrorMsg("Phải chọn học phần cần dò tìm");
  FindTreeNode(grid_->text(row, "MaHP"));
}

QString udeNganh::auditSubject() const {
  const QString name = grid_->text(grid_->currentRow(), "TenHP");
  return grid_->title().trimmed() + (name.isEmpty() ? "" : " -> " + name);
}

/// A copied curriculum can be pasted as long as its window is open.
void udeNganh::closeEvent(QCloseEvent* event) {
  ChildWindow::closeEvent(event);
  if (event->isAccepted() && GetConfig(kCopiedMajor, {}, Scope::User) == major_)
    SetConfig(kCopiedMajor, {}, {}, Scope::User);
}
