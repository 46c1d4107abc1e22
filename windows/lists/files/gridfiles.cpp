#include "windows/lists/files/gridfiles.h"

#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <QStringDecoder>
#include <QXmlStreamReader>
#include <stdexcept>

#include "grid/listing.h"
#include "grid/sheettext.h"
#include "office/package.h"
#include "office/sheetreader.h"
#include "rules/common/messages.h"
#include "system/savefile.h"
#include "windows/lists/menu/gridactions.h"

namespace lists {

namespace {

constexpr QLatin1String kKind("grid data");
constexpr qint64 kLargestFile = 200 << 20;

QString captionOf(const grid::Grid& grid, int column) {
  return QString(grid.columnAt(column).caption).replace('\n', ' ');
}

/// The decimal comma, where the workstation writes one: its spreadsheet reads numbers only so.
bool usesComma() { return QLocale::system().decimalPoint() == ","; }

QString cellText(const grid::Grid& grid, int row, int column) {
  QString text = grid.text(row, column);
  if (grid.columnAt(column).kind == grid::Cell::Number && usesComma()) text.replace('.', ',');
  return text;
}

/// Captions, then the visible rows.
QList<QStringList> cellsOf(const grid::Grid& grid) {
  const QList<int> columns = shownColumns(grid);
  QList<QStringList> lines(1);
  for (const int column : columns) lines[0] << captionOf(grid, column);
  for (int row = 1; row <= grid.rowCount(); ++row) {
    if (!grid.isRowVisible(row)) continue;
    lines.emplaceBack();
    for (const int column : columns) lines.back() << cellText(grid, row, column);
  }
  return lines;
}

// --- Text and CSV ----------------------------------------------------------------------------------------

/// A spreadsheet that opens a text file computes what begins so; names come from strangers, too. Numbers and
/// telephone numbers stay as they are.
bool isFormula(const QString& text) {
  static const QRegularExpression formula(R"(^(?![+-][\d\s.,()/-]*$)[=+@\t\r-])");
  return formula.match(text).hasMatch();
}

/// Captions and rows with an apostrophe before formulas, which makes texts of them.
QList<QStringList> harmlessCellsOf(const grid::Grid& grid) {
  QList<QStringList> lines = cellsOf(grid);
  for (QStringList& line : lines)
    for (QString& cell : line)
      if (isFormula(cell)) cell.prepend('\'');
  return lines;
}

/// Takes the apostrophes off again.
QList<QStringList> withFormulas(QList<QStringList> lines) {
  for (QStringList& line : lines)
    for (QString& cell : line)
      if (cell.startsWith('\'') && isFormula(cell.mid(1))) cell.remove(0, 1);
  return lines;
}

QByteArray csv(const grid::Grid& grid) {
  const char separator = usesComma() ? ';' : ',';
  QString text(
      QChar::ByteOrderMark);  // without it the spreadsheet takes the letters for those of a code page
  for (QStringList line : harmlessCellsOf(grid)) {
    for (QString& cell : line)
      if (cell.contains(separator) || cell.contains('"') || cell.contains('\n'))
        cell = '"' + cell.replace('"', "\"\"") + '"';
    text += line.join(separator) + "\r\n";
  }
  return text.toUtf8();
}

QByteArray tabText(const grid::Grid& grid) { return grid::sheetText(harmlessCellsOf(grid)).toUtf8(); }

QString readText(const QByteArray& content) {
  // Spreadsheets save "Unicode text" as UTF-16.
  const auto encoding = QStringConverter::encodingForData(content);
  QStringDecoder decode(encoding.value_or(QStringConverter::Utf8));
  QString text = decode(content);
  if (decode.hasError() || text.contains(QChar::Null))
    throw std::runtime_error("không phải văn bản Unicode.");
  if (text.startsWith(QChar::ByteOrderMark)) text.remove(0, 1);
  return text;
}

struct CsvLines {
  QList<QStringList> lines;
  bool isWhole;  ///< no quote stays open
};

CsvLines split(const QString& text, QChar separator) {
  QList<QStringList> lines;
  QStringList line;
  QString cell;
  bool quoted = false;
  const auto endLine = [&] {
    line << std::exchange(cell, {});
    lines << std::exchange(line, {});
  };
  for (qsizetype i = 0; i < text.size(); ++i) {
    const QChar c = text[i];
    if (quoted) {
      if (c != '"')
        cell += c;
      else if (i + 1 < text.size() && text[i + 1] == '"')
        cell += text[++i];
      else
        quoted = false;
    } else if (c == '"' && cell.isEmpty()) {
      quoted = true;
    } else if (c == separator) {
      line << std::exchange(cell, {});
    } else if (c == '\n') {
      endLine();
    } else if (c != '\r') {
      cell += c;
    }
  }
  if (!cell.isEmpty() || !line.isEmpty()) endLine();
  return {std::move(lines), !quoted};
}

/// How many lines in a row have equally many cells. Above a table may stand titles, with commas of their own.
int longestTable(const QList<QStringList>& lines) {
  int longest = 0, length = 0;
  qsizetype cells = 0;
  for (const QStringList& line : lines) {
    length = line.size() == cells ? length + 1 : 1;
    cells = line.size();
    if (cells > 1) longest = std::max(longest, length);
  }
  return longest;
}

QList<QStringList> readCsv(const QByteArray& content) {
  const QString text = readText(content);
  CsvLines table = split(text, ';');
  // Where numbers have commas, those may part the lines as evenly.
  if (CsvLines other = split(text, ','); longestTable(other.lines) > longestTable(table.lines))
    table = std::move(other);
  if (!table.isWhole) throw std::runtime_error("thiếu dấu nháy đóng.");
  return withFormulas(std::move(table.lines));
}

QList<QStringList> readTabText(const QByteArray& content) {
  return withFormulas(grid::readSheetText(readText(content)));
}

// --- XML -------------------------------------------------------------------------------------------------

QByteArray xml(const grid::Grid& grid) {
  QByteArray content;
  QXmlStreamWriter xml(&content);
  xml.setAutoFormatting(true);
  xml.writeStartDocument();
  xml.writeStartElement("grid");
  const auto writeText = [&](const QString& name, const QString& text) {
    xml.writeStartElement("cell");
    xml.writeAttribute("column", name);
    xml.writeCharacters(
        QString(text).remove(QRegularExpression("[\\x00-\\x08\\x0b\\x0c\\x0e-\\x1f\\x{fffe}\\x{ffff}]")));
    xml.writeEndElement();
  };
  const QList<int> columns = shownColumns(grid);
  const auto writeLine = [&](const char* element, auto textOf) {
    xml.writeStartElement(element);
    for (const int column : columns) writeText(grid.columnAt(column).key, textOf(column));
    xml.writeEndElement();
  };
  writeLine("captions", [&](int column) { return captionOf(grid, column); });
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (grid.isRowVisible(row)) writeLine("row", [&](int column) { return grid.text(row, column); });
  xml.writeEndDocument();
  return content;
}

QList<QStringList> readXml(const QByteArray& content) {
  QList<QStringList> lines;
  QXmlStreamReader xml(content);
  if (!xml.readNextStartElement() || xml.name() != u"grid")
    throw std::runtime_error("không phải dữ liệu lưới.");
  while (xml.readNextStartElement()) {
    lines.emplaceBack();
    while (xml.readNextStartElement()) lines.back() << xml.readElementText();
  }
  if (xml.hasError()) throw std::runtime_error("tệp XML bị hỏng.");
  return lines;
}

// --- Grid data -------------------------------------------------------------------------------------------

QByteArray gridData(const grid::Grid& grid) {
  QJsonArray rows;
  for (const QStringList& line : cellsOf(grid)) rows << QJsonArray::fromStringList(line);
  return QJsonDocument(QJsonObject{{"kind", kKind}, {"name", grid.layoutName()}, {"rows", rows}}).toJson();
}

QList<QStringList> readGridData(const QByteArray& content) {
  const QJsonObject stored = QJsonDocument::fromJson(content).object();
  if (stored["kind"] != kKind) throw std::runtime_error("không phải dữ liệu lưới.");
  QList<QStringList> lines;
  for (const QJsonValue row : stored["rows"].toArray()) {
    lines.emplaceBack();
    for (const QJsonValue cell : row.toArray()) lines.back() << cell.toString();
  }
  return lines;
}

struct FileForm {
  const char* suffix;
  const char* filter;
  QByteArray (*write)(const grid::Grid&);
  QList<QStringList> (*read)(const QByteArray&);
};

// clang-format off
const FileForm kForms[] = {
    {"csv", "Tệp CSV (*.csv)",          csv,      readCsv},
    {"txt", "Văn bản có tab (*.txt)",   tabText,  readTabText},
    {"xml", "Tệp XML (*.xml)",          xml,      readXml},
    {"qel", "Dữ liệu lưới (*.qel)",     gridData, readGridData},
};
// clang-format on

const FileForm& formOf(const QString& path) {
  const QString suffix = QFileInfo(path).suffix().toLower();
  for (const FileForm& form : kForms)
    if (suffix == form.suffix) return form;
  throw Refusal(QString("Không biết dạng tệp \"%1\".").arg(QFileInfo(path).fileName()));
}

}  // namespace

QString gridFileFilter() {
  QStringList filters{"Bảng tính Excel (*.xlsx)"};
  for (const FileForm& form : kForms) filters << form.filter;
  return filters.join(";;");
}

void saveGridFile(const grid::Grid& grid, const QString& path) {
  if (path.endsWith(".xlsx", Qt::CaseInsensitive)) return ExportGridToExcel(grid, path);
  const QByteArray content = formOf(path).write(grid);
  sys::saveFile(path, [&](QIODevice& file) { file.write(content); });
}

QString tableFileFilter() { return "Bảng dữ liệu (*.xlsx *.csv *.txt *.xml *.qel)"; }

QList<QStringList> readTableFile(const QString& path, QString* part) {
  if (path.endsWith(".xlsx", Qt::CaseInsensitive)) try {
      const office::SheetContent sheet = office::readOpenSheet(path);
      QStringList parts;
      if (sheet.sheets > 1)
        parts +=
            QString("Đọc trang tính \"%1\", một trong %2 trang của tệp.").arg(sheet.name).arg(sheet.sheets);
      if (sheet.filtered > 0) parts += QString("Không đọc %1 dòng bị bộ lọc ẩn.").arg(sheet.filtered);
      if (sheet.turned > 0)
        parts += QString("Bảng tính đã hiểu nhầm ngày là tháng ở %1 ô, nay đổi lại.").arg(sheet.turned);
      if (part) *part = parts.join(' ');
      return sheet.rows;
    } catch (const std::runtime_error& failure) {
      throw Refusal(QString::fromUtf8(failure.what()));
    }
  const FileForm& form = formOf(path);
  const auto fail = [&](const QString& why) {
    return Refusal(QString("Không đọc được tệp \"%1\": %2").arg(QFileInfo(path).fileName(), why));
  };
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) throw fail(file.errorString());
  if (file.size() > kLargestFile) throw fail("tệp quá lớn.");
  try {
    return form.read(file.readAll());
  } catch (const std::exception& failure) {
    throw fail(QString::fromUtf8(failure.what()));
  }
}

QMimeData* copiedGrid(const grid::Grid& grid) {
  QList<grid::Column> columns;
  for (const int column : shownColumns(grid)) columns += grid.columnAt(column);
  return grid::sheetData(cellsOf(grid), columns);
}

}  // namespace lists
