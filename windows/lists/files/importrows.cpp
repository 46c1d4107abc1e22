#include <QScopedValueRollback>
#include <QSet>

#include "rules/common/lookups/fieldkinds.h"
#include "rules/common/messages.h"
#include "widgets/progress.h"
#include "windows/lists/files/clipimport.h"

bool gClipImportActive = false;

namespace lists {

namespace {

using grid::Cell, grid::RowName;

bool hasColumn(const grid::Grid& grid, const std::function<bool(const grid::Column&)>& which) {
  for (int column = 1; column <= grid.columnCount(); ++column)
    if (which(grid.columnAt(column))) return true;
  return false;
}

bool hasColumn(const grid::Grid& grid, RowName names) {
  return hasColumn(grid, [names](const grid::Column& column) { return column.names == names; });
}

/// Whether a column tells whose a row is. Where codes are typed, names do too: a new row may wait for its
/// code.
bool tellsRows(const grid::Grid& grid, const grid::Column& column) {
  return isCode(column) || (column.names == RowName::Title && hasColumn(grid, RowName::Typed));
}

/// Codes are found without the zeros that a spreadsheet takes away from them.
QString codeForm(const QString& text, const grid::Column& column) {
  const QString code = nameForm(text);
  bool isNumber = false;
  const qulonglong number = column.names == RowName::Code ? code.toULongLong(&isNumber) : 0;
  return isNumber ? QString::number(number) : code;
}

/// An imported column and the one that it feeds.
struct Feed {
  qsizetype from;
  int to;
};

QList<Feed> feedsOf(const ColumnChoice& columns, const grid::Grid& destination) {
  QList<Feed> feeds;
  for (qsizetype i = 0; i < columns.size(); ++i)
    if (const int column = destination.column(columns[i])) feeds.append({i, column});
  return feeds;
}

class Finder {
 public:
  Finder(const QList<QStringList>& rows, const ColumnChoice& columns, const grid::Grid& destination)
      : rows_(rows), destination_(destination), feeds_(feedsOf(columns, destination)) {
    numbers_ = feeds(isRunningNumber);
    words_ = feeds([](const grid::Column& column) {
      return !isRunningNumber(column) && column.kind != Cell::Number && column.kind != Cell::Check;
    });
    amounts_ = feeds([](const grid::Column& column) { return column.kind == Cell::Number; });
    names_ = feeds([](const grid::Column& column) { return column.names == RowName::Title; });
    births_ = feeds([](const grid::Column& column) { return isField(column.key, {"ngaySinh"}); });
    for (int row = 1; row <= destination.rowCount(); ++row)
      if (takesNothing(row) || lacksCode(row)) aside_ += row;
  }

  QList<Feed> feeds(const std::function<bool(const grid::Column&)>& which) const {
    QList<Feed> found = feeds_;
    found.removeIf([&](const Feed& feed) { return !which(destination_.columnAt(feed.to)); });
    return found;
  }

  const QList<Feed>& names() const { return names_; }

  Targets byCode(const QList<Feed>& codes) const;
  /// With those who have a name, but none of the codes: they are new.
  Targets withNewPersons(Targets targets, const QList<Feed>& codes) const;
  /// New rows go where one waits for a name already.
  Targets intoFreeRows(Targets targets) const;
  /// By the running numbers that the list has given its rows; nothing when these aren't from it.
  Targets byNumber() const;
  Targets inOrder(int from) const;
  /// Without those whose place is somebody else's, or is none.
  Targets knownOf(Targets targets) const;
  Targets namesakesApart(Targets targets) const;

 private:
  QString cell(qsizetype row, const Feed& feed) const { return nameForm(rows_[row].value(feed.from)); }
  /// Whether a row of the list has what the imported one says there, if it says anything.
  bool hasText(int row, qsizetype imported, const Feed& feed) const {
    const QString text = rows_[imported].value(feed.from);
    return text.trimmed().isEmpty() || destination_.hasValue(row, feed.to, text);
  }
  QString codeOf(const QString& text, const Feed& feed) const {
    return codeForm(text, destination_.columnAt(feed.to));
  }
  QString shown(int row, const Feed& feed) const { return nameForm(destination_.text(row, feed.to)); }
  bool isNothing(qsizetype row) const { return isEmpty(row) || isCopyOfAside(row); }
  bool isEmpty(qsizetype row) const;
  bool isCopyOfAside(qsizetype row) const;
  bool takesNothing(int row) const;
  bool lacksCode(int row) const;
  bool standsAsListed(const Feed& code) const;
  /// Nobody adds rows to the list.
  bool isWhole() const { return hasColumn(destination_, RowName::Code); }

  const QList<QStringList>& rows_;
  const grid::Grid& destination_;
  const QList<Feed> feeds_;
  QList<Feed> numbers_, words_, amounts_, names_, births_;
  QList<int> aside_;  ///< lines of the destination that are no records, such as sums and headings
};

/// A running number alone is no content: ruled forms have it in advance.
bool Finder::isEmpty(qsizetype row) const {
  for (qsizetype i = 0; i < rows_[row].size(); ++i)
    if (!rows_[row][i].trimmed().isEmpty() && std::ranges::find(numbers_, i, &Feed::from) == numbers_.end())
      return false;
  return true;
}

/// The same words, and numbers in the same cells; these may have changed since.
bool Finder::isCopyOfAside(qsizetype row) const {
  return !words_.isEmpty() && std::ranges::any_of(aside_, [&](int line) {
    const auto isSame = [&](const Feed& feed) { return cell(row, feed) == shown(line, feed); };
    const auto isAlike = [&](const Feed& feed) {
      return cell(row, feed).isEmpty() == shown(line, feed).isEmpty();
    };
    return std::ranges::all_of(words_, isSame) && std::ranges::all_of(amounts_, isAlike);
  });
}

/// None of the cells that others take.
bool Finder::takesNothing(int row) const {
  bool anyOpen = false;
  for (int column = 1; column <= destination_.columnCount(); ++column) {
    const grid::Column& about = destination_.columnAt(column);
    if (about.locked || about.kind == Cell::RowNumber) continue;
    if (!destination_.isCellLocked(row, column)) return false;
    anyOpen = true;
  }
  return anyOpen;
}

/// Where all others have one.
bool Finder::lacksCode(int row) const {
  return isWhole() && !hasColumn(destination_, [&](const grid::Column& column) {
           return column.names == RowName::Code && !destination_.text(row, column.key).isEmpty();
         });
}

/// Rows that have no code of their own, but go with the one above, are only known by their place.
bool Finder::standsAsListed(const Feed& code) const {
  if (rows_.size() > destination_.rowCount()) return false;
  for (int row = 1; row <= rows_.size(); ++row) {
    const QString wanted = cell(row - 1, code);
    if (!destination_.isRowVisible(row) || wanted != shown(row, code)) return false;
    if (wanted.isEmpty() && !lacksCode(row)) return false;
  }
  return true;
}

Targets Finder::byCode(const QList<Feed>& codes) const {
  const grid::Column& first = destination_.columnAt(codes[0].to);
  if (first.names == RowName::Code && standsAsListed(codes[0])) {
    Targets places;
    for (int row = 1; row <= rows_.size(); ++row)
      places += isEmpty(row - 1) || takesNothing(row) ? int(kNowhere) : row;
    return places;
  }
  QList<QHash<QString, int>> rowsByCode(codes.size());
  for (qsizetype i = 0; i < codes.size(); ++i)
    for (int row = 1; row <= destination_.rowCount(); ++row) {
      if (aside_.contains(row)) continue;
      const QString code = codeOf(destination_.text(row, codes[i].to), codes[i]);
      rowsByCode[i][code] = rowsByCode[i].contains(code) ? int(kUnknown) : row;  // two may share one
    }
  const bool addsRows = hasColumn(destination_, RowName::Typed) && tellsRows(destination_, first);
  Targets targets;
  for (qsizetype row = 0; row < rows_.size(); ++row) {
    const auto code =
        std::ranges::find_if(codes, [&](const Feed& feed) { return !cell(row, feed).isEmpty(); });
    if (isNothing(row))
      targets += kNowhere;
    else if (code == codes.end())
      targets += kUnknown;
    else
      targets += rowsByCode[code - codes.begin()].value(codeOf(rows_[row].value(code->from), *code),
                                                        addsRows ? kNewRow : kUnknown);
  }
  return targets;
}

Targets Finder::withNewPersons(Targets targets, const QList<Feed>& codes) const {
  for (qsizetype row = 0; row < rows_.size(); ++row) {
    const auto isGiven = [&](const Feed& feed) { return !cell(row, feed).isEmpty(); };
    if (isNothing(row))
      targets[row] = kNowhere;
    else if (targets[row] == kUnknown && std::ranges::any_of(names_, isGiven) &&
             std::ranges::none_of(codes, isGiven))
      targets[row] = kNewRow;
  }
  return intoFreeRows(targets);
}

Targets Finder::intoFreeRows(Targets targets) const {
  int free = 1;
  const auto hasTypedCode = [&](const grid::Column& column) {
    return column.names == RowName::Typed && !destination_.text(free, column.key).isEmpty();
  };
  const auto isTaken = [&] {
    return !shown(free, names_[0]).isEmpty() || hasColumn(destination_, hasTypedCode) ||
           targets.contains(free);
  };
  for (int& target : targets) {
    if (target != kNewRow) continue;
    while (free <= destination_.rowCount() && isTaken()) ++free;
    if (free <= destination_.rowCount()) target = free++;
  }
  return targets;
}

Targets Finder::byNumber() const {
  if (numbers_.isEmpty()) return {};
  QHash<QString, int> rowsByNumber;
  for (int row = 1; row <= destination_.rowCount(); ++row)
    if (destination_.isRowVisible(row) && !aside_.contains(row))
      rowsByNumber.insert(shown(row, numbers_[0]), row);
  Targets targets;
  QSet<QString> seen;
  for (qsizetype row = 0; row < rows_.size(); ++row) {
    const QString number = cell(row, numbers_[0]);
    if (isNothing(row)) {
      targets += kNowhere;
      continue;
    }
    if (seen.contains(number)) return {};
    if (!number.isEmpty()) seen += number;
    targets += number.isEmpty() ? int(kNewRow) : rowsByNumber.value(number, kNewRow);
  }
  return isWhole() && targets.contains(kNewRow) ? Targets() : targets;
}

Targets Finder::inOrder(int from) const {
  QList<int> open;
  for (const Feed& feed : feeds_)
    if (!destination_.columnAt(feed.to).locked) open += feed.to;
  const auto isPassed = [&](int row) {
    return !destination_.isRowVisible(row) || (!open.isEmpty() && std::ranges::all_of(open, [&](int column) {
      return destination_.isCellLocked(row, column);
    }));
  };
  Targets targets;
  int next = std::max(1, from);
  for (qsizetype row = 0; row < rows_.size(); ++row) {
    while (next <= destination_.rowCount() && isPassed(next)) ++next;
    const int place = next <= destination_.rowCount() ? next++ : int(kNewRow);
    targets += isEmpty(row) ? int(kNowhere) : place;
  }
  return targets;
}

Targets Finder::knownOf(Targets targets) const {
  const bool whole = isWhole();
  for (qsizetype row = 0; row < targets.size(); ++row) {
    int& target = targets[row];
    if (target == kNewRow && whole) target = isCopyOfAside(row) ? kNowhere : kUnknown;
    if (target <= 0 || names_.isEmpty()) continue;
    const QString name = shown(target, names_[0]);
    if (name.isEmpty()) continue;
    const auto differs = [&](const Feed& birth) {
      return destination_.isCellLocked(target, birth.to) && !shown(target, birth).isEmpty() &&
             !hasText(target, row, birth);
    };
    if (name != cell(row, names_[0]) || std::ranges::any_of(births_, differs)) target = kUnknown;
  }
  return names_.isEmpty() ? targets : namesakesApart(targets);
}

Targets Finder::namesakesApart(Targets targets) const {
  QHash<QString, QList<int>> rowsOf;  // by name
  for (int row = 1; row <= destination_.rowCount(); ++row)
    if (const QString name = shown(row, names_[0]); !name.isEmpty() && !aside_.contains(row))
      rowsOf[name] += row;
  QHash<QString, qsizetype> imported;
  for (qsizetype row = 0; row < rows_.size(); ++row) ++imported[cell(row, names_[0])];
  const bool inPlace = !targets.contains(kUnknown);
  const QList<Feed> fixed = feeds([](const grid::Column& column) {
    return column.locked && column.names == RowName::None && !isRunningNumber(column) &&
           column.kind != Cell::Number && column.kind != Cell::Check;
  });
  QSet<int> found;
  for (qsizetype row = 0; row < rows_.size(); ++row) {
    QList<int> namesakes = rowsOf.value(cell(row, names_[0]));
    if (namesakes.size() < 2 || targets[row] == kNowhere) continue;
    const bool allThere = inPlace && imported[cell(row, names_[0])] == namesakes.size();
    for (const Feed& feed : fixed) namesakes.removeIf([&](int one) { return !hasText(one, row, feed); });
    if (namesakes.size() == 1 && !found.contains(namesakes[0])) {
      targets[row] = namesakes[0];
      found += namesakes[0];
    } else if (!allThere || !namesakes.contains(targets[row])) {
      targets[row] = kUnknown;
    }
  }
  return targets;
}

}  // namespace

void joinNames(QList<QStringList>& rows, ColumnChoice& columns, const grid::Grid& destination) {
  for (qsizetype second = 1; second < columns.size(); ++second) {
    const qsizetype first = columns.indexOf(columns[second]);
    if (columns[second].isEmpty() || first == second) continue;
    const grid::Column& column = destination.columnAt(columns[second]);
    if (!isNameOfPerson(column))
      throw Refusal("Hai cột cùng ghi vào cột \"" + column.caption + "\": chỉ chọn một.");
    for (QStringList& row : rows)
      if (row.size() > second) row[first] = (row[first] + ' ' + row[second]).simplified();
    columns[second].clear();
  }
}

bool takesPersons(const grid::Grid& destination) { return hasColumn(destination, RowName::Given); }

bool haveCodes(const ColumnChoice& columns, const grid::Grid& destination) {
  return hasColumn(destination, [&](const auto& column) {
    return tellsRows(destination, column) && columns.contains(column.key, Qt::CaseInsensitive);
  });
}

Targets findTargets(const QList<QStringList>& rows, const ColumnChoice& columns,
                    const grid::Grid& destination, bool firstIsCode, int from) {
  const Finder finder(rows, columns, destination);
  const bool persons = takesPersons(destination);
  QList<Feed> codes = finder.feeds(isCode);
  if (codes.isEmpty() && firstIsCode) {
    const int first = destination.column(columns.value(0));
    const bool counts = first > 0 && isRunningNumber(destination.columnAt(first));
    if (first == 0 || (counts && hasColumn(destination, isCode)))
      throw Refusal("Phải chọn cột mã cho cột đầu tiên.");
    if (!counts) codes = {{0, first}};
  }
  if (!codes.isEmpty()) {
    const Targets targets = finder.byCode(codes);
    return persons ? finder.withNewPersons(targets, codes) : targets;
  }
  if (persons && from > 0) return finder.inOrder(from);
  if (persons && finder.names().isEmpty())
    throw Refusal(
        "Dữ liệu không có cột mã và cột họ tên, nên không biết là của ai.\nĐể ghi vào hồ sơ đã có: chọn dòng "
        "đầu tiên trong danh sách, rồi bỏ dấu chọn ở \"Copy bỏ qua dòng ẩn, bắt đầu từ dòng 1.\"");
  if (persons) return finder.withNewPersons(Targets(rows.size(), kUnknown), {});
  if (!finder.names().isEmpty() && hasColumn(destination, RowName::Typed))
    return finder.intoFreeRows(finder.byCode(finder.names()));
  const Targets targets = from == 0 ? finder.byNumber() : Targets();
  return finder.knownOf(targets.isEmpty() ? finder.inOrder(from) : targets);
}

ImportResult importRows(const QList<QStringList>& rows, const ColumnChoice& columns, grid::Grid& destination,
                        const Targets& targets) {
  ImportResult result;
  QList<Feed> feeds = feedsOf(columns, destination);
  feeds.removeIf([&](const Feed& feed) { return isRunningNumber(destination.columnAt(feed.to)); });
  QList<grid::Grid::Edit> edits;
  QList<ImportedCell> cells;  // where each of them comes from
  ui::Progress progress(rows.size(), "Cập nhật dữ liệu");
  for (qsizetype i = 0; i < rows.size(); ++i, progress.step()) {
    if (targets[i] == kUnknown) result.unknownRows << int(i);
    if (targets[i] < 0) continue;
    const int row = targets[i] == kNewRow ? destination.addRow() : targets[i];
    for (const auto& [from, to] : feeds) {
      const QString text = rows[i].value(from).trimmed();
      const bool isNamed = isCode(destination.columnAt(to)) && !destination.text(row, to).isEmpty();
      if (isNamed || destination.hasValue(row, to, text)) continue;
      edits.append({row, to, text});
      cells.append({int(i), int(from)});
    }
  }
  if (targets.contains(kNewRow)) destination.numberRows();
  const QScopedValueRollback active(gClipImportActive, true);
  QList<qsizetype> refused;
  result.cells = destination.editCells(edits, &refused);
  for (const qsizetype edit : refused) result.refused << cells[edit];
  return result;
}

}  // namespace lists
