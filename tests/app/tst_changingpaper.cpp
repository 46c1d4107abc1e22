#include <QLabel>
#include <QRandomGenerator>

#include "grid/listing.h"
#include "rules/common/persons/studentmoves.h"
#include "sql/columntexts.h"
#include "tests/support/everywindow.h"
#include "tests/support/typing.h"
#include "widgets/halt.h"
#include "windows/marksheet/lockplanwindow.h"
#include "windows/plans/webcolumns.h"

// Somebody types columns from paper, while a colleague brings, moves and deletes students and the list is
// read anew. He looks up only when he is stopped: then he strikes out who is missing, notes who is new, and
// types on. No value comes to stand beside anybody else; and without a colleague nothing stops him.
//
// Other keys, and every window:
//     VELMORAN_SEED=7 VELMORAN_EVERY=1 tst_changingpaper besideAColleague

using namespace sweeping;

namespace {

/// All that show a class with something to type.
const QStringList kWindows{"ql_bdiem", "ql_bdiemHL", "ql_cam",    "ql_dd", "ql_nam",
                           "ql_nd",    "ql_ndiem",   "ql_rl",     "ql_sv", "ql_thi",
                           "ql_tot",   "ql_tt",      "ql_uutien", "tn_tk", "xt_xt"};
const QList kNotTyped{grid::Cell::RowNumber, grid::Cell::Check, grid::Cell::Button, grid::Cell::List,
                      grid::Cell::Memo};
constexpr int kLines = 12, kMostLooks = 12;

struct Line {
  QString student, value;
};

QString wordIn(const grid::Grid& list) {
  const auto* halt = list.viewport()->findChild<QLabel*>("halt");
  return halt && halt->isVisible() ? halt->text() : QString();
}

/// Whoever was refused clicks elsewhere, too.
void pressEsc(grid::Grid& list) {
  list.closeEditor();
  for (int times = 0; times < 4 && !wordIn(list).isEmpty(); ++times) QTest::keyClick(&list, Qt::Key_Escape);
}

}  // namespace

class ChangingPaper : public QObject, EveryWindow {
  Q_OBJECT
 private slots:
  void besideAColleague_data() { addWindows(); }
  void besideAColleague() { typeIn(true); }
  void alone_data() { addWindows(); }
  void alone() { typeIn(false); }
  void anotherGroupingStopsNobody();
  void cleanupTestCase() {
    qInfo("%d columns, %d values, stopped %d times", columns_, values_, stops_);
    QVERIFY(columns_ > 0);
  }

 private:
  static void addWindows();
  void typeIn(bool hasColleague);
  void typeDown(grid::Grid& list, const QString& column, QList<Line>& paper);
  QString typeLine(grid::Grid& list, const QString& column, const Line& line);
  qsizetype lookUp(grid::Grid& list, QList<Line>& paper, qsizetype at);
  void interfere(const QStringList& students);
  void readAnew(const QPointer<grid::Grid>& list);
  QString studentIn(const grid::Grid& list, int row) const;
  QStringList studentsIn(const grid::Grid& list) const;
  bool goTo(grid::Grid& list, const QString& student, const QString& column) const;
  int below(qsizetype count) { return random_.bounded(int(count)); }

  QRandomGenerator random_;
  QSet<QString> students_;
  QHash<QString, QString> given_;  ///< in this column
  QStringList happened_;
  bool hasColleague_ = false;
  int newcomers_ = 0, columns_ = 0, values_ = 0, stops_ = 0;
};

void ChangingPaper::addWindows() {
  if (qEnvironmentVariableIsSet("VELMORAN_EVERY")) return addCommands();
  QTest::addColumn<QString>("key");
  for (const QString& key : kWindows) QTest::addRow("%s", qPrintable(key)) << key;
}

QString ChangingPaper::studentIn(const grid::Grid& list, int row) const {
  if (const QString key = list.rowKey(row).trimmed(); students_.contains(key)) return key;
  for (int column = 1; column <= list.columnCount(); ++column)
    if (const QString text = list.text(row, column).trimmed(); students_.contains(text)) return text;
  return {};
}

QStringList ChangingPaper::studentsIn(const grid::Grid& list) const {
  QStringList found;
  for (const int row : grid::shownRows(list)) found += studentIn(list, row);
  found.removeAll(QString());
  return found;
}

bool ChangingPaper::goTo(grid::Grid& list, const QString& student, const QString& column) const {
  for (const int row : grid::shownRows(list))
    if (studentIn(list, row) == student) {
      list.setCurrentCell(row, column);
      list.setFocus();
      return true;
    }
  return false;
}

void ChangingPaper::interfere(const QStringList& students) {
  const QString one = students[below(students.size())], classCode = one.left(10);
  const int what = below(3);
  happened_ += QString("+>-")[what] + one.right(2);
  if (what == 0) {
    students_ += classCode + 'Y' + QChar('A' + newcomers_++ % 26);
    db().exec(
        "insert into udeHoSoSV (mahs, Hoten, stt) select ?, N'Lê Mới', stt from udeHoSoSV where mahs = ?",
        {classCode + 'Y' + QChar('A' + (newcomers_ - 1) % 26), one});
  } else if (what == 1) {
    const QString other = db().value("select max(Malop) from udeLop where Malop like ? and Malop <> ?",
                                     {one.left(5) + '%', classCode})
                              .text();
    if (!other.isEmpty())
      for (const QString& code : ChangeMaHsAll({one}, other).newCodes) students_ += code;
  } else {
    for (const QString& table : db().tables())
      for (const sql::ColumnInfo& column : db().columns(table))
        if (column.name.toLower() == "mahs" && !table.startsWith('v', Qt::CaseInsensitive))
          db().exec("delete from " + db().table(table) + " where mahs = ?", {one});
  }
  db().exec("insert into udeGiamSat (NoiDung) values (N'x')");
}

/// By a tool that saves or reads, or by coming back to the window.
void ChangingPaper::readAnew(const QPointer<grid::Grid>& list) {
  QWidget* window = openWindows(*main_).value(0);
  const bool mayReset = hasColleague_ || happened_.value(0) == "|";  // reading it ends his own order
  const QString icon = QStringList{"save", "", "refresh"}[below(mayReset ? 3 : 2)];
  happened_ += icon.isEmpty() ? "back" : icon;
  bool isDone = icon.isEmpty();
  if (isDone) window->hide(), window->show();
  eachTool(window, [&](ui::CommandBar& bar, const ui::Tool& tool) {
    if (!isDone && tool.icon == icon) isDone = true, emit bar.triggered(tool);
  });
  if (list) list->setFocus();
}

/// What stops him there.
QString ChangingPaper::typeLine(grid::Grid& list, const QString& column, const Line& line) {
  const QPointer<grid::Grid> alive = &list;
  QObject typing;
  // What stands there already may be given anew, with the list.
  connect(&list, &grid::Grid::changed, &typing, [&](int row, int at) {
    const QString student = studentIn(list, row), text = list.text(row, at);
    if (at == list.column(column) && student != line.student && !student.isEmpty() &&
        text != given_.value(student, text == line.value ? QString() : text))
      user_->fault(student + " gets it: " + happened_.join(' '));
  });
  Typist typist;
  typist.type(line.value);
  typist.press(below(3) ? Qt::Key_Return : Qt::Key_Down);
  ui::setDialogs(nullptr);
  typist.run();
  ui::setDialogs(user_.get());
  ++values_;
  given_[line.student] = line.value;
  return alive ? wordIn(list) + typist.shown.join('\n') : QString();
}

/// Compares the names and mends the paper. Gives the line with which he goes on.
qsizetype ChangingPaper::lookUp(grid::Grid& list, QList<Line>& paper, qsizetype at) {
  const QStringList now = studentsIn(list);
  while (at < paper.size() && !now.contains(paper[at].student)) ++at;
  const QString next = at < paper.size() ? paper[at].student : QString();
  QList<Line> mended;
  for (const QString& student : now) {
    const auto line = std::ranges::find(paper, student, &Line::student);
    mended += line == paper.end() ? Line{student, {}} : *line;
  }
  paper = mended.mid(0, kLines);
  return std::ranges::find(paper, next, &Line::student) - paper.begin();
}

void ChangingPaper::typeDown(grid::Grid& list, const QString& column, QList<Line>& paper) {
  const QPointer<grid::Grid> alive = &list;
  ++columns_;
  happened_ += {"|", column + ':'};
  given_.clear();
  if (!goTo(list, paper.value(0).student, column)) return;
  for (qsizetype i = 0, looks = 0; i < paper.size() && user_->faults.isEmpty();) {
    if (below(6) == 0) {
      QStringList students;
      for (const Line& line : std::as_const(paper)) students += line.student;
      if (hasColleague_) interfere(students);
      if (below(4)) readAnew(alive);
      if (!alive) return;
    }
    happened_ += paper[i].student.right(2) + '=' + paper[i].value;
    const QString word = typeLine(list, column, paper[i]);
    if (!alive || word.startsWith("Đã hết danh sách")) return;
    if (word.isEmpty()) {
      ++i;
      continue;
    }
    const bool isNews = word.contains("vừa thay đổi") || word.contains("không còn trong danh sách");
    happened_ += '[' + word.section('\n', 0, 0) + ']';
    if (isNews && !hasColleague_) user_->fault("stopped: " + happened_.join(' '));
    stops_ += isNews;
    if (isNews) {  // whoever reads the list anew hasn't compared the names yet
      QTest::keyClick(&list, Qt::Key_F5);
      if (alive) typeLine(list, column, paper[i]);
      if (!alive) return;
    }
    pressEsc(list);
    i = isNews ? lookUp(list, paper, i) : i + 1;  // what is refused for itself isn't typed again
    if (++looks > kMostLooks || i >= paper.size() || !goTo(list, paper[i].student, column)) return;
  }
}

/// Where units stand over the lines in place of classes, it is another list, through which he ticks down.
void ChangingPaper::anotherGroupingStopsNobody() {
  useSmallSchool();
  const TreeChoice faculty{"ko", "101", "Khoa Kỹ thuật"};
  currentChoice = [&] { return faculty; };
  udeKeHoach_Diem locks(faculty);
  udeKeHoach_view web(faculty);
  const auto tickDown = [](ChildWindow& window, grid::Grid& list) {
    for (const char* tool : {"open1", "open"}) window.DoToolBar(tool);
    list.setCurrentCell(3, "Chon");
    for (int line = 0; line < kLines; ++line) {
      QTest::keyClick(&list, Qt::Key_Space);
      QVERIFY2(!list.findChild<ui::Halt*>()->isOn(), qPrintable(window.windowTitle()));
      QTest::keyClick(&list, Qt::Key_Down);
    }
  };
  tickDown(locks, locks.grid());
  tickDown(web, web.grid());
}

void ChangingPaper::typeIn(bool hasColleague) {
  QFETCH(QString, key);
  begin(key);
  random_.seed(qEnvironmentVariableIntValue("VELMORAN_SEED") * 1000 + uint(key.size()) * 7 +
               key.back().unicode());
  hasColleague_ = hasColleague;
  students_.clear();
  for (const QString& code : sql::codesIn(db().query("select mahs from udeHoSoSV"))) students_ += code;
  currentChoice = [key] { return choiceFor(*CommandRegistry::instance().find(key)); };
  main_->activateWindow();
  QVERIFY(QTest::qWaitForWindowActive(main_.get()));
  main_->setUpdatesEnabled(false);
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(open())) {
    if (!list || !list->isVisible() || !list->isEditable() || studentsIn(*list).size() < 5) continue;
    happened_.clear();
    if (below(3) == 0) {
      for (const int column : grid::shownColumns(*list))
        if (list->columnAt(column).caption.startsWith("Họ")) list->sort({{column, true}});
      happened_ += "sorted";
    }
    if (below(3) == 0) {
      for (int row = 3; row <= list->rowCount(); row += 3)
        if (!studentIn(*list, row).isEmpty()) list->setRowVisible(row, false);
      happened_ += "filtered";
    }

    QStringList columns;
    const QStringList students = studentsIn(*list);
    goTo(*list, students.first(), list->columnAt(1).key);
    for (const int column : grid::shownColumns(*list))
      if (!kNotTyped.contains(list->columnAt(column).kind) && !list->isCellLocked(list->currentRow(), column))
        columns += list->columnAt(column).key;
    QList<Line> paper;
    for (const QString& student : students.mid(0, kLines)) paper += {student, {}};
    for (int pass = 0; pass < 2 && !columns.isEmpty() && list; ++pass) {
      const QString column = columns.takeAt(below(columns.size()));
      const bool isDate = list->columnAt(column).kind == grid::Cell::Date;
      for (int number = below(5); Line & line : paper)
        line.value = below(8) == 0 ? QString() : QString(isDate ? "0%1/12/2025" : "%1").arg(++number % 7 + 2);
      typeDown(*list, column, paper);
    }
  }
  end();
}

QTEST_MAIN(ChangingPaper)
#include "tst_changingpaper.moc"
