#include "report/document.h"

#include <QPageLayout>
#include <QPainter>
#include <QPdfWriter>
#include <QPrinter>

#include "report/page.h"
#include "system/savefile.h"
#include "system/search.h"
#include "widgets/progress.h"

namespace report {

namespace {

QPageLayout pageLayout(const QSize& twips) {
  const bool landscape = twips.width() > twips.height();
  const QSizeF upright(std::min(twips.width(), twips.height()) / 20.0,
                       std::max(twips.width(), twips.height()) / 20.0);
  return {
      QPageSize(upright, QPageSize::Point), landscape ? QPageLayout::Landscape : QPageLayout::Portrait, {}};
}

/// Paints pages on any device with sheets of their own.
template <typename Device>
void paintPages(const Document& document, Device& device, int first, int last) {
  device.setPageLayout(pageLayout(document.pageSize(first)));
  QPainter painter;
  if (!painter.begin(&device)) throw std::runtime_error("Không mở được máy in hoặc tập tin để in.");
  ui::Progress progress(last - first + 1, "In các trang");
  for (int page = first; page <= last; ++page, progress.step()) {
    if (page > first) {
      device.setPageLayout(pageLayout(document.pageSize(page)));
      if (!device.newPage()) throw std::runtime_error("Máy in dừng giữa chừng.");
    }
    painter.resetTransform();
    painter.scale(device.logicalDpiX() / 1440.0, device.logicalDpiY() / 1440.0);
    document.paint(painter, page);
  }
}

}  // namespace

Document::Document() : d(std::make_shared<Data>()) {}
Document::Document(const Document&) = default;
Document::Document(Document&&) noexcept = default;
Document& Document::operator=(const Document&) = default;
Document& Document::operator=(Document&&) noexcept = default;
Document::~Document() = default;

int Document::pageCount() const { return int(d->pages.size()); }
QSize Document::pageSize(int page) const { return d->pages.at(page)->size; }
const Document::Page& Document::page(int page) const { return *d->pages.at(size_t(page)); }

QString Document::title() const { return d->title; }

namespace {

std::vector<const Box*> sorted(const std::vector<Box>& boxes, bool (*wanted)(const Box&)) {
  std::vector<const Box*> result;
  for (const Box& box : boxes)
    if (box.kind == Box::Text && wanted(box)) result.push_back(&box);
  std::stable_sort(result.begin(), result.end(), [](const Box* a, const Box* b) {
    return std::tie(a->top, a->left) < std::tie(b->top, b->left);
  });
  return result;
}

}  // namespace

std::vector<const Box*> Document::Page::texts() const {
  return sorted(boxes, [](const Box& box) { return box.length > 0; });
}
std::vector<const Box*> Document::Page::cells(bool withRepeated) const {
  return withRepeated ? sorted(boxes, [](const Box&) { return true; })
                      : sorted(boxes, [](const Box& box) { return box.role != Role::Repeated; });
}

QString Document::pageText(int page) const {
  QString result;
  for (const Box* box : d->pages.at(page)->texts())
    result += d->pages[page]->textOf(*box).replace(u'\n', u' ') + u'\n';
  return result;
}

std::vector<Document::Place> Document::find(const QString& typed) const {
  const sys::Search search(typed);
  std::vector<Place> result;
  if (search.isEmpty()) return result;
  for (int page = 0; page < pageCount(); ++page)
    for (const Box* box : d->pages[page]->texts())
      if (search.finds(d->pages[page]->textOf(*box))) result.push_back({page, box->rect()});
  return result;
}

void Document::append(const Document& other) {
  const auto pages = other.d->pages;
  d = std::make_shared<Data>(*d);
  if (d->title.isEmpty()) d->title = other.d->title;
  d->pages.insert(d->pages.end(), pages.begin(), pages.end());
}

void Document::print(QPrinter& printer) const {
  if (d->pages.empty()) throw std::runtime_error(kNothingToPrint);
  printer.setFullPage(true);
  if (!d->title.isEmpty()) printer.setDocName(d->title);
  const int first = std::clamp(printer.fromPage(), 1, pageCount());
  const int last = printer.toPage() ? std::clamp(printer.toPage(), first, pageCount()) : pageCount();
  paintPages(*this, printer, first - 1, last - 1);
}

void Document::savePdf(const QString& path) const {
  if (d->pages.empty()) throw std::runtime_error(kNothingToPrint);
  sys::saveFile(path, [this](QIODevice& file) {
    QPdfWriter writer(&file);
    writer.setResolution(1440);
    writer.setTitle(d->title);
    writer.setCreator("Velmoran");
    paintPages(*this, writer, 0, pageCount() - 1);
  });
}

}  // namespace report
