#include "grid/sheettext.h"

#include <QMimeData>
#include <QRegularExpression>
#include <algorithm>

#include "system/numberformat.h"

namespace grid {
namespace {

void addSheetCell(QString& text, const QString& cell) {
  if (cell.contains(u'\t') || cell.contains(u'\n') || cell.startsWith(u'"'))
    text += u'"' + QString(cell).replace(u'"', QStringLiteral("\"\"")) + u'"';
  else
    text += cell;
}

/// Whether people may add up what a column shows: marks and counts stand in columns of texts, too. Codes are
/// texts everywhere, or no formula would find those of one list in another. So is "500.000", which would
/// become 500.
bool holdsNumbers(const Column& column, const QList<QStringList>& rows, qsizetype place) {
  if (column.kind == Cell::Number || column.kind == Cell::RowNumber || column.kind == Cell::Check ||
      !column.format.isEmpty())
    return true;
  static const QRegularExpression code(
      QStringLiteral(R"(^(0\d(?!/\d\d?/)|\+|\d{7}|[1-9]\d{0,2}[.,]\d{3}$))"));
  return column.names == RowName::None && std::ranges::none_of(rows, [&](const QStringList& row) {
           return code.match(row[place]).hasMatch();
         });
}

/// What is empty stays without a kind, so that numbers can be typed there. The tenth of a group, "1.10",
/// keeps its zero.
QString tableCell(const QString& text, bool mayBeNumber) {
  if (text.isEmpty()) return QStringLiteral("<td></td>");
  const auto number = mayBeNumber ? sys::parseNumber(text) : std::nullopt;
  static const QRegularExpression tenth(QStringLiteral(R"([.,]\d0$)"));
  const QString kind = number ? "sdval=\"" + sys::formatNumber(*number, {}) + "\" sdnum=\"1033;" +
                                    (text.contains(tenth) ? "0;0.00\"" : "\"")
                              : QStringLiteral("sdnum=\"1033;0;@\"");
  return "<td " + kind + '>' + text.toHtmlEscaped().replace(u'\n', QStringLiteral("<br>")) + "</td>";
}

}  // namespace

QString sheetText(const QList<QStringList>& rows) {
  QString text;
  for (const QStringList& row : rows) {
    for (qsizetype i = 0; i < row.size(); ++i) {
      if (i > 0) text += u'\t';
      addSheetCell(text, row[i]);
    }
    text += u'\n';
  }
  return text;
}

QMimeData* sheetData(const QList<QStringList>& rows, const QList<Column>& columns) {
  auto* data = new QMimeData;
  data->setText(sheetText(rows));
  // A single cell is never divided, and in a letter it shall be a word, not a table.
  if (rows.size() == 1 && rows[0].size() == 1) return data;
  QList<bool> ofNumbers;
  for (qsizetype i = 0; i < columns.size(); ++i) ofNumbers += holdsNumbers(columns[i], rows, i);
  QString table = QStringLiteral("<meta charset=\"utf-8\"><table>");
  for (const QStringList& row : rows) {
    table += "<tr>";
    for (qsizetype i = 0; i < row.size(); ++i) table += tableCell(row[i], ofNumbers[i]);
    table += "</tr>";
  }
  data->setHtml(table + "</table>");
  return data;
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
