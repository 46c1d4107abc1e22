#include "windows/marksheet/lockstrip.h"

#include <QEvent>
#include <QScrollBar>

#include "rules/common/lookups/catalogue.h"
#include "windows/marksheet/markcells.h"

using grades::Study;

LockStrip::LockStrip(grid::Grid& sheet) : sheet_(sheet) {
  setObjectName("GridKhoa");
  setFont(sheet.font());
  setHeaderHeight(1);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setToolTip("Đánh dấu cột cần khóa, rồi chọn \"Lưu View web, khóa điểm\".");
  sheet.viewport()->installEventFilter(this);
  connect(this, &Grid::editing, this, [this](int row, int column, bool& allow) {
    const QString& key = columnAt(column).key;
    allow = !isLockedByClasses(row, key) && (mayUnlock_ || !isStored(row, key));
    if (isLockedByClasses(row, key)) refuse(note(row, column) + ", chỉ mở được ở đó");
  });
  connect(this, &Grid::changed, this,
          [this](int row, int column) { tick(row, columnAt(column).key, isChecked(row, column)); });
}

void LockStrip::tick(int row, const QString& column, bool on) {
  setChecked(row, column, on);
  setCellColours(row, column, on != isStored(row, column) ? marksheet::colour::kUnsavedLock : QColor());
}

void LockStrip::load(const QString& owner, const QString& unit, const QStringList& markColumns,
                     const QStringList& classes) {
  QMap<std::pair<int, QString>, bool> waiting;
  for (int row = 1; owner == owner_ && unit == unit_ && row <= rowCount(); ++row)
    for (const QString& key : markColumns)
      if (column(key) > 0 && isChecked(row, key) != isStored(row, key))
        waiting.insert({row, key}, isChecked(row, key));
  owner_ = owner;
  unit_ = unit;
  stored_ = marksheet::DocKhoaCot(owner, unit);
  mayUnlock_ = marksheet::mayUnlock();
  closedIn_.clear();
  classes_ = classes.size();
  const grades::ClosedColumns closed(classes, unit);
  for (const QString& one : classes)
    for (const QString& column : markColumns)
      for (const Study study : {Study::First, Study::Again})
        if (closed.IsDiemLocked(one, unit, column, {}, study))
          closedIn_[{column, study}] += GetThongTinLop(one).name;
  const Loading loading(*this);
  QList<grid::Column> columns;
  for (int number = 1; number <= sheet_.columnCount(); ++number) {
    const QString key = sheet_.columnAt(number).key;
    columns.append({key, " ", 1, markColumns.contains(key) ? grid::Cell::Check : grid::Cell::Text});
    columns.last().locked = !markColumns.contains(key);
    columns.last().names = sheet_.columnAt(number).names;
  }
  setColumns(columns);
  setFrozen(0, sheet_.column("ngaysinh") - 1);
  for (const auto& [caption, ink] :
       {std::pair("Khóa điểm Học lần 1:", Qt::blue), {"Khóa điểm Học lại:", Qt::red}}) {
    const int row = addRow();
    setText(row, 1, QString::number(row));
    setText(row, "hoten", caption);
    setRowColours(row, marksheet::colour::kNeutral, ink);
    for (const QString& key : markColumns) {
      tick(row, key, waiting.value({row, key}, isStored(row, key)));
      if (const auto in = closedIn_.find({key, Study(row)}); in != closedIn_.end())
        setNote(row, key, "Đã khóa ở lớp " + in->second.join(", "));
    }
  }
  follow();
  setFixedHeight(2 * rowHeight(1) + 2 * frameWidth() + 2);
}

bool LockStrip::isLockedByClasses(int row, const QString& column) const {
  const auto in = closedIn_.find({column, Study(row)});
  return in != closedIn_.end() && in->second.size() == classes_;
}

bool LockStrip::isStored(int row, const QString& column) const {
  if (isLockedByClasses(row, column)) return true;
  const auto lock = stored_.find({column, Study(row)});
  return lock != stored_.end() && lock->second.locked;
}

QString LockStrip::legend(const QString& column) const {
  const QString studies = QString(isStored(1, column) ? "1" : "") + (isStored(2, column) ? "2" : "");
  return studies.isEmpty() ? "-" : studies;
}

QList<grades::MarkLock> LockStrip::changedLocks() const {
  QList<grades::MarkLock> locks;
  for (int row = 1; row <= rowCount(); ++row)
    for (int number = 1; number <= columnCount(); ++number)
      if (const grid::Column& column = columnAt(number);
          !column.locked && isChecked(row, number) != isStored(row, column.key))
        locks.append({owner_, unit_, column.key, {}, Study(row), isChecked(row, number)});
  return locks;
}

/// Whatever happens to the sheet's columns makes it paint.
bool LockStrip::eventFilter(QObject* object, QEvent* event) {
  if (event->type() == QEvent::Paint && object == sheet_.viewport()) follow();
  return Grid::eventFilter(object, event);
}

void LockStrip::follow() {
  if (columnCount() != sheet_.columnCount()) return;
  for (int number = 1; number <= columnCount(); ++number)
    if (const grid::Column& over = sheet_.columnAt(number);
        sheet_.shownWidth(number) != columnAt(number).width || over.hidden != columnAt(number).hidden)
      changeColumn(number, [&](grid::Column& column) {
        column.width = sheet_.shownWidth(number);
        column.hidden = over.hidden;
      });
  if (columnOrder() != sheet_.columnOrder()) setColumnOrder(sheet_.columnOrder());
  if (font() != sheet_.font()) setFont(sheet_.font());
  horizontalScrollBar()->setMaximum(sheet_.horizontalScrollBar()->maximum());
  horizontalScrollBar()->setValue(sheet_.horizontalScrollBar()->value());
}
