#include "grid/pasted.h"

#include <ranges>

#include "grid/forms.h"
#include "grid/listing.h"
#include "grid/ticks.h"
#include "system/numberformat.h"
#include "system/search.h"

namespace grid {
namespace {

/// Whether it is what only this column calls a tick or its absence.
bool isOwnWord(const Column& column, const QString& text) {
  return column.words.split(u'/', Qt::SkipEmptyParts).contains(text.trimmed(), Qt::CaseInsensitive);
}

/// Whether the caption stands over the texts. "Nam" is none where others say "Nam" or "Nữ".
bool isHeaded(const Column& column, const QStringList& texts) {
  return texts.size() > 1 &&
         texts[0].simplified().compare(column.caption.simplified(), Qt::CaseInsensitive) == 0 &&
         std::ranges::none_of(texts.mid(1), [&](const QString& text) { return isOwnWord(column, text); });
}

bool isBlank(const QString& text) { return text.trimmed().isEmpty(); }

bool isWord(const QString& text) { return !text.trimmed().isEmpty() && !sys::parseNumber(text); }

/// A year may stand for a date, and so may the number of days by which spreadsheets know it.
bool isFigure(const QString& text) {
  const std::optional<double> number = sys::parseAmount(text);
  return number && (*number < 1900 || *number > 60000);
}

bool hasForm(const Column& column) {
  return column.kind == Cell::Number || column.kind == Cell::Date || column.kind == Cell::Check;
}

/// One that can't change and names nobody shows whether lines have its values there, or its neighbour's.
bool showsShift(const Column& column) {
  return column.locked && column.names == RowName::None && column.kind != Cell::Check;
}

/// Missed periods, "2K" or "5P". Rooms are called "101A".
bool isAbsence(const QString& text) {
  const QString word = text.trimmed().toUpper();
  return (word.endsWith(u'K') || word.endsWith(u'P')) && sys::parseNumber(word.chopped(1));
}

/// Whether a text is one of those for which the column is there. Where any can be typed, numbers are.
bool isValue(const Column& column, const QString& text) {
  return isAbsence(text) || sys::parseNumber(text) || (hasForm(column) && inForm(column, text));
}

bool isTyped(const Column& column) { return !column.locked && column.kind != Cell::RowNumber; }

bool namesSomebody(const Column& column, const QString&) { return column.names != RowName::None; }

bool isTypedValue(const Column& column, const QString& text) {
  return isTyped(column) && isValue(column, text);
}

/// Whether a word stands over values, as the heading of their column does, or "vắng" in place of the first.
/// Over absences stands their day.
bool headsValues(const Column& column, const QString& text, QStringList below) {
  const auto isSign = [](QChar sign) { return sign.isLetterOrNumber(); };
  const auto isOne = [&](const QString& other) { return isValue(column, other); };
  below.removeIf(isBlank);
  const bool isDay = !isAbsence(text) && below.size() > 1 && std::ranges::all_of(below, isAbsence);
  if (std::ranges::none_of(text, isSign) || (isOne(text) && !isDay)) return false;
  return 2 * std::ranges::count_if(below, isOne) > below.size();
}

}  // namespace

QList<int> withoutHeadings(const Grid& grid, QList<int> rows) {
  const auto isHeading = [&grid](int row) { return grid.isRowLocked(row); };
  if (!std::ranges::all_of(rows, isHeading)) rows.removeIf(isHeading);
  return rows;
}

void Pasted::dropLine(qsizetype line) {
  lines.removeAt(line);
  if (line < codes.size()) codes.removeAt(line);
  if (line < keys.size()) keys.removeAt(line);
}

QStringList Pasted::textsOf(qsizetype column) const {
  QStringList texts;
  for (const QStringList& line : lines) texts += line.value(column);
  return texts;
}

/// Without blank ones at the end.
qsizetype Pasted::filledLines() const {
  qsizetype filled = lines.size();
  while (filled > 0 && std::ranges::all_of(lines[filled - 1], isBlank)) --filled;
  return filled;
}

void Pasted::fillRows() {
  rows = withoutHeadings(grid, std::move(rows));
  for (QList<QStringList>* cells : {&lines, &codes})
    cells->fill(QStringList(columns.size(), cells->value(0).value(0)), rows.size());
}

/// Whether a text of the line, in its column, is one of those.
bool Pasted::hasAny(const QStringList& line, bool (*isOne)(const Column& about, const QString& text)) const {
  for (qsizetype c = 0; c < columns.size(); ++c)
    if (const QString text = line.value(c); !isBlank(text) && isOne(grid.columnAt(columns[c]), text))
      return true;
  return false;
}

/// Whether each row has a name, and a column shows whether the values are in their places.
bool Pasted::showPlaces() const {
  const auto isRowNamed = [this](int row) {
    QStringList texts;
    for (const int column : columns) texts += grid.text(row, column);
    return hasAny(texts, namesSomebody);
  };
  const auto showsPlaces = [this](const QStringList& line) {
    const auto isFixed = [](const Column& about, const QString&) { return showsShift(about); };
    return hasAny(line, namesSomebody) && hasAny(line, isFixed);
  };
  return std::ranges::any_of(lines, showsPlaces) && std::ranges::all_of(rows, isRowNamed);
}

/// Last lines without a name tell when the list was printed. One with a value may lack the name of its owner.
/// Where any text can be typed, a note can't be told from who signs the list: it goes, and the user hears so.
/// True where there were any.
bool Pasted::dropEnd() {
  if (!showPlaces()) return false;
  const qsizetype all = lines.size();
  while (!hasAny(lines.last(), namesSomebody) && !hasAny(lines.last(), isTypedValue)) {
    for (qsizetype c = 0; c < columns.size(); ++c)
      if (const Column& about = grid.columnAt(columns[c]); isTyped(about) && !hasForm(about))
        ownerless.prepend(lines.last().value(c).simplified());
    dropLine(lines.size() - 1);
  }
  ownerless.removeAll(QString());
  return lines.size() < all;
}

/// A list on paper has no lines for headings and sums. One that was copied here does: they are empty or tell
/// what stands there, and go nowhere. If its end tells when it was printed, the list may have got a column
/// since. Then blanks in such lines have to be the same, too.
///
/// A column from elsewhere may be blank just where a heading stands here. One that is as long as the list
/// without headings has no lines for them. Of a shorter one nobody knows, unless only blanks follow.
void Pasted::matchRows() {
  // Columns without a caption have nothing in a line of captions, and don't tell it.
  qsizetype first = 0;
  const auto isUntold = [&] {
    return isBlank(grid.columnAt(columns[first]).caption + lines[0].value(first));
  };
  while (first + 1 < columns.size() && isUntold()) ++first;
  if (!isUntold() && isHeaded(grid.columnAt(columns[first]), textsOf(first))) dropLine(0);
  const auto isAside = [this](int row) { return grid.isRowAside(row); };
  QList<int> shown = rows;
  rows.removeIf(isAside);
  rows = withoutHeadings(grid, std::move(rows));
  const bool wasPrinted = dropEnd();
  if (rows.size() == shown.size() || lines.size() > shown.size()) return;
  QList<qsizetype> repeated;
  bool isTold = !keys.isEmpty();  // that these lines are the headings'
  for (qsizetype place = 0; place < lines.size(); ++place) {
    const int row = shown[place];
    if (!grid.isRowLocked(row) && !isAside(row)) continue;
    if (!keys.value(place).isEmpty()) return;  // copied from a row that is none
    const QStringList& line = lines[place];
    for (qsizetype i = 0; i < std::min(columns.size(), line.size()); ++i)
      if (const QString text = line[i].trimmed();
          (wasPrinted || !text.isEmpty()) && !grid.hasValue(row, columns[i], text))
        return;
    isTold = isTold || !std::ranges::all_of(line, isBlank);
    repeated.append(place);
  }
  if (!isTold && !repeated.isEmpty()) {
    if (lines.size() == rows.size()) return;
    const qsizetype filled = filledLines();
    if (repeated[0] < filled && filled <= rows.size() && lines.size() < shown.size())
      unclearHeading = shown[repeated[0]];
  }
  for (const qsizetype place : repeated | std::views::reverse) {
    shown.removeAt(place);
    dropLine(place);
  }
  shown.removeIf(isAside);
  rows = shown;
}

bool Pasted::isLocked(int row, int column) const {
  return !grid.isEditable() || grid.columnAt(column).kind == Cell::RowNumber ||
         grid.isCellLocked(row, column);
}

/// A name that can't change, or the code of a stored row: it only comes along with what is typed beside it.
bool Pasted::tellsWhose(int row, int column) const {
  const RowName names = grid.columnAt(column).names;
  return names != RowName::None && (isLocked(row, column) || (names > RowName::Title && isRecord(row)));
}

/// Gives the lines that have no row yet the one that these columns tell, if it is the only one.
void Pasted::findOwners(const QList<qsizetype>& telling, const QList<int>& among) {
  if (telling.isEmpty()) return;
  const auto spelled = [&](const auto& textAt) {
    QString texts;
    for (const qsizetype c : telling)
      texts += sys::plainLetters(sys::inOneSpelling(textAt(c).simplified())) + u'\t';
    return texts;
  };
  QHash<QString, int> called;
  for (const int row : among) {
    if (grid.isRowAside(row)) continue;
    // A list that was copied here has what the cell says beside the name, too.
    const QSet<QString> names{spelled([&](qsizetype c) { return nameAt(row, columns[c]); }),
                              spelled([&](qsizetype c) { return grid.text(row, columns[c]); })};
    for (const QString& texts : names) called[texts] = called.contains(texts) ? 0 : row;
  }
  for (qsizetype i = 0; i < owners.size(); ++i) {
    const QString texts = spelled([&](qsizetype c) { return lines[i].value(c); });
    const int owner = isBlank(texts) ? 0 : called.value(texts);
    if (owners[i] == 0 && std::ranges::count(owners, owner) == 0) owners[i] = owner;
  }
}

/// Lines that name their rows go there, wherever the cursor is, in whatever order and whomever they lack.
/// 1. Name and code together tell first, since a corrected name may be another row's, too.
/// 2. Then the name does, with an exam's number if there is one.
/// 3. Where no row is called so, or several are, the code or number alone does.
///
/// When a line finds no row, all stay in their places: it may bring a new name. So does a column of names
/// alone: it renames.
void Pasted::findNamed(const QList<int>& among) {
  owners.fill(0, lines.size());
  if (rows.empty()) return;
  const int first = rows[0];
  bool getsName = false, isTyped = false;
  QList<qsizetype> both, named, coded;
  for (qsizetype c = 0; c < std::min(columns.size(), lines.value(0).size()); ++c) {
    const int column = columns[c];
    const RowName kind = grid.columnAt(column).names;
    if (kind == RowName::None || std::ranges::all_of(textsOf(c), isBlank)) continue;
    // A row that has no name yet gets this one.
    const bool tells = tellsWhose(first, column);
    if (!tells && (!isRecord(first) || grid.text(first, column).isEmpty())) {
      getsName = true;
      continue;
    }
    isTyped = isTyped || !tells;
    both += c;
    if (kind <= RowName::Number) named += c;
    if (kind >= RowName::Number) coded += c;
  }
  for (const QList<qsizetype>& telling : {both, named, coded}) findOwners(telling, among);
  // The number of such a row can be typed, too, and tells nothing where its owner is called otherwise.
  const auto isOther = [this](qsizetype line) {
    return owners[line] > 0 && givesOtherName(owners[line], lines[line]);
  };
  if (getsName && isTyped && std::ranges::any_of(std::views::iota(qsizetype(0), lines.size()), isOther))
    owners.fill(0);
  if (lines.value(0).size() == 1 || std::ranges::count(owners, 0) > 0) return;
  isScattered = !std::ranges::equal(owners, rows | std::views::take(owners.size()));
  rows = owners;
}

void Pasted::findRows(const QList<int>& shown) {
  beginAtCodes();
  matchRows();
  findNamed(withoutHeadings(grid, shown));
}

/// What people call the row there. A cell that says more than the name has it as its code.
QString Pasted::nameAt(int row, int column) const {
  const QString name = grid.columnAt(column).names == RowName::Title ? grid.code(row, column) : QString();
  return (name.isEmpty() ? grid.text(row, column) : name).simplified();
}

/// By what is shown: beside codes alone names are nobody's business. Where no column names the rows, their
/// first words do.
QString Pasted::nameOf(int row) const {
  QStringList names;
  QString code, first;
  for (const int column : shownColumns(grid)) {
    const Column& about = grid.columnAt(column);
    const QString name = nameAt(row, column);
    if (name.isEmpty()) continue;
    if (about.names == RowName::Title) names += name;
    if (about.names != RowName::None && code.isEmpty()) code = about.caption.simplified() + u' ' + name;
    const bool isText = about.kind == Cell::Text || about.kind == Cell::Memo;
    if (first.isEmpty() && isText && isWord(name)) first = name;
  }
  if (!names.isEmpty()) return names.join(u' ');
  return code.isEmpty() ? first : code;
}

/// The first few of them, and how many others there are.
QString Pasted::namesOf(const QList<int>& rows) const {
  constexpr qsizetype kNamed = 3;
  QStringList names;
  for (qsizetype i = 0; i < rows.size() && names.size() < kNamed; ++i)
    if (const QString name = nameOf(rows[i]); !name.isEmpty()) names += name;
  const qsizetype others = rows.size() - names.size();
  if (names.isEmpty()) return Grid::tr("%1 dòng").arg(others);
  return names.join(QStringLiteral(", ")) +
         (others > 0 ? Grid::tr(" và %1 dòng khác").arg(others) : QString());
}

/// Names a locked column that gets another one's values: mostly it has words or dates where the lines have
/// numbers, or the reverse. What stands behind it is in the wrong columns, too.
QString Pasted::shiftedColumn() const {
  for (qsizetype c = 0; c < columns.size(); ++c) {
    const Column& about = grid.columnAt(columns[c]);
    if (!showsShift(about)) continue;
    int alike = 0, unlike = 0;
    for (qsizetype i = 0; i < lines.size(); ++i) {
      const QString here = grid.text(rows[i], columns[c]), text = lines[i].value(c);
      if (!isBlank(here) && !isBlank(text)) ++(isFigure(here) == isFigure(text) ? alike : unlike);
    }
    if (unlike > 0 && unlike >= alike) return about.caption.simplified();
  }
  return {};
}

/// Words that a column of numbers can't have got. Whoever pastes names on marks would look for codes or drop
/// their heading in vain. The button takes other codes for those that are shown.
QString Pasted::unfitColumn() const {
  const qsizetype width = lines.value(0).size();
  for (qsizetype c = 0; c < std::min(columns.size(), width); ++c)
    if (const Column& about = grid.columnAt(columns[c]);
        width > 1 && about.kind == Cell::Number && std::ranges::all_of(textsOf(c), isWord))
      return Grid::tr(
                 "Cột \"%1\" nhận toàn chữ, nên chưa dán ô nào. "
                 "Hãy dùng nút \"Cập nhật … Clipboard\", nếu có")
                 .arg(about.caption.simplified()) +
             (codeColumn() > 0 ? Grid::tr("; có mã khác thì hiện danh sách theo mã ấy trước") : QString());
  return {};
}

QString Pasted::unclearBlank() const {
  if (unclearHeading == 0 || areNamed()) return {};
  return Grid::tr(
             "Không rõ ô trống là của dòng tiêu đề \"%1\" hay của dòng dưới nó, nên chưa dán ô nào. "
             "Hãy copy đủ cả cột, hoặc dán riêng từng phần dưới mỗi tiêu đề")
      .arg(nameOf(unclearHeading));
}

/// A line that names somebody heads none.
QString Pasted::headingAbove() const {
  const bool namesFirst = !owners.empty() && owners[0] > 0;
  for (qsizetype c = 0; c < std::min(columns.size(), lines.value(0).size()); ++c) {
    const Column& about = grid.columnAt(columns[c]);
    const QStringList texts = textsOf(c);
    // Where texts are typed, one number may follow a word.
    if (!namesFirst && (hasForm(about) || texts.size() > 2) && headsValues(about, texts[0], texts.mid(1)))
      return Grid::tr(
                 "\"%1\" có lẽ là tên cột, nên chưa dán ô nào. Hãy copy lại, bỏ dòng đó hoặc để trống ô đó")
          .arg(texts[0].simplified());
  }
  return {};
}

/// Beside a row's own code its name may be written in any way, if it isn't another row's. Beside an exam's
/// number it must be told as its name, since other exams have the same numbers. Names that begin in a row
/// that isn't stored yet are new, and give no stored row another one.
QString Pasted::misplaced() const {
  for (const QString& why : {unfitColumn(), unclearCode(), unclearBlank(), headingAbove()})
    if (!why.isEmpty()) return why;
  const bool renames = lines.value(0).size() == 1;
  qsizetype room = rows.size();
  for (qsizetype i = 0; i < std::min(rows.size(), lines.size()); ++i) {
    const int row = rows[i], owner = owners[i];
    const QStringList& line = lines[i];
    const bool isOthers = owner > 0 && owner != row;
    QString own = isOthers ? nameOf(row) : QString(), other = isOthers ? nameOf(owner) : QString();
    bool hasCode = false;
    for (qsizetype c = 0; c < std::min(columns.size(), line.size()); ++c) {
      const int column = columns[c];
      const RowName names = grid.columnAt(column).names;
      const QString text = line[c].simplified(), here = nameAt(row, column);
      if (renames || !tellsWhose(row, column) || text.isEmpty()) continue;
      if (owner == row && here.isEmpty()) continue;  // the list doesn't say what he is called
      if (grid.hasValue(row, column, text) || sys::mayBeSameName(here, text) ||
          (owner == row && sys::mayStandFor(text, here)))
        hasCode = hasCode || names > RowName::Number;
      else
        own = here.isEmpty() ? nameOf(row) : here, other = text;
    }
    if (isOthers || (!hasCode && !other.isEmpty()))
      return Grid::tr("Dòng %1 nhận dữ liệu của %2, nên chưa dán ô nào. Hãy copy đúng cột và thứ tự ở đây")
          .arg(own.isEmpty() ? Grid::tr("trống") : Grid::tr("của ") + own, other);
    if (!hasCode && isRecord(row) && !isRecord(rows[0]) && givesOtherName(row, line))
      room = std::min(room, i);
  }
  // One too many would give everybody his neighbour's value.
  if (lines.size() > room)
    return Grid::tr(
               "Có %1 dòng để dán vào %2 dòng, nên chưa dán ô nào. Hãy bỏ dòng thừa hoặc hiện đủ dòng ở đây")
        .arg(lines.size())
        .arg(room);
  const QString shifted = renames ? QString() : shiftedColumn();
  if (shifted.isEmpty()) return perhapsShifted();
  return Grid::tr(
             "Cột \"%1\" nhận dữ liệu của cột khác, nên chưa dán ô nào. Hãy copy đúng cột và thứ tự ở đây")
      .arg(shifted);
}

bool Pasted::areNamed() const {
  const auto isKnown = [this](qsizetype line) { return isNamed(line); };
  return std::ranges::all_of(std::views::iota(qsizetype(0), lines.size()), isKnown);
}

/// Those that can change and get something.
QList<int> Pasted::givenColumns() const {
  QList<int> given;
  for (qsizetype c = 0; c < columns.size(); ++c)
    if (!grid.columnAt(columns[c]).locked && !std::ranges::all_of(textsOf(c), isBlank)) given += columns[c];
  return given;
}

bool Pasted::takesAny(int row, const QList<int>& given) const {
  return std::ranges::any_of(given, [&](int column) { return mayEdit(row, column); });
}

/// Asks the window once, since it reads them from the database.
const QSet<QString>& Pasted::whoIsLeftOut() const {
  if (!lacked) {
    QStringList given;
    for (const int column : givenColumns()) given += grid.columnAt(column).key;
    lacked = leftOut ? leftOut(given) : QSet<QString>();
  }
  return *lacked;
}

/// Names those for whom the list may have no line. Everybody below them would get his neighbour's value.
/// - A list with something for the last row has a line for each.
/// - So has one that is as long as this one, and blank beside them.
/// - What ends above them can't have moved.
QString Pasted::perhapsShifted() const {
  const qsizetype filled = filledLines(), all = rows.size();
  if (!leftOut || lines.size() < 2 || filled == all) return {};

  const auto isOther = [&](int row, const QStringList& line) {
    for (qsizetype c = 0; c < std::min(columns.size(), line.size()); ++c)
      if (!isBlank(line[c]) && !grid.hasValue(row, columns[c], line[c])) return true;
    return false;
  };
  // Whoever begins below the top has chosen whose the first line is. Nobody chooses a row that takes nothing.
  const auto isLine = [this](int row) {
    return isRecord(row) && !grid.isRowLocked(row) && !grid.isRowHidden(row);
  };
  const bool isChosen =
      std::ranges::any_of(std::views::iota(1, rows[0]), isLine) && takesAny(rows[0], givenColumns());
  // Of somebody without a key this list knows nothing, but others may have his values.
  const auto mayLack = [&](int row, const QStringList& line) {
    const QString key = grid.rowKey(row);
    return key.isEmpty() ? isRecord(row) && lines.size() < all
                         : whoIsLeftOut().contains(key) && (lines.size() < all || isOther(row, line));
  };
  QList<int> missing;
  for (qsizetype i = isChosen ? 1 : 0; i < filled; ++i)
    if (const int row = rows[i]; !isNamed(i) && mayLack(row, lines[i])) missing.append(row);
  if (missing.empty()) return {};
  return Grid::tr(
             "Danh sách copy có thể thiếu %1, nên chưa dán ô nào. Hãy chừa ô trống ở đó và copy đủ %2 dòng")
      .arg(namesOf(missing))
      .arg(all);
}

/// Nobody can tell whom a list lacks that ends too early, by one or two. Whoever pastes a part leaves more,
/// or ends it at a heading.
QList<int> Pasted::unlisted() const {
  if (lines.size() < 2 || rows.size() == lines.size() || areNamed()) return {};
  const auto isHeading = [this](int row) { return grid.isRowLocked(row); };
  if (std::ranges::any_of(std::views::iota(rows[lines.size() - 1], rows[lines.size()] + 1), isHeading))
    return {};
  const QList<int> given = givenColumns();
  QList<int> without;
  for (const int row : rows | std::views::drop(lines.size())) {
    if (isRecord(row) && !whoIsLeftOut().contains(grid.rowKey(row)) && takesAny(row, given)) without += row;
    if (without.size() > 2) return {};
  }
  return without;
}

bool Pasted::isNamed(qsizetype line) const {
  if (const QString key = keys.value(line); !key.isEmpty() && key == grid.rowKey(rows[line])) return true;
  const QStringList& texts = lines[line];
  for (qsizetype c = 0; c < std::min(columns.size(), texts.size()); ++c)
    if (tellsWhose(rows[line], columns[c]) && !isBlank(texts[c])) return true;
  return false;
}

bool Pasted::givesOtherName(int row, const QStringList& line) const {
  for (qsizetype c = 0; c < std::min(columns.size(), line.size()); ++c)
    if (const QString text = line[c].simplified(), here = nameAt(row, columns[c]);
        grid.columnAt(columns[c]).names != RowName::None && !text.isEmpty() && !here.isEmpty() &&
        !sys::mayBeSameName(here, text))
      return true;
  return false;
}

/// These are no edits:
/// - beside other cells, a name that only tells whose the line is;
/// - beside them, too, what stands there already in a cell that can't change or is computed;
/// - a blank in a list from elsewhere, unless it unticks. `keeping` gets the rows where it could have taken
///   something.
///
/// A row that isn't stored yet may get another name. Then blanks leave nothing of the one who was typed
/// there.
QList<Grid::Edit> Pasted::edits(QList<int>& keeping) const {
  QList<Grid::Edit> edits;
  QList<bool> unticked;
  for (qsizetype c = 0; c < columns.size(); ++c)
    unticked += untickedByBlanks(grid.columnAt(columns[c]), textsOf(c));
  for (qsizetype i = 0; i < lines.size(); ++i) {
    const int row = rows[i];
    const QStringList &line = lines[i], itemCodes = codes.value(i);
    const bool isOthers = !isRecord(row) && givesOtherName(row, line);
    for (qsizetype c = 0; c < std::min(line.size(), columns.size()); ++c) {
      const int column = columns[c];
      const QString own = grid.text(row, column);
      const bool isOwn =
          keepsAtBlanks && grid.columnAt(column).kind == Cell::Text && sys::lacksZeros(line[c], own);
      const QString& text = isOwn ? own : line[c];
      const bool keeps = keepsAtBlanks && isBlank(text) && !unticked[c] &&
                         !grid.text(row, column).isEmpty() &&
                         (!isOthers || grid.columnAt(column).names == RowName::Given);
      const bool isFixed = isLocked(row, column) || grid.columnAt(column).passedOver;
      const bool onlyTells =
          tellsWhose(row, column) || (isFixed && (keeps || grid.hasValue(row, column, text)));
      if (line.size() > 1 && onlyTells) continue;
      if (keeps) {
        const bool isNamed = !keeping.empty() && keeping.back() == row;
        if (!isNamed && mayEdit(row, column)) keeping.append(row);
        continue;
      }
      // A figure is an entry as if it were typed. Ticks and texts that stand there already would only mark
      // every row.
      const bool counts = grid.columnAt(column).kind == Cell::Number && !isBlank(text);
      edits += {row, column, text, itemCodes.value(c), counts};
    }
  }
  return edits;
}

}  // namespace grid
