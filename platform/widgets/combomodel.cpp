#include "widgets/combomodel.h"

#include "system/search.h"

namespace ui {

void ComboModel::take(int row) {
  columns_ = std::max(columns_, int(items_[row].more.size()) + 1);
  if (firstHeading_ < 0 && items_[row].heading) firstHeading_ = row;
}

void ComboModel::setItems(const ComboItems& items) {
  beginResetModel();
  items_ = items;
  columns_ = 1;
  firstHeading_ = -1;
  for (int row = 0; row < items_.size(); ++row) take(row);
  ticks_ = QBitArray(items_.size());
  searchForms_.clear();
  endResetModel();
}

void ComboModel::append(const ComboItem& item) {
  const int row = int(items_.size());
  beginInsertRows({}, row, row);
  items_.append(item);
  take(row);
  ticks_.resize(row + 1);
  searchForms_.clear();
  endInsertRows();
}

int ComboModel::lastMember(int row) const {
  int last = row;
  while (last + 1 < items_.size() && rank(last + 1) > rank(row)) ++last;
  return last;
}

int ComboModel::depth(int row) const {
  const bool underHeading = firstHeading_ >= 0 && row > firstHeading_ && !items_[row].heading;
  return std::max(0, items_[row].level) + underHeading;
}

void ComboModel::setTicked(int row, bool ticked) {
  const int last = lastMember(row);
  ticks_.fill(ticked, row, last + 1);
  // Whatever stands over the line is ticked exactly when all under it is.
  int below = rank(row);
  for (int above = row - 1; above >= 0; --above) {
    if (rank(above) >= below) continue;
    below = rank(above);
    bool all = true;
    for (int member = above + 1, end = lastMember(above); member <= end && all; ++member)
      all = ticks_.testBit(member);
    ticks_.setBit(above, all);
  }
  emit dataChanged(index(0, 0), index(rowCount() - 1, 0), {Qt::CheckStateRole});
}

void ComboModel::clearTicks() {
  ticks_.fill(false);
  if (rowCount() > 0) emit dataChanged(index(0, 0), index(rowCount() - 1, 0), {Qt::CheckStateRole});
}

const QStringList& ComboModel::searchForms() const {
  if (!searchForms_.isEmpty()) return searchForms_;
  searchForms_.reserve(items_.size());
  QList<int> above;  // the lines that the current one belongs to
  for (int row = 0; row < items_.size(); ++row) {
    while (!above.isEmpty() && rank(above.last()) >= rank(row)) above.removeLast();
    const ComboItem& item = items_[row];
    QStringList texts = QStringList(item.text) + item.more;
    if (item.text.contains(" - ")) texts += QString(item.text).replace(" - ", "-");  // so years are typed
    QString form = sys::Search::form(texts.join(u'\n'));
    for (const int heading : above)
      if (items_[heading].level >= 0) form += u'\t' + sys::Search::form(items_[heading].text).mid(1);
    searchForms_.append(form);
    above.append(row);
  }
  return searchForms_;
}

QBitArray ComboModel::fitting(const QString& typed) const {
  QBitArray shown(items_.size(), true);
  const sys::Search search(typed);
  if (search.isEmpty()) return shown;
  const QStringList& forms = searchForms();
  int below = std::numeric_limits<int>::min();
  for (int row = int(items_.size()) - 1; row >= 0; --row) {
    const bool leads = rank(row) < below && items_[row].level >= 0;
    shown.setBit(row, leads || search.fit(forms[row]) != sys::Search::Fit::None);
    if (shown.testBit(row)) below = rank(row);
  }
  return shown;
}

int ComboModel::best(const QString& typed, bool* alone) const {
  using Fit = sys::Search::Fit;
  const sys::Search search(typed);
  if (search.isEmpty()) return -1;
  if (const int row = alone ? -1 : named(typed); row >= 0) return row;
  const QStringList& forms = searchForms();
  int best = -1;
  // A word of the name counts more than what stands beside it, such as a teacher's unit.
  std::pair<Fit, Fit> bestFit;
  for (int row = 0; row < items_.size() && (alone || bestFit.first != Fit::Start); ++row) {
    const ComboItem& item = items_[row];
    const Fit any = item.heading ? Fit::None : search.fit(forms[row]);
    if (any == Fit::None) continue;
    const Fit name = item.more.isEmpty() ? any : search.fit(sys::Search::form(item.text));
    const std::pair fit(name == Fit::Inside ? Fit::None : name, any);
    if (alone && fit >= bestFit) *alone = fit > bestFit;
    if (fit <= bestFit) continue;
    best = row;
    bestFit = fit;
  }
  return best;
}

int ComboModel::named(const QString& typed) const {
  const QString name = typed.trimmed();
  int found = -1;
  for (int row = 0; row < items_.size(); ++row) {
    const QString text = items_[row].text.trimmed();
    if (items_[row].heading || !sys::isSameName(text, name)) continue;
    if (text.compare(name, Qt::CaseInsensitive) == 0) return row;
    if (found < 0) found = row;
  }
  return found;
}

int ComboModel::rowCount(const QModelIndex& parent) const {
  return parent.isValid() ? 0 : int(items_.size());
}

int ComboModel::columnCount(const QModelIndex& parent) const {
  return parent.isValid() ? 0 : std::max(columns_, int(header.size()));
}

QString ComboModel::text(int row, int column) const {
  return column == 0 ? items_[row].text : items_[row].more.value(column - 1);
}

QVariant ComboModel::data(const QModelIndex& index, int role) const {
  if (!index.isValid()) return {};
  const int row = index.row();
  switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
      return text(row, index.column());
    case Qt::CheckStateRole:
      if (!ticking || index.column() != 0) return {};
      return ticks_.testBit(row) ? Qt::Checked : Qt::Unchecked;
    case Qt::FontRole: {
      if (!items_[row].heading && !hasMembers(row)) return {};
      QFont bold;
      bold.setBold(true);
      return bold;
    }
    default:
      return {};
  }
}

QVariant ComboModel::headerData(int section, Qt::Orientation orientation, int role) const {
  if (orientation != Qt::Horizontal) return {};
  if (role == Qt::DisplayRole) return header.value(section);
  return role == Qt::TextAlignmentRole ? QVariant(int(Qt::AlignLeft | Qt::AlignVCenter)) : QVariant();
}

Qt::ItemFlags ComboModel::flags(const QModelIndex& index) const {
  if (!index.isValid() || (items_[index.row()].heading && !ticking)) return Qt::NoItemFlags;
  return Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemNeverHasChildren;
}

QString ComboModel::widestText(int column) const {
  // Only texts of nearly the greatest length are measured: a list may have thousands of lines.
  qsizetype longest = header.value(column).size();
  for (int row = 0; row < items_.size(); ++row) longest = std::max(longest, text(row, column).size());
  const QFontMetrics metrics{QFont()};
  QString widest = header.value(column);
  int width = metrics.horizontalAdvance(widest), measured = 0;
  for (int row = 0; row < items_.size() && measured < 200; ++row) {
    const QString candidate = text(row, column);
    if (candidate.size() * 10 < longest * 8) continue;
    ++measured;
    const int advance = metrics.horizontalAdvance(candidate);
    if (advance > width) width = advance, widest = candidate;
  }
  return widest;
}

}  // namespace ui
