#include "grid/sheettext.h"

namespace grid {

void addSheetCell(QString& text, const QString& cell) {
  if (cell.contains(u'\t') || cell.contains(u'\n') || cell.startsWith(u'"'))
    text += u'"' + QString(cell).replace(u'"', QStringLiteral("\"\"")) + u'"';
  else
    text += cell;
}

QList<QStringList> readSheetText(const QString& text) {
  QList<QStringList> rows;
  QStringList row;
  qsizetype at = 0;
  const auto plainEnd = [&](qsizetype from) {
    while (from < text.size() && text[from] != u'\t' && text[from] != u'\n' && text[from] != u'\r') ++from;
    return from;
  };
  while (at < text.size()) {
    QString cell;
    qsizetype end = -1;
    if (text[at] == u'"') {
      // Quotes count only when they close right before a tab or a line end; else they are part of a plain
      // text.
      for (qsizetype i = at + 1; i < text.size(); ++i) {
        if (text[i] != u'"') {
          cell += text[i];
        } else if (i + 1 < text.size() && text[i + 1] == u'"') {
          cell += text[++i];
        } else {
          if (plainEnd(i + 1) == i + 1) end = i + 1;
          break;
        }
      }
    }
    if (end < 0) {
      end = plainEnd(at);
      cell = text.mid(at, end - at);
    }
    row.append(cell.replace(QStringLiteral("\r\n"), QStringLiteral("\n")));
    at = end;
    if (at < text.size() && text[at] == u'\t') {
      if (++at == text.size()) row.append(QString());
      continue;
    }
    if (at < text.size()) at += text[at] == u'\r' && text.mid(at + 1, 1) == u"\n" ? 2 : 1;
    rows.append(std::exchange(row, {}));
  }
  if (!row.isEmpty()) rows.append(row);
  return rows;
}

}  // namespace grid
