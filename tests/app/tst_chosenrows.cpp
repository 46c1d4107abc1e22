#include "grid/listing.h"
#include "tests/support/everywindow.h"

// Somebody has chosen a row, and a colleague deletes it. Each tool that works on one row then reaches nobody
// else: at once, after the list was read anew, and after it was saved.
// One window alone: tst_chosenrows everyTool:ql_sv

using namespace sweeping;

namespace {

/// What a colleague may delete, by the column that names it.
const std::pair<const char*, const char*> kRecordsOf[] = {
    {"udeHoSoSV", "mahs"},        {"udeHosoGV", "mahs"},      {"udeLop", "Malop"},
    {"udeLopHocPhan", "malopHP"}, {"udeDonvi", "madv"},       {"udeNganh", "manganh"},
    {"udeHocPhan", "mahp"},       {"udePhongHoc", "maPhong"}, {"udeTieuthuc", "ma"},
};

bool isRecord(const QString& code) {
  return !code.isEmpty() && std::ranges::any_of(kRecordsOf, [&](const auto& record) {
    return db().value(QString("select count(*) from %1 where %2 = ?").arg(record.first, record.second),
                      {code})
               .integer() > 0;
  });
}

/// Who stands in the rows of a list: those in one of them, and all others.
struct People {
  QString chosen;
  QSet<QString> others;
};

People peopleIn(const grid::Grid& list, int row) {
  const auto named = [&](const std::function<QString(int)>& codeOf) {
    People people{codeOf(row).trimmed(), {}};
    for (int other = 1; other <= list.rowCount(); ++other) people.others += codeOf(other).trimmed();
    people.others -= {people.chosen, QString()};
    return people;
  };
  if (isRecord(list.rowKey(row))) return named([&](int other) { return list.rowKey(other); });
  for (int column = 1; column <= list.columnCount(); ++column)
    if (isRecord(list.text(row, column).trimmed()))
      return named([&](int other) { return list.text(other, column); });
  return {};
}

}  // namespace

class ChosenRows : public QObject, EveryWindow {
  Q_OBJECT
 private slots:
  void initTestCase() {  // who has paid can't be deleted
    changeSchool({"delete from udeChiTietHP", "delete from udeHocPhi"});
  }
  void everyTool_data() { addCommands(); }
  void everyTool();

 private:
  People choose();
  void deleteElsewhere(const QString& code);
  void give(const QString& key);
  enum class Chosen : bool { Stays, IsDeleted };
  QSet<QString> touched(const QString& tool, Chosen chosen, const QString& first = {});
  QSet<QString> changed(const QSet<QString>& codes);

  People people_;
  QStringList given_;  ///< who was handed to another window
  const sql::Login school_{sql::kEmbeddedServer, folder_.filePath("shared.db")};
  std::unique_ptr<sql::Connection> colleague_;
  QHash<QString, qint64> writes_;
};

/// Makes a row in the middle of each list the current one; gives whose it is, where that is known.
People ChosenRows::choose() {
  People people;
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(openWindows(*main_).value(0))) {
    if (!list || !list->isVisible()) continue;
    QList<int> rows = grid::shownRows(*list);
    rows.removeIf([&](int row) { return isHeadingRow(*list, row) || list->isRowAside(row); });
    if (rows.size() < 3) continue;
    const int row = rows[rows.size() / 2];
    list->setCurrentCell(row, 2);
    if (list && people.chosen.isEmpty()) people = peopleIn(*list, row);
  }
  return people;
}

void ChosenRows::deleteElsewhere(const QString& code) {
  for (const QString& table : colleague_->tables()) {
    if (table.startsWith('v', Qt::CaseInsensitive)) continue;
    for (const sql::ColumnInfo& column : colleague_->columns(table))
      if (column.type == "nvarchar")
        colleague_->exec("delete from " + colleague_->table(table) + " where [" + column.name + "] = ?",
                         {code});
  }
  colleague_->exec("insert into udeGiamSat (NoiDung) values (N'Xóa')");
}

void ChosenRows::give(const QString& key) {
  bool given = false;
  eachTool(openWindows(*main_).value(0), [&](ui::CommandBar& bar, const ui::Tool& tool) {
    if (tool.key == key && !std::exchange(given, true)) emit bar.triggered(tool);
  });
}

/// Those in whose rows something was stored.
QSet<QString> ChosenRows::changed(const QSet<QString>& codes) {
  QSet<QString> found;
  std::unique_ptr<sql::Connection> before;
  for (const QString& table : db().tables()) {
    if (db().lastWrite(table) == writes_.value(table) || kRecords.contains(table.toLower())) continue;
    if (!before) before = sql::Connection::memoryCopyOf(folder_.filePath("chosen.db"));
    const QSet<QString> was = rowsOf(*before, table, codes), is = rowsOf(db(), table, codes);
    for (const QString& row : (was - is) + (is - was))
      for (const QString& value : row.split('|'))
        if (codes.contains(value)) found += value;
  }
  return found;
}

/// Whom of the list the tool reaches behind the first one.
QSet<QString> ChosenRows::touched(const QString& key, Chosen chosen, const QString& first) {
  useConnection(smallSchool());  // lets go of the file
  colleague_.reset();
  for (const char* end : {"", "-wal", "-shm"}) QFile::remove(school_.database + end);
  QFile::copy(folder_.filePath("before.db"), school_.database);
  useConnection(std::make_unique<sql::Connection>(school_));
  logInAs("ADMIN");
  colleague_ = std::make_unique<sql::Connection>(school_);

  const QPointer<QWidget> window = open();
  people_ = choose();
  if (chosen == Chosen::IsDeleted) deleteElsewhere(people_.chosen);
  QFile::remove(folder_.filePath("chosen.db"));
  colleague_->copyTo(folder_.filePath("chosen.db"));
  for (const QString& table : db().tables()) writes_[table] = db().lastWrite(table);
  given_.clear();
  gClipSV.clear();
  gClipGV.clear();
  give(first);
  const QList<QPointer<QWidget>> known = newParts<QWidget>(window);
  give(key);
  confirm(window, known);
  const QSet<QString> all = people_.others + QSet<QString>{people_.chosen};
  const QStringList taken = given_ + gClipSV + gClipGV;
  closeAll();
  return (QSet(taken.begin(), taken.end()) & all) + changed(all);
}

void ChosenRows::everyTool() {
  QFETCH(QString, key);
  begin(key);
  user_->useDialog = [](QDialog& dialog) { confirm(&dialog); };
  runCommand = [this, run = runCommand](const QString& command, const TreeChoice& choice) {
    given_ += choice.students + choice.staff + QStringList{choice.code};
    run(command, choice);
  };
  QStringList tools, before{QString()};  // nothing, or what shows what is stored
  eachTool(open(), [&](ui::CommandBar&, const ui::Tool& tool) {
    if (tool.icon == "refresh" || tool.icon == "save")
      before += tool.key;
    else if (tool.icon != "close" && tool.icon != "up" && tool.icon != "down")  // these change places
      tools += tool.key;
  });
  const bool isList = !choose().chosen.isEmpty();
  closeAll();
  QStringList faults;
  for (const QString& tool : isList ? tools : QStringList()) {
    if (touched(tool, Chosen::Stays) != QSet<QString>{people_.chosen}) continue;
    for (const QString& first : std::as_const(before))
      if (const QSet<QString> others = touched(tool, Chosen::IsDeleted, first) & people_.others;
          !others.isEmpty())
        faults += QString("%1 %2 reaches %3").arg(first, tool, others.values().join(' '));
  }
  useConnection(smallSchool());
  user_->faults = faults;
  end();
}

QTEST_MAIN(ChosenRows)
#include "tst_chosenrows.moc"
