#include "office/sheetreader.h"

#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QSet>
#include <QXmlStreamReader>
#include <functional>
#include <stdexcept>

namespace office {

namespace {

// A small file may unpack to any size. These limits leave room for 20,000 records of 60 columns.
constexpr qint64 kLargestPart = 64 << 20;
constexpr int kRows = 1 << 20, kColumns = 1 << 14;  // that a sheet can have
constexpr qsizetype kMostCells = 2'000'000;

[[noreturn]] void fail(const QString& path, const QString& why) {
  throw std::runtime_error(
      QString("Không đọc được bảng tính \"%1\": %2").arg(QFileInfo(path).fileName(), why).toStdString());
}

class Book {
 public:
  explicit Book(const QString& path) : path_(path), zip_(path) {
    if (!zip_.open(QuaZip::mdUnzip)) fail(path, "tệp bị hỏng hoặc không phải tệp .xlsx.");
  }

  /// Empty for a part that the workbook leaves out.
  QByteArray part(const QString& name) {
    if (!zip_.setCurrentFile(name, QuaZip::csInsensitive)) return {};
    QuaZipFile file(&zip_);
    if (!file.open(QIODevice::ReadOnly)) fail(path_, "tệp bị hỏng.");
    if (file.usize() > kLargestPart) fail(path_, "bảng tính quá lớn.");
    const QByteArray content = file.read(kLargestPart);
    if (!file.atEnd()) fail(path_, "bảng tính quá lớn.");
    file.close();
    if (file.getZipError() != UNZ_OK) fail(path_, "tệp bị hỏng.");
    return content;
  }

  QString firstSheet() {
    QString id;
    forEach(part("xl/workbook.xml"), "sheet", [&](const QXmlStreamAttributes& sheet) {
      for (const QXmlStreamAttribute& attribute : sheet)
        if (id.isEmpty() && attribute.name() == u"id") id = attribute.value().toString();
    });
    QString target;
    forEach(part("xl/_rels/workbook.xml.rels"), "Relationship", [&](const QXmlStreamAttributes& relation) {
      if (relation.value("Id") == id) target = relation.value("Target").toString();
    });
    if (id.isEmpty() || target.isEmpty()) fail(path_, "không có trang tính nào.");
    return target.startsWith('/') ? target.mid(1) : QDir::cleanPath("xl/" + target);
  }

  bool countsFrom1904() {
    bool later = false;
    forEach(part("xl/workbook.xml"), "workbookPr", [&](const QXmlStreamAttributes& about) {
      later = about.value("date1904") == u"1" || about.value("date1904") == u"true";
    });
    return later;
  }

  QStringList sharedTexts() {
    QStringList texts;
    QXmlStreamReader xml(part("xl/sharedStrings.xml"));
    while (!xml.atEnd()) {
      if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == u"si") texts << textIn(xml);
      if (texts.size() > kMostCells) fail(path_, "bảng tính quá lớn.");
    }
    return texts;
  }

  /// What the formats of numbers show: dates, shares of a hundred, and how many digits at least.
  struct Formats {
    QSet<int> dates, percents;
    QHash<int, int> digits;
  };
  /// By the numbers that the cells give them.
  Formats formats() {
    const QByteArray styles = part("xl/styles.xml");
    Formats codes{.dates = {14, 15, 16, 17, 22}, .percents = {9, 10}, .digits = {}};
    forEach(styles, "numFmt", [&](const QXmlStreamAttributes& format) {
      static const QRegularExpression quiet(R"("[^"]*"|\[[^\]]*\]|\\.)"), zeros("^0{2,30}$");
      const int number = format.value("numFmtId").toInt();
      const QString code = format.value("formatCode").toString(),
                    loud = QString(code).remove(quiet).toLower();
      if (loud.contains('y') || loud.contains('d')) codes.dates << number;
      if (loud.contains('%')) codes.percents << number;
      if (zeros.match(code).hasMatch()) codes.digits[number] = int(code.size());
    });
    Formats formats;
    int number = 0;
    bool inCells = false;
    QXmlStreamReader xml(styles);
    while (!xml.atEnd()) {
      const auto token = xml.readNext();
      if (xml.name() == u"cellXfs") inCells = token == QXmlStreamReader::StartElement;
      if (inCells && token == QXmlStreamReader::StartElement && xml.name() == u"xf") {
        const int code = xml.attributes().value("numFmtId").toInt();
        if (codes.dates.contains(code)) formats.dates << number;
        if (codes.percents.contains(code)) formats.percents << number;
        if (codes.digits.contains(code)) formats.digits[number] = codes.digits[code];
        ++number;
      }
    }
    return formats;
  }

  /// The words of a text, whose letters may differ in style; readings over Asian letters are left out.
  static QString textIn(QXmlStreamReader& xml) {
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
    return text;
  }

 private:
  static void forEach(const QByteArray& part, const char* element,
                      const std::function<void(const QXmlStreamAttributes&)>& use) {
    QXmlStreamReader xml(part);
    while (!xml.atEnd())
      if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == QLatin1String(element))
        use(xml.attributes());
  }

  QString path_;
  QuaZip zip_;
};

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
  const QDateTime start(from1904 ? QDate(1904, 1, 1) : QDate(1899, 12, 30), QTime(0, 0), Qt::UTC);
  const QDateTime moment = start.addSecs(qRound64(days * 86400));
  return moment.toString(moment.time() == QTime(0, 0) ? "dd/MM/yyyy" : "dd/MM/yyyy HH:mm:ss");
}

/// With the zeros before it that its cell shows: identity numbers are often kept as numbers.
QString numberText(double number, int digits) {
  const QString text = QString::number(number, 'g', 15);
  const bool isWhole = std::ranges::all_of(text, [](QChar c) { return c.isDigit(); });
  return isWhole ? text.rightJustified(digits, u'0') : text;
}

}  // namespace

QList<QStringList> readFirstSheet(const QString& path) {
  Book book(path);
  const QString sheet = book.firstSheet();
  const QStringList texts = book.sharedTexts();
  const Book::Formats formats = book.formats();
  const bool from1904 = book.countsFrom1904();

  QList<QStringList> rows;
  qsizetype cells = 0;
  QXmlStreamReader xml(book.part(sheet));
  while (!xml.atEnd()) {
    if (xml.readNext() != QXmlStreamReader::StartElement) continue;
    if (xml.name() == u"row") {
      // A row without a number follows the one before.
      const int number =
          xml.attributes().hasAttribute("r") ? xml.attributes().value("r").toInt() : int(rows.size()) + 1;
      if (number <= rows.size() || number > kRows) fail(path, "các dòng không theo thứ tự.");
      rows.resize(number);
    } else if (xml.name() == u"c" && !rows.isEmpty()) {
      QStringList& row = rows.back();
      const QXmlStreamAttributes about = xml.attributes();
      const int column = about.hasAttribute("r") ? columnOf(about.value("r")) : int(row.size());
      if (column < row.size() || column >= kColumns) fail(path, "các ô không theo thứ tự.");
      cells += column + 1 - row.size();
      if (cells > kMostCells) fail(path, "bảng tính quá lớn.");
      row.resize(column + 1);
      const QString kind = about.value("t").toString();
      const int format = about.value("s").toInt();
      QString value;
      while (!(xml.readNext() == QXmlStreamReader::EndElement && xml.name() == u"c") && !xml.atEnd()) {
        if (!xml.isStartElement()) continue;
        if (xml.name() == u"v")
          value = xml.readElementText();
        else if (xml.name() == u"is")
          value = Book::textIn(xml);
        else
          xml.skipCurrentElement();
      }
      if (kind == "s") {
        value = texts.value(value.toInt());
      } else if (kind.isEmpty() || kind == "n") {
        bool isNumber = false;
        const double number = value.toDouble(&isNumber);
        if (isNumber)
          value = formats.dates.contains(format)      ? dateText(number, from1904)
                  : formats.percents.contains(format) ? numberText(100 * number, 0) + '%'
                                                      : numberText(number, formats.digits.value(format));
      } else if (kind == "e") {
        value.clear();  // a formula's failure is no value
      }
      row.back() = value;
    }
  }
  if (xml.hasError()) fail(path, "trang tính bị hỏng.");
  return rows;
}

}  // namespace office
