#include <QRegularExpression>

#include "rules/common/messages.h"
#include "rules/common/texts/names.h"
#include "system/search.h"
#include "windows/lists/files/importclues.h"
#include "windows/lists/files/tablenumbers.h"

namespace lists {

namespace {

using grid::Cell, grid::RowName;

constexpr char kAbsent[] = "không có trong danh sách";

bool hasColumn(const grid::Grid& grid, const std::function<bool(const grid::Column&)>& which) {
  for (int column = 1; column <= grid.columnCount(); ++column)
    if (which(grid.columnAt(column))) return true;
  return false;
}

bool hasColumn(const grid::Grid& grid, RowName names) {
  return hasColumn(grid, [names](const grid::Column& column) { return column.names == names; });
}

Target leftOut(const QString& why) { return {.kind = Target::LeftOut, .why = why}; }

class Finder {
 public:
  Finder(const QList<QStringList>& rows, const ColumnChoice& chosen, const grid::Grid& list, bool firstIsCode,
         int from, const QString& listedClass);
  Targets find();

 private:
  enum class Line : quint8 { Blank, Heading, Sum, Remark, Record };
  /// Whom the codes and the name of a line mean in the list.
  struct Named {
    QString code, name;  ///< as the line has them
    QList<int> byCode, byName;
    bool contradicts = false;  ///< two codes are those of two rows
  };

  QString cell(qsizetype row, qsizetype column) const { return rows_[row].value(column).simplified(); }
  QString textOf(qsizetype row, const QList<Clue>& clues) const {
    return clues.isEmpty() ? QString() : fedText(rows_[row], clues[0].feed).simplified();
  }
  bool isFed(const QList<Clue>& clues) const {
    return !clues.isEmpty() &&
           std::ranges::any_of(feeds_, [&](auto& feed) { return feed.to == clues[0].index.columnNumber(); });
  }

  // --- What the lines are ---
  void noteAside();
  void noteWidth();
  QString asideForm(const std::function<QString(const Feed&)>& textOf) const;
  bool isNumbered(qsizetype row) const {
    if (clues_.numbers < 0) return false;
    const QString number = cell(row, clues_.numbers);
    return !number.isEmpty() && number[0].isDigit();
  }
  qsizetype filledCells(qsizetype row) const;
  bool hasValue(qsizetype row) const;
  Named named(qsizetype row) const;
  bool isFollowing(qsizetype row) const {
    return row == 0 || lines_[row - 1] == Line::Heading || lines_[row - 1] == Line::Record;
  }
  bool isSum(qsizetype row) const;
  Line classify(qsizetype row) const;
  void notePeopleBetween();
  Target remark(qsizetype row) const;

  // --- Whose they are ---
  void notePlaces();
  Target ownerOf(qsizetype row) const;
  bool hasOtherNumbers(int listed, qsizetype row) const;
  QString codeOf(int listed) const;
  Target newOrAbsent(qsizetype row, const QList<Clue>& clues) const;
  Target oneOf(QList<int> rows, qsizetype row, bool byName) const;
  std::optional<bool> isBornAlike(int listed, qsizetype row) const;
  bool saySame(qsizetype one, qsizetype other) const;
  void leaveContradictions(QList<Target>& targets) const;
  QStringList classes() const;
  void leaveOtherClasses(Targets& targets) const;

  // --- By their place ---
  /// The list has names or codes, and the lines have none.
  bool needsPlaces() const {
    return clues_.nameNobody() &&
           hasColumn(list_, [](const auto& column) { return column.names != RowName::None; });
  }
  QList<int> placesFrom(int first) const;
  QList<int> byNumber(const QList<qsizetype>& rows, const QList<int>& places) const;
  QList<qsizetype> linesByPlace() const;
  QString weighWordAbove(QList<qsizetype>& rows, qsizetype places);
  QString weighPlaces(const QList<qsizetype>& rows, qsizetype places) const;
  bool mayNameOthers(const QList<qsizetype>& rows) const;
  Targets byPlace();

  Targets decide();
  QList<qsizetype> unusedColumns(const QList<Target>& targets) const;

  const QList<QStringList>& rows_;
  const ColumnChoice& chosen_;
  const grid::Grid& list_;
  const int from_;
  const QString& listedClass_;
  const bool persons_, typesCodes_;
  const QList<Feed> feeds_;
  const QSet<int> aside_;
  const Headings headings_;
  const TableNumbers numbers_;
  Clues clues_;
  QSet<QString> asideForms_;
  qsizetype width_ = 0;  ///< cells that the fullest line has
  QList<Named> named_;
  QList<Line> lines_;
  QHash<qsizetype, int> places_;  ///< of the records, when each may be that of the row at its place
};

Finder::Finder(const QList<QStringList>& rows, const ColumnChoice& chosen, const grid::Grid& list,
               bool firstIsCode, int from, const QString& listedClass)
    : rows_(rows),
      chosen_(chosen),
      list_(list),
      from_(from),
      listedClass_(listedClass),
      persons_(takesPersons(list)),
      typesCodes_(hasColumn(list, RowName::Typed)),
      feeds_(feedsOf(chosen, list)),
      aside_(linesAside(list)),
      headings_(findHeadings(rows, list)),
      numbers_(rows),
      clues_(rows, chosen, list) {
  if (firstIsCode && clues_.codes.isEmpty()) {
    const int first = list.column(chosen.value(0));
    const bool counts = first > 0 && isRunningNumber(list.columnAt(first));
    if (first == 0 || (counts && hasColumn(list, isCode)))
      throw Refusal("Phải chọn cột mã cho cột đầu tiên.");
    if (!counts) clues_.codes += Clue{{0, first}, RowIndex(list, first, aside_), false};
  }
  noteAside();
  noteWidth();
}

// --- What the lines are ----------------------------------------------------------------------------------

/// The same words, and numbers in the same cells; these may have changed since.
QString Finder::asideForm(const std::function<QString(const Feed&)>& textOf) const {
  QStringList parts;
  bool anyWord = false;
  for (const Feed& feed : feeds_) {
    const Cell kind = list_.columnAt(feed.to).kind;
    const QString text = nameForm(textOf(feed));
    if (kind == Cell::Check) continue;
    parts += kind == Cell::Number && !text.isEmpty() ? "0" : text;
    anyWord = anyWord || (kind != Cell::Number && !text.isEmpty());
  }
  return anyWord ? parts.join('\t') : QString();
}

void Finder::noteAside() {
  for (const int row : aside_)
    asideForms_ += asideForm([&](const Feed& feed) { return list_.text(row, feed.to); });
  asideForms_.remove({});
}

void Finder::noteWidth() {
  for (qsizetype row = 0; row < rows_.size(); ++row) width_ = std::max(width_, filledCells(row));
}

/// A running number alone is no content: ruled forms have it in advance.
qsizetype Finder::filledCells(qsizetype row) const {
  const auto isSign = [](QChar sign) { return !sign.isSpace(); };
  qsizetype filled = 0;
  for (qsizetype i = 0; i < rows_[row].size(); ++i)
    filled += (i != clues_.numbers || !isNumbered(row)) && std::ranges::any_of(rows_[row][i], isSign);
  return filled;
}

bool Finder::hasValue(qsizetype row) const {
  return std::ranges::any_of(feeds_, [&](const Feed& feed) {
    const grid::Column& column = list_.columnAt(feed.to);
    const QString text = cell(row, feed.from);
    return column.names == RowName::None && !column.locked && numbers_.fits(feed.from, text);
  });
}

Finder::Named Finder::named(qsizetype row) const {
  Named named{.name = textOf(row, clues_.names)};
  for (const Clue& clue : clues_.codes) {
    const QString text = fedText(rows_[row], clue.feed).simplified();
    if (text.isEmpty()) continue;
    named.code = text;
    QList<int> rows = clue.index.rows(text);
    if (rows.isEmpty()) continue;
    if (!named.byCode.isEmpty()) rows.removeIf([&](int one) { return !named.byCode.contains(one); });
    named.contradicts = named.contradicts || rows.isEmpty();
    named.byCode = rows;
  }
  if (!named.name.isEmpty()) named.byName = clues_.names[0].index.rows(named.name);
  return named;
}

/// It has numbers as the records have, but no running one.
bool Finder::isSum(qsizetype row) const {
  static const QRegularExpression sum(
      "^(tổng( cộng| số)?|cộng|(điểm )?(tb|trung bình)( lớp| chung)?) *(:.*)?$");
  const auto first = std::ranges::find_if(rows_[row], [](auto& text) { return !text.trimmed().isEmpty(); });
  return first != rows_[row].end() && sum.match(nameForm(*first)).hasMatch();
}

/// A record has numbers where most lines have them, or names somebody of the list. Below a blank line or a
/// remark a name doesn't do, since whoever signs may have a student's.
Finder::Line Finder::classify(qsizetype row) const {
  if (filledCells(row) == 0) return Line::Blank;
  if (headings_.lines.contains(row)) return Line::Heading;
  const Named& named = named_[row];
  if (!named.byCode.isEmpty()) return Line::Record;
  if (asideForms_.contains(asideForm([&](const Feed& feed) { return fedText(rows_[row], feed); })) ||
      isSum(row))
    return Line::Sum;
  const bool isNamed = !named.byName.isEmpty() && (isFollowing(row) || (numbers_.isEmpty() && hasValue(row)));
  return isNamed || numbers_.areIn(rows_[row]) ? Line::Record : Line::Remark;
}

/// Somebody of whom no number is known stands between two others. Where nobody has numbers, the lines below
/// the heading are records as far as the next blank one.
void Finder::notePeopleBetween() {
  static const QRegularExpression group("^(Nam|Nữ)$|^\\p{Lu}.* \\p{Ll}+$");  // "Nam", "Học lại"
  for (qsizetype first = 0, last = 0; first < rows_.size(); first = last + 1) {
    last = first;
    while (last < rows_.size() && lines_[last] == Line::Remark) ++last;
    const Line above = first > 0                   ? lines_[first - 1]
                       : headings_.lines.isEmpty() ? Line::Heading
                                                   : Line::Blank;
    const bool follows = above == Line::Record || (above == Line::Heading && !needsPlaces());
    const bool isBetween = first > 0 && follows && lines_.value(last) == Line::Record;
    if (numbers_.isEmpty() ? !follows && !needsPlaces() : !isBetween) continue;
    for (qsizetype row = first; row < last; ++row)
      if (const QString& name = named_[row].name;
          clues_.nameNobody() || hasValue(row) || (!name.isEmpty() && !group.match(name).hasMatch()))
        lines_[row] = Line::Record;
  }
}

Target Finder::remark(qsizetype row) const {
  if (lines_[row] == Line::Blank) return {};
  return {.kind = Target::Remark, .why = headings_.lines.contains(row) ? "tên cột" : "không phải dữ liệu"};
}

// --- Whose they are --------------------------------------------------------------------------------------

std::optional<bool> Finder::isBornAlike(int listed, qsizetype row) const {
  if (clues_.births.isEmpty()) return {};
  const Clue& clue = clues_.births[0];
  return isSameBirthDate(list_.text(listed, clue.index.columnNumber()), cell(row, clue.feed.from));
}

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

Target Finder::ownerOf(qsizetype row) const {
  if (headings_.otherTable >= 0 && row > headings_.otherTable)
    return leftOut("bảng dưới có cột khác, hãy chép riêng");
  const Named& named = named_[row];
  if (named.contradicts) return leftOut("hai mã của hai dòng khác nhau");
  if (!named.byCode.isEmpty()) {
    const auto isNamed = [&](int one) { return named.byName.contains(one); };
    const bool isOther = !named.byName.isEmpty() && isNameOfPerson(clues_.names[0].index.column()) &&
                         std::ranges::none_of(named.byCode, isNamed);
    return isOther ? leftOut("mã và họ tên là của hai người") : oneOf(named.byCode, row, false);
  }
  if (!named.code.isEmpty())
    return typesCodes_ ? newOrAbsent(row, clues_.codes) : leftOut("mã không có trong danh sách");
  if (named.name.isEmpty()) return hasValue(row) ? leftOut("không có mã hay tên") : remark(row);
  QList<int> namesakes = named.byName;
  namesakes.removeIf([&](int one) { return isBornAlike(one, row) == false; });
  const int namesake = namesakes.value(0);
  if (typesCodes_) namesakes.removeIf([&](int one) { return hasOtherNumbers(one, row); });
  if (!namesakes.isEmpty()) return oneOf(namesakes, row, true);
  if (namesake > 0 && isFed(clues_.names))
    return {.kind = Target::New, .why = "mới, khác số liệu của " + codeOf(namesake)};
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

/// Of each record. Merged cells hold for the lines below.
QStringList Finder::classes() const {
  const auto feed = std::ranges::find_if(feeds_, [&](auto& one) { return isClass(list_.columnAt(one.to)); });
  QStringList classes(rows_.size());
  QString last;
  for (qsizetype row = 0; row < rows_.size() && feed != feeds_.end(); ++row) {
    if (lines_[row] != Line::Record) continue;
    if (const QString text = cell(row, feed->from); !text.isEmpty()) last = text;
    classes[row] = last;
  }
  return classes;
}

/// Whoever would be new, or has only the name of somebody here, belongs into his own class. One that all
/// lines name may be this one by another name.
void Finder::leaveOtherClasses(Targets& targets) const {
  const QStringList classes = this->classes();
  const auto formOf = [](const QString& text) { return sys::plainLetters(text).remove(' '); };
  QSet<QString> own{formOf(listedClass_)}, named;
  for (int row = 1; row <= list_.rowCount(); ++row) own += formOf(list_.text(row, "lop"));
  own.remove({});
  for (const QString& name : classes) named += formOf(name);
  named.remove({});
  if (own.isEmpty() || named.isEmpty()) return;
  const bool isOneOther = named.size() == 1 && !own.contains(*named.begin());
  for (qsizetype row = 0; row < rows_.size(); ++row) {
    const Target& target = targets.lines[row];
    const bool isNamesake = target.byName && isBornAlike(target.row, row) != true;
    if ((target.kind != Target::New && !isNamesake) || own.contains(formOf(classes[row]))) continue;
    if (isOneOther)
      targets.doubts = {
          QString("Các dòng đều ghi lớp \"%1\". Đó có phải là lớp này không?").arg(classes[row])};
    else
      targets.lines[row] = leftOut("lớp khác: " + classes[row]);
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
                          (i > 0 && isUnchosen(i - 1) && areNames(textsOf(lines, {i - 1, 0, i})))))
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
    if (clues_.numbers < 0 ? lines_[row] == Line::Record || lines_[row] == Line::Blank : isNumbered(row))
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
QList<qsizetype> Finder::unusedColumns(const QList<Target>& targets) const {
  QSet<qsizetype> used{clues_.numbers, -1};
  for (const QList<Clue>& clues : {clues_.codes, clues_.names, clues_.births})
    for (const Clue& clue : clues) used += {clue.feed.from, clue.feed.second};
  QSet<qsizetype> unused;
  for (qsizetype row = 0; row < rows_.size(); ++row)
    for (qsizetype i = 0; i < rows_[row].size(); ++i)
      if ((targets[row].kind == Target::Row || targets[row].kind == Target::New) &&
          chosen_.value(i).isEmpty() && !used.contains(i) && !cell(row, i).isEmpty())
        unused += i;
  QList<qsizetype> sorted = unused.values();
  std::ranges::sort(sorted);
  return sorted;
}

Targets Finder::find() {
  Targets targets = decide();
  targets.unused = unusedColumns(targets.lines);
  return targets;
}

Targets Finder::decide() {
  for (qsizetype row = 0; row < rows_.size(); ++row) {
    named_ += named(row);
    lines_ += classify(row);
  }
  notePeopleBetween();
  if (clues_.nameNobody() && persons_ && from_ == 0)
    throw Refusal(
        "Dữ liệu không có cột mã và cột họ tên, nên không biết là của ai.\n"
        "Để ghi vào hồ sơ đã có: chọn dòng đầu tiên trong danh sách, rồi bỏ dấu chọn ở "
        "\"Copy bỏ qua dòng ẩn, bắt đầu từ dòng 1.\"");
  const auto findsAny = [](const Named& named) { return !named.byCode.isEmpty() || !named.byName.isEmpty(); };
  if (clues_.nameNobody() ||
      (persons_ && from_ > 0 && clues_.codes.isEmpty() && std::ranges::none_of(named_, findsAny)))
    return byPlace();
  notePlaces();
  Targets targets;
  for (qsizetype row = 0; row < rows_.size(); ++row)
    targets.lines += lines_[row] == Line::Record ? ownerOf(row) : remark(row);
  leaveOtherClasses(targets);
  leaveContradictions(targets.lines);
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
