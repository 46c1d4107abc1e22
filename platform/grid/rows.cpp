#include "grid/rows.h"

#include <cstring>

namespace grid {

struct CellText::Long {
  qsizetype size;
  char16_t letters[1];
};

CellText::CellText(QStringView text) {
  if (text.isEmpty()) return;
  if (text.size() <= 7) {
    quint64 word = quint64(text.size()) << 1 | 1;
    char16_t seen = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
      seen |= text[i].unicode();
      word |= quint64(text[i].unicode()) << (8 * (i + 1));
    }
    if (seen < 0x100) {
      word_ = word;
      return;
    }
  }
  void* memory = ::operator new(offsetof(Long, letters) + text.size() * sizeof(char16_t));
  auto* value = static_cast<Long*>(memory);
  value->size = text.size();
  std::memcpy(value->letters, text.utf16(), text.size() * sizeof(char16_t));
  word_ = reinterpret_cast<quintptr>(value);
}

void CellText::release() { ::operator delete(reinterpret_cast<void*>(quintptr(word_))); }

QString CellText::toString() const {
  if (word_ == 0) return {};
  if (isLong()) {
    const auto* value = reinterpret_cast<const Long*>(quintptr(word_));
    return QString(reinterpret_cast<const QChar*>(value->letters), value->size);
  }
  QString text(qsizetype(word_ >> 1 & 7), Qt::Uninitialized);
  QChar* letters = text.data();
  for (qsizetype i = 0; i < text.size(); ++i) letters[i] = QChar(ushort(word_ >> (8 * (i + 1)) & 0xFF));
  return text;
}

RowContent RowContent::copy() const {
  RowContent copied{texts,  {},      overwritten, key, id, look ? std::make_unique<Look>(*look) : nullptr,
                    height, changed, twoLines};
  copied.extras.reserve(extras.size());
  for (const CellExtra& extra : extras) copied.extras.push_back(extra.copy());
  return copied;
}

void Row::setText(int column, QStringView text, int columnCount) {
  if (texts.size() < size_t(column)) {
    if (text.isEmpty()) return;
    texts.resize(columnCount);
  }
  texts[column - 1] = CellText(text);
}

const CellExtra* Row::extra(int column) const {
  if (extras.empty()) return nullptr;
  const auto at = std::ranges::lower_bound(extras, column, {}, &CellExtra::column);
  return at != extras.end() && at->column == column ? &*at : nullptr;
}

CellExtra& Row::extraFor(int column) {
  auto at = std::ranges::lower_bound(extras, column, {}, &CellExtra::column);
  if (at == extras.end() || at->column != column) {
    at = extras.emplace(at);
    at->column = column;
  }
  return *at;
}

const CellLook* Row::cellLook(int column) const {
  const CellExtra* beside = extra(column);
  return beside ? beside->look.get() : nullptr;
}

CellLook& Row::cellLookFor(int column) {
  CellExtra& beside = extraFor(column);
  if (!beside.look) beside.look = std::make_unique<CellLook>();
  return *beside.look;
}

const Overwritten* Row::before(int column) const {
  const auto at = std::ranges::find(overwritten, column, &Overwritten::column);
  return at == overwritten.end() ? nullptr : &*at;
}

void Row::keepBefore(int column, quint64 action) {
  if (!changed) overwritten.clear();  // what was typed then is saved
  const auto at = std::ranges::find(overwritten, column, &Overwritten::column);
  if (at == overwritten.end())
    overwritten.push_back({column, CellText(text(column)), CellText(code(column)), action});
  else
    at->action = action;
}

void Row::insertColumn(int before) {
  if (size_t(before) <= texts.size()) texts.emplace(texts.begin() + before - 1);
  for (CellExtra& extra : extras) extra.column += extra.column >= before;
  for (Overwritten& cell : overwritten) cell.column += cell.column >= before;
  for (Span& span : spans) span.left += span.left >= before;
}

void Row::removeColumn(int column) {
  if (size_t(column) <= texts.size()) texts.erase(texts.begin() + column - 1);
  std::erase_if(extras, [column](const CellExtra& extra) { return extra.column == column; });
  for (CellExtra& extra : extras) extra.column -= extra.column > column;
  std::erase_if(overwritten, [column](const Overwritten& cell) { return cell.column == column; });
  for (Overwritten& cell : overwritten) cell.column -= cell.column > column;
  std::erase_if(spans, [column](const Span& span) { return span.left == column; });
  for (Span& span : spans) span.left -= span.left > column;
}

}  // namespace grid
