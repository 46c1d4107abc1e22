#include <QGuiApplication>
#include <QPrinter>
#include <QTemporaryDir>
#include <QTextDocument>
#include <QTextTable>

#include "bench/figure.h"
#include "report/report.h"

// 1,000 A4 pages with a table of 40 rows each, from the records to the finished PDF file, against the
// toolkit's own text documents.

namespace {

constexpr int kRows = 40, kPages = 1000,
              kPlainPages = 100;  // text documents take the same time for every page
constexpr int kWidths[] = {600, 1500, 3600, 1300, 900, 900, 900, 1000};
constexpr const char* kNames[] = {"Nguyễn Thị Phương Thảo", "Trần Đức Ưu", "Lê Hoàng Ngọc Quỳnh",
                                  "Đặng Văn Tuấn"};

QString cell(int row, int column) {
  switch (column) {
    case 0:
      return QString::number(row % kRows + 1);
    case 1:
      return QStringLiteral("SV%1").arg(row, 6, 10, QChar(u'0'));
    case 2:
      return QString::fromUtf8(kNames[row % 4]);
    case 3:
      return QStringLiteral("%1/%2/2006").arg(row % 28 + 1).arg(row % 12 + 1);
    case 7:
      return QStringLiteral("Đạt");
    default:
      return QString::number((row * 7 + column * 3) % 101 / 10.0, 'f', 1);
  }
}

class Table : public report::Report {
 public:
  Table() {
    int left = 0;
    for (int column = 0; column < 8; ++column) {
      detail().add({.kind = report::Kind::Field,
                    .left = left,
                    .width = kWidths[column],
                    .height = 340,
                    .field = QString::number(column),
                    .borders = report::Borders::all(),
                    .canGrow = true,
                    .fullHeight = true});
      left += kWidths[column];
    }
    detail().height = 340;
  }

 protected:
  bool fetch() override {
    if (recordNumber() == kPages * kRows) return false;
    for (int column = 0; column < 8; ++column)
      setField(QString::number(column), cell(recordNumber(), column));
    return true;
  }
  void format(report::Section& section) override {
    section.newPage = recordNumber() % kRows == 0 ? report::NewPage::After : report::NewPage::None;
  }
};

void printPlain(const QString& path) {
  QTextDocument document;
  document.setDefaultFont(QFont("Times New Roman", 11));
  QTextCursor cursor(&document);
  for (int page = 0; page < kPlainPages; ++page) {
    QTextTableFormat format;
    format.setBorder(1);
    format.setCellSpacing(0);
    format.setWidth(QTextLength(QTextLength::PercentageLength, 100));
    if (page) format.setPageBreakPolicy(QTextFormat::PageBreak_AlwaysBefore);
    QTextTable* table = cursor.insertTable(kRows, 8, format);
    for (int row = 0; row < kRows; ++row)
      for (int column = 0; column < 8; ++column)
        table->cellAt(row, column).firstCursorPosition().insertText(cell(page * kRows + row, column));
    cursor.movePosition(QTextCursor::End);
  }
  QPrinter printer(QPrinter::HighResolution);
  printer.setOutputFormat(QPrinter::PdfFormat);
  printer.setOutputFileName(path);
  document.print(&printer);
}

}  // namespace

int main(int argc, char** argv) {
  const QGuiApplication application(argc, argv);
  const QTemporaryDir folder;
  auto [own, plain] = bench::sideBySide(
      [&] {
        const report::Document document = Table().run();
        if (document.pageCount() != kPages) throw std::logic_error("The report has a wrong number of pages.");
        document.savePdf(folder.filePath("report.pdf"));
      },
      [&] { printPlain(folder.filePath("plain.pdf")); });
  plain *= double(kPages) / kPlainPages;
  std::printf("1,000 pages to PDF: %.2f s; as text document: %.2f s\n", own, plain);
  bench::atLeast("report to PDF, times faster than QTextDocument", plain / own, 3);
  return bench::result();
}
