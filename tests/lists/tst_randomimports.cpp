#include <QRandomGenerator>
#include <QTest>

#include "rules/common/messages.h"
#include "rules/common/texts/texts.h"
#include "windows/lists/files/clipimport.h"

using namespace lists;

namespace {

using Texts = std::initializer_list<const char*>;

class Dice {
 public:
  explicit Dice(int seed) : random_(quint32(seed)) {}
  bool chance(int percent) { return from(1, 100) <= percent; }
  int from(int least, int most) { return random_.bounded(least, most + 1); }
  QString anyOf(Texts texts) { return texts.begin()[from(0, int(texts.size()) - 1)]; }
  void shuffle(QList<int>& list) {
    for (int i = int(list.size()) - 1; i > 0; --i) list.swapItemsAt(i, from(0, i));
  }

 private:
  QRandomGenerator random_;
};

struct Person {
  QString code, name;
  QDate born;
  QString value;  ///< his mark or telephone in the file
};

/// What an import did with the values of a file.
struct Outcome {
  QStringList faults;
  int values = 0, told = 0;  ///< all of them, and those left out with a reason
};

/// A list of people, and a file about some of them and others as schools write it: with or without headings,
/// codes, birth dates, titles, sums and signatures, in any order. Whoever makes both knows whose each line
/// is.
class Import {
 public:
  Import(int seed, bool takesPeople);
  /// Does what the import window does, where the user chooses columns that nothing else tells.
  Outcome run();
  QString file() const;

 private:
  enum Part { Number, Code, Name, Family, Given, Born, Sex, Class, Address, Friend, OtherMark, Value };
  struct Heading {
    Part part;
    QString caption;
  };
  static constexpr int kNobody = -1;

  QString newName();
  Person newPerson(int number, bool isListed);
  void fillList();
  void chooseParts();
  void writeFile();
  void addLine(const QStringList& line, int owner = kNobody) { lines_.append({line, owner}); }
  /// No record: a group, a sum or a signature.
  void addRemark(const QString& number, const QString& name, const QString& value = {});
  QString textOf(const Person& one, Part part, int number) const;
  bool has(Part part) const {
    return std::ranges::any_of(parts_, [&](auto& heading) { return heading.part == part; });
  }
  bool namesPeople() const { return has(Code) || has(Name) || has(Family); }
  bool holds(int row, const QString& value) const;
  Outcome outcome(const Targets& targets) const;

  Dice dice_;
  const bool takesPeople_, hasNamesakes_, hasShortCodes_, hasHeadings_;
  const int nameForm_, dateForm_;
  const char* const valueKey_;
  QStringList names_;
  QSet<QString> plainNames_;
  QList<Person> people_;  ///< first those of the list, in its order
  int listed_ = 0;
  QStringList births_;  ///< as the list has them
  grid::Grid list_;
  QList<Heading> parts_;
  QList<std::pair<QStringList, int>> lines_;  ///< with their owners' places among the people
};

Import::Import(int seed, bool takesPeople)
    : dice_(seed),
      takesPeople_(takesPeople),
      hasNamesakes_(dice_.chance(30)),
      hasShortCodes_(!takesPeople && dice_.chance(15)),
      hasHeadings_(dice_.chance(75)),
      nameForm_(dice_.from(0, 8)),
      dateForm_(dice_.from(0, 8)),
      valueKey_(takesPeople ? "Mobile" : "D1") {
  listed_ = dice_.chance(30) ? dice_.from(takesPeople ? 0 : 3, 6) : dice_.from(7, 35);
  for (int i = 1; i <= listed_; ++i) people_ += newPerson(i, true);
  chooseParts();
  const int others = takesPeople ? dice_.from(1, 12) : dice_.chance(25) ? dice_.from(1, 4) : 0;
  for (int i = 1; i <= others && namesPeople(); ++i) people_ += newPerson(i, false);
  fillList();
  writeFile();
}

QString Import::newName() {
  const QString family = dice_.anyOf({"Nguyễn", "Trần", "Lê", "Phạm", "Hoàng", "Võ", "Đặng", "Bùi"});
  const QString middle = dice_.anyOf({"Văn", "Thị", "Thị Kim", "Minh", "Gia", "Thanh", "Ngọc", ""});
  const QString given = dice_.anyOf({"An", "Anh", "Ánh", "Bình", "Cường", "Hân", "Hoà", "Hương", "Khoa",
                                     "Lan", "Mai", "Nam", "Quỳnh", "Thủy", "Tú", "Yến"});
  return (family + ' ' + middle + ' ' + given).simplified();
}

/// Names differ even without their accents, unless the file has birth dates. Newcomers have no code yet.
Person Import::newPerson(int number, bool isListed) {
  const int others = isListed ? 0 : 40;
  const QString code = takesPeople_ && !isListed ? QString()
                       : hasShortCodes_          ? QString::number(number + others).rightJustified(3, '0')
                                                 : QString("1010123A2%1").arg(100 + number + others);
  QString name = newName();
  if (hasNamesakes_ && !names_.isEmpty() && dice_.chance(10))
    name = names_[dice_.from(0, int(names_.size()) - 1)];
  else
    while (plainNames_.contains(StripAccents(name).toLower())) name = newName();
  names_ += name;
  plainNames_ += StripAccents(name).toLower();
  const int year = dice_.from(2003, 2007), day = dice_.chance(5) ? 1 : dice_.from(1, 360);
  const QString value =
      takesPeople_
          ? QString("09%1 %2 %3").arg(dice_.from(10, 99)).arg(dice_.from(100, 999)).arg(dice_.from(100, 999))
          : QString::number(dice_.from(0, 100) / 10.0);
  return {code, name, QDate(year, 1, 1).addDays(day - 1), value};
}

void Import::fillList() {
  using grid::Cell, grid::Column, grid::RowName;
  Column code{"mahs", "Mã HS", 90}, name{"Hoten", "Họ và Tên", 90}, born{"ngaySinh", "Ngày sinh", 90};
  code.names = takesPeople_ ? RowName::Given : RowName::Code;
  code.hidden = dice_.chance(10);
  name.names = RowName::Title;
  code.locked = name.locked = born.locked = !takesPeople_;
  const Column value{valueKey_, takesPeople_ ? "Điện thoại" : "Điểm", 90,
                     takesPeople_ ? Cell::Text : Cell::Number};
  list_.setColumns(std::vector<Column>{{"~tt", "TT", 30, Cell::RowNumber}, code, name, born, value});
  for (int i = 0; i < listed_; ++i) {
    const Person& one = people_[i];
    const bool isVague = !hasNamesakes_ && dice_.chance(5);
    const int row = list_.addRow(one.code);
    list_.setText(row, "mahs", one.code);
    list_.setText(row, "Hoten", one.name);
    births_ += one.born.toString(isVague ? "yyyy" : "dd/MM/yyyy");
    list_.setText(row, "ngaySinh", births_.last());
  }
  list_.numberRows();
}

void Import::chooseParts() {
  const auto add = [&](int percent, Part part, Texts captions) {
    if (dice_.chance(percent)) parts_.append({part, dice_.anyOf(captions)});
  };
  add(60, Number, {"STT", "TT", "Số TT"});
  if (takesPeople_ || dice_.chance(90)) {
    add(takesPeople_ ? 25 : 55, Code, {"Mã HS", "Mã số", "Mã sinh viên"});
    if (takesPeople_ || !has(Code) || dice_.chance(70)) {
      add(15, Family, {"Họ và tên", "Họ đệm"});
      add(100, has(Family) ? Given : Name, {"Tên học sinh", "Họ tên"});
      if (has(Family)) parts_.last().caption = "Tên";
      add(hasNamesakes_ ? 100 : 60, Born, {"Ngày sinh"});
    }
  }
  add(takesPeople_ ? 70 : 10, Sex, {"Giới tính", "Phái"});
  add(20, Class, {"Lớp"});
  add(takesPeople_ ? 70 : 0, Address, {"Địa chỉ"});
  add(hasHeadings_ && (has(Name) || has(Family)) ? 15 : 0, Friend, {"Cùng cặp với", "Người giới thiệu"});
  add(takesPeople_ ? 0 : 25, OtherMark, {"HS1", "Chuyên cần"});
  parts_.append({Value, takesPeople_ ? "Điện thoại" : dice_.anyOf({"Điểm", "Kết quả", "Thi lần 1"})});
}

QString Import::textOf(const Person& one, Part part, int number) const {
  const QString names[] = {one.name.toUpper(), StripAccents(one.name).toUpper(), StripAccents(one.name),
                           QString(one.name).replace("oà", "òa").replace(' ', "  ")};
  const QString name = nameForm_ < 4 ? names[nameForm_] : one.name;
  const char* const dates[] = {"d/M/yyyy", "dd.MM.yy", "yyyy-MM-dd", "M/d/yyyy"};
  switch (part) {
    case Number:
      return QString::number(number);
    case Code:
      return hasShortCodes_ && dateForm_ % 2 ? QString::number(one.code.toInt()) : one.code;
    case Name:
      return name;
    case Family:
      return name.simplified().section(' ', 0, -2);
    case Given:
      return name.simplified().section(' ', -1);
    case Born:
      return one.born.toString(dateForm_ < 4 ? dates[dateForm_] : "dd/MM/yyyy");
    case Sex:
      return one.born.day() % 2 ? "Nam" : "Nữ";
    case Class:
      return "23A2";
    case Address:
      return QString("Số %1, Quận %2").arg(one.born.dayOfYear()).arg(one.born.month());
    case Friend:
      return listed_ > 0 ? people_[(number * 7) % listed_].name : QString();
    case OtherMark:
      return QString::number((number * 7 + nameForm_) % 11);
    case Value:
      return takesPeople_ || dateForm_ % 2 ? one.value : QString(one.value).replace('.', ',');
  }
  return {};
}

void Import::addRemark(const QString& number, const QString& name, const QString& value) {
  QStringList line;
  for (const Heading& heading : parts_)
    line += heading.part == Number                           ? number
            : heading.part == Name || heading.part == Family ? name
            : heading.part == Value                          ? value
                                                             : QString();
  addLine(line);
}

void Import::writeFile() {
  QList<int> owners;
  const int missing = dice_.chance(50) ? 0 : takesPeople_ ? 60 : 15;
  for (int i = 0; i < people_.size(); ++i)
    if (i >= listed_ || !dice_.chance(missing)) owners += i;
  if (const int order = namesPeople() ? dice_.from(0, 3) : 0; order == 1)
    std::ranges::reverse(owners);
  else if (order == 2)
    dice_.shuffle(owners);
  else if (order == 3)
    std::ranges::stable_sort(owners, {}, [&](int i) { return people_[i].name.section(' ', -1); });
  if (owners.isEmpty()) return;
  if (namesPeople() && dice_.chance(4)) owners += owners[0];

  if (dice_.chance(25))
    for (const char* title : {"TRƯỜNG CAO ĐẲNG", "", "BẢNG ĐIỂM", "Học kỳ: 1", ""}) addLine({title});
  QStringList captions;
  for (const Heading& heading : parts_) captions += heading.caption;
  if (hasHeadings_) addLine(captions);
  const bool hasGroups = namesPeople() && dice_.chance(10), hasGaps = namesPeople() && dice_.chance(8),
             hasPages = namesPeople() && hasHeadings_ && dice_.chance(8);
  for (int number = 1; number <= owners.size(); ++number) {
    if (hasGroups && number % 8 == 1) addRemark("Tổ", {});
    if (hasGroups && number % 8 == 0) addRemark("TB", {}, takesPeople_ ? "" : "5.5");
    if (hasGaps && dice_.chance(10)) addLine({});
    if (hasPages && number % 10 == 0) addLine(captions);
    const int owner = owners[number - 1];
    QStringList line;
    for (const Heading& heading : parts_) line += textOf(people_[owner], heading.part, number);
    if (!takesPeople_ && dice_.chance(4)) line.last() = dice_.anyOf({"vắng", "học lại", ""});
    addLine(line, owner);
  }
  if (!namesPeople() && owners.size() < listed_) return;  // nobody could tell an average from the last mark
  if (dice_.chance(30)) {
    if (dice_.chance(70)) addLine({});
    addRemark({}, QString("Tổng số: %1").arg(owners.size()), takesPeople_ ? "" : dice_.anyOf({"", "6.5"}));
  }
  if (dice_.chance(30)) {
    addLine({});
    addRemark({}, "Người lập", dice_.anyOf({"Trưởng khoa", ""}));
    addLine({});
    addRemark({}, newPerson(0, false).name, dice_.anyOf({"Lê Thị Hằng", ""}));
  }
}

Outcome Import::run() {
  QList<QStringList> rows;
  for (const auto& [line, owner] : std::as_const(lines_)) rows += line;
  turnDates(rows);
  ColumnChoice columns = findHeadings(rows, list_).columns;
  columns.resize(parts_.size());
  columns = withOwners(rows, columns, list_);
  for (qsizetype i = 0; i < parts_.size(); ++i) {
    const Part part = parts_[i].part;
    if (!columns[i].isEmpty()) continue;
    if (part == Value) columns[i] = valueKey_;
    if (takesPeople_ && (part == Name || part == Family || part == Given)) columns[i] = "Hoten";
    if (takesPeople_ && part == Born) columns[i] = "ngaySinh";
  }
  try {
    const Targets targets = findTargets(rows, columns, list_, false, 0);
    const bool turnsDates = !lossesOf(rows, columns, list_, targets).turnedDates.isEmpty();
    if (!targets.doubts.isEmpty() || turnsDates) return {};  // Return says no
    importRows(rows, columns, list_, targets);
    return outcome(targets);
  } catch (const Refusal&) {
    return {};
  }
}

bool Import::holds(int row, const QString& value) const {
  const QString own = list_.text(row, valueKey_);
  if (takesPeople_) return own == value;
  return !own.isEmpty() && own.toDouble() == QString(value).replace(',', '.').toDouble();
}

Outcome Import::outcome(const Targets& targets) const {
  Outcome outcome;
  QSet<int> right;
  qsizetype place = -1;
  for (const auto& [line, owner] : lines_) {
    ++place;
    if (owner == kNobody || line.last().isEmpty() || !line.last()[0].isDigit()) continue;
    ++outcome.values;
    int row = owner < listed_ ? owner + 1 : list_.rowCount();
    while (row > listed_ && !holds(row, line.last())) --row;
    if ((owner < listed_ || row > listed_) && holds(row, line.last()))
      right += row;
    else if (targets.lines[place].kind == Target::LeftOut)
      ++outcome.told;
    else
      outcome.faults += "dropped untold: " + line.join('|');
  }
  for (int row = 1; row <= list_.rowCount(); ++row) {
    const QString name = list_.text(row, "Hoten"), value = list_.text(row, valueKey_);
    if (!right.contains(row) && (row > listed_ || !value.isEmpty()))
      outcome.faults += QString("not his: %1 %2").arg(name, value);
    if (row > listed_) continue;
    if (name != people_[row - 1].name) outcome.faults += "renamed: " + name;
    const QString born = list_.text(row, "ngaySinh"), &before = births_[row - 1];
    if (born != before && before.size() > 4) outcome.faults += QString("born anew: %1 %2").arg(name, born);
  }
  return outcome;
}

QString Import::file() const {
  QString text;
  for (const auto& [line, owner] : lines_) text += line.join('|') + '\n';
  return text;
}

}  // namespace

class RandomImports : public QObject {
  Q_OBJECT

 private slots:
  void valuesFindTheirOwnerOrAreTold_data() {
    QTest::addColumn<bool>("takesPeople");
    QTest::newRow("marks") << false;
    QTest::newRow("people") << true;
  }
  /// A few files can be read in two ways, such as signatures that fill both columns. More of them are tried
  /// with VELMORAN_FILES=10000.
  void valuesFindTheirOwnerOrAreTold() {
    QFETCH(bool, takesPeople);
    const int files = qEnvironmentVariable("VELMORAN_FILES", "1000").toInt();
    int faulty = 0, values = 0, told = 0;
    for (int seed = 1; seed <= files; ++seed) {
      Import import(seed, takesPeople);
      const Outcome outcome = import.run();
      values += outcome.values;
      told += outcome.told;
      if (outcome.faults.isEmpty()) continue;
      ++faulty;
      qInfo().noquote() << "File" << seed << outcome.faults.mid(0, 5).join("; ") << '\n' + import.file();
    }
    qInfo("%d of %d files are wrong, %d of %d values were left out", faulty, files, told, values);
    QVERIFY(500 * faulty <= files);
    QVERIFY(20 * told < values);
  }
};

QTEST_MAIN(RandomImports)
#include "tst_randomimports.moc"
