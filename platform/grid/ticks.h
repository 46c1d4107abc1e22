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

inline QString tickName(const Column& column, bool tick) {
  const QString words = column.words.isEmpty() ? QStringLiteral("Có/Không") : column.words;
  return words.section(u'/', tick ? 0 : 1, tick ? 0 : 1);
}

/// Whether the blanks of a list from elsewhere are cells without a tick: only beside ticks, and where the
/// column has no word for them, as in "Nam/Nữ", nor any other cell says no.
inline bool untickedByBlanks(const Column& column, const QStringList& texts) {
  const auto anySays = [&](bool tick) {
    return std::ranges::any_of(texts, [&](const QString& text) {
      return !text.trimmed().isEmpty() && tickCalled(column, text.trimmed()) == tick;
    });
  };
  return column.kind == Cell::Check && column.words.isEmpty() && anySays(true) && !anySays(false);
}

}  // namespace grid
