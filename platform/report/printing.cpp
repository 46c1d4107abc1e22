#include "report/printing.h"

#include <QPainter>
#include <QPdfWriter>
#include <QPrinter>
#include <QPrinterInfo>

#include "report/page.h"
#include "system/savefile.h"
#include "widgets/progress.h"

namespace report {

namespace {

struct Leaf {
  int page;
  QPageSize sheet;
};

/// In points, upright.
QSizeF upright(const QSize& twips) {
  return {std::min(twips.width(), twips.height()) / 20.0, std::max(twips.width(), twips.height()) / 20.0};
}

void setSheet(QPagedPaintDevice& device, const Document& document, const Leaf& leaf) {
  const QSize page = document.pageSize(leaf.page);
  // While it prints, a driver refuses even the size that it has.
  if (!device.pageLayout().pageSize().isEquivalentTo(leaf.sheet)) device.setPageSize(leaf.sheet);
  device.setPageOrientation(page.width() > page.height() ? QPageLayout::Landscape : QPageLayout::Portrait);
}

void paintLeaves(const Document& document, QPagedPaintDevice& device, std::span<const Leaf> leaves,
                 ui::Progress& progress) {
  setSheet(device, document, leaves.front());
  QPainter painter;
  if (!painter.begin(&device)) throw std::runtime_error("Không mở được máy in hoặc tập tin để in.");
  for (const Leaf& leaf : leaves) {
    if (&leaf != &leaves.front()) {
      setSheet(device, document, leaf);
      if (!device.newPage()) throw std::runtime_error("Máy in dừng giữa chừng.");
    }
    painter.resetTransform();
    painter.scale(device.logicalDpiX() / 1440.0, device.logicalDpiY() / 1440.0);
    document.paint(painter, leaf.page);
    progress.step();
  }
}

Supply supplyOf(const QPrinter& printer) {
  const QPrinterInfo info(printer);
  if (printer.outputFormat() == QPrinter::PdfFormat || info.supportedPageSizes().isEmpty())
    return {.sheets = {}, .smallest = {1, 1}, .largest = {INT_MAX, INT_MAX}};  // a file has any size
  if (!info.supportsCustomPageSizes()) return {.sheets = info.supportedPageSizes()};
  return {info.supportedPageSizes(), info.minimumPhysicalPageSize().sizePoints(),
          info.maximumPhysicalPageSize().sizePoints()};
}

/// Numbers of the pages that the user chose, from 0, in the order in which they are to come out.
std::vector<int> chosenPages(const QPrinter& printer, int count) {
  const QPageRanges ranges = printer.pageRanges();
  std::vector<int> pages;
  for (int page = 1; page <= count; ++page)
    if (ranges.isEmpty() || ranges.contains(page)) pages.push_back(page - 1);
  if (printer.pageOrder() == QPrinter::LastPageFirst) std::ranges::reverse(pages);
  if (printer.supportsMultipleCopies()) return pages;
  const int copies = std::max(1, printer.copyCount()), sets = printer.collateCopies() ? copies : 1;
  std::vector<int> repeated;
  for (int set = 0; set < sets; ++set)
    for (const int page : pages) repeated.insert(repeated.end(), size_t(copies / sets), page);
  return repeated;
}

}  // namespace

QPageSize sheetFor(const QSizeF& page, const Supply& supply) {
  constexpr double kSame = 3;  // points that drivers differ by in the same size
  const QPageSize own(page.toSize());
  const auto spare = [&](const QPageSize& sheet) { return sheet.size(QPageSize::Point) - page; };
  const auto fits = [&](const QPageSize& sheet) {
    return spare(sheet).width() <= kSame && spare(sheet).height() <= kSame;
  };
  const auto rank = [&](const QPageSize& sheet) {
    const bool isCommon = QList{QPageSize::A5, QPageSize::A4, QPageSize::A3}.contains(sheet.id());
    const QSizeF size = sheet.size(QPageSize::Point);
    // At last, "A4" goes before "A4, borderless".
    return std::tuple(!fits(sheet), !isCommon, size.width() * size.height(), sheet.key() != own.key());
  };
  QPageSize best;
  for (const QPageSize& sheet : supply.sheets)
    if (spare(sheet).width() >= -kSame && spare(sheet).height() >= -kSame &&
        (!best.isValid() || rank(sheet) < rank(best)))
      best = sheet;
  const bool takesAny = page.width() >= supply.smallest.width() &&
                        page.height() >= supply.smallest.height() && page.width() <= supply.largest.width() &&
                        page.height() <= supply.largest.height();
  return takesAny && !(best.isValid() && fits(best)) ? own : best;
}

void Document::print(QPrinter& printer) const {
  if (d->pages.empty()) throw std::runtime_error(kNothingToPrint);
  const Supply supply = supplyOf(printer);
  std::vector<Leaf> leaves;
  for (const int page : chosenPages(printer, pageCount())) {
    const QSizeF size = upright(pageSize(page));
    leaves.push_back({page, sheetFor(size, supply)});
    if (!leaves.back().sheet.isValid())
      throw std::runtime_error(QString("Trang %1 có khổ %2 × %3 mm. Máy in này không có khổ giấy nào đủ lớn.")
                                   .arg(page + 1)
                                   .arg(std::lround(size.width() * 25.4 / 72))
                                   .arg(std::lround(size.height() * 25.4 / 72))
                                   .toStdString());
  }
  if (leaves.empty()) throw std::runtime_error("Báo cáo không có trang nào trong các trang đã chọn.");

  printer.setFullPage(true);  // else the pages begin where the printer's border ends
  if (!d->title.isEmpty()) printer.setDocName(d->title.simplified());
  ui::Progress progress(int(leaves.size()), "In các trang");
  // A printer has one paper for each job; a file takes all pages at once.
  const bool severalJobs = printer.outputFileName().isEmpty();
  for (auto first = leaves.cbegin(); first != leaves.cend();) {
    const auto last = std::find_if(first, leaves.cend(), [&](const Leaf& leaf) {
      return severalJobs && !leaf.sheet.isEquivalentTo(first->sheet);
    });
    paintLeaves(*this, printer, {first, last}, progress);
    first = last;
  }
}

void Document::savePdf(const QString& path) const {
  if (d->pages.empty()) throw std::runtime_error(kNothingToPrint);
  std::vector<Leaf> leaves;
  for (int page = 0; page < pageCount(); ++page)
    leaves.push_back({page, QPageSize(upright(pageSize(page)), QPageSize::Point)});
  sys::saveFile(path, [&](QIODevice& file) {
    QPdfWriter writer(&file);
    writer.setResolution(1440);
    writer.setPageMargins({});
    writer.setTitle(d->title);
    writer.setCreator("Velmoran");
    ui::Progress progress(pageCount(), "In các trang");
    paintLeaves(*this, writer, leaves, progress);
  });
}

}  // namespace report
