#include "report/document.h"

#include "report/page.h"
#include "system/search.h"

namespace report {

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

}  // namespace report
