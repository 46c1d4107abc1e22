#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QSet>

#include "grid/ticks.h"
#include "rules/common/lookups/fieldkinds.h"
#include "rules/common/messages.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/names.h"
#include "system/numberformat.h"
#include "system/search.h"
#include "widgets/progress.h"
#include "windows/lists/files/clipimport.h"
#include "windows/lists/files/rowindex.h"
#include "windows/lists/files/tablenumbers.h"

bool gClipImportActive = false;

namespace lists {

using grid::RowName;

namespace {

constexpr qsizetype kMostParts = 3;  ///< of a name: family, middle and given ones

/// Whether a column has the ends of most texts of another one.
bool repeatsEnds(const QList<QStringList>& rows, qsizetype column, qsizetype other) {
  qsizetype both = 0, ends = 0;
  for (const QStringList& row : rows) {
    const QString text = NameMatchKey(row.value(column)), whole = NameMatchKey(row.value(other));
    if (text.isEmpty() || whole.isEmpty()) continue;
    ++both;
    ends += (' ' + whole).endsWith(' ' + text);
  }
  return 2 * ends > both;
}

/// Given names in a column of their own stand behind the others, wherever it is. Beside whole names they are
/// there for sorting only.
void addToName(Feed& name, qsizetype column, const QList<QStringList>& rows) {
  const auto isGiven = [&](const QStringList& row) {
    return nameForm(row.value(name.from)) == kGivenName && nameForm(row.value(column)) != kGivenName;
  };
  const QList<QStringList> records = recordsIn(rows);
  if (repeatsEnds(records, column, name.from)) return;
  if (repeatsEnds(records, name.from, column))
    name.from = column;
  else if (std::ranges::any_of(rows, isGiven))
    name.more += std::exchange(name.from, column);
  else
    name.more += column;
}

}  // namespace

QList<Feed> feedsOf(const QList<QStringList>& rows, const ColumnChoice& columns,
                    const grid::Grid& destination) {
  QList<Feed> feeds;
  for (qsizetype i = 0; i < columns.size(); ++i) {
    const int to = destination.column(columns[i]);
    if (to == 0 || isRunningNumber(destination.columnAt(to))) continue;
    const auto same = std::ranges::find(feeds, to, &Feed::to);
    if (same == feeds.end())
      feeds.append({i, to});
    else if (same->more.size() < kMostParts - 1 && isNameOfPerson(destination.columnAt(to)))
      addToName(*same, i, rows);
    else
      throw Refusal("Hai cột cùng ghi vào cột \"" + destination.columnAt(to).caption + "\": chỉ chọn một.");
  }
  return feeds;
}

void joinDates(QList<QStringList>& rows) {
  static const QStringList kMenFirst{"nam", "nữ"}, kWomenFirst{"nữ", "nam"}, kParts{"ngày", "tháng", "năm"};
  static const QRegularExpression date("^((\\d{1,2}[-/.]){2}\\d{2}|(\\d{1,2}[-/.]){0,2}\\d{4})$");
  for (qsizetype row = 1; row < rows.size(); ++row)
    for (qsizetype column = 0; column + 1 < rows[row].size(); ++column) {
      const auto isOver = [&](const QStringList& captions) {
        for (qsizetype i = 0; i < captions.size(); ++i)
          if (nameForm(rows[row].value(column + i)) != captions[i]) return false;
        return true;
      };
      const QString above = rows[row - 1].value(column);
      const bool womenFirst = isOver(kWomenFirst);
      const bool bySex = (womenFirst || isOver(kMenFirst)) && nameForm(above).contains("sinh");
      if (above.isEmpty() || (!bySex && !isOver(kParts))) continue;
      const auto dateIn = [&](const QStringList& line) {
        QStringList parts = line.mid(column, bySex ? 2 : 3);
        for (QString& part : parts) part = part.trimmed();
        parts.removeAll("");
        const QString text = parts.join('/');
        return date.match(text).hasMatch() && (!bySex || parts.size() == 1) ? text : QString();
      };
      const auto hasNone = [&](const QStringList& line) { return dateIn(line).isEmpty(); };
      if (std::all_of(rows.cbegin() + row + 1, rows.cend(), hasNone)) continue;  // but ticks, or counts
      rows[row - 1][column].clear();
      rows[row].replace(column, above);
      rows[row].replace(column + 1, bySex ? "Nam/Nữ" : "");
      if (!bySex) rows[row].replace(column + 2, "");
      for (qsizetype below = row + 1; below < rows.size(); ++below) {
        QStringList& line = rows[below];
        const QString born = dateIn(line);
        if (born.isEmpty()) continue;
        const bool isMan = line[column].trimmed().isEmpty() == womenFirst;
        line.resize(std::max(line.size(), column + 3));
        line[column] = born;
        line[column + 1] = !bySex ? "" : isMan ? "Nam" : "Nữ";
        if (!bySex) line[column + 2].clear();
      }
    }
}

void turnDates(QList<QStringList>& rows) {
  static const QRegularExpression date(
      "^(\\d{1,4})([-/.])(\\d{1,2})\\2(\\d{1,4})(?:[ T]+(?:0?0:00(?::00(?:\\.0+)?)?|12:00(?::00)? AM))?$");
  qsizetype width = 0;
  for (const QStringList& row : std::as_const(rows)) width = std::max(width, row.size());
  for (qsizetype column = 0; column < width; ++column) {
    QList<std::pair<QString*, QRegularExpressionMatch>> dates;
    bool dayFirst = false, monthFirst = false;
    for (QStringList& row : rows) {
      if (column >= row.size()) continue;
      const QRegularExpressionMatch match = date.match(row[column].trimmed());
      if (!match.hasMatch()) continue;
      dates.append({&row[column], match});
      dayFirst = dayFirst || match.captured(1).toInt() > 12;
      monthFirst = monthFirst || match.captured(3).toInt() > 12;
    }
    const bool isTurned = monthFirst && !dayFirst;
    for (const auto& [cell, match] : std::as_const(dates))
      *cell = match.captured(isTurned ? 3 : 1) + match.captured(2) + match.captured(isTurned ? 1 : 3) +
              match.captured(2) + match.captured(4);
  }
}

QString leaveOtherNumbers(QList<QStringList>& rows, const grid::Grid& destination) {
  static const QRegularExpression number("^(sbd|số báo danh)$"), code("^((số|mã) )?phách$");
  const auto isShown = [&](const QRegularExpression& caption) {
    for (int column = 1; column <= destination.columnCount(); ++column)
      if (const grid::Column& about = destination.columnAt(column);
          isCode(about) && caption.match(nameForm(about.caption)).hasMatch())
        return true;
    return false;
  };
  const bool byCode = isShown(code);
  if (!byCode && !isShown(number)) return {};
  QSet<qsizetype> others;
  for (const QStringList& row : std::as_const(rows))
    for (qsizetype column = 0; column < row.size(); ++column)
      if ((byCode ? number : code).match(nameForm(row[column])).hasMatch()) others += column;
  for (QStringList& row : rows)
    for (const qsizetype column : std::as_const(others))
      if (column < row.size()) row[column].clear();
  if (others.isEmpty()) return {};
  return byCode ? "Dữ liệu theo số báo danh, còn danh sách đang hiện theo số phách."
                : "Dữ liệu theo số phách, còn danh sách đang hiện theo số báo danh.";
}

/// `ticked` stands under "Nữ": all others are men. So are newcomers where no other word than this one stands.
/// Who is in the list already keeps his sex where nothing tells it, or nobody is ticked. Where no column
/// does, newcomers become women.
QString tellSexes(QList<QStringList>& rows, const ColumnChoice& columns, const grid::Grid& destination,
                  qsizetype ticked, const Targets& targets) {
  static const QRegularExpression dashes("^\\p{Pd}+$");
  const auto told = [](int women, int men) {
    return women + men == 0 ? QString() : QString("\n\nGiới tính: %1 nữ, %2 nam").arg(women).arg(men);
  };
  const QList<Feed> feeds = feedsOf(rows, columns, destination);
  const auto sex = std::ranges::find_if(feeds, [&](const Feed& feed) {
    const grid::Column& about = destination.columnAt(feed.to);
    return isField(about.key, {"GioiTinh"}) && !about.locked;
  });
  if (sex == feeds.end()) return told(takesPersons(destination) ? targets.count(Target::New) : 0, 0);
  const qsizetype column = sex->from;
  QHash<qsizetype, QString> marks;
  QSet<QString> filled;
  for (qsizetype row = 0; row < rows.size(); ++row)
    if (const Target::Kind kind = targets.lines[row].kind; kind == Target::Row || kind == Target::New) {
      marks[row] = nameForm(rows[row][column]).replace(dashes, "0");
      if (!marks[row].isEmpty()) filled += marks[row];
    }
  const bool ofWomen = column == ticked || filled - QSet<QString>{"0"} == QSet<QString>{"nữ"};
  const grid::Column ticks("", "", 0, grid::Cell::Check, grid::Words(ofWomen ? "Nữ/Nam" : "Nam/Nữ"));
  int women = 0, men = 0;
  for (const auto& [row, mark] : marks.asKeyValueRange()) {
    const Target& target = targets.lines[row];
    const bool saysNothing = column == ticked ? filled.isEmpty() : mark.isEmpty();
    const bool isWoman = saysNothing && target.kind == Target::Row
                             ? !destination.isChecked(target.row, sex->to)
                             : grid::tickCalled(ticks, mark).value_or(ofWomen) == ofWomen;
    if (ofWomen) rows[row][column] = isWoman ? "Nữ" : "Nam";
    ++(isWoman ? women : men);
  }
  return told(women, men);
}

QString fedText(const QStringList& line, const Feed& feed) {
  QString text = line.value(feed.from).trimmed();
  for (const qsizetype part : feed.more) text = (text + ' ' + line.value(part)).simplified();
  return text;
}

bool takesPersons(const grid::Grid& destination) {
  for (int column = 1; column <= destination.columnCount(); ++column)
    if (destination.columnAt(column).names == RowName::Given) return true;
  return false;
}

namespace {

/// What is to change in the rows that are there.
struct Changes {
  QList<grid::Grid::Edit> edits;
  QList<ImportedCell> cells;  ///< where each of them comes from
};

/// The class is only compared. Codes stay as they are here, however the file writes them, and so do the names
/// by which people were found, and those that can't change. Whoever was found by his code keeps his against
/// one without accents. A birth date stays against one that says less, and a telephone number keeps the zero
/// that a spreadsheet has taken.
bool isKept(const grid::Grid& destination, const Target& target, const Feed& feed, const QString& text) {
  const grid::Column& column = destination.columnAt(feed.to);
  const QString own = destination.text(target.row, feed.to);
  if (isClass(column)) return true;
  if (own.isEmpty()) return false;
  if (isCode(column) || (column.names != RowName::None && (target.byName || column.locked))) return true;
  if (isStudentNumber(column)) return personCodeForm(own) == personCodeForm(text);
  if (column.names == RowName::Title) {
    const QString name = NameMatchKey(own), other = NameMatchKey(text);
    return name == other || sys::plainLetters(name) == other;
  }
  if (column.kind == grid::Cell::Text && sys::lacksZeros(text, own)) return true;
  if (!isBirthDate(column) || (isTurnedDate(own, text) && !destination.isCellLocked(target.row, feed.to)))
    return false;
  return text.isEmpty() ? target.byName
                        : NormalizeDateText(own).count('/') == 2 && isSameBirthDate(own, text) != false;
}

/// A colleague may have stored another mark since the list was read, so figures count though the list shows
/// them already. Ticks and texts would mark each row of an unchanged list, and computed figures that are
/// taken for entries would no longer follow the others.
bool isRetyped(const grid::Grid& destination, int row, int column, const QString& text) {
  const grid::Column& about = destination.columnAt(column);
  return about.kind == grid::Cell::Number && !about.passedOver && !text.isEmpty() &&
         !destination.isCellLocked(row, column);
}

Changes changesOf(const QList<QStringList>& rows, const ColumnChoice& columns, const grid::Grid& destination,
                  const QList<Target>& targets) {
  const QList<Feed> feeds = feedsOf(rows, columns, destination);
  QSet<int> answered;  // ticks that the file gives as words, where a blank says nothing
  for (const Feed& feed : feeds) {
    QStringList texts;
    for (qsizetype i = 0; i < rows.size(); ++i)
      if (targets[i].kind == Target::Row) texts += fedText(rows[i], feed);
    const grid::Column& column = destination.columnAt(feed.to);
    if (column.kind == grid::Cell::Check && !grid::untickedByBlanks(column, texts)) answered += feed.to;
  }
  Changes changes;
  for (qsizetype i = 0; i < rows.size(); ++i) {
    if (targets[i].kind != Target::Row) continue;
    for (const Feed& feed : feeds) {
      const QString text = fedText(rows[i], feed);
      const int row = targets[i].row;
      const bool saysNothing = answered.contains(feed.to) || destination.columnAt(feed.to).passedOver;
      if (text.isEmpty() && saysNothing) continue;
      if (isKept(destination, targets[i], feed, text)) continue;
      const bool isSame = destination.hasValue(row, feed.to, text);
      if (isSame && !isRetyped(destination, row, feed.to, text)) continue;
      changes.edits.append({row, feed.to, text, {}, isSame});
      changes.cells.append({int(i), int(feed.from)});
    }
  }
  return changes;
}

/// Rows for new records: first those that wait for a name or code already.
class NewRows {
 public:
  NewRows(grid::Grid& list, const Targets& targets)
      : list_(list), waiting_(targets.byPlace ? 0 : list.rowCount()) {
    for (const Target& target : targets.lines) taken_ += target.row;
  }

  int next() {
    while (++last_ <= waiting_)
      if (isFree(last_)) return last_;
    return list_.addRow();
  }

 private:
  bool isFree(int row) const {
    bool waits = !taken_.contains(row), isNamed = false;
    for (int column = 1; column <= list_.columnCount(); ++column) {
      const RowName names = list_.columnAt(column).names;
      if (names != RowName::Title && names != RowName::Typed) continue;
      isNamed = true;
      waits = waits && list_.text(row, column).isEmpty();
    }
    return waits && isNamed;
  }

  grid::Grid& list_;
  QSet<int> taken_;
  const int waiting_;
  int last_ = 0;
};

}  // namespace

QString rowName(const grid::Grid& list, int row) {
  for (const auto which : {&isNameOfPerson, &isCode})
    for (int column = 1; column <= list.columnCount(); ++column)
      if (const QString text = list.text(row, column); which(list.columnAt(column)) && !text.isEmpty())
        return text;
  return QString("Dòng %1").arg(row);
}

Losses lossesOf(const QList<QStringList>& rows, const ColumnChoice& columns, const grid::Grid& destination,
                const Targets& targets) {
  Losses losses;
  const Changes changes = changesOf(rows, columns, destination, targets.lines);
  for (qsizetype i = 0; i < changes.edits.size(); ++i) {
    const auto& [row, column, text, code, isRetyped] = changes.edits[i];
    const QString own = destination.text(row, column);
    if (destination.columnAt(column).locked) losses.locked += changes.cells[i].column;
    if (destination.isCellLocked(row, column)) continue;
    if (text.isEmpty()) losses.emptied += QString("%1: %2").arg(rowName(destination, row), own);
    const QString change = QString("%1: %2 → %3").arg(rowName(destination, row), own, text);
    if (isBirthDate(destination.columnAt(column)) && isTurnedDate(own, text)) losses.turnedDates += change;
    if (isStudentNumber(destination.columnAt(column)) && !own.isEmpty() && !text.isEmpty())
      losses.numbers += change;
  }
  return losses;
}

ImportResult importRows(const QList<QStringList>& rows, const ColumnChoice& columns, grid::Grid& destination,
                        const Targets& targets) {
  ImportResult result;
  for (qsizetype i = 0; i < targets.lines.size(); ++i)
    if (targets.lines[i].kind == Target::LeftOut) result.unknownRows << int(i);
  QList<Target> lines = targets.lines;
  NewRows newRows(destination, targets);
  for (Target& line : lines)
    if (line.kind == Target::New) line = {.kind = Target::Row, .row = newRows.next()};
  if (targets.count(Target::New) > 0) destination.numberRows();
  const Changes changes = changesOf(rows, columns, destination, lines);
  const QScopedValueRollback active(gClipImportActive, true);
  QList<qsizetype> refused;
  QStringList before;
  for (const auto& edit : changes.edits) before += destination.text(edit.row, edit.column);
  destination.editCells(changes.edits, &refused);
  for (const qsizetype edit : refused) result.refused << changes.cells[edit];
  for (qsizetype i = 0; i < before.size(); ++i) {
    const auto& [row, column, text, code, isRetyped] = changes.edits[i];
    const QString now = destination.text(row, column);
    if (isRetyped || now == before[i]) continue;  // or a colleague's came in its place
    ++result.cells;
    result.emptied += now.isEmpty();
  }
  return result;
}

}  // namespace lists
