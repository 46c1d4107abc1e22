#include <QClipboard>
#include <QMimeData>

#include "grid/private.h"
#include "grid/sheettext.h"
#include "system/numberformat.h"
#include "system/search.h"

namespace grid {
namespace {

/// Beside the text lie the codes of the copied items, since several can have the same name.
constexpr char kCodes[] = "application/x-velmoran-codes";

QList<QStringList> copiedCodes() {
  const QMimeData* data = QGuiApplication::clipboard()->mimeData();
  return data ? readSheetText(QString::fromUtf8(data->data(kCodes))) : QList<QStringList>();
}

bool isCaptionOf(const Column& column, const QString& text) {
  return column.caption.simplified().compare(text.simplified(), Qt::CaseInsensitive) == 0;
}

bool isWord(const QString& text) { return !text.trimmed().isEmpty() && !sys::parseNumber(text); }

/// Says why the lines can't be meant for these columns, or nothing.
QString misplaced(const QList<QStringList>& cells, const QList<Column>& columns) {
  for (qsizetype i = 0; i < std::min(columns.size(), cells[0].size()); ++i) {
    QStringList below;
    for (const QStringList& line : cells.mid(1)) below += line.value(i);
    // Where texts are typed, one number may follow a word.
    if ((columns[i].kind == Cell::Number || below.size() > 1) && headsNumbers(cells[0][i], below))
      return Grid::tr(
                 "\"%1\" có lẽ là tên cột, nên chưa dán ô nào. Hãy copy lại, bỏ dòng đó hoặc để trống ô đó")
          .arg(cells[0][i].simplified());
    below.prepend(cells[0][i]);
    if (columns[i].kind == Cell::Number && cells[0].size() > 1 && std::ranges::all_of(below, isWord))
      return Grid::tr("Cột \"%1\" nhận toàn chữ, nên chưa dán ô nào").arg(columns[i].caption.simplified());
  }
  return {};
}

}  // namespace

void Grid::setCopyAllowed(bool allowed) { d->copyAllowed = allowed; }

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
  for (const int row : rows) {
    for (const int column : columns) {
      if (column != columns.front()) text += u'\t', codes += u'\t';
      addSheetCell(codes, itemCode(row, column));
      QString cell = d->rows[row - 1]->text(column);
      if (d->columns[column - 1].kind == Cell::Number && sys::parseNumber(cell)) cell.replace(u'.', point);
      addSheetCell(text, cell);
    }
    text += u'\n', codes += u'\n';
  }
  auto* copied = new QMimeData;
  copied->setText(text);
  copied->setData(kCodes, codes.toUtf8());
  QGuiApplication::clipboard()->setMimeData(copied);
}

/// The row for each pasted line. A list on paper has no lines for headings and sums; one that was copied here
/// does: they are empty or tell what stands there, and go nowhere.
std::vector<int> Grid::Private::rowsFor(const QList<QStringList>& lines, const std::vector<int>& shown,
                                        const std::vector<int>& columns) const {
  const auto isAside = [this](int row) { return rows[row - 1]->aside != Aside::No; };
  std::vector<int> plain = shown;
  std::erase_if(plain, isAside);
  plain = withoutHeadings(std::move(plain));
  if (plain.size() == shown.size() || size_t(lines.size()) > shown.size()) return plain;
  std::vector<int> own = shown;
  for (size_t place = 0; place < size_t(lines.size()); ++place) {
    if (!rows[own[place] - 1]->locked && !isAside(own[place])) continue;
    const QStringList& line = lines[qsizetype(place)];
    for (size_t i = 0; i < std::min(columns.size(), size_t(line.size())); ++i)
      if (const QString text = line[qsizetype(i)].trimmed();
          !text.isEmpty() && !q->hasValue(own[place], columns[i], text))
        return plain;
    own[place] = 0;
  }
  std::erase_if(own, [&](int row) { return row > 0 && isAside(row); });
  return own;
}

/// A name or code that only comes along with what is typed beside it.
bool Grid::Private::tellsWhose(int row, int column) const {
  return columns[column - 1].names != RowName::None && isLocked(row, column);
}

/// The same for what shows only beside the rows: a name or code that comes along tells whose line it is.
QString Grid::Private::misplaced(const QList<QStringList>& lines, const std::vector<int>& rows,
                                 const std::vector<int>& columns) const {
  for (size_t i = 0; i < std::min(rows.size(), size_t(lines.size())); ++i) {
    const QStringList& line = lines[qsizetype(i)];
    QString other, own;
    bool isOwn = false;
    for (size_t c = 0; c < std::min(columns.size(), size_t(line.size())) && !isOwn; ++c) {
      const ColumnData& about = this->columns[columns[c] - 1];
      const QString text = line[qsizetype(c)].simplified(),
                    here = this->rows[rows[i] - 1]->text(columns[c]).simplified();
      if (!tellsWhose(rows[i], columns[c]) || text.isEmpty()) continue;
      const bool agrees = q->hasValue(rows[i], columns[c], text) || sys::isSameName(here, text);
      isOwn = agrees && about.names > RowName::Title;
      if (!agrees) std::tie(own, other) = std::tie(here, text);
    }
    if (!isOwn && !other.isEmpty())
      return tr("Dòng của %1 nhận dữ liệu của %2, nên chưa dán ô nào").arg(own, other);
  }
  // One too many would give everybody his neighbour's value.
  if (size_t(lines.size()) <= rows.size()) return {};
  return tr("Có %1 dòng để dán vào %2 dòng, nên chưa dán ô nào").arg(lines.size()).arg(rows.size());
}

/// Each line brings the name or code of its row, so that nobody has to compare them.
bool Grid::Private::isNamed(const QList<QStringList>& lines, const std::vector<int>& rows,
                            const std::vector<int>& columns) const {
  for (size_t i = 0; i < size_t(lines.size()); ++i) {
    const QStringList& line = lines[qsizetype(i)];
    bool isOwn = false;
    for (size_t c = 0; c < std::min(columns.size(), size_t(line.size())) && !isOwn; ++c)
      isOwn = tellsWhose(rows[i], columns[c]) && !line[qsizetype(c)].trimmed().isEmpty();
    if (!isOwn) return false;
  }
  return true;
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

void Grid::paste() {
  if (!d->editable || d->current.row == 0) return;
  // Many programs write a letter and its accents one by one.
  QList<QStringList> cells =
      readSheetText(QGuiApplication::clipboard()->text().normalized(QString::NormalizationForm_C));
  if (cells.isEmpty() || !d->leaveEditor()) return;
  QList<QStringList> codes = copiedCodes();

  Private::Block target = d->block();
  // One copied cell fills all that is selected; a range goes in from the first selected cell on.
  const bool fill = cells.size() == 1 && cells[0].size() == 1;
  if (!fill) {
    target.bottom = rowCount();
    target.lastPlace = columnCount();
  }
  std::vector<int> rows = d->shownRows(target);
  std::erase_if(rows, [&](int row) {
    const Aside aside = d->rows[row - 1]->aside;
    return fill ? aside != Aside::No : aside == Aside::WithRowAbove;
  });
  const std::vector<int> columns = d->shownColumns(target);
  if (rows.empty() || columns.empty()) return;
  if (fill) {
    rows = d->withoutHeadings(std::move(rows));
  } else {
    QList<Column> reached;
    for (const int column : columns) reached += d->columns[column - 1];
    if (cells.size() > 1 && isCaptionOf(reached[0], cells[0][0])) {
      cells.removeFirst();
      if (!codes.isEmpty()) codes.removeFirst();
    }
    rows = d->rowsFor(cells, rows, columns);
    for (qsizetype line = std::min(cells.size(), qsizetype(rows.size())) - 1; line >= 0; --line) {
      if (rows[size_t(line)] > 0) continue;
      rows.erase(rows.begin() + line);
      cells.removeAt(line);
      if (line < codes.size()) codes.removeAt(line);
    }
    if (cells.isEmpty()) return d->tellRefusal(d->complaint(Private::Refusal::Locked, columns[0]));
    QString why = misplaced(cells, reached);
    if (why.isEmpty()) why = d->misplaced(cells, rows, columns);
    if (!why.isEmpty()) return d->halt.tell(why), d->halt.freeOtherKeys();
  }
  std::vector<Private::CellEdit> edits;
  size_t width = 0, beyond = 0;
  const size_t height = fill ? rows.size() : size_t(cells.size());
  if ((fill ? height == 1 : !d->isNamed(cells, rows, columns)) &&
      d->holdsAtNews(*std::max_element(rows.begin(), rows.begin() + height)))
    return;
  for (size_t r = 0; r < height; ++r) {
    const QStringList &line = cells[fill ? 0 : r], codesThere = codes.value(fill ? 0 : qsizetype(r));
    const size_t count = fill ? columns.size() : size_t(line.size());
    for (size_t c = 0; c < count; ++c) {
      if (c >= columns.size()) {
        ++beyond;
        continue;
      }
      const QString& text = line[fill ? 0 : c];
      const bool onlyTells = d->tellsWhose(rows[r], columns[c]) ||
                             (d->isLocked(rows[r], columns[c]) && hasValue(rows[r], columns[c], text));
      if (count > 1 && onlyTells) continue;
      // A figure is an entry as if it were typed. Ticks and texts that stand there already would only mark
      // every row.
      const bool counts = d->columns[columns[c] - 1].kind == Cell::Number && !text.trimmed().isEmpty();
      edits.push_back({rows[r], columns[c], text, codesThere.value(fill ? 0 : qsizetype(c)),
                       counts ? Private::Same::Counts : Private::Same::IsNoEdit});
    }
    width = std::max(width, std::min(count, columns.size()));
  }
  if (edits.empty()) return d->tellRefusal(d->complaint(Private::Refusal::Locked, columns[0]));
  const int first = edits.front().row, last = edits.back().row;
  const QPointer<Grid> alive(this);
  const Private::Outcome outcome = d->give(edits);
  if (!alive || !d->row(last) || columns[width - 1] > columnCount()) return;
  d->moveTo(first, columns[0]);
  d->moveTo(last, columns[width - 1], true);
  QString word = outcome.word.value_or(QString());
  if (const size_t refused = size_t(outcome.refused.size()) + beyond;
      refused > 0 && edits.size() + beyond > 1)
    word.prepend(tr("Đã dán %1 ô, %2 ô không nhận được").arg(outcome.taken).arg(refused) + u'\n');
  if (!word.isEmpty()) d->halt.tell(word.trimmed());
  d->halt.freeOtherKeys();
}

}  // namespace grid
