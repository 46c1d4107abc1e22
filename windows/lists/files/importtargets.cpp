#include <QRegularExpression>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/texts/names.h"
#include "rules/records/students.h"
#include "system/search.h"
#include "windows/lists/files/importtable.h"

namespace lists {

namespace {

using grid::Cell, grid::RowName;

constexpr char kAbsent[] = "không có trong danh sách";

Target leftOut(const QString& why) { return {.kind = Target::LeftOut, .why = why}; }

/// However people space it.
QString classForm(const QString& text) {
  static const QRegularExpression signs("\\W");
  return sys::plainLetters(text).remove(signs);
}

class Finder : ImportedTable {
 public:
  Finder(const QList<QStringList>& rows, const ColumnChoice& chosen, const grid::Grid& list, bool firstIsCode,
         int from, const QString& listedClass);
  Targets find();

 private:
  // --- Whose they are ---
  void notePlaces();
  bool isOtherName(const Named& named) const;
  Target ownerOf(qsizetype row) const;
  bool hasOtherNumbers(int listed, qsizetype row) const;
  QString codeOf(int listed) const;
  Target newOrAbsent(qsizetype row, const QList<Clue>& clues) const;
  Target oneOf(QList<int> rows, qsizetype row, bool byName) const;
  bool saySame(qsizetype one, qsizetype other) const;
  void leaveContradictions(QList<Target>& targets) const;
  qsizetype classColumn() const;
  QString classInTitle(qsizetype row, const QSet<QString>& own) const;
  QStringList classes(const QSet<QString>& own) const;
  void leaveOtherClasses(Targets& targets) const;
  void noteStudents(QList<Target>& targets) const;

  // --- By their place ---
  QList<int> placesFrom(int first) const;
  QList<int> byNumber(const QList<qsizetype>& rows, const QList<int>& places) const;
  QList<qsizetype> linesByPlace() const;
  QString weighWordAbove(QList<qsizetype>& rows, qsizetype places);
  QString weighPlaces(const QList<qsizetype>& rows, qsizetype places) const;
  bool mayNameOthers(const QList<qsizetype>& rows) const;
  Targets byPlace();

  Targets decide();
  QSet<qsizetype> unusedColumns(const QList<Target>& targets) const;

  const int from_;
  const QString& listedClass_;
  const bool persons_, typesCodes_;
  QHash<qsizetype, int> places_;  ///< of the records, when each may be that of the row at its place
};

Finder::Finder(const QList<QStringList>& rows, const ColumnChoice& chosen, const grid::Grid& list,
               bool firstIsCode, int from, const QString& listedClass)
    : ImportedTable(rows, chosen, list, firstIsCode),
      from_(from),
      listedClass_(listedClass),
      persons_(takesPersons(list)),
      typesCodes_(hasColumn(list, [](const auto& column) { return column.names == RowName::Typed; })) {}

// --- Whose they are --------------------------------------------------------------------------------------

/// Namesakes are told apart by their places where all others stand in theirs.
void Finder::notePlaces() {
  const QList<int> places = placesFrom(1);
  for (qsizetype row = 0; row < rows_.size(); ++row) {
    if (lines_[row] != Line::Record) continue;
    const Named& named = named_[row];
    const int place = places.value(places_.size());
    if (!(named.byCode.isEmpty() ? named.byName : named.byCode).contains(place)) return places_.clear();
    places_[row] = place;
  }
  if (places_.size() < places.size()) places_.clear();
}

/// Units of two majors may have one name. What isn't stored yet is still being corrected.
bool Finder::hasOtherNumbers(int listed, qsizetype row) const {
  const bool isStored = list_.rowId(listed) != 0 || !list_.rowKey(listed).isEmpty();
  return isStored && std::ranges::any_of(feeds_, [&](const Feed& feed) {
           const QString text = cell(row, feed.from);
           return list_.columnAt(feed.to).kind == Cell::Number && !text.isEmpty() &&
                  !list_.text(listed, feed.to).isEmpty() && !list_.hasValue(listed, feed.to, text);
         });
}

QString Finder::codeOf(int listed) const {
  for (int column = 1; column <= list_.columnCount(); ++column)
    if (const QString code = list_.text(listed, column); isCode(list_.columnAt(column)) && !code.isEmpty())
      return code;
  return rowName(list_, listed);
}

/// Whoever isn't here may be entered with this line.
Target Finder::newOrAbsent(qsizetype row, const QList<Clue>& clues) const {
  static const QRegularExpression noPerson("[\\d:]");
  const QString text = textOf(row, clues);
  const bool isNew =
      isFed(clues) && !text.isEmpty() &&
      (persons_ ? !noPerson.match(text).hasMatch() : filledCells(row) > 1 || width_ <= 1 || isNumbered(row));
  return isNew ? Target{.kind = Target::New} : leftOut(kAbsent);
}

/// A code tells whose a line is, unless the name beside it is somebody else's. Exams number their candidates
/// alike, so that beside a number it must be the row's own, or what may stand for it.
bool Finder::isOtherName(const Named& named) const {
  if (named.name.isEmpty() || !isNameOfPerson(clues_.names[0].index.column())) return false;
  const auto isNumber = [](const Clue& clue) { return clue.index.column().names == RowName::Number; };
  const auto isNamed = [&](int one) {
    return named.byName.contains(one) ||
           sys::mayStandFor(named.name, list_.text(one, clues_.names[0].index.columnNumber()));
  };
  return (!named.byName.isEmpty() || std::ranges::all_of(clues_.codes, isNumber)) &&
         std::ranges::none_of(named.byCode, isNamed);
}

Target Finder::ownerOf(qsizetype row) const {
  if (headings_.otherTable >= 0 && row > headings_.otherTable)
    return leftOut("bảng dưới có cột khác, hãy chép riêng");
  const Named& named = named_[row];
  if (named.contradicts) return leftOut("hai mã của hai dòng khác nhau");
  if (!named.byCode.isEmpty())
    return isOtherName(named) ? leftOut("mã và họ tên là của hai người") : oneOf(named.byCode, row, false);
  QList<int> namesakes = named.byName;
  namesakes.removeIf([&](int one) { return isBornAlike(one, row) == false; });
  // His name or birth date may have been corrected, unless the name is somebody else's.
  const auto hasNumber = [&](int one) { return named.byNumber.contains(one); };
  if (!named.byNumber.isEmpty() && (namesakes.isEmpty() || std::ranges::any_of(named.byName, hasNumber)))
    return oneOf(named.byNumber, row, false);
  if (!named.code.isEmpty())
    return typesCodes_ ? newOrAbsent(row, clues_.codes) : leftOut("mã không có trong danh sách");
  if (named.name.isEmpty()) return hasValue(row) ? leftOut("không có mã hay tên") : remark(row);
  if (typesCodes_) namesakes.removeIf([&](int one) { return hasOtherNumbers(one, row); });
  if (!namesakes.isEmpty()) return oneOf(namesakes, row, true);
  if (!named.byName.isEmpty() && (persons_ || typesCodes_) && isFed(clues_.names))
    return {.kind = Target::New,
            .why = QString("mới, khác %1 của ").arg(persons_ ? "ngày sinh" : "số liệu") +
                   codeOf(named.byName[0])};
  const bool takesNames = persons_ || (typesCodes_ && clues_.codes.isEmpty());
  return takesNames ? newOrAbsent(row, clues_.names) : leftOut(kAbsent);
}

/// Of several with one name, or with one code.
Target Finder::oneOf(QList<int> rows, qsizetype row, bool byName) const {
  // Another class's list may share a name with this one.
  const bool needsDate = byName && !clues_.names[0].isSure && isNameOfPerson(clues_.names[0].index.column());
  if (needsDate || rows.size() > 1) {
    const auto isSure = [&](int one) { return isBornAlike(one, row) == true; };
    const bool anySure = std::ranges::any_of(rows, isSure);
    if (anySure) rows.removeIf([&](int one) { return !isSure(one); });
    if (needsDate && !anySure) return leftOut("chỉ trùng họ tên, cần có ngày sinh");
  }
  if (const int place = places_.value(row); rows.size() > 1 && rows.contains(place)) rows = {place};
  if (rows.size() > 1) return leftOut("có nhiều dòng cùng tên trong danh sách");
  return {.kind = Target::Row, .row = rows[0], .byName = byName};
}

bool Finder::saySame(qsizetype one, qsizetype other) const {
  return std::ranges::all_of(feeds_, [&](const Feed& feed) {
    return NameMatchKey(fedText(rows_[one], feed)) == NameMatchKey(fedText(rows_[other], feed));
  });
}

void Finder::leaveContradictions(QList<Target>& targets) const {
  QHash<QString, QList<qsizetype>> linesOf;
  for (qsizetype row = 0; row < targets.size(); ++row) {
    const Named& named = named_[row];
    if (targets[row].kind == Target::Row)
      linesOf[QString::number(targets[row].row)] += row;
    else if (targets[row].kind == Target::New)
      linesOf['+' + nameForm(named.code.isEmpty() ? named.name + '\t' + textOf(row, clues_.births)
                                                  : named.code)] += row;
  }
  const QString why =
      QString("hai dòng khác nhau của một ") + (hasColumn(list_, isNameOfPerson) ? "người" : "mã");
  for (const QList<qsizetype>& lines : std::as_const(linesOf)) {
    if (lines.size() == 1) continue;
    const bool agree = std::ranges::all_of(lines, [&](qsizetype line) { return saySame(lines[0], line); });
    for (const qsizetype line : agree ? lines.mid(1) : lines)
      targets[line] = agree ? Target{.kind = Target::Remark, .why = "lặp lại dòng trên"} : leftOut(why);
  }
}

/// Lists of marks have no such column, but those of a whole cohort do.
qsizetype Finder::classColumn() const {
  const auto feed = std::ranges::find_if(feeds_, [&](auto& one) { return isClass(list_.columnAt(one.to)); });
  if (feed != feeds_.end()) return feed->from;
  return hasColumn(list_, isClass) ? -1 : headings_.classes;
}

/// "Danh sách lớp: Điện 1", "Nghề: Điện Lớp: Điện 1 - Sĩ số: 35" and "Lớp: Điện 1 (tiếp)" name the class
/// "Điện 1". "Lớp: Điện 1-B" names another one, and "Sĩ số lớp: 35" none.
QString Finder::classInTitle(qsizetype row, const QSet<QString>& own) const {
  static const QRegularExpression title("(?:^(?:(?:tên|danh sách.*) )?|(?<!\\p{L})(?-i:(?=L)))lớp ?: ?(.*)$",
                                        QRegularExpression::CaseInsensitiveOption),
      end(" ?[(,;]| [-–]|$"), further(" ?\\(.*$|( [-–]|[,;])? \\p{Lu}\\p{L}*( \\p{Ll}+)*:.*$");
  for (qsizetype column = 0; column < rows_[row].size(); ++column) {
    const QRegularExpressionMatch match = title.match(cell(row, column));
    if (!match.hasMatch()) continue;
    QString name = match.captured(1);
    while (name.isEmpty() && ++column < rows_[row].size()) name = cell(row, column);
    for (const QRegularExpressionMatch& part : end.globalMatch(name))
      if (const QString whole = name.first(part.capturedStart()); own.contains(classForm(whole)))
        return whole;
    return name.remove(further);
  }
  return {};
}

/// Of each record. Merged cells hold for the lines below, and so do titles where no column tells.
QStringList Finder::classes(const QSet<QString>& own) const {
  const qsizetype column = classColumn();
  QStringList classes(rows_.size());
  QString last;
  for (qsizetype row = 0; row < rows_.size(); ++row) {
    const bool isRecord = lines_[row] == Line::Record;
    const QString text = column < 0 ? classInTitle(row, own) : isRecord ? cell(row, column) : QString();
    if (!text.isEmpty()) last = text;
    if (isRecord) classes[row] = last;
  }
  return classes;
}

/// Whoever would be new, or has only the name of somebody here, belongs into his own class. One that all
/// lines name may be this one by another name; most files have one in their title.
void Finder::leaveOtherClasses(Targets& targets) const {
  QSet<QString> own{classForm(listedClass_)}, named;
  for (int row = 1; row <= list_.rowCount(); ++row) own += classForm(list_.text(row, "lop"));
  own.remove({});
  const QStringList classes = this->classes(own);
  for (const QString& name : classes) named += classForm(name);
  named.remove({});
  if (own.isEmpty() || named.size() < (classColumn() < 0 ? 2 : 1)) return;
  const bool isOneOther = named.size() == 1 && !own.contains(*named.begin());
  for (qsizetype row = 0; row < rows_.size(); ++row) {
    const Target& target = targets.lines[row];
    const bool isNamesake = target.byName && isBornAlike(target.row, row) != true;
    if ((target.kind != Target::New && !isNamesake) || own.contains(classForm(classes[row]))) continue;
    if (isOneOther) {
      targets.doubts = {
          QString("Các dòng đều ghi lớp \"%1\". Chỉ cập nhật nếu đó là lớp này.").arg(classes[row])};
      continue;
    }
    targets.lines[row] = leftOut(classes[row].isEmpty() ? "không ghi lớp" : "lớp khác: " + classes[row]);
    if (!named.intersects(own))
      targets.doubts = {
          "Bảng chỉ ghi tên những lớp khác. Nếu lớp này có tên khác trong bảng, hãy chép riêng phần của "
          "lớp."};
  }
}

/// The file may be older than somebody's move to a class or another group: he would be entered once more.
void Finder::noteStudents(QList<Target>& targets) const {
  if (!persons_ || list_.column("soHS") == 0) return;  // staff have no file numbers
  const auto number = std::ranges::find_if(
      feeds_, [&](const Feed& feed) { return isStudentNumber(list_.columnAt(feed.to)); });
  QStringList names;
  QHash<QString, QList<qsizetype>> newcomers;
  for (qsizetype row = 0; row < targets.size(); ++row)
    if (const QString& name = named_[row].name; targets[row].kind == Target::New) {
      names += name;
      newcomers[NameMatchKey(name)] += row;
    }
  QSet<QString> groups;
  for (int row = 1; row <= list_.rowCount(); ++row) groups += list_.rowKey(row).left(kClassCode);
  groups.remove({});
  for (const records::MovedOn& student : records::movedOn(names, groups.values()))
    for (const qsizetype row : newcomers.value(NameMatchKey(student.name))) {
      // A year will do, but no name alone: in a school of 3,000 every fourth newcomer has a namesake.
      const QString born = textOf(row, clues_.births);
      const bool mayBeBornAlike = !born.isEmpty() && isSameBirthDate(student.birthDate, born) != false;
      const bool hasNumber = number != feeds_.end() && !student.number.isEmpty() &&
                             personCodeForm(fedText(rows_[row], *number)) == personCodeForm(student.number);
      if (mayBeBornAlike || hasNumber)
        targets[row].why = (isApplicant(student.code) ? "mới, đã chuyển sang nhóm " : "mới, đang học lớp ") +
                           GetLopHPInfo(student.code.left(kClassCode));
    }
}

// --- By their place --------------------------------------------------------------------------------------

QList<int> Finder::placesFrom(int first) const {
  QList<int> places;
  for (int row = std::max(1, first); row <= list_.rowCount(); ++row)
    if (list_.isRowVisible(row) && !aside_.contains(row)) places += row;
  return places;
}

/// By the running numbers, which tell who is missing; nothing when they are those of another list.
QList<int> Finder::byNumber(const QList<qsizetype>& rows, const QList<int>& places) const {
  QHash<int, int> numbered;
  for (const int place : places) numbered[int(numbered.size()) + 1] = place;
  QList<int> found;
  for (const qsizetype row : rows) found += numbered.value(cell(row, clues_.numbers).toInt());
  const QSet<int> apart(found.begin(), found.end());
  return apart.size() == rows.size() && !apart.contains(0) ? found : QList<int>();
}

/// Whether an unchosen column has another text in each line, as those of names and codes do.
bool Finder::mayNameOthers(const QList<qsizetype>& rows) const {
  static const QRegularExpression name("^(?:\\p{L}+(?: \\p{L}+)+|(?=.*\\d)[\\p{L}\\d]{3,})$");
  QList<QStringList> lines;
  for (const qsizetype row : rows) lines += rows_[row];
  const auto areNames = [&](const QStringList& texts) {
    const auto isName = [](const QString& text) { return name.match(text).hasMatch(); };
    return 2 * texts.size() >= rows.size() && !texts.isEmpty() &&
           10 * QSet(texts.begin(), texts.end()).size() >= 9 * texts.size() &&
           2 * std::ranges::count_if(texts, isName) >= texts.size();
  };
  const auto isUnchosen = [&](qsizetype column) { return chosen_.value(column).isEmpty(); };
  qsizetype width = 0;
  for (const QStringList& line : std::as_const(lines)) width = std::max(width, line.size());
  for (qsizetype i = 0; i < width; ++i)
    if (isUnchosen(i) && (areNames(textsOf(lines, {i, 0})) ||
                          (i > 0 && isUnchosen(i - 1) && areNames(textsOf(lines, {i - 1, 0, {i}})))))
      return true;
  return false;
}

/// Refuses lines that can't be those of the list's rows, and says what is doubtful about the others.
QString Finder::weighPlaces(const QList<qsizetype>& rows, qsizetype places) const {
  if (rows.size() > places)
    throw Refusal(
        QString("Có %1 dòng dữ liệu cho %2 dòng của danh sách, mà không có mã hay họ tên để biết là của ai.\n"
                "Chép cả cột mã hoặc họ tên, hoặc loại bỏ những dòng thừa.")
            .arg(rows.size())
            .arg(places));
  if (mayNameOthers(rows))
    throw Refusal(
        "Có cột giống mã hay họ tên, nhưng không phải của danh sách này. Hãy chọn cột đó ở dòng 1.");
  const auto filled = std::ranges::count_if(rows, [&](qsizetype row) { return lines_[row] == Line::Record; });
  if (filled == places || from_ > 0) return {};
  return QString("Chỉ có %1 dòng dữ liệu cho %2 dòng của danh sách.").arg(filled).arg(places);
}

/// Blank lines stand for rows without a value, but not those under a title.
QList<qsizetype> Finder::linesByPlace() const {
  const qsizetype first = lines_.indexOf(Line::Record);
  if (first < 0) return {};
  qsizetype top = first;
  while (top > 0 && lines_[top - 1] == Line::Blank) --top;
  QList<qsizetype> rows;
  for (qsizetype row = isFollowing(top) ? top : first; row < rows_.size(); ++row)
    if ((lines_[row] == Line::Record || lines_[row] == Line::Blank) &&
        (clues_.numbers < 0 || isNumbered(row)))
      rows += row;
  while (!rows.isEmpty() && lines_[rows.last()] == Line::Blank) rows.removeLast();
  return rows;
}

/// A word over the first number heads the column, or stands for what the first one hasn't got.
QString Finder::weighWordAbove(QList<qsizetype>& rows, qsizetype places) {
  const qsizetype above = rows[0] - 1;
  if (rows.size() >= places || above < 0 || lines_[above] != Line::Remark) return {};
  const QString word = QString("\"%1\" ở dòng đầu có lẽ là tên cột").arg(rows_[above].join(' ').simplified());
  if (rows.size() + 1 < places) throw Refusal(word + ". Hãy loại bỏ dòng đó, hoặc để trống ô đó.");
  rows.prepend(above);
  lines_[above] = Line::Record;
  return word + '.';
}

Targets Finder::byPlace() {
  QList<qsizetype> rows = linesByPlace();
  QList<int> places = placesFrom(from_);
  Targets targets{.byPlace = true};
  for (qsizetype row = 0; row < rows_.size(); ++row) targets.lines += remark(row);
  if (rows.isEmpty()) return targets;
  if (needsPlaces()) {
    targets.doubts += weighWordAbove(rows, places.size());
    targets.doubts += weighPlaces(rows, places.size());
    targets.doubts.removeAll(QString());
  }
  if (clues_.numbers >= 0)
    if (const QList<int> numbered = byNumber(rows, places); !numbered.isEmpty()) places = numbered;
  for (qsizetype i = 0; i < rows.size(); ++i)
    if (lines_[rows[i]] == Line::Record)
      targets.lines[rows[i]] =
          i < places.size() ? Target{.kind = Target::Row, .row = places[i]} : Target{.kind = Target::New};
  return targets;
}

// ---------------------------------------------------------------------------------------------------------

/// Without those that count the lines or tell whose they are.
QSet<qsizetype> Finder::unusedColumns(const QList<Target>& targets) const {
  QSet<qsizetype> used{clues_.numbers, listedClass_.isEmpty() ? -1 : classColumn(), -1};
  for (const QList<Clue>& clues : {clues_.codes, clues_.studentNumbers, clues_.names, clues_.births})
    for (const Clue& clue : clues)
      used += QSet(clue.feed.more.begin(), clue.feed.more.end()) << clue.feed.from;
  QSet<qsizetype> unused;
  for (qsizetype row = 0; row < rows_.size(); ++row)
    for (qsizetype i = 0; i < rows_[row].size(); ++i)
      if ((targets[row].kind == Target::Row || targets[row].kind == Target::New) &&
          chosen_.value(i).isEmpty() && !used.contains(i) && !cell(row, i).isEmpty())
        unused += i;
  return unused;
}

Targets Finder::find() {
  Targets targets = decide();
  targets.unused = unusedColumns(targets.lines);
  return targets;
}

Targets Finder::decide() {
  if (clues_.nameNobody() && persons_ && from_ == 0)
    throw Refusal(
        "Chưa chọn cột mã hay cột họ tên ở dòng 1, nên không biết là của ai.\n"
        "Để ghi vào hồ sơ đã có: chọn dòng đầu tiên trong danh sách, rồi bỏ dấu chọn ở "
        "\"Copy bỏ qua dòng ẩn, bắt đầu từ dòng 1.\"");
  const auto findsAny = [](const Named& named) {
    return !named.byCode.isEmpty() || !named.byNumber.isEmpty() || !named.byName.isEmpty();
  };
  if (clues_.nameNobody() ||
      (persons_ && from_ > 0 && clues_.codes.isEmpty() && std::ranges::none_of(named_, findsAny)))
    return byPlace();
  notePlaces();
  Targets targets;
  for (qsizetype row = 0; row < rows_.size(); ++row)
    targets.lines += lines_[row] == Line::Record ? ownerOf(row) : remark(row);
  leaveOtherClasses(targets);
  leaveContradictions(targets.lines);
  noteStudents(targets.lines);
  for (qsizetype row = 0; row < rows_.size(); ++row)
    if (const auto& [kind, to, byName, why] = targets.lines[row]; kind == Target::New && !why.isEmpty())
      targets.doubts += named_[row].name + ": " + why;
  return targets;
}

}  // namespace

Targets findTargets(const QList<QStringList>& rows, const ColumnChoice& columns,
                    const grid::Grid& destination, bool firstIsCode, int from, const QString& listedClass) {
  return Finder(rows, columns, destination, firstIsCode, from, listedClass).find();
}

}  // namespace lists
