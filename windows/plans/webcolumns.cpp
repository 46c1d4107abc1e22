#include "windows/plans/webcolumns.h"

#include <QCheckBox>
#include <QLabel>
#include <QLayout>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
#include "rules/plans/planchoices.h"
#include "rules/plans/planheads.h"
#include "system/clock.h"
#include "windows/base/listfonts.h"
#include "windows/lists/headingrows.h"
#include "windows/plans/cells.h"

using grid::Cell, grid::Locked;
using namespace plans;

namespace {

// The mark columns follow.
// clang-format off
const grid::Column kColumns[] = {
    {"~stt",   "TT",             32,  Cell::RowNumber},
    {"Lop",    "Tên lớp",        230, Cell::Text,   Locked, grid::Names(grid::RowName::Title)},
    {"magv",   "Mã GV",          62,  Cell::Text,   Locked},
    {"GV",     "Tên giảng viên", 150, Cell::Text,   Locked, grid::Names(grid::RowName::Title)},
    {"ChucVu", "Chức vụ",        105, Cell::Text,   Locked},
    {"LT",     "Số giờ LT",      45,  Cell::Number, Locked},
    {"TH",     "Số giờ TH",      45,  Cell::Number, Locked},
    {"SoSV",   "Số Sinh viên",   45,  Cell::Number, Locked},
    {"Chon",   "Chọn",           42,  Cell::Check,  grid::Back(240, 158, 159)},
};
// clang-format on

const QColor kOfUnit(255, 255, 170), kChanged(128, 255, 128);

QLabel* legend() {
  QString text = "Ghi chú:";
  for (const auto& [meaning, colour] : {std::pair("Không có cột điểm", QColor(Qt::white)),
                                        {"Có cột điểm", kOfUnit},
                                        {"Đã nhập điểm", kHighlight},
                                        {"Có thay đổi", kChanged}})
    text +=
        QString("&nbsp;&nbsp; <span style='background:%1'>&nbsp;%2&nbsp;</span>").arg(colour.name(), meaning);
  auto* label = new QLabel(text);
  label->setTextFormat(Qt::RichText);
  label->setMargin(6);
  return label;
}

/// One teacher of a plan row, or a row without any.
struct Line {
  PlanRow row;
  Share share;
};

}  // namespace

template <bool byClass>
void udeKeHoach_view::open() {
  if (!mayLeaveRows()) return;
  node_ = chosenNode(node_);
  byClass_ = byClass;
  load();
}

// clang-format off
const ToolOf<udeKeHoach_view> udeKeHoach_view::kTools[] = {
    {"open",  "Đọc dữ liệu theo học phần", "refresh", Right::None, &udeKeHoach_view::open<false>},
    {"open1", "Đọc dữ liệu theo lớp",      "class", Right::None, &udeKeHoach_view::open<true>},
    {"save",  "Lưu thông tin thay đổi",    "save",  Right::Edit, &udeKeHoach_view::savePublished, true},
    {"help",  "Trợ giúp",                  "help",  Right::None, &udeKeHoach_view::help, true},
};
// clang-format on

udeKeHoach_view::udeKeHoach_view(const TreeChoice& node)
    : ChildWindow("Quản lý view web", GetRight("ql_view")),
      plans_(new ui::ComboList),
      units_(new ui::ComboList),
      byTeacher_(new QCheckBox("Sắp xếp theo giáo viên")),
      grid_(addGrid("udeKH_viewweb", kColumns)) {
  setTools(kTools);
  plans_->setItems(withAll(FillKeHoach()));
  plans_->selectKey(planAt(sys::today()).code);
  units_->setHeader({"Ten HP", " Viet tat", "ma"});
  addChoices({{"Kế hoạch:", plans_}, {"Học phần:", units_}, {"", byTeacher_}});
  setContent(grid_);
  layout()->addWidget(legend());
  const auto reload = [this] {
    safely([this] {
      if (!mayLeaveRows()) return;
      if (sender() == plans_) offerUnits();
      load();
    });
  };
  connect(plans_, &ui::ComboList::chosen, this, reload);
  connect(units_, &ui::ComboList::chosen, this, reload);
  connect(byTeacher_, &QCheckBox::toggled, this, reload);
  connect(grid_, &grid::Grid::changed, this, &udeKeHoach_view::spreadTick);
  connect(grid_, &grid::Grid::changesFinished, this, &udeKeHoach_view::showTicks);
  offerUnits();
  choose(node);
}

void udeKeHoach_view::choose(const TreeChoice& node) {
  if (!mayLeaveRows()) return;
  node_ = node;
  byClass_ = node.code.size() > kUnitCode;
  if (node.code.size() >= kUnitCode) return load();
  // The marks of the whole school are read when the user asks for them.
  ticks_.clear();
  grid_->clear();
  grid_->setTitle(node_.name);
}

void udeKeHoach_view::offerUnits() {
  units_->setItems(withAll(unitItems(ofPlan(plans_->currentKey()))));
  units_->selectText(allItem().text);
}

void udeKeHoach_view::showColumns(const QHash<qint64, QList<MarkColumn>>& ofRows) {
  std::map<std::tuple<bool, double, QString, QString>, MarkColumn> used;
  for (const QList<MarkColumn>& columns : ofRows)
    for (const MarkColumn& column : columns)
      used.insert(
          {{!column.isAdded, GetTrongSoTieuThuc(column.name).toDouble(), column.key(), column.name}, column});
  QList<grid::Column> columns(std::begin(kColumns), std::end(kColumns));
  if (byClass_) columns[1].caption = "Học phần";
  if (byTeacher_->isChecked()) std::swap(columns[1].caption, columns[3].caption);
  for (const auto& [order, column] : used)
    columns.append({column.name, column.caption, 52, Cell::Check, Locked});
  setColumns(*grid_, columns);
  grid_->setFrozen(0, 2);
}

/// By units it is another list than by classes: nobody is to look there for the line that came next here.
QString udeKeHoach_view::keyOf(const QString& classCode, const QString& unit) const {
  return byClass_ ? classCode + unit : unit + classCode;
}

int udeKeHoach_view::addTickingRow(int level, const QString& text) {
  const int row = addHeadingRow(*grid_, level);
  grid_->setRowFont(row, listFont(ListFont::Heading));
  grid_->setText(row, "Lop", text);
  for (int column = grid_->column("Chon"); column <= grid_->columnCount(); ++column)
    grid_->setCellLocked(row, column, false);
  return row;
}

void udeKeHoach_view::load() {
  const QString plan = plans_->currentKey(), unit = units_->currentKey();
  if (plan.isEmpty() && node_.code.size() != kClassCode) return ShowInfoMsg("Chọn học kỳ.");
  Condition where = ofPlan(plan) && Condition{"w.mahp like ?", {unit + '%'}};
  where = where && (byClass_ ? ofNode(nodeOf(node_))
                             : Condition{"w.mahp like ?", {node_.code + '%'}} && visibleCodes("w.Malop"));
  const QList<PlanRow> rows = planRows(where && Condition{"len(w.Malop) > 0"});
  const QHash<qint64, QList<Share>> shares = sharesOf(where);
  const QHash<qint64, QList<MarkColumn>> columns = markColumnsOf(rows);
  const ColumnStates states(rows);
  const QHash<QString, QString> positions = staffPositions();
  const bool byTeacher = byTeacher_->isChecked();

  std::multimap<std::pair<QString, QString>, Line> lines;  // by group, and by teacher if that is wanted
  for (const PlanRow& row : rows)
    for (const Share& share : shares.value(row.id, {Share()}))
      lines.insert({{byClass_ ? row.classCode : VnSortKey(GetHocPhanInfo(row.unit).name) + row.unit,
                     byTeacher ? share.teacher : ""},
                    {row, share}});

  const grid::Grid::Loading loading(*grid_);
  showColumns(columns);
  grid_->setTitle(node_.name);
  ticks_.clear();
  addTickingRow(grid::Heading, "Chọn");
  QString group, above;
  int groups = 0, number = 0;
  for (const auto& [order, line] : lines) {
    const auto& [planned, share] = line;
    const CourseUnit about = GetHocPhanInfo(planned.unit);
    const QString className = GetLopHPInfo(planned.classCode);
    if (std::exchange(group, order.first) != order.first) {
      const int heading =
          addTickingRow(grid::Heading, byClass_ ? className : about.name + " [" + about.shortName + ']');
      grid_->setText(heading, "~stt", QString::number(++groups));
      above.clear();
      number = 0;
    }
    const int row = grid_->addRow(keyOf(planned.classCode, planned.unit), grid_->rowCount() + 1);
    QString name = byClass_ ? about.name : className, teacher = GetHoTenGV(share.teacher);
    if (byTeacher) std::swap(name, teacher);
    grid_->setRowLevel(row, grid::Group1);
    grid_->setText(row, "~stt", QString::number(++number));
    grid_->setText(row, "Lop", std::exchange(above, name) == name ? "   -   " : name);
    grid_->setText(row, "magv", share.teacher);
    grid_->setText(row, "GV", teacher);
    grid_->setText(row, "ChucVu", positions.value(share.teacher));
    for (const auto& [column, value] :
         {std::pair("LT", share.theory), {"TH", share.practice}, {"SoSV", share.students}})
      if (value > 0) grid_->setNumber(row, column, value);
    for (const MarkColumn& column : columns[planned.id]) {
      const ColumnState state = states.of(planned, column);
      grid_->setCellColours(row, column.name, kOfUnit);
      if (!state.marked) continue;
      grid_->setCellLocked(row, column.name, false);
      ticks_.append({row,
                     column.name,
                     {planned.classCode, planned.unit, column.key(), state.published},
                     state.published});
    }
  }
  showTicks();
}

/// The first row stands for all lines and a heading for its group, the column "Chọn" for all mark columns.
void udeKeHoach_view::spreadTick(int row, int column) {
  const bool isLine = grid_->rowId(row), isFirst = !isLine && grid_->text(row, "~stt").isEmpty();
  QSet<QString> reached{grid_->rowKey(row)};
  for (int other = isFirst ? 1 : row + 1;
       !isLine && other <= grid_->rowCount() && (isFirst || grid_->rowId(other)); ++other)
    if (!grid_->isRowHidden(other)) reached += grid_->rowKey(other);
  const QString name = grid_->columnAt(column).key;
  for (Tick& tick : ticks_)
    if (reached.contains(keyOf(tick.stored.classCode, tick.stored.unit)) &&
        (name == "Chon" || name == tick.column))
      tick.ticked = grid_->isChecked(row, column);
}

void udeKeHoach_view::showTicks() {
  const grid::Grid::Loading loading(*grid_);
  grid_->forgetChanges();    // the grid can't take back what is kept beside it
  QHash<qint64, int> rowOf;  // the user may have sorted
  for (int row = 1; row <= grid_->rowCount(); ++row) rowOf.insert(grid_->rowId(row), row);
  bool any = false;
  for (const Tick& tick : std::as_const(ticks_)) {
    const bool changed = tick.ticked != tick.stored.published;
    grid_->setChecked(rowOf[tick.line], tick.column, tick.ticked);
    grid_->setCellColours(rowOf[tick.line], tick.column, changed ? kChanged : kHighlight);
    any |= changed;
  }
  setChanged(any);
}

bool udeKeHoach_view::save() {
  QMap<QString, Publication> changes;
  for (const auto& [line, column, stored, ticked] : std::as_const(ticks_))
    if (ticked != stored.published)
      changes.insert(stored.classCode + stored.unit + stored.column,
                     {stored.classCode, stored.unit, stored.column, ticked});
  publishColumns(changes.values());
  for (Tick& tick : ticks_) tick.stored.published = tick.ticked;
  showTicks();
  return true;
}

void udeKeHoach_view::help() {
  ShowInfoMsg(
      "Chức năng này dùng để quản lý việc xem điểm trên web.\nQUY ƯỚC:\n"
      "  - Không chọn: sinh viên không xem được cột điểm này trên web.\n"
      "  - Có chọn: cột điểm được công bố trên web.\nChỉ chọn được những cột đã nhập điểm.");
}
