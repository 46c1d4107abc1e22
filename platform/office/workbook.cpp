#include "office/workbook.h"

#include <QDate>
#include <QRegularExpression>
#include <ranges>

#include "office/package.h"

namespace office {

namespace {

constexpr const char* kMain = "xmlns=\"http://schemas.openxmlformats.org/spreadsheetml/2006/main\"";
constexpr int kFirstNumberFormat = 164;  // those below are built in
constexpr double kMargin = 0.4;          // inches
constexpr const char* kDate = "dd/mm/yyyy";

QString columnName(int column) {
  QString name;
  for (++column; column > 0; column = (column - 1) / 26) name.prepend(QChar(u'A' + (column - 1) % 26));
  return name;
}

QString cellName(int row, int column) { return columnName(column) + QString::number(row + 1); }

bool isNumber(const QVariant& value) {
  switch (value.typeId()) {
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
    case QMetaType::Float:
      return true;
    case QMetaType::Double:
      return std::isfinite(value.toDouble());
    default:
      return false;
  }
}

bool isDate(const QVariant& value) {
  return (value.typeId() == QMetaType::QDate || value.typeId() == QMetaType::QDateTime) &&
         value.toDate().isValid();
}

/// Sheets count days from 1900, and wrongly until March.
const QDate kFirstDate(1900, 3, 1);

/// Appends to what is written already, piece by piece: a list of 20,000 students has half a million cells.
void writeCell(std::string& xml, const QString& name, const QVariant& value, int format) {
  xml.append("<c r=\"").append(name.toStdString()).append("\" s=\"").append(std::to_string(format));
  if (isNumber(value)) {
    xml.append("\"><v>").append(QByteArray::number(value.toDouble(), 'g', 15)).append("</v></c>");
  } else if (value.typeId() == QMetaType::Bool) {
    xml.append("\" t=\"b\"><v>").append(value.toBool() ? "1" : "0").append("</v></c>");
  } else if (isDate(value)) {
    const qint64 day = QDate(1899, 12, 30).daysTo(value.toDate());
    xml.append("\"><v>").append(std::to_string(day)).append("</v></c>");
  } else if (const QString text = value.toString(); !text.isEmpty()) {
    xml.append("\" t=\"inlineStr\"><is><t xml:space=\"preserve\">")
        .append(escaped(text.left(32767)).toUtf8())
        .append("</t></is></c>");
  } else {
    xml.append("\"/>");
  }
}

}  // namespace

QDate shownDay(const QString& text) {
  static const QRegularExpression written(R"(^(\d{1,2})/(\d{1,2})/(\d{4})$)");
  const QRegularExpressionMatch day = written.match(text);
  return {day.captured(3).toInt(), day.captured(2).toInt(), day.captured(1).toInt()};
}

QString numberFormatOf(const QString& text) {
  const qsizetype point = text.indexOf(u'.');
  return point < 0 ? QStringLiteral("0") : "0." + QString(text.size() - point - 1, u'0');
}

size_t qHash(const Format& format, size_t seed) {
  return qHashMulti(seed, format.font, format.size, format.bold, format.italic, format.underline,
                    format.colour.rgba(), format.fill.isValid() ? format.fill.rgba() : 0, int(format.left),
                    int(format.top), int(format.right), int(format.bottom), int(format.align), format.wrap,
                    format.rotation, format.number);
}

void Sheet::write(int row, int column, const QVariant& value, const Format& format) {
  if (isDate(value) && value.toDate() < kFirstDate)
    return write(row, column, value.toDate().toString("dd/MM/yyyy"), format);
  Format look = format;
  if (isDate(value) && look.number.isEmpty()) look.number = kDate;
  rows_[row][column] = {value, book_.number(look)};
}

void Sheet::merge(int row, int column, int lastRow, int lastColumn) {
  merged_.push_back(cellName(row, column) + u':' + cellName(lastRow, lastColumn));
  // The lines of a merged cell are those of all its parts.
  const Cell first = rows_[row][column];
  for (int y = row; y <= lastRow; ++y)
    for (int x = column; x <= lastColumn; ++x)
      if (y != row || x != column) rows_[y][x] = {QVariant(), first.format};
}

/// Percent at which the columns fill the paper's width. Excel would find it itself, but then skips page
/// breaks.
int Sheet::scale() const {
  const double width = paper == A3   ? (landscape ? 420 : 297)
                       : paper == A4 ? (landscape ? 297 : 210)
                       : landscape   ? 210
                                     : 148;
  double pixels = 0;
  for (const auto& [column, columnWidth] : widths_) pixels += columnWidth;
  return pixels > 0 ? std::clamp(int((width / 25.4 - 2 * kMargin) * 96 / pixels * 95), 10, 100) : 100;
}

QByteArray Sheet::xml() const {
  QString result = QStringLiteral(
                       "%1<worksheet %2><sheetPr><outlinePr summaryBelow=\"0\"/><pageSetUpPr "
                       "fitToPage=\"%3\"/></sheetPr><sheetViews>"
                       "<sheetView workbookViewId=\"0\">")
                       .arg(kXml, kMain)
                       .arg(breaks_.empty() ? 1 : 0);
  if (!frozen_.isNull())
    result += QStringLiteral("<pane%1%2 topLeftCell=\"%3\" activePane=\"%4\" state=\"frozen\"/>")
                  .arg(frozen_.width() ? QStringLiteral(" xSplit=\"%1\"").arg(frozen_.width()) : QString(),
                       frozen_.height() ? QStringLiteral(" ySplit=\"%1\"").arg(frozen_.height()) : QString(),
                       cellName(frozen_.height(), frozen_.width()),
                       !frozen_.height() ? "topRight"
                       : frozen_.width() ? "bottomRight"
                                         : "bottomLeft");
  result += "</sheetView></sheetViews>";
  if (!levels_.empty())  // without it the office program shows no marks to fold rows with
    result += QStringLiteral("<sheetFormatPr defaultRowHeight=\"15\" outlineLevelRow=\"%1\"/>")
                  .arg(std::ranges::max(levels_ | std::views::values));

  if (!widths_.empty()) result += "<cols>";
  for (const auto& [column, pixels] : widths_)  // in digits of 7 pixels, with 5 pixels of room beside them
    result += QStringLiteral("<col min=\"%1\" max=\"%1\" width=\"%2\" customWidth=\"1\"/>")
                  .arg(column + 1)
                  .arg(std::max(1, pixels) / 7.0, 0, 'f', 3);
  if (!widths_.empty()) result += "</cols>";

  std::string data = result.toStdString() + "<sheetData>";
  for (const auto& [row, cells] : rows_) {
    const auto height = heights_.find(row);
    const auto level = levels_.find(row);
    data += QStringLiteral("<row r=\"%1\"%2%3>")
                .arg(row + 1)
                .arg(level == levels_.end() || !level->second
                         ? QString()
                         : QStringLiteral(" outlineLevel=\"%1\"").arg(level->second))
                .arg(height == heights_.end()
                         ? QString()
                         : QStringLiteral(" ht=\"%1\" customHeight=\"1\"").arg(height->second))
                .toStdString();
    for (const auto& [column, cell] : cells) writeCell(data, cellName(row, column), cell.value, cell.format);
    data += "</row>";
  }
  data += "</sheetData>";

  result.clear();
  if (!merged_.empty()) {
    result += QStringLiteral("<mergeCells count=\"%1\">").arg(merged_.size());
    for (const QString& place : merged_) result += "<mergeCell ref=\"" + place + "\"/>";
    result += "</mergeCells>";
  }
  result +=
      QStringLiteral(
          "<pageMargins left=\"%1\" right=\"%1\" top=\"%1\" bottom=\"%1\" header=\"0.2\" footer=\"0.2\"/>"
          "<pageSetup paperSize=\"%2\" orientation=\"%3\" scale=\"%4\" fitToHeight=\"0\"/>")
          .arg(kMargin)
          .arg(int(paper))
          .arg(landscape ? "landscape" : "portrait")
          .arg(scale());
  if (!breaks_.empty()) {
    result += QStringLiteral("<rowBreaks count=\"%1\" manualBreakCount=\"%1\">").arg(breaks_.size());
    for (const int row : breaks_)
      result += QStringLiteral("<brk id=\"%1\" max=\"16383\" man=\"1\"/>").arg(row);
    result += "</rowBreaks>";
  }
  data += result.toStdString() + "</worksheet>";
  return QByteArray::fromStdString(data);
}

Workbook::Workbook(QString title) : title_(std::move(title)) { number({}); }
Workbook::~Workbook() = default;

int Workbook::number(const Format& format) {
  const auto known = numbers_.constFind(format);
  if (known != numbers_.cend()) return *known;
  formats_.push_back(format);
  return numbers_[format] = int(formats_.size()) - 1;
}

Sheet& Workbook::addSheet(const QString& name) {
  static const QRegularExpression forbidden(R"([\[\]:*?/\\'\x00-\x1f])");
  QString plain = QString(name).replace(forbidden, " ").trimmed().left(31);
  const auto taken = [&] {
    return std::any_of(sheets_.begin(), sheets_.end(), [&](const auto& sheet) {
      return sheet->name_.compare(plain, Qt::CaseInsensitive) == 0;
    });
  };
  if (plain.isEmpty()) plain = "Bảng";
  const QString stem = plain.left(27);
  for (int i = 2; taken(); ++i) plain = stem + QStringLiteral(" %1").arg(i);
  sheets_.push_back(std::unique_ptr<Sheet>(new Sheet(plain, *this)));
  return *sheets_.back();
}

/// Every format brings its own font, ground and lines, so its number is the same in each list.
QByteArray Workbook::styles() const {
  QString numbers, fonts, fills, borders, cells;
  const auto colour = [](const char* tag, const QColor& value) {
    return QStringLiteral("<%1 rgb=\"FF%2\"/>").arg(tag, value.name().mid(1).toUpper());
  };
  for (int i = 0; i < int(formats_.size()); ++i) {
    const Format& format = formats_[i];
    if (!format.number.isEmpty())
      numbers += QStringLiteral("<numFmt numFmtId=\"%1\" formatCode=\"%2\"/>")
                     .arg(kFirstNumberFormat + i)
                     .arg(escaped(format.number));
    fonts += QStringLiteral("<font>%1%2%3<sz val=\"%4\"/>%5<name val=\"%6\"/></font>")
                 .arg(format.bold ? "<b/>" : "", format.italic ? "<i/>" : "", format.underline ? "<u/>" : "")
                 .arg(format.size)
                 .arg(format.colour == Qt::black ? QString() : colour("color", format.colour),
                      escaped(format.font));  // dark desktops show the sheet dark
    fills += format.fill.isValid() ? "<fill><patternFill patternType=\"solid\">" +
                                         colour("fgColor", format.fill) + "</patternFill></fill>"
                                   : QStringLiteral("<fill><patternFill patternType=\"none\"/></fill>");
    borders += "<border>";
    const std::pair<const char*, Edge> edges[] = {
        {"left", format.left}, {"right", format.right}, {"top", format.top}, {"bottom", format.bottom}};
    for (const auto& [name, edge] : edges) {
      constexpr const char* kEdges[] = {"", "dotted", "thin", "medium"};
      borders +=
          edge == Edge::None
              ? QStringLiteral("<%1/>").arg(name)
              : QStringLiteral("<%1 style=\"%2\"><color auto=\"1\"/></%1>").arg(name, kEdges[int(edge)]);
    }
    borders += "<diagonal/></border>";

    const char* across = format.align & Qt::AlignRight     ? "right"
                         : format.align & Qt::AlignHCenter ? "center"
                         : format.align & Qt::AlignJustify ? "justify"
                                                           : "left";
    const char* down = format.align & Qt::AlignTop       ? "top"
                       : format.align & Qt::AlignVCenter ? "center"
                                                         : "bottom";
    const int turned = format.rotation < 0 ? 90 - format.rotation : format.rotation;
    cells += QStringLiteral(
                 "<xf numFmtId=\"%1\" fontId=\"%2\" fillId=\"%3\" borderId=\"%2\" xfId=\"0\" "
                 "applyNumberFormat=\"1\" applyFont=\"1\" applyFill=\"1\" applyBorder=\"1\" "
                 "applyAlignment=\"1\"><alignment horizontal=\"%4\" vertical=\"%5\" wrapText=\"%6\" "
                 "textRotation=\"%7\"/></xf>")
                 .arg(format.number.isEmpty() ? 0 : kFirstNumberFormat + i)
                 .arg(i)
                 .arg(i + 2)
                 .arg(across, down)
                 .arg(int(format.wrap))
                 .arg(turned);
  }
  const auto count = formats_.size();
  QString result = QStringLiteral("%1<styleSheet %2>").arg(kXml, kMain);
  if (!numbers.isEmpty())
    result +=
        QStringLiteral("<numFmts count=\"%1\">%2</numFmts>").arg(numbers.count("<numFmt ")).arg(numbers);
  result += QStringLiteral("<fonts count=\"%1\">%2</fonts>").arg(count).arg(fonts);
  // The first two grounds are always these.
  result += QStringLiteral(
                "<fills count=\"%1\"><fill><patternFill patternType=\"none\"/></fill><fill><patternFill "
                "patternType=\"gray125\"/></fill>%2</fills>")
                .arg(count + 2)
                .arg(fills);
  result += QStringLiteral("<borders count=\"%1\">%2</borders>").arg(count).arg(borders);
  result +=
      "<cellStyleXfs count=\"1\"><xf numFmtId=\"0\" fontId=\"0\" fillId=\"0\" "
      "borderId=\"0\"/></cellStyleXfs>";
  result += QStringLiteral("<cellXfs count=\"%1\">%2</cellXfs></styleSheet>").arg(count).arg(cells);
  return result.toUtf8();
}

void Workbook::save(const QString& path) const {
  if (sheets_.empty()) throw std::logic_error("A workbook needs a sheet.");
  std::vector<Part> parts;
  QString list, names;
  QByteArray lines = relation("s", "styles", "styles.xml");
  for (int i = 0; i < int(sheets_.size()); ++i) {
    const Sheet& sheet = *sheets_[i];
    const QString file = QStringLiteral("worksheets/sheet%1.xml").arg(i + 1),
                  id = QStringLiteral("r%1").arg(i + 1);
    list += QStringLiteral("<sheet name=\"%1\" sheetId=\"%2\" r:id=\"%3\"/>")
                .arg(escaped(sheet.name_))
                .arg(i + 1)
                .arg(id);
    if (sheet.repeated_.first >= 0)
      names += QStringLiteral(
                   "<definedName name=\"_xlnm.Print_Titles\" localSheetId=\"%1\">'%2'!$%3:$%4</definedName>")
                   .arg(i)
                   .arg(escaped(sheet.name_))
                   .arg(sheet.repeated_.first + 1)
                   .arg(sheet.repeated_.second + 1);
    lines += relation(id, "worksheet", file);
    parts.push_back({"xl/" + file, sheet.xml()});
  }
  if (!names.isEmpty()) names = "<definedNames>" + names + "</definedNames>";
  const QString book = QStringLiteral(
                           "%1<workbook %2 "
                           "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\">"
                           "<bookViews><workbookView/></bookViews><sheets>%3</sheets>%4</workbook>")
                           .arg(kXml, kMain, list, names);
  parts.push_back({"xl/workbook.xml", book.toUtf8()});
  parts.push_back({"xl/_rels/workbook.xml.rels", relations(lines)});
  parts.push_back({"xl/styles.xml", styles()});
  savePackage(path, title_, "xl/workbook.xml", parts);
}

}  // namespace office
