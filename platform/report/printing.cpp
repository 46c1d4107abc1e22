#include "report/printing.h"

#include <QPainter>
#include <QPdfWriter>
#include <QPrinter>
#include <QPrinterInfo>

#include "report/page.h"
#include "report/printserver.h"
#include "system/savefile.h"
#include "widgets/progress.h"

namespace report {

namespace {

constexpr int kEmpty = -1;

/// One side of a sheet.
struct Leaf {
  int page;  ///< `kEmpty` behind the last page of a paper
  QPageSize sheet;
  int paper = 0;        ///< which of the document's papers, whose pages may share sheets
  bool turned = false;  ///< a wide page, which stands upright on its sheet
};
using Leaves = std::vector<Leaf>;

constexpr double kSame = 3;  // points that drivers differ by in the same size

/// In points, upright.
QSizeF upright(const QSize& twips) {
  return {std::min(twips.width(), twips.height()) / 20.0, std::max(twips.width(), twips.height()) / 20.0};
}

QSizeF spareOn(const QPageSize& sheet, const QSizeF& page) { return sheet.size(QPageSize::Point) - page; }

/// On a sheet that is large enough.
bool fills(const QSizeF& page, const QPageSize& sheet) {
  const QSizeF spare = spareOn(sheet, page);
  return spare.width() <= kSame && spare.height() <= kSame;
}

bool isWide(const QSize& page) { return page.width() > page.height(); }

void setSheet(QPagedPaintDevice& device, const Document& document, const Leaf& leaf) {
  if (leaf.page == kEmpty) return;
  // While it prints, a driver refuses even the size that it has.
  if (!device.pageLayout().pageSize().isEquivalentTo(leaf.sheet)) device.setPageSize(leaf.sheet);
  device.setPageOrientation(isWide(document.pageSize(leaf.page)) && !leaf.turned ? QPageLayout::Landscape
                                                                                 : QPageLayout::Portrait);
}

void paintLeaves(const Document& document, QPagedPaintDevice& device, const Leaves& leaves,
                 ui::Progress& progress) {
  setSheet(device, document, leaves.front());
  QPainter painter;
  if (!painter.begin(&device)) throw std::runtime_error("Không mở được máy in hoặc tập tin để in.");
  for (const Leaf& leaf : leaves) {
    if (&leaf != &leaves.front()) {
      setSheet(device, document, leaf);
      if (!device.newPage()) throw std::runtime_error("Máy in dừng giữa chừng.");
    }
    if (leaf.page == kEmpty) continue;
    painter.resetTransform();
    painter.scale(device.logicalDpiX() / 1440.0, device.logicalDpiY() / 1440.0);
    if (leaf.turned) {
      painter.translate(0, document.pageSize(leaf.page).width());
      painter.rotate(-90);
    }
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

/// Numbers of the pages that the user chose, from 0.
std::vector<int> chosenPages(const QPrinter& printer, int count) {
  const QPageRanges ranges = printer.pageRanges();
  std::vector<int> pages;
  for (int page = 1; page <= count; ++page)
    if (ranges.isEmpty() || ranges.contains(page)) pages.push_back(page - 1);
  if (printer.supportsMultipleCopies()) return pages;
  const int copies = std::max(1, printer.copyCount()), sets = printer.collateCopies() ? copies : 1;
  std::vector<int> repeated;
  for (int set = 0; set < sets; ++set)
    for (const int page : pages) repeated.insert(repeated.end(), size_t(copies / sets), page);
  return repeated;
}

/// The chosen pages with their sheets.
Leaves leavesOf(const Document& document, const QPrinter& printer, const Supply& supply) {
  std::vector<int> papers;
  for (int page = 0, paper = 0; page < document.pageCount(); ++page)
    papers.push_back(paper += document.page(page).ownSheet);
  Leaves leaves;
  for (const int page : chosenPages(printer, document.pageCount())) {
    const QSizeF size = upright(document.pageSize(page));
    const QPageSize sheet = sheetFor(size, supply);
    if (!sheet.isValid())
      throw std::runtime_error(QString("Trang %1 có khổ %2 × %3 mm. Máy in này không có khổ giấy nào đủ lớn.")
                                   .arg(page + 1)
                                   .arg(std::lround(size.width() * 25.4 / 72))
                                   .arg(std::lround(size.height() * 25.4 / 72))
                                   .toStdString());
    // Drivers turn a wide sheet as they like, and with it the corner in which a smaller page stands.
    leaves.push_back({page, sheet, papers[page], isWide(document.pageSize(page)) && !fills(size, sheet)});
  }
  return leaves;
}

/// A printer has one paper for each job.
std::vector<Leaves> jobsOf(const Leaves& leaves) {
  std::vector<Leaves> jobs;
  for (const Leaf& leaf : leaves) {
    if (jobs.empty() || !leaf.sheet.isEquivalentTo(jobs.back().front().sheet)) jobs.emplace_back();
    jobs.back().push_back(leaf);
  }
  return jobs;
}

/// Where each page is a paper of its own, their backs stay empty; else each paper begins on a front.
void chooseSides(QPrinter& printer, const Document& document, Leaves& job) {
  const auto samePaper = [](const Leaf& one, const Leaf& next) { return one.paper == next.paper; };
  if (std::ranges::adjacent_find(job, samePaper) == job.end()) printer.setDuplex(QPrinter::DuplexNone);
  const bool isReversed = printer.pageOrder() == QPrinter::LastPageFirst;
  if (printer.duplex() == QPrinter::DuplexNone) {
    if (isReversed) std::ranges::reverse(job);
    return;
  }
  // Books are bound at the left.
  if (isWide(document.pageSize(job.front().page))) printer.setDuplex(QPrinter::DuplexShortSide);
  Leaves sides;
  for (const Leaf& leaf : job) {
    if (sides.size() % 2 == 1 && !samePaper(sides.back(), leaf)) sides.push_back({kEmpty, leaf.sheet});
    sides.push_back(leaf);
  }
  if (sides.size() % 2 == 1 && (isReversed || printer.copyCount() > 1))
    sides.push_back({kEmpty, job.front().sheet});
  if (isReversed) {
    std::ranges::reverse(sides);
    for (size_t front = 0; front < sides.size(); front += 2) std::swap(sides[front], sides[front + 1]);
  }
  job = std::move(sides);
}

}  // namespace

QPageSize sheetFor(const QSizeF& page, const Supply& supply) {
  const QPageSize own(page.toSize());
  const auto rank = [&](const QPageSize& sheet) {
    const bool isCommon = QList{QPageSize::A5, QPageSize::A4, QPageSize::A3}.contains(sheet.id());
    const QSizeF size = sheet.size(QPageSize::Point);
    // At last, "A4" goes before "A4, borderless".
    return std::tuple(!fills(page, sheet), !isCommon, size.width() * size.height(), sheet.key() != own.key());
  };
  QPageSize best;
  for (const QPageSize& sheet : supply.sheets)
    if (spareOn(sheet, page).width() >= -kSame && spareOn(sheet, page).height() >= -kSame &&
        (!best.isValid() || rank(sheet) < rank(best)))
      best = sheet;
  const bool takesAny = page.width() >= supply.smallest.width() &&
                        page.height() >= supply.smallest.height() && page.width() <= supply.largest.width() &&
                        page.height() <= supply.largest.height();
  return takesAny && !(best.isValid() && fills(page, best)) ? own : best;
}

void print(const Document& document, QPrinter& printer, const Supply& supply) {
  if (document.pageCount() == 0) throw std::runtime_error(kNothingToPrint);
  const Leaves leaves = leavesOf(document, printer, supply);
  if (leaves.empty()) throw std::runtime_error("Báo cáo không có trang nào trong các trang đã chọn.");

  printer.setFullPage(true);  // else the pages begin where the printer's border ends
  if (!document.title().isEmpty()) printer.setDocName(document.title().simplified());
  ui::Progress progress(int(leaves.size()), "In các trang");
  const bool toFile = !printer.outputFileName().isEmpty();
  const QPrinter::DuplexMode sides = toFile ? QPrinter::DuplexNone : printer.duplex();
  std::vector<Leaves> jobs = toFile ? std::vector<Leaves>{leaves} : jobsOf(leaves);
  if (printer.pageOrder() == QPrinter::LastPageFirst) std::ranges::reverse(jobs);
  for (Leaves& job : jobs) {
    printer.setDuplex(sides);
    chooseSides(printer, document, job);
    paintLeaves(document, printer, job, progress);
    if (toFile || printer.printerName().isEmpty()) continue;
    if (const QString why = refusalOfServer(); !why.isEmpty())
      throw std::runtime_error(
          QString("Máy in %1 không nhận bản in: %2.").arg(printer.printerName(), why).toStdString());
  }
}

void Document::print(QPrinter& printer) const { report::print(*this, printer, supplyOf(printer)); }

void Document::savePdf(const QString& path) const {
  if (d->pages.empty()) throw std::runtime_error(kNothingToPrint);
  Leaves leaves;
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
