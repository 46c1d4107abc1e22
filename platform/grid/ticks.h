#pragma once
#include <optional>

#include "grid/column.h"

namespace grid {

/// Whether a word that was typed, pasted or asked for means a tick of the column, or its absence; nothing
/// when it means neither.
inline std::optional<bool> tickCalled(const Column& column, const QString& word) {
  const auto isOneOf = [&](const QStringList& names) { return names.contains(word, Qt::CaseInsensitive); };
  if (isOneOf({"", "0", "false", "không", column.words.section(u'/', 1)})) return false;
  if (isOneOf({"1", "x", "true", "có", column.words.section(u'/', 0, 0)})) return true;
  return {};
}

/// Whether it is what only this column calls a tick or its absence.
inline bool isOwnWord(const Column& column, const QString& text) {
  return column.words.split(u'/', Qt::SkipEmptyParts).contains(text.trimmed(), Qt::CaseInsensitive);
}

/// Whether the blanks of a list from elsewhere are cells without a tick: where others say "Nam", "Nữ" or 0,
/// they tell nothing.
inline bool untickedByBlanks(const Column& column, const QStringList& texts) {
  return column.kind == Cell::Check && std::ranges::none_of(texts, [&](const QString& text) {
           const QString word = text.trimmed();
           return isOwnWord(column, word) || (!word.isEmpty() && tickCalled(column, word) == false);
         });
}

}  // namespace grid
