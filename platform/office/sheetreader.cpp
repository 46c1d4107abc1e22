#include "office/sheetreader.h"

#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QSet>
#include <QTimeZone>
#include <QXmlStreamReader>
#include <functional>
#include <stdexcept>

namespace office {

namespace {

// A small file may unpack to any size. These limits leave room for 20,000 records of 60 columns.
constexpr qint64 kLargestPart = 64 << 20, kLargestWithBlanks = 1 << 30;
constexpr int kRows = 1 << 20, kColumns = 1 << 14;  // that a sheet can have
constexpr qsizetype kMostCells = 2'000'000;

[[noreturn]] void fail(const QString& path, const QString& why) {
  throw std::runtime_error(
      QString("Không đọc được bảng tính \"%1\": %2").arg(QFileInfo(path).fileName(), why).toStdString());
}

/// Column of a place such as "AB12", from 0; -1 when it names none.
int columnOf(QStringView place) {
  int column = 0;
  for (const QChar c : place) {
    if (c < u'A' || c > u'Z') break;
    column = column * 26 + c.unicode() - u'A' + 1;
    if (column > kColumns) return -1;
  }
  return column - 1;
}

QString dateText(double days, bool from1904) {
  constexpr int kFebruary29 = 60;  // of 1900, which sheets count although there was none
  const QDateTime start(from1904 ? QDate(1904, 1, 1) : QDate(1899, 12, days < kFebruary29 ? 31 : 30),
                        QTime(0, 0), QTimeZone::utc());
  const QDateTime moment = start.addSecs(qRound64(days * 86400));
  return moment.toString(moment.time() == QTime(0, 0) ? "dd/MM/yyyy" : "dd/MM/yyyy HH:mm:ss");
}

/// With the zeros before it that its cell shows: identity numbers are often kept as numbers.
QString numberText(double number, int digits) {
  const QString text = QString::number(number, 'g', 15);
  const bool isWhole = std::ranges::all_of(text, [](QChar c) { return c.isDigit(); });
  return isWhole ? text.rightJustified(digits, u'0') : text;
}

/// What a workbook with a password is wrapped in.
bool isEncrypted(const QString& path) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly) || !file.peek(4).startsWith("\xd0\xcf\x11\xe0")) return false;
  constexpr char16_t kContent[] = u"EncryptedPackage";
  return file.read(kLargestPart)
      .contains(QByteArrayView(reinterpret_cast<const char*>(kContent), sizeof kContent - sizeof *kContent));
}

bool isControl(uint character) {
  return character < ' ' && character != '\t' && character != '\n' && character != '\r';
}

/// XML has no place for control characters, but some programs write them, as such or by their numbers.
QByteArray withoutControls(QByteArray xml) {
  if (xml.startsWith("\xff\xfe") || xml.startsWith("\xfe\xff")) return xml;  // UTF-16 has zeros of its own
  constexpr qsizetype kLongest = 8;
  for (qsizetype at = xml.indexOf("&#"); at >= 0; at = xml.indexOf("&#", at + 2)) {
    QByteArrayView digits = QByteArrayView(xml).sliced(at + 2);
    const qsizetype length = digits.first(std::min(kLongest, digits.size())).indexOf(';');
    if (length < 1) continue;
    const bool isHex = digits[0] == 'x';
    digits = digits.first(length).sliced(isHex);
    bool isNumber = false;
    if (isControl(digits.toUInt(&isNumber, isHex ? 16 : 10)) && isNumber)
      std::fill_n(xml.begin() + at, length + 3, '\0');
  }
  xml.removeIf([](char c) { return isControl(uchar(c)); });
  return xml;
}

/// Cells that only have a format stay out. Those that don't say where they stand keep the others in place.
QByteArray withoutBlankCells(const QByteArray& xml) {
  QByteArray kept;
  qsizetype done = 0;
  for (qsizetype cell = xml.indexOf("<c r="); cell >= 0; cell = xml.indexOf("<c r=", cell + 1)) {
    const qsizetype end = xml.indexOf('>', cell);
    if (end < 0) break;
    if (xml[end - 1] != '/') continue;
    kept.append(xml.constData() + done, cell - done);
    done = end + 1;
  }
  return kept + xml.mid(done);
}

/// What a stored text says: characters that XML has no place for stand in it by their numbers, "_x000D_".
QString plainText(const QString& stored) {
  static const QRegularExpression number("_x([0-9a-fA-F]{4})_");
  QString text;
  qsizetype done = 0;
  for (const QRegularExpressionMatch& found : number.globalMatch(stored)) {
    text += QStringView(stored).sliced(done, found.capturedStart() - done);
    text += QChar(found.capturedView(1).toUShort(nullptr, 16));
    done = found.capturedEnd();
  }
  text += QStringView(stored).sliced(done);
  text.replace("\r\n", "\n").replace('\r', '\n');
  return text.removeIf([](QChar c) { return isControl(c.unicode()); });
}

/// The words of a text, whose letters may differ in style; readings over Asian letters are left out.
QString textIn(QXmlStreamReader& xml) {
  QString text;
  for (int depth = 1; depth > 0 && !xml.atEnd();) {
    const auto token = xml.readNext();
    if (token == QXmlStreamReader::StartElement) {
      if (xml.name() == u"t")
        text += xml.readElementText();
      else if (xml.name() == u"rPh")
        xml.skipCurrentElement();
      else
        ++depth;
    } else if (token == QXmlStreamReader::EndElement) {
      --depth;
    }
  }
  return plainText(text);
}

struct RowRange {
  int above = 0, last = 0;  ///< the row of its captions, and its last one, from 1
};

/// The rows that a filter chooses from; none where it shows them all.
RowRange filteredRows(QXmlStreamReader& xml) {
  static const QRegularExpression rows(R"((\d+):\D+(\d+)$)");
  const QRegularExpressionMatch ends = rows.match(xml.attributes().value("ref").toString());
  bool chooses = false;
  while (xml.readNextStartElement()) {
    const bool isChoice = xml.name() == u"filterColumn";
    while (isChoice && xml.readNextStartElement()) {
      chooses = true;
      xml.skipCurrentElement();
    }
    if (!isChoice) xml.skipCurrentElement();
  }
  return chooses ? RowRange{ends.captured(1).toInt(), ends.captured(2).toInt()} : RowRange();
}

/// Of what was typed day first, a program with the month first takes 05/12 for a day in May and leaves 13/05
/// a text. Where a column has just such dates and texts, the dates get back their days and months. Two or
/// three may be such by chance, and stay where their cells show the day first. Gives the number of the
/// turned.
int turnMistaken(QList<QStringList>& rows, int column, const QSet<int>& dates, bool showDayFirst) {
  static const QRegularExpression day(R"(^(\d{1,2})([-/.])(\d{1,2})\2\d{2,4}$)");
  constexpr qsizetype kMostByChance = 3;
  QSet<QString> taken, texts;
  for (int row = 0; row < rows.size(); ++row) {
    const QString text = rows[row].value(column).trimmed();
    if (dates.contains(row)) {
      if (text.left(2).toInt() > 12) return 0;
      taken += text;
    } else if (const QRegularExpressionMatch typed = day.match(text); typed.hasMatch()) {
      if (typed.captured(1).toInt() <= 12 || typed.captured(3).toInt() > 12) return 0;
      texts += text;
    }
  }
  if (texts.isEmpty() || (showDayFirst && taken.size() + texts.size() <= kMostByChance)) return 0;
  for (const int row : dates) {
    QString& text = rows[row][column];
    text = text.mid(3, 3) + text.left(3) + text.mid(6);
  }
  return int(dates.size());
}

class Book {
 public:
  explicit Book(const QString& path);

  struct Sheet {
    QString name, relation;
  };
  /// Those that the workbook shows; first the one that was open when it was saved.
  QList<Sheet> sheets();
  /// Without those that a filter hides; what is hidden by hand is read.
  SheetContent read(const Sheet& sheet);

 private:
  /// Some programs on Windows write "xl\workbook.xml".
  bool hasPart(const QString& name) {
    return !name.isEmpty() && (zip_.setCurrentFile(name, QuaZip::csInsensitive) ||
                               zip_.setCurrentFile(QString(name).replace('/', '\\'), QuaZip::csInsensitive));
  }
  QByteArray part(const QString& name);
  void forEach(const QString& part, const std::function<void(QXmlStreamReader&)>& use);
  void forEach(const QString& part, const char* element,
               const std::function<void(const QXmlStreamAttributes&)>& use);
  QString related(const QString& part, const std::function<bool(const QXmlStreamAttributes&)>& isWanted);
  QString partOfKind(const QString& part, const QString& kind);

  void readTexts();
  void readFormats();
  QString readCell(QXmlStreamReader& xml, bool& isDate);

  QString path_;
  QuaZip zip_;
  QString workbook_;
  bool countsFrom1904_ = false;
  QStringList texts_;
  // What the formats of numbers show, by the numbers that the cells give them: dates, those with the day
  // first, shares of a hundred, and how many digits at least.
  QSet<int> dates_, dayFirst_, percents_;
  QHash<int, int> digits_;
};

Book::Book(const QString& path) : path_(path), zip_(path) {
  if (!zip_.open(QuaZip::mdUnzip) && isEncrypted(path))
    fail(path, "tệp có mật khẩu. Hãy bỏ mật khẩu rồi lưu lại.");
  if (zip_.isOpen()) workbook_ = partOfKind({}, "officeDocument");
  if (workbook_.isEmpty()) fail(path, "tệp bị hỏng hoặc không phải tệp .xlsx.");
  forEach(workbook_, "workbookPr", [&](const QXmlStreamAttributes& about) {
    countsFrom1904_ = about.value("date1904") == u"1" || about.value("date1904") == u"true";
  });
  readTexts();
  readFormats();
}

/// Empty for a part that the workbook leaves out.
QByteArray Book::part(const QString& name) {
  if (!hasPart(name)) return {};
  QuaZipFile file(&zip_);
  if (!file.open(QIODevice::ReadOnly)) fail(path_, "tệp bị hỏng.");
  if (file.usize() > kLargestWithBlanks) fail(path_, "bảng tính quá lớn.");
  QByteArray content = file.read(kLargestPart);
  while (!file.atEnd()) {
    if (content.size() < kLargestPart) fail(path_, "tệp bị hỏng.");
    content = withoutBlankCells(content);  // hundreds of rows may be formatted to the edge of the sheet
    if (content.size() > kLargestPart / 2) fail(path_, "bảng tính quá lớn.");
    content += file.read(kLargestPart - content.size());
  }
  file.close();
  if (file.getZipError() != UNZ_OK) fail(path_, "tệp bị hỏng.");
  return withoutControls(content);
}

/// Gives `use` each element of a part, which may read on. Left out is what later programs have added for
/// themselves, under the same names.
void Book::forEach(const QString& name, const std::function<void(QXmlStreamReader&)>& use) {
  const QByteArray content = part(name);
  if (content.isEmpty()) return;
  QXmlStreamReader xml(content);
  while (!xml.atEnd()) {
    if (xml.readNext() != QXmlStreamReader::StartElement) continue;
    if (xml.name() == u"extLst")
      xml.skipCurrentElement();
    else
      use(xml);
  }
  if (xml.hasError()) fail(path_, "tệp bị hỏng.");
}

void Book::forEach(const QString& part, const char* element,
                   const std::function<void(const QXmlStreamAttributes&)>& use) {
  forEach(part, [&](QXmlStreamReader& xml) {
    if (xml.name() == QLatin1String(element)) use(xml.attributes());
  });
}

/// The part that belongs to another one, or to the whole file; empty where there is none.
QString Book::related(const QString& part, const std::function<bool(const QXmlStreamAttributes&)>& isWanted) {
  const QString folder = '/' + part.section('/', 0, -2);
  const auto nameOf = [&](const QString& path) {
    return QDir::cleanPath(path.startsWith('/') ? path : folder + '/' + path).mid(1);
  };
  QString found;
  forEach(nameOf("_rels/" + part.section('/', -1) + ".rels"), "Relationship",
          [&](const QXmlStreamAttributes& relation) {
            if (isWanted(relation)) found = nameOf(relation.value("Target").toString());
          });
  return found;
}

QString Book::partOfKind(const QString& part, const QString& kind) {
  return related(part, [&](const auto& relation) { return relation.value("Type").endsWith('/' + kind); });
}

QList<Book::Sheet> Book::sheets() {
  int open = 0, number = 0;
  forEach(workbook_, "workbookView",
          [&](const QXmlStreamAttributes& view) { open = view.value("activeTab").toInt(); });
  QList<Sheet> sheets;
  forEach(workbook_, "sheet", [&](const QXmlStreamAttributes& about) {
    const bool isOpen = number++ == open;
    const auto relation = std::ranges::find(about, u"id", &QXmlStreamAttribute::name);
    if (relation == about.end() || about.value("state").contains(u"hidden", Qt::CaseInsensitive)) return;
    sheets.insert(isOpen ? 0 : sheets.size(), {about.value("name").toString(), relation->value().toString()});
  });
  if (sheets.isEmpty()) fail(path_, "không có trang tính nào.");
  return sheets;
}

void Book::readTexts() {
  forEach(partOfKind(workbook_, "sharedStrings"), [&](QXmlStreamReader& xml) {
    if (xml.name() == u"si") texts_ << textIn(xml);
    if (texts_.size() > kMostCells) fail(path_, "bảng tính quá lớn.");
  });
}

void Book::readFormats() {
  const QString styles = partOfKind(workbook_, "styles");
  QSet<int> dates{14, 15, 16, 17, 22}, dayFirst{15, 16}, percents{9, 10};
  QHash<int, int> digits;
  forEach(styles, "numFmt", [&](const QXmlStreamAttributes& format) {
    static const QRegularExpression quiet(R"("[^"]*"|\[[^\]]*\]|\\.)"), zeros("^0{2,30}$");
    const int number = format.value("numFmtId").toInt();
    const QString code = format.value("formatCode").toString(), loud = QString(code).remove(quiet).toLower();
    if (loud.contains('y') || loud.contains('d')) dates << number;
    if (loud.contains('d') && loud.indexOf('d') < loud.indexOf('m')) dayFirst << number;
    if (loud.contains('%')) percents << number;
    if (zeros.match(code).hasMatch()) digits[number] = int(code.size());
  });
  forEach(styles, [&](QXmlStreamReader& xml) {
    if (xml.name() != u"cellXfs") return;
    for (int number = 0; xml.readNextStartElement(); ++number) {
      const int code = xml.attributes().value("numFmtId").toInt();
      if (dates.contains(code)) dates_ << number;
      if (dayFirst.contains(code)) dayFirst_ << number;
      if (percents.contains(code)) percents_ << number;
      if (digits.contains(code)) digits_[number] = digits[code];
      xml.skipCurrentElement();
    }
  });
}

QString Book::readCell(QXmlStreamReader& xml, bool& isDate) {
  const QString kind = xml.attributes().value("t").toString();
  const int format = xml.attributes().value("s").toInt();
  QString value;
  while (xml.readNextStartElement())
    if (xml.name() == u"v")
      value = xml.readElementText();
    else if (xml.name() == u"is")
      value = textIn(xml);
    else
      xml.skipCurrentElement();
  if (kind == "e" || value.isEmpty()) return {};  // a formula's failure is no value
  if (kind == "str") return plainText(value);
  if (kind == "s") {
    const int text = value.toInt();
    if (text < 0 || text >= texts_.size()) fail(path_, "tệp bị hỏng.");
    return texts_[text];
  }
  bool isNumber = kind.isEmpty() || kind == "n";
  const double number = isNumber ? value.toDouble(&isNumber) : 0;
  isDate = isNumber && dates_.contains(format);
  return !isNumber                    ? value
         : isDate                     ? dateText(number, countsFrom1904_)
         : percents_.contains(format) ? numberText(100 * number, 0) + '%'
                                      : numberText(number, digits_.value(format));
}

SheetContent Book::read(const Sheet& sheet) {
  const QString part =
      related(workbook_, [&](const auto& relation) { return relation.value("Id") == sheet.relation; });
  if (!hasPart(part)) fail(path_, "tệp bị hỏng.");
  QList<QStringList> rows;
  QHash<int, QSet<int>> dates;  // rows by column
  QSet<int> others;             // columns with dates that don't show the day first
  QSet<int> hidden;
  qsizetype cells = 0;
  const auto readRow = [&](QXmlStreamReader& xml) {
    // A row without a number follows the one before.
    const QXmlStreamAttributes about = xml.attributes();
    const int number = about.hasAttribute("r") ? about.value("r").toInt() : int(rows.size()) + 1;
    if (number <= rows.size() || number > kRows) fail(path_, "các dòng không theo thứ tự.");
    rows.resize(number);
    if (about.value("hidden") == u"1" || about.value("hidden") == u"true") hidden << number;
    QStringList& row = rows.back();
    int next = 0;
    while (xml.readNextStartElement()) {
      if (xml.name() != u"c") {
        xml.skipCurrentElement();
        continue;
      }
      const QString place = xml.attributes().value("r").toString();
      const int format = xml.attributes().value("s").toInt();
      const int column = place.isEmpty() ? next : columnOf(place);
      if (column < next || column >= kColumns) fail(path_, "các ô không theo thứ tự.");
      next = column + 1;
      bool isDate = false;
      const QString text = readCell(xml, isDate);
      if (text.isEmpty()) continue;  // the row may be formatted to the edge of the sheet
      cells += next - row.size();
      if (cells > kMostCells) fail(path_, "bảng tính quá lớn.");
      row.resize(next);
      row.back() = text;
      if (isDate) dates[column] << number - 1;
      if (isDate && !dayFirst_.contains(format)) others << column;
    }
  };
  QList<RowRange> filters;
  const auto readFilter = [&](QXmlStreamReader& xml) {
    if (xml.name() == u"autoFilter") filters << filteredRows(xml);
  };
  QStringList tables;
  forEach(part, [&](QXmlStreamReader& xml) {
    if (xml.name() == u"sheetData")
      while (xml.readNextStartElement()) readRow(xml);
    else if (xml.name() == u"tablePart")
      for (const QXmlStreamAttribute& about : xml.attributes()) tables << about.value().toString();
    else
      readFilter(xml);
  });
  for (const QString& table : std::as_const(tables))
    forEach(related(part, [&](const auto& relation) { return relation.value("Id") == table; }), readFilter);
  SheetContent content{.name = sheet.name};
  for (const auto [column, ofColumn] : dates.asKeyValueRange())
    content.turned += turnMistaken(rows, column, ofColumn, !others.contains(column));
  int number = 0;
  content.filtered = int(rows.removeIf([&](const QStringList&) {
    ++number;
    return hidden.contains(number) && std::ranges::any_of(filters, [&](const RowRange& filter) {
             return number > filter.above && number <= filter.last;
           });
  }));
  content.rows = std::move(rows);
  return content;
}

}  // namespace

SheetContent readOpenSheet(const QString& path) {
  const auto hasText = [](const QStringList& row) {
    return std::ranges::any_of(row, [](const QString& cell) { return !cell.isEmpty(); });
  };
  Book book(path);
  const QList<Book::Sheet> sheets = book.sheets();
  SheetContent content;
  for (const Book::Sheet& sheet : sheets)
    if (content = book.read(sheet); std::ranges::any_of(content.rows, hasText)) break;
  if (std::ranges::none_of(content.rows, hasText)) content = {.name = sheets.first().name};
  content.sheets = int(sheets.size());
  return content;
}

}  // namespace office
