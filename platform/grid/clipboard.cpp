#include <QClipboard>
#include <QMimeData>
#include <QUuid>
#include <ranges>

#include "grid/forms.h"
#include "grid/private.h"
#include "grid/sheettext.h"
#include "grid/ticks.h"
#include "system/numberformat.h"
#include "system/search.h"

namespace grid {
namespace {

/// Beside the text lie the codes of the copied items, since several can have the same name, and a number for
/// the rows.
constexpr char kCodes[] = "application/x-velmoran-codes", kRows[] = "application/x-velmoran-rows";

/// The keys of the rows that were copied last stay here: a list may hide whose they are.
struct {
  QByteArray number;
  QStringList keys;
} copiedRows;

QByteArray clipped(const char* format) {
  const QMimeData* data = QGuiApplication::clipboard()->mimeData();
  return data ? data->data(format) : QByteArray();
}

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

/// Says why the lines can't be meant for these columns, or nothing. One that names somebody heads none.
QString unfitColumns(const QList<QStringList>& lines, const QList<Column>& columns, bool namesFirst) {
  const QStringList first = lines.value(0);
  for (qsizetype i = 0; i < std::min(columns.size(), first.size()); ++i) {
    QStringList below;
    for (const QStringList& line : lines.mid(1)) below += line.value(i);
    // Where texts are typed, one number may follow a word.
    if (!namesFirst && (hasForm(columns[i]) || below.size() > 1) && headsValues(columns[i], first[i], below))
      return Grid::tr(
                 "\"%1\" có lẽ là tên cột, nên chưa dán ô nào. Hãy copy lại, bỏ dòng đó hoặc để trống ô đó")
          .arg(first[i].simplified());
    below.prepend(first[i]);
    if (columns[i].kind == Cell::Number && first.size() > 1 && std::ranges::all_of(below, isWord))
      return Grid::tr("Cột \"%1\" nhận toàn chữ, nên chưa dán ô nào").arg(columns[i].caption.simplified());
  }
  return {};
}

}  // namespace

void Grid::setCopyAllowed(bool allowed) { d->copyAllowed = allowed; }

void Grid::setLeftOut(std::function<QSet<QString>(const QStringList& columns)> leftOut) {
  d->leftOut = std::move(leftOut);
}

void Grid::copySelection() const {
  if (!d->copyAllowed || d->current.row == 0) return;
  Private::Block block = d->block();
  std::vector<int> rows;
  if (d->selectedSingly > 0) {
    const QList<int> picked = selectedRows();
    rows.assign(picked.begin(), picked.end());
    block.firstPlace = 1;
    block.lastPlace = columnCount();
  } else {
    rows = d->shownRows(block);
    if (rows.size() > 1)
      std::erase_if(rows, [this](int row) { return d->rows[row - 1]->aside == Aside::WithRowAbove; });
  }
  const std::vector<int> columns = d->shownColumns(block);
  // A spreadsheet reads numbers in the form that the user's system writes them in.
  const QString point = QLocale::system().decimalPoint();
  QString text, codes;
  copiedRows = {QUuid::createUuid().toByteArray(), {}};
  for (const int row : rows) {
    for (const int column : columns) {
      if (column != columns.front()) text += u'\t', codes += u'\t';
      addSheetCell(codes, itemCode(row, column));
      QString cell = d->rows[row - 1]->text(column);
      if (d->columns[column - 1].kind == Cell::Number && sys::parseNumber(cell)) cell.replace(u'.', point);
      addSheetCell(text, cell);
    }
    text += u'\n', codes += u'\n';
    copiedRows.keys += d->rows[row - 1]->key;
  }
  auto* copied = new QMimeData;
  copied->setText(text);
  copied->setData(kCodes, codes.toUtf8());
  copied->setData(kRows, copiedRows.number);
  QGuiApplication::clipboard()->setMimeData(copied);
}

void Grid::Private::Pasted::dropLine(qsizetype line) {
  lines.removeAt(line);
  if (line < codes.size()) codes.removeAt(line);
  if (line < keys.size()) keys.removeAt(line);
}

QStringList Grid::Private::Pasted::textsOf(size_t column) const {
  QStringList texts;
  for (const QStringList& line : lines) texts += line.value(qsizetype(column));
  return texts;
}

/// One copied cell goes into each of these.
void Grid::Private::fillRows(Pasted& pasted) const {
  pasted.rows = withoutHeadings(std::move(pasted.rows));
  for (QList<QStringList>* cells : {&pasted.lines, &pasted.codes})
    cells->fill(QStringList(qsizetype(pasted.columns.size()), cells->value(0).value(0)),
                qsizetype(pasted.rows.size()));
}

/// Last lines without a name tell when the list was printed. They are left out where each row has a name and
/// a column shows whether the values are in their places. One with a value may lack the name of its owner.
/// Where any text can be typed, a note can't be told from who signs the list: it goes, and the user hears so.
/// True where there were any.
bool Grid::Private::dropEnd(Pasted& pasted) const {
  const auto any = [&](const auto& isOne) {
    for (size_t c = 0; c < pasted.columns.size(); ++c)
      if (isOne(columns[pasted.columns[c] - 1], c)) return true;
    return false;
  };
  const auto isRowNamed = [&](int row) {
    return any([&](const Column& about, size_t c) {
      return about.names != RowName::None && !isBlank(q->text(row, pasted.columns[c]));
    });
  };
  const auto isNamed = [&](const QStringList& line) {
    return any([&](const Column& about, size_t c) {
      return about.names != RowName::None && !isBlank(line.value(qsizetype(c)));
    });
  };
  const auto isTyped = [](const Column& about) { return !about.locked && about.kind != Cell::RowNumber; };
  const auto hasValue = [&](const QStringList& line) {
    return any([&](const Column& about, size_t c) {
      const QString text = line.value(qsizetype(c));
      return isTyped(about) && !isBlank(text) && isValue(about, text);
    });
  };
  const auto showsPlaces = [&](const QStringList& line) {
    return isNamed(line) && any([&](const Column& about, size_t c) {
             return showsShift(about) && !isBlank(line.value(qsizetype(c)));
           });
  };
  if (std::ranges::none_of(pasted.lines, showsPlaces) || !std::ranges::all_of(pasted.rows, isRowNamed))
    return false;
  const qsizetype all = pasted.lines.size();
  while (!isNamed(pasted.lines.last()) && !hasValue(pasted.lines.last())) {
    for (size_t c = 0; c < pasted.columns.size(); ++c)
      if (const Column& about = columns[pasted.columns[c] - 1]; isTyped(about) && !hasForm(about))
        pasted.ownerless.prepend(pasted.lines.last().value(qsizetype(c)).simplified());
    pasted.dropLine(pasted.lines.size() - 1);
  }
  pasted.ownerless.removeAll(QString());
  return pasted.lines.size() < all;
}

/// A list on paper has no lines for headings and sums; one that was copied here does: they are empty or tell
/// what stands there, and go nowhere. Below them may stand when it was printed; then their blanks have to be
/// the same, too, since the list may have got a column since.
void Grid::Private::matchRows(Pasted& pasted) const {
  // Columns without a caption have nothing in a line of captions, and don't tell it.
  size_t first = 0;
  const auto isUntold = [&] {
    return isBlank(columns[pasted.columns[first] - 1].caption + pasted.lines[0].value(qsizetype(first)));
  };
  while (first + 1 < pasted.columns.size() && isUntold()) ++first;
  if (!isUntold() && isHeaded(columns[pasted.columns[first] - 1], pasted.textsOf(first))) pasted.dropLine(0);
  const auto isAside = [this](int row) { return rows[row - 1]->aside != Aside::No; };
  std::vector<int> shown = pasted.rows;
  std::erase_if(pasted.rows, isAside);
  pasted.rows = withoutHeadings(std::move(pasted.rows));
  const bool wasPrinted = dropEnd(pasted);
  if (pasted.rows.size() == shown.size() || size_t(pasted.lines.size()) > shown.size()) return;
  std::vector<qsizetype> repeated;
  for (qsizetype place = 0; place < pasted.lines.size(); ++place) {
    const int row = shown[size_t(place)];
    if (!rows[row - 1]->locked && !isAside(row)) continue;
    const QStringList& line = pasted.lines[place];
    for (size_t i = 0; i < std::min(pasted.columns.size(), size_t(line.size())); ++i)
      if (const QString text = line[qsizetype(i)].trimmed();
          (wasPrinted || !text.isEmpty()) && !q->hasValue(row, pasted.columns[i], text))
        return;
    repeated.push_back(place);
  }
  for (const qsizetype place : repeated | std::views::reverse) {
    shown.erase(shown.begin() + place);
    pasted.dropLine(place);
  }
  std::erase_if(shown, isAside);
  pasted.rows = shown;
}

/// A name that can't change, or the code of a stored row: it only comes along with what is typed beside it.
bool Grid::Private::tellsWhose(int row, int column) const {
  const RowName names = columns[column - 1].names;
  return names != RowName::None &&
         (isLocked(row, column) || (names > RowName::Title && rows[row - 1]->isRecord()));
}

/// Gives the lines that have no row yet the one that these columns tell, if it is the only one.
void Grid::Private::findOwners(Pasted& pasted, const QList<qsizetype>& telling) const {
  if (telling.isEmpty()) return;
  const auto spelled = [&](const auto& textAt) {
    QString texts;
    for (const qsizetype c : telling)
      texts += sys::plainLetters(sys::inOneSpelling(textAt(c).simplified())) + u'\t';
    return texts;
  };
  Block all = block();
  all.top = 1, all.bottom = q->rowCount();
  QHash<QString, int> owners;
  for (const int row : withoutHeadings(shownRows(all))) {
    if (rows[row - 1]->aside != Aside::No) continue;
    // A list that was copied here has what the cell says beside the name, too.
    const QSet<QString> called{spelled([&](qsizetype c) { return nameAt(row, pasted.columns[size_t(c)]); }),
                               spelled([&](qsizetype c) { return q->text(row, pasted.columns[size_t(c)]); })};
    for (const QString& texts : called) owners[texts] = owners.contains(texts) ? 0 : row;
  }
  for (size_t i = 0; i < pasted.owners.size(); ++i) {
    const QString called = spelled([&](qsizetype c) { return pasted.lines[qsizetype(i)].value(c); });
    const int owner = isBlank(called) ? 0 : owners.value(called);
    if (pasted.owners[i] == 0 && std::ranges::count(pasted.owners, owner) == 0) pasted.owners[i] = owner;
  }
}

/// Lines that name their rows go there, wherever the cursor is, in whatever order and whomever they lack.
/// Name and code together tell first, since a corrected name may be another row's, too; then the name, with
/// an exam's number if there is one; where no row is called so, or several are, the code or number alone
/// does. When a line finds no row, all stay in their places, since it may bring a new name. So does a column
/// of names alone: it renames.
void Grid::Private::findNamed(Pasted& pasted) const {
  pasted.owners.assign(size_t(pasted.lines.size()), 0);
  if (pasted.rows.empty()) return;
  const int first = pasted.rows[0];
  QList<qsizetype> both, names, codes;
  for (size_t c = 0; c < std::min(pasted.columns.size(), size_t(pasted.lines.value(0).size())); ++c) {
    const int column = pasted.columns[c];
    const RowName kind = columns[column - 1].names;
    if (kind == RowName::None || std::ranges::all_of(pasted.textsOf(c), isBlank)) continue;
    // A row that has no name yet gets this one.
    if (!tellsWhose(first, column) && (!rows[first - 1]->isRecord() || rows[first - 1]->isEmpty(column)))
      continue;
    both += qsizetype(c);
    if (kind <= RowName::Number) names += qsizetype(c);
    if (kind >= RowName::Number) codes += qsizetype(c);
  }
  for (const QList<qsizetype>& telling : {both, names, codes}) findOwners(pasted, telling);
  if (pasted.lines.value(0).size() == 1 || std::ranges::count(pasted.owners, 0) > 0) return;
  pasted.isScattered =
      !std::ranges::equal(pasted.owners, pasted.rows | std::views::take(pasted.owners.size()));
  pasted.rows = pasted.owners;
}

/// What people call the row there. A cell that says more than the name has it as its code.
QString Grid::Private::nameAt(int row, int column) const {
  const QString name = columns[column - 1].names == RowName::Title ? rows[row - 1]->code(column) : QString();
  return (name.isEmpty() ? rows[row - 1]->text(column) : name).simplified();
}

/// By what is shown: beside codes alone names are nobody's business. Where no column names the rows, their
/// first words do.
QString Grid::Private::nameOf(int row) const {
  QStringList names;
  QString code, first;
  for (const int column : order) {
    const ColumnData& about = columns[column - 1];
    const QString name = nameAt(row, column);
    if (about.hidden || name.isEmpty()) continue;
    if (about.names == RowName::Title) names += name;
    if (about.names != RowName::None && code.isEmpty()) code = about.caption.simplified() + u' ' + name;
    const bool isText = about.kind == Cell::Text || about.kind == Cell::Memo;
    if (first.isEmpty() && isText && isWord(name)) first = name;
  }
  if (!names.isEmpty()) return names.join(u' ');
  return code.isEmpty() ? first : code;
}

/// The first few of them, and how many others there are.
QString Grid::Private::namesOf(const std::vector<int>& rows) const {
  constexpr qsizetype kNamed = 3;
  QStringList names;
  for (size_t i = 0; i < rows.size() && names.size() < kNamed; ++i)
    if (const QString name = nameOf(rows[i]); !name.isEmpty()) names += name;
  const qsizetype others = qsizetype(rows.size()) - names.size();
  if (names.isEmpty()) return tr("%1 dòng").arg(others);
  return names.join(QStringLiteral(", ")) + (others > 0 ? tr(" và %1 dòng khác").arg(others) : QString());
}

/// Names a locked column that gets another one's values, as those behind it then do, too: it mostly has words
/// or dates where the lines have numbers, or the reverse.
QString Grid::Private::shiftedColumn(const Pasted& pasted) const {
  for (size_t c = 0; c < pasted.columns.size(); ++c) {
    const ColumnData& about = columns[pasted.columns[c] - 1];
    if (!showsShift(about)) continue;
    int alike = 0, unlike = 0;
    for (qsizetype i = 0; i < pasted.lines.size(); ++i) {
      const QString here = q->text(pasted.rows[size_t(i)], pasted.columns[c]),
                    text = pasted.lines[i].value(qsizetype(c));
      if (!isBlank(here) && !isBlank(text)) ++(isFigure(here) == isFigure(text) ? alike : unlike);
    }
    if (unlike > 0 && unlike >= alike) return about.caption.simplified();
  }
  return {};
}

/// Says why the lines can't be meant for these rows, or nothing. Beside a row's own code its name may be
/// written in any way, if it isn't another row's. Beside an exam's number it must be told as its name, since
/// other exams have the same numbers. Names that begin in a row that isn't stored yet are new, and give no
/// stored row another one.
QString Grid::Private::misplaced(const Pasted& pasted) const {
  QList<Column> reached;
  for (const int column : pasted.columns) reached += columns[column - 1];
  const bool namesFirst = !pasted.owners.empty() && pasted.owners[0] > 0;
  if (const QString why = unfitColumns(pasted.lines, reached, namesFirst); !why.isEmpty()) return why;
  const bool renames = pasted.lines.value(0).size() == 1;
  size_t room = pasted.rows.size();
  for (size_t i = 0; i < std::min(pasted.rows.size(), size_t(pasted.lines.size())); ++i) {
    const int row = pasted.rows[i], owner = pasted.owners[i];
    const QStringList& line = pasted.lines[qsizetype(i)];
    const bool isOthers = owner > 0 && owner != row;
    QString own = isOthers ? nameOf(row) : QString(), other = isOthers ? nameOf(owner) : QString();
    bool hasCode = false;
    for (size_t c = 0; c < std::min(pasted.columns.size(), size_t(line.size())); ++c) {
      const int column = pasted.columns[c];
      const RowName names = columns[column - 1].names;
      const QString text = line[qsizetype(c)].simplified(), here = nameAt(row, column);
      if (renames || !tellsWhose(row, column) || text.isEmpty()) continue;
      if (q->hasValue(row, column, text) || sys::mayBeSameName(here, text) ||
          (owner == row && sys::mayStandFor(text, here)))
        hasCode = hasCode || names > RowName::Number;
      else
        own = here.isEmpty() ? nameOf(row) : here, other = text;
    }
    if (isOthers || (!hasCode && !other.isEmpty()))
      return tr("Dòng %1 nhận dữ liệu của %2, nên chưa dán ô nào. Hãy copy đúng cột và thứ tự ở đây")
          .arg(own.isEmpty() ? tr("trống") : tr("của ") + own, other);
    if (!hasCode && rows[row - 1]->isRecord() && !rows[pasted.rows[0] - 1]->isRecord() &&
        givesOtherName(row, pasted.columns, line))
      room = std::min(room, i);
  }
  // One too many would give everybody his neighbour's value.
  if (size_t(pasted.lines.size()) > room)
    return tr("Có %1 dòng để dán vào %2 dòng, nên chưa dán ô nào. Hãy bỏ dòng thừa hoặc hiện đủ dòng ở đây")
        .arg(pasted.lines.size())
        .arg(room);
  const QString shifted = renames ? QString() : shiftedColumn(pasted);
  if (shifted.isEmpty()) return perhapsShifted(pasted);
  return tr("Cột \"%1\" nhận dữ liệu của cột khác, nên chưa dán ô nào. Hãy copy đúng cột và thứ tự ở đây")
      .arg(shifted);
}

/// Names those for whom a list may have no line, if a column of it might then have given everybody below them
/// his neighbour's value. One with something for the last row has a line for each, and so has one that is as
/// long and blank beside them. What ends above them can't have moved.
QString Grid::Private::perhapsShifted(const Pasted& pasted) const {
  qsizetype filled = pasted.lines.size();
  while (filled > 0 && std::ranges::all_of(pasted.lines[filled - 1], isBlank)) --filled;
  const qsizetype all = qsizetype(pasted.rows.size());
  if (!leftOut || pasted.lines.size() < 2 || filled == all) return {};

  const auto isOther = [&](int row, const QStringList& line) {
    for (qsizetype c = 0; c < std::min(qsizetype(pasted.columns.size()), line.size()); ++c)
      if (!isBlank(line[c]) && !q->hasValue(row, pasted.columns[size_t(c)], line[c])) return true;
    return false;
  };
  // Whoever begins below the top has chosen whose the first line is.
  const bool beginsBelow =
      std::ranges::any_of(rows | std::views::take(pasted.rows[0] - 1),
                          [](const auto& row) { return row->isRecord() && !row->locked && !row->hidden; });
  QStringList given;
  for (size_t c = 0; c < pasted.columns.size(); ++c)
    if (const ColumnData& about = columns[pasted.columns[c] - 1];
        !about.locked && !std::ranges::all_of(pasted.textsOf(c), isBlank))
      given += about.key;
  const QSet<QString> lacked = leftOut(given);
  std::vector<int> missing;
  for (qsizetype i = beginsBelow ? 1 : 0; i < filled; ++i)
    if (const int row = pasted.rows[size_t(i)]; lacked.contains(rows[row - 1]->key) && !isNamed(pasted, i) &&
                                                (pasted.lines.size() < all || isOther(row, pasted.lines[i])))
      missing.push_back(row);
  if (missing.empty()) return {};
  return tr("Danh sách copy có thể thiếu %1, nên chưa dán ô nào. Hãy chừa ô trống ở đó và copy đủ %2 dòng")
      .arg(namesOf(missing))
      .arg(all);
}

/// The line brings the name or code of its row, or was copied there, so that nobody has to compare them.
bool Grid::Private::isNamed(const Pasted& pasted, qsizetype line) const {
  if (const QString key = pasted.keys.value(line);
      !key.isEmpty() && key == q->rowKey(pasted.rows[size_t(line)]))
    return true;
  const QStringList& texts = pasted.lines[line];
  for (qsizetype c = 0; c < std::min(qsizetype(pasted.columns.size()), texts.size()); ++c)
    if (tellsWhose(pasted.rows[size_t(line)], pasted.columns[size_t(c)]) && !isBlank(texts[c])) return true;
  return false;
}

/// A column from paper reaches over a place where others have come or gone: he is told once.
bool Grid::Private::holdsAtNews(int last) {
  const int news = newsBelow(std::min(sureRow, block().top), last);
  if (news == 0) return false;
  for (int row = news; row <= last; ++row) rows[row - 1]->isNews = rows[row - 1]->isMoved = false;
  halt.tell(tr("%1, nên chưa dán ô nào").arg(newsWord()));
  halt.freeOtherKeys();
  return true;
}

bool Grid::Private::givesOtherName(int row, const std::vector<int>& reached, const QStringList& line) const {
  for (size_t c = 0; c < std::min(reached.size(), size_t(line.size())); ++c)
    if (const QString text = line[qsizetype(c)].simplified(), here = nameAt(row, reached[c]);
        columns[reached[c] - 1].names != RowName::None && !text.isEmpty() && !here.isEmpty() &&
        !sys::mayBeSameName(here, text))
      return true;
  return false;
}

/// Beside others a cell that can't change, or is computed from them, and tells nothing new is none. Nor is
/// the blank of a list from elsewhere, unless it unticks: `keeping` gets the rows where it could have taken
/// something. Whoever gets a row that isn't stored yet has nothing of the one who was typed there before.
std::vector<Grid::Private::CellEdit> Grid::Private::editsOf(const Pasted& pasted, std::vector<int>& keeping) {
  const QScopedValueRollback quiet(manyAtOnce, true);
  std::vector<CellEdit> edits;
  QList<bool> unticked;
  for (size_t c = 0; c < pasted.columns.size(); ++c)
    unticked += untickedByBlanks(columns[pasted.columns[c] - 1], pasted.textsOf(c));
  for (qsizetype i = 0; i < pasted.lines.size(); ++i) {
    const int row = pasted.rows[size_t(i)];
    const QStringList &line = pasted.lines[i], codes = pasted.codes.value(i);
    const bool isOthers = !rows[row - 1]->isRecord() && givesOtherName(row, pasted.columns, line);
    for (qsizetype c = 0; c < std::min(line.size(), qsizetype(pasted.columns.size())); ++c) {
      const int column = pasted.columns[size_t(c)];
      const QString own = q->text(row, column);
      const bool isOwn =
          pasted.keepsAtBlanks && columns[column - 1].kind == Cell::Text && sys::lacksZeros(line[c], own);
      const QString& text = isOwn ? own : line[c];
      const bool keeps = pasted.keepsAtBlanks && isBlank(text) && !unticked[c] &&
                         !rows[row - 1]->isEmpty(column) &&
                         (!isOthers || columns[column - 1].names == RowName::Given);
      const bool isFixed = isLocked(row, column) || columns[column - 1].passedOver;
      const bool onlyTells =
          tellsWhose(row, column) || (isFixed && (keeps || q->hasValue(row, column, text)));
      if (line.size() > 1 && onlyTells) continue;
      if (keeps) {
        const bool isNamed = !keeping.empty() && keeping.back() == row;
        if (!isNamed && askToEdit(row, column).refusal == Refusal::None) keeping.push_back(row);
        continue;
      }
      // A figure is an entry as if it were typed. Ticks and texts that stand there already would only mark
      // every row.
      const bool counts = columns[column - 1].kind == Cell::Number && !isBlank(text);
      edits.push_back({row, column, text, codes.value(c), counts ? Same::Counts : Same::IsNoEdit});
    }
  }
  return edits;
}

/// Selects the cells, unless others stand between them, and says how many of them took nothing.
void Grid::Private::takePasted(const Pasted& pasted) {
  std::vector<int> keeping;
  const std::vector<CellEdit> edits = editsOf(pasted, keeping);
  if (edits.empty() && keeping.empty())
    return tellRefusal(complaint(Refusal::Locked, columns[pasted.columns[0] - 1]));
  const QString kept = keeping.empty() ? QString() : tr("Ô trống giữ giá trị cũ: %1").arg(namesOf(keeping));
  const qsizetype columnsThere = qsizetype(pasted.columns.size());
  qsizetype width = 0, beyond = 0;
  for (const QStringList& line : pasted.lines) {
    width = std::max(width, std::min(line.size(), columnsThere));
    beyond += std::ranges::count_if(line.mid(columnsThere), std::not_fn(isBlank));
  }
  const int first = pasted.rows.front(), last = pasted.rows[size_t(pasted.lines.size() - 1)],
            lastColumn = pasted.columns[size_t(width - 1)];
  const QPointer<Grid> alive(q);
  const Outcome outcome = give(edits);
  if (!alive || !row(last) || lastColumn > columnCount()) return;
  moveTo(first, pasted.columns[0]);
  if (!pasted.isScattered) moveTo(last, lastColumn, true);
  QStringList words{outcome.word.value_or(QString()), kept};
  if (!pasted.ownerless.isEmpty())
    words +=
        tr("Dòng cuối không có tên nên không được dán: %1").arg(pasted.ownerless.join(QStringLiteral(", ")));
  if (const qsizetype refused = outcome.refused.size() + beyond;
      refused > 0 && qsizetype(edits.size()) + beyond > 1)
    words.prepend(tr("Đã dán %1 ô, %2 ô không nhận được").arg(outcome.taken).arg(refused));
  words.removeAll(QString());
  if (!words.isEmpty()) halt.tell(words.join(u'\n'));
  halt.freeOtherKeys();
}

void Grid::paste() {
  if (!d->editable || d->current.row == 0) return;
  // Many programs write a letter and its accents one by one.
  Private::Pasted pasted{
      readSheetText(QGuiApplication::clipboard()->text().normalized(QString::NormalizationForm_C))};
  if (pasted.lines.isEmpty() || !d->leaveEditor()) return;
  pasted.codes = readSheetText(QString::fromUtf8(clipped(kCodes)));
  if (clipped(kRows) == copiedRows.number) pasted.keys = copiedRows.keys;

  // One copied cell fills all that is selected; a range goes in from the first selected cell on.
  const bool fills = pasted.lines.size() == 1 && pasted.lines[0].size() == 1;
  pasted.keepsAtBlanks = !fills && clipped(kRows).isEmpty();
  Private::Block target = d->block();
  if (!fills) target.bottom = rowCount(), target.lastPlace = columnCount();
  pasted.rows = d->shownRows(target);
  pasted.columns = d->shownColumns(target);
  std::erase_if(pasted.rows, [&](int row) {
    const Aside aside = d->rows[row - 1]->aside;
    return fills ? aside != Aside::No : aside == Aside::WithRowAbove;
  });
  if (pasted.rows.empty() || pasted.columns.empty()) return;
  if (fills) {
    d->fillRows(pasted);
  } else {
    d->matchRows(pasted);
    d->findNamed(pasted);
  }

  if (const QString why = fills ? QString() : d->misplaced(pasted); !why.isEmpty())
    return d->halt.tell(why), d->halt.freeOtherKeys();
  const auto isNamed = [&](qsizetype line) { return d->isNamed(pasted, line); };
  const bool knowsWhose =
      fills ? pasted.rows.size() > 1
            : std::ranges::all_of(std::views::iota(qsizetype(0), pasted.lines.size()), isNamed);
  const auto end = pasted.rows.begin() + pasted.lines.size();
  if (knowsWhose || !d->holdsAtNews(*std::max_element(pasted.rows.begin(), end))) d->takePasted(pasted);
}

}  // namespace grid
