#include <QClipboard>

#include "grid/listing.h"
#include "tests/support/everywindow.h"
#include "tests/support/typing.h"
#include "widgets/tabstrip.h"

// Down each column of every window's lists somebody types from paper, line by line, and never looks up. Each
// value must come to stand in its own line; or the typing stops, and none after it is taken anywhere. Nor
// does any go astray where he types or pastes across a heading.
//
// One window alone: tst_typing everyColumn:ql_sv

using namespace sweeping;

namespace {

enum class Way { ToTheEnd, Composed, Corrected, Refused, RefusedInBox, Locked, AfterNo, Saved };
constexpr std::pair<Way, const char*> kWays[] = {
    {Way::ToTheEnd, "down to the end"},
    {Way::Composed, "composed letters"},
    {Way::Corrected, "with slips"},
    {Way::Refused, "one refused"},
    {Way::RefusedInBox, "one refused in a box"},
    {Way::Locked, "one cell locked"},
    {Way::AfterNo, "after a \"Không\""},
    {Way::Saved, "saved in between"},
};

const QList kNotTyped{grid::Cell::RowNumber, grid::Cell::Check, grid::Cell::Button};

/// A text that a cell takes, and what it then shows.
struct Value {
  QString typed, shown;
};

struct Line {
  int row = 0;
  QList<Value> values;
};

/// Headings, sums and what goes with another line aren't on the paper; a cell that is only locked is.
bool isOnPaper(grid::Grid& list, int row, int column) {
  if (list.spanAt(row, column).isEmpty()) return false;
  const QString key = list.rowKey(row);
  if (key.isEmpty() ? list.rowId(row) == 0 : key == list.rowKey(row + 1)) return false;
  list.setCellLocked(row, column, false);
  const bool isAside = list.isCellLocked(row, column);
  list.setCellLocked(row, column, true);
  return !isAside;
}

/// What somebody could type there.
QStringList offers(grid::Grid& list, int row, int column) {
  QStringList texts;
  list.setCurrentCell(row, column);  // a record's column is of the current row's kind
  switch (list.columnAt(column).kind) {
    case grid::Cell::Check:
      return {"1", "0"};
    case grid::Cell::Number:
      return {"5", "6", "7", "8", "4", "3", "2", "1"};
    case grid::Cell::Date:
      return {"01/12/2025", "02/12/2025", "03/12/2025", "04/12/2025",
              "05/12/2025", "06/12/2025", "07/12/2025"};
    case grid::Cell::List: {
      QTest::keyClick(&list, Qt::Key_F4);
      if (const auto* box = list.findChild<ui::ComboList*>())
        for (const ui::ComboItem& item : box->items())
          if (!item.heading && !item.text.trimmed().isEmpty()) texts += item.text;
      list.closeEditor();
      // Only those that nobody could take for another one.
      const QStringList all = texts;
      texts.removeIf([&](const QString& text) { return all.filter(text, Qt::CaseInsensitive).size() != 1; });
      return texts.mid(0, 8);
    }
    default:
      return {"Dao", "Hoa", "Kinh", "Mông", "Nùng", "Tày", "Thái", "Mường", "5", "6", "7", "8", "4", "3"};
  }
}

/// Whether what was typed in a row went to those below it, too.
bool standsForOthers(const grid::Grid& list, int row, int column) {
  QList<int> below = rowsUnder(list, row);
  below.removeIf([&](int other) { return list.isCellLocked(other, column); });
  return !below.isEmpty() && std::ranges::all_of(below, [&](int other) {
    return list.text(other, column) == list.text(row, column);
  });
}

/// Columns that stay in place lie over those that are scrolled below them.
bool canBeSeen(const grid::Grid& list, int row, int column) {
  const QPoint middle = list.cellRect(row, column).center();
  return list.viewport()->rect().contains(middle) && std::ranges::none_of(shownColumns(list), [&](int other) {
           return other != column && list.cellRect(row, other).contains(middle);
         });
}

/// As the list's menu does: by the names or whatever stands beside the column, and without some of the
/// others.
void sortAndFilter(grid::Grid& list, int column) {
  for (const int other : shownColumns(list))
    if (other != column && list.columnAt(other).kind == grid::Cell::Text) {
      list.sort({{other, true}});
      break;
    }
  const QList<int> rows = shownRows(list);
  for (qsizetype i = 0; i < rows.size(); i += 3)
    if (!isHeadingRow(list, rows[i])) list.setRowVisible(rows[i], false);
}

}  // namespace

class Typing : public QObject, EveryWindow {
  Q_OBJECT
 private slots:
  void everyColumn_data() { addCommands(); }
  void everyColumn();
  void everyHeading_data() { addCommands(); }
  void everyHeading();
  void everyOrder_data() { addCommands(); }
  void everyOrder();
  void everyBox_data() { addCommands(); }
  void everyBox();

 private:
  QList<Line> lastLines(grid::Grid& list, int column, int from);
  QList<Line> linesAcrossHeading(grid::Grid& list, int column);
  Value choose(const grid::Grid& list, int column, const QList<Line>& lines, const Line& line);
  void typeDown(grid::Grid& list, int column);
  void typeDown(grid::Grid& list, int column, const QList<Line>& lines, Way way);
  void typeRows(grid::Grid& list, int column);
  void paste(grid::Grid& list, int column, const QList<Line>& lines);
  void crossHeadings(const QPointer<grid::Grid>& list, QSet<QString>& crossed);
  void typeAtOnce(const QString& when);
  void fault(const QString& text) { user_->fault(text); }
  void save() {
    for (QWidget* window : openWindows(*main_))
      eachTool(window, [](ui::CommandBar& bar, const ui::Tool& tool) {
        if (tool.icon == "save") emit bar.triggered(tool);
      });
  }
  /// What is chosen in the window's boxes.
  QStringList choices() const {
    QStringList texts;
    for (QWidget* window : openWindows(*main_))
      for (const ui::ComboList* box : window->findChildren<ui::ComboList*>())
        if (box->isVisible()) texts += box->current().text;
    return texts;
  }

  QStringList used_;
};

/// The last ones up to a row that take something in this column, and what.
QList<Line> Typing::lastLines(grid::Grid& list, int column, int from) {
  constexpr int kLines = 4;
  QList<Line> lines;
  for (int row = from; row > 0 && lines.size() < kLines; --row) {
    if (!list.isRowVisible(row) || list.isRowLocked(row)) continue;
    Line line{row};
    if (!list.isCellLocked(row, column))
      for (const QString& text : offers(list, row, column))
        if (list.editCell(row, column, text) && row <= list.rowCount())
          line.values += {text, list.text(row, column)};
    if (isHeadingRow(list, row) && (line.values.isEmpty() || standsForOthers(list, row, column))) continue;
    if (!line.values.isEmpty() || (!lines.isEmpty() && isOnPaper(list, row, column))) lines.prepend(line);
  }
  while (!lines.isEmpty() && lines.first().values.isEmpty()) lines.removeFirst();
  list.closeEditor();
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);  // closed lists had the keys
  QCoreApplication::processEvents();
  return lines;
}

/// Two on each side of a heading. A row with others below it may also be a line itself.
QList<Line> Typing::linesAcrossHeading(grid::Grid& list, int column) {
  int tried = 0;
  for (int heading = list.rowCount() - 1; heading > 1 && tried < 3; --heading) {
    if (!isHeadingRow(list, heading) || isHeadingRow(list, heading - 1) || !list.isRowVisible(heading))
      continue;
    const QList<Line> lines = lastLines(list, column, std::min(heading + 2, list.rowCount()));
    if (!lines.isEmpty() && lines.first().row < heading && lines.last().row > heading) return lines;
    ++tried;
  }
  return {};
}

/// One that stands in none of these lines, if there is any left; else one that doesn't stand in this one.
Value Typing::choose(const grid::Grid& list, int column, const QList<Line>& lines, const Line& line) {
  QStringList standing = used_;
  for (const Line& other : lines) standing += list.text(other.row, column);
  for (const Value& value : line.values)
    if (!standing.contains(value.shown)) return value;
  for (const Value& value : line.values)
    if (value.shown != list.text(line.row, column)) return value;
  return {};
}

void Typing::typeDown(grid::Grid& list, int column, const QList<Line>& lines, Way way) {
  const QPointer<grid::Grid> alive = &list;
  const QString where = list.columnAt(column).key + ", " + kWays[int(way)].second + ": ";
  const QList<QWidget*> windows = openWindows(*main_);
  const QStringList chosen = choices();
  QStringList before;
  for (int row = 1; row <= list.rowCount(); ++row) before += list.text(row, column);

  // What stands on the paper, and one more than there are lines.
  QList<Value> paper;
  for (const Line& line : lines) {
    paper += choose(list, column, lines, line);
    if (paper.last().typed.isEmpty()) paper.last().typed = "5";
    used_ += paper.last().shown;
  }
  used_.clear();
  const Value more = paper.first();
  // The second one is special.
  const bool hasSpecial = way >= Way::Refused && way <= Way::AfterNo;
  const int special = hasSpecial && lines.size() > 1 ? lines[1].row : 0;
  Typist typist;
  typist.answersNo = way == Way::AfterNo;
  QObject window;
  QString refused;
  if (special && way == Way::Locked) list.setCellLocked(special, column, true);
  if (special && way != Way::Locked)
    connect(&list, &grid::Grid::changing, &window, [&](int row, int at, const QString& text, bool& accept) {
      if (row != special || at != column) return;
      if (refused.isEmpty()) refused = text;
      if (way == Way::AfterNo)
        accept = ui::dialogs().question("Velmoran", "Chắc chắn thay ?");
      else
        accept = text != refused;
      if (way == Way::RefusedInBox && !accept) ui::dialogs().error("Velmoran", "Không được");
    });

  ui::setDialogs(nullptr);
  list.setCurrentCell(lines.first().row, column);
  const QRect cell = list.cellRect(lines.first().row, column);
  list.window()->activateWindow();  // as a click on it does
  QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, cell.topLeft() + QPoint(4, 4));
  for (const Value& value : paper + QList{more}) {
    if (way == Way::Corrected) typist.type("x"), typist.press(Qt::Key_Backspace);
    typist.type(value.typed, way == Way::Composed);
    typist.press(Qt::Key_Return);
    if (way == Way::Saved) typist.act([this] { save(); });
  }
  typist.run();
  ui::setDialogs(user_.get());

  for (QWidget* other : openWindows(*main_))
    if (!windows.contains(other) && other->windowType() != Qt::ToolTip) {
      fault(where + "opened " + other->windowTitle());
      other->close();
    }
  if (!alive) return;
  // A word beside the cell tells why a value isn't taken, as a box does; that of the list's end doesn't.
  if (const auto* word = list.viewport()->findChild<QLabel*>("halt");
      word->isVisible() && !word->text().startsWith("Đã hết danh sách"))
    typist.shown += word->text();
  list.closeEditor();
  if (special && way == Way::Locked) list.setCellLocked(special, column, false);
  if (way != Way::Saved && choices() != chosen) fault(where + "chose " + choices().join(", "));

  bool stopped = false;
  int next = 0;
  for (int row = 1; row <= list.rowCount(); ++row) {
    const QString was = before.value(row - 1), now = list.text(row, column);
    const bool isOwn = next < lines.size() && lines[next].row == row;
    const Value value = isOwn ? paper[next++] : row > lines.last().row ? more : Value();
    const QString at = value.typed + " in row " + QString::number(row);
    // What nobody typed was worked out from it.
    const bool isTyped = std::ranges::find(paper, now, &Value::shown) != paper.end();
    if (now != was && now != value.shown && !list.isCellLocked(row, column) && !isHeadingRow(list, row) &&
        (isOwn || isTyped))
      return fault(where + now + " stands for " + at);
    if (now != was && now == value.shown && stopped)
      return fault(where + "after the typing had stopped came " + at);
    if (now != was || !isOwn) continue;
    // Who typed the same twice may rightly have been refused.
    const bool isNew = std::ranges::count(paper, value.typed, &Value::typed) == 1;
    if (!stopped && row != special && !value.shown.isEmpty() && isNew && typist.shown.isEmpty())
      return fault(where + "nothing came of " + at);
    stopped = true;
  }
}

void Typing::typeDown(grid::Grid& list, int column) {
  const QList<Line> lines = lastLines(list, column, list.rowCount());
  if (lines.isEmpty()) return;
  const QPointer<grid::Grid> alive = &list;
  const QString first = lines.first().values.first().typed;
  const bool hasLetters = first.toUpper() != first.toLower();
  for (const auto& [way, name] : kWays)
    if ((hasLetters || way != Way::Composed) && way != Way::Saved && alive &&
        lines.last().row <= list.rowCount())
      typeDown(list, column, lines, way);
  if (!alive || list.objectName().isEmpty()) return;  // a list without a menu stays as it is
  sortAndFilter(list, column);
  if (const QList<Line> left = lastLines(list, column, list.rowCount()); !left.isEmpty())
    typeDown(list, column, left, Way::Saved);
}

/// Line by line with Tab, in a column and the next one to which that leads: no value comes to stand in
/// another line.
void Typing::typeRows(grid::Grid& list, int column) {
  QList<int> shown = shownColumns(list);
  shown.removeIf([&](int other) { return other != column && list.columnAt(other).passedOver; });
  struct Typed {
    int column;
    QList<Line> lines;
    QList<Value> paper = {};
    QStringList before = {};
  } typed[2] = {{column, {}}, {shown.value(shown.indexOf(column) + 1), {}}};
  if (typed[1].column == 0 || kNotTyped.contains(list.columnAt(typed[1].column).kind)) return;
  for (Typed& one : typed) one.lines = lastLines(list, one.column, list.rowCount());
  if (!std::ranges::equal(typed[0].lines, typed[1].lines, {}, &Line::row, &Line::row)) return;
  for (Typed& one : typed) {
    for (int row = 1; row <= list.rowCount(); ++row) one.before += list.text(row, one.column);
    for (const Line& line : one.lines) {
      one.paper += choose(list, one.column, one.lines, line);
      used_ += one.paper.last().shown;
      if (one.paper.last().typed.isEmpty()) return used_.clear();
    }
    used_.clear();
  }
  if (typed[0].lines.isEmpty()) return;

  const QPointer<grid::Grid> alive = &list;
  ui::setDialogs(nullptr);
  list.setCurrentCell(typed[0].lines.first().row, column);
  list.window()->activateWindow();
  list.setFocus();
  Typist typist;
  for (qsizetype i = 0; i < typed[0].lines.size(); ++i) {
    typist.type(typed[0].paper[i].typed);
    typist.press(Qt::Key_Tab);
    typist.type(typed[1].paper[i].typed);
    typist.press(Qt::Key_Return);
  }
  typist.run();
  ui::setDialogs(user_.get());
  if (!alive) return;
  list.closeEditor();
  for (const Typed& one : typed)
    for (int row = 1; row <= list.rowCount(); ++row) {
      const QString now = list.text(row, one.column);
      const auto own = std::ranges::find(one.lines, row, &Line::row) - one.lines.begin();
      const bool isTyped = std::ranges::find(one.paper, now, &Value::shown) != one.paper.end();
      if (now == one.before.value(row - 1) || !isTyped || isHeadingRow(list, row)) continue;
      if (now != one.paper.value(own).shown)
        return fault(list.columnAt(one.column).key + ", by rows: " + now + " in row " + QString::number(row));
    }
}

/// A column of a paper that has no headings.
void Typing::paste(grid::Grid& list, int column, const QList<Line>& lines) {
  QStringList before, paper;
  for (int row = 1; row <= list.rowCount(); ++row) before += list.text(row, column);
  QHash<int, Value> own;
  for (const Line& line : lines) {
    own[line.row] = choose(list, column, lines, line);
    paper += own[line.row].typed;
    used_ += own[line.row].shown;
  }
  used_.clear();
  const QPointer<grid::Grid> alive = &list;
  const QString where = list.columnAt(column).key + ", pasted " + paper.join(", ") + " from row " +
                        QString::number(lines.first().row) + ": ";
  QGuiApplication::clipboard()->setText(paper.join('\n'));
  list.setCurrentCell(lines.first().row, column);
  user_->wasTold = false;
  list.paste();
  if (!alive) return;
  list.closeEditor();
  bool any = false;
  for (int row = 1; row <= list.rowCount(); ++row) {
    const QString was = before.value(row - 1), now = list.text(row, column);
    any |= own.contains(row) && now != was;
    if (now == was || now == own.value(row).shown || isHeadingRow(list, row)) continue;
    const bool isPasted = std::ranges::any_of(own, [&](const Value& value) { return value.shown == now; });
    if (own.contains(row) || isPasted)
      return fault(where + now + " for " + was + " in row " + QString::number(row));
  }
  if (!any && !user_->wasTold) fault(where + "nothing taken");
}

void Typing::everyColumn() {
  QFETCH(QString, key);
  begin(key);
  main_->activateWindow();  // the last box that closed left none active
  QVERIFY(QTest::qWaitForWindowActive(main_.get()));
  main_->setUpdatesEnabled(false);  // nobody looks, and drawing would take most of the time
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(open()))
    for (int column = 1; list && list->isVisible() && list->isEditable() && column <= list->columnCount();
         ++column)
      if (!kNotTyped.contains(list->columnAt(column).kind) && !list->columnAt(column).hidden) {
        typeDown(*list, column);
        if (list) typeRows(*list, column);
      }
  end();
}

/// In each column once.
void Typing::crossHeadings(const QPointer<grid::Grid>& list, QSet<QString>& crossed) {
  for (int column = 1; list && column <= list->columnCount(); ++column) {
    const auto& [key, kind, hidden] = std::tuple(list->layoutName() + list->columnAt(column).key,
                                                 list->columnAt(column).kind, list->columnAt(column).hidden);
    if (hidden || kind == grid::Cell::RowNumber || kind == grid::Cell::Button || crossed.contains(key))
      continue;
    const QList<Line> lines = linesAcrossHeading(*list, column);
    if (lines.isEmpty()) continue;
    crossed += key;
    if (kind != grid::Cell::Check) typeDown(*list, column, lines, Way::ToTheEnd);
    if (list) paste(*list, column, lines);
  }
}

/// Many lists have headings only where they show several classes.
void Typing::everyHeading() {
  QFETCH(QString, key);
  begin(key);
  main_->activateWindow();
  QVERIFY(QTest::qWaitForWindowActive(main_.get()));
  main_->setUpdatesEnabled(false);
  user_->onError = [this](const QString& text) {
    if (text.contains("gười khác vừa sửa")) fault(text);
  };
  QSet<QString> crossed;
  for (const TreeChoice& choice : choicesFor(*CommandRegistry::instance().find(key))) {
    const QPointer<QWidget> window = open(choice);
    const QPointer<ui::TabStrip> tabs = window ? window->findChild<ui::TabStrip*>() : nullptr;
    for (int tab = 0; tab < (tabs ? tabs->count() : 1); ++tab) {
      if (tabs) tabs->setCurrentIndex(tab);
      for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(window))
        if (list && list->isVisible() && list->isEditable()) crossHeadings(list, crossed);
    }
    closeAll();
  }
  end();
}

/// A list that was only sorted is stored in its own order.
void Typing::everyOrder() {
  QFETCH(QString, key);
  begin(key);
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(open())) {
    if (!list || !list->isVisible() || !list->isEditable() || list->objectName().isEmpty()) continue;
    for (const int column : shownColumns(*list)) {
      if (!list || list->columnAt(column).kind == grid::Cell::RowNumber) continue;
      list->sort({{column, true}});
      save();
      if (restore("sorted by " + (list ? list->columnAt(column).key : QString()))) return end();
    }
  }
  end();
}

/// What is typed without a look at the list goes into a cell that can be seen, or nowhere.
void Typing::typeAtOnce(const QString& when) {
  struct Hidden {
    QPointer<grid::Grid> list;
    int row, column;
    QString text;
  };
  QList<Hidden> hidden;
  for (QWidget* window : openWindows(*main_))
    for (grid::Grid* list : window->findChildren<grid::Grid*>())
      if (const int row = list->currentRow(), column = list->currentColumn();
          list->isVisible() && row > 0 && !canBeSeen(*list, row, column))
        hidden += {list, row, column, list->text(row, column)};
  Typist typist;
  typist.type("5");
  typist.press(Qt::Key_Return);
  ui::setDialogs(nullptr);
  typist.run();
  ui::setDialogs(user_.get());
  for (const auto& [list, row, column, text] : std::as_const(hidden))
    if (list && list->text(row, column) != text)
      fault(when + ", unseen: " + list->text(row, column) + " for " + text + " in " +
            list->columnAt(column).key);
}

/// Something is chosen in a box by its letters and Enter, as before a list of marks; what is typed then
/// doesn't go into the list of something else.
void Typing::everyBox() {
  QFETCH(QString, key);
  begin(key);
  main_->activateWindow();  // the last box that closed left none active
  QVERIFY(QTest::qWaitForWindowActive(main_.get()));
  const QPointer<QWidget> window = open();
  typeAtOnce("just opened");
  const QList<grid::Grid*> lists = window ? window->findChildren<grid::Grid*>() : QList<grid::Grid*>();
  const bool takesValues = std::ranges::any_of(lists, &grid::Grid::isEditable);
  for (const QPointer<ui::ComboList>& box : partsOf<ui::ComboList>(takesValues ? window : nullptr)) {
    if (!box || !box->isVisible() || !box->isEnabled()) continue;
    const auto other = std::ranges::find_if(box->items(), [&](const ui::ComboItem& item) {
      return !item.heading && item.text.size() > 2 && item.text != box->current().text;
    });
    if (other == box->items().end()) continue;
    const QString wanted = other->text;
    Typist typist;
    typist.type(wanted);
    typist.press(Qt::Key_Return);
    box->setFocus();
    ui::setDialogs(nullptr);
    typist.run();
    ui::setDialogs(user_.get());
    if (!box || box->current().text != wanted) continue;
    typeAtOnce("after " + wanted);
    // While the box keeps the keys, no list takes what is typed.
    if (box && !box->hasFocus() && box->current().text != wanted)
      fault(wanted + " became " + box->current().text);
  }
  end();
}

QTEST_MAIN(Typing)
#include "tst_typing.moc"
