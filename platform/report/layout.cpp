#include "report/layout.h"

#include "report/growth.h"
#include "system/numberformat.h"
#include "widgets/progress.h"

namespace report {

namespace {

QString shown(const QVariant& value, const QString& format) {
  switch (value.typeId()) {
    case QMetaType::QDate:
      return value.toDate().toString("dd/MM/yyyy");
    case QMetaType::QDateTime:
      return value.toDateTime().toString("dd/MM/yyyy");
    case QMetaType::Double:
    case QMetaType::Float:
      return sys::formatNumber(value.toDouble(), format);
    default:
      break;
  }
  if (!format.isEmpty()) {
    bool isNumber = false;
    const double number = value.toDouble(&isNumber);
    if (isNumber) return sys::formatNumber(number, format);
  }
  return value.toString();
}

constexpr const char* kNoRoom = "Khổ giấy, lề và phần lặp lại của trang không chừa chỗ cho nội dung báo cáo.";

}  // namespace

/// Puts the last printed record in the place of the one that is waiting, for as long as footers are printed.
class Layout::LastRecord {
 public:
  explicit LastRecord(Layout& layout)
      : layout_(layout), swapped_(layout.printedNumber_ && !layout.lastShown_) {
    if (swapped_) swap();
  }
  ~LastRecord() {
    if (swapped_) swap();
  }
  LastRecord(const LastRecord&) = delete;

 private:
  void swap() {
    layout_.report_.record_.swap(layout_.printed_);
    std::swap(layout_.report_.recordNumber_, layout_.printedNumber_);
    layout_.lastShown_ = !layout_.lastShown_;
  }
  Layout& layout_;
  const bool swapped_;
};

Section* Layout::section(SectionKind kind, int group) const {
  for (const auto& section : report_.sections_)
    if (section->kind == kind && section->group == group) return section.get();
  return nullptr;
}

int Layout::groupCount() const {
  int count = 0;
  for (const auto& section : report_.sections_) count = std::max(count, section->group);
  return count;
}

Document Layout::run() {
  report_.pageNumber_ = report_.recordNumber_ = 0;
  report_.record_.clear();
  report_.reportStart();
  document_.d->title = report_.title;
  openPage();
  bool any = false;
  // A report that fetches its records itself knows how many they are, and tells its own progress.
  std::optional<ui::Progress> progress;
  if (report_.records_) progress.emplace(report_.records_->size(), "Lập trang in");
  while (report_.fetch()) {
    if (progress) progress->step();
    ++report_.recordNumber_;
    printRecord(!any);
    any = true;
    printed_ = report_.record_;
    printedNumber_ = report_.recordNumber_;
  }
  report_.record_ = printed_;
  report_.recordNumber_ = printedNumber_;
  if (!any) {
    print(section(SectionKind::ReportHeader));
    printPageHeader();
    for (int group = 1; group <= groupCount(); ++group) printGroupHeader(group);
  }
  endGroups(1);
  print(section(SectionKind::ReportFooter));
  closePage();
  report_.reportEnd();

  auto& pages = document_.d->pages;
  if (pages.size() == 1 && pages[0]->boxes.empty() && pages[0]->rules.empty()) pages.clear();
  return std::move(document_);
}

void Layout::printRecord(bool first) {
  const int groups = groupCount();
  QStringList values;
  for (int group = 1; group <= groups; ++group) values << report_.groupValue(group);
  int changed = 1;
  if (first) {
    print(section(SectionKind::ReportHeader));
    printPageHeader();
  } else {
    while (changed <= groups && values[changed - 1] == groupValues_[changed - 1]) ++changed;
    if (changed <= groups) {
      const LastRecord last(*this);
      endGroups(changed);
    }
  }
  groupValues_ = values;
  for (int group = changed; group <= groups; ++group) printGroupHeader(group);
  print(section(SectionKind::Detail));
}

void Layout::printGroupHeader(int group) {
  Section* header = section(SectionKind::GroupHeader, group);
  print(header, header && header->onEveryPage ? Role::Heading : Role::Body);
  openGroups_ = group;
}

void Layout::endGroups(int outermost) {
  while (openGroups_ >= outermost) print(section(SectionKind::GroupFooter, openGroups_--));
}

void Layout::openPage() {
  ++report_.pageNumber_;
  report_.pageStart();
  page_ = std::make_shared<Document::Page>();
  page_->size = report_.page.size();
  page_->palette = drawing_.palette();
  page_->begins = report_.pageNumber_ == 1 || breakWanted_;
  page_->ownSheet = report_.pageNumber_ == 1;
  const Section* footer = section(SectionKind::PageFooter);
  top_ = report_.page.top;
  bottom_ = page_->size.height() - report_.page.bottom - (footer && footer->visible ? footer->height : 0);
  if (bottom_ <= top_) throw std::runtime_error(kNoRoom);
  headed_ = hasTitle_ = hasBody_ = breakWanted_ = false;
}

void Layout::closePage() {
  if (Section* footer = section(SectionKind::PageFooter)) {
    fillFields(*footer);
    report_.format(*footer);
    const Growth growth(*footer);
    report_.beforePrint(*footer);
    if (footer->visible)
      paste(drawing_.draw(*footer), 0, INT_MAX, report_.page.left,
            page_->size.height() - report_.page.bottom - footer->height, Role::Repeated, *page_);
  }
  joinRules(*page_);
  page_->boxes.shrink_to_fit();
  page_->lines.shrink_to_fit();
  page_->text.squeeze();
  document_.d->pages.push_back(std::move(page_));
}

void Layout::nextPage(bool begun) {
  {
    std::optional<LastRecord> last;
    if (!begun) last.emplace(*this);
    closePage();
  }
  openPage();
  printPageHeader();
  for (int group = 1; group <= openGroups_; ++group) {
    Section* header = section(SectionKind::GroupHeader, group);
    if (header && header->onEveryPage) print(header, Role::Repeated);
  }
  if (bottom_ <= top_) throw std::runtime_error(kNoRoom);
}

void Layout::printPageHeader() {
  if (headed_) return;
  if (breakWanted_) return nextPage(true);
  headed_ = true;
  print(section(SectionKind::PageHeader), report_.pageNumber_ > 1 ? Role::Repeated : Role::Heading);
}

void Layout::fillFields(Section& section) {
  for (const auto& control : section.controls())
    if (control->kind == Kind::Field && !control->field.isEmpty())
      control->text = shown(report_.field(control->field), control->format);
}

void Layout::print(Section* section, Role role) {
  if (!section) return;
  fillFields(*section);
  report_.format(*section);
  if (!section->visible) return;
  const Growth growth(*section);
  report_.beforePrint(*section);
  place(*section, drawing_.draw(*section), role);
}

/// The height that a section wants to find on its page: a group header brings what it heads.
int Layout::neededHeight(const Section& section, int lowest) const {
  if (section.kind != SectionKind::GroupHeader) return std::min(section.height, lowest);
  int height = section.height;
  for (int group = section.group + 1; group <= groupCount(); ++group)
    if (const Section* inner = this->section(SectionKind::GroupHeader, group); inner && inner->visible)
      height += inner->height;
  const Section* detail = this->section(SectionKind::Detail);
  return height + (detail && detail->visible ? detail->height : 0);
}

/// Off the full page, if the next one has room for it and the footer.
std::optional<Layout::LastRow> Layout::takeLastRow(int footer) {
  std::optional<LastRow> row = std::exchange(lastRow_, std::nullopt);
  if (!row) return row;
  int height = row->height + footer;
  if (const Section* header = section(SectionKind::PageHeader)) height += header->height;
  for (int group = 1; group <= row->groups; ++group)
    if (const Section* header = section(SectionKind::GroupHeader, group); header && header->onEveryPage)
      height += header->height;
  if (height > bottom_ - report_.page.top) return std::nullopt;
  page_->boxes.resize(row->boxes);
  page_->lines.resize(row->lines);
  page_->rules.resize(row->rules);
  page_->text.truncate(row->text);
  return row;
}

void Layout::place(const Section& section, const Document::Page& strip, Role role) {
  const bool before = section.newPage == NewPage::Before || section.newPage == NewPage::BeforeAndAfter;
  const bool after = section.newPage == NewPage::After || section.newPage == NewPage::BeforeAndAfter;
  if (strip.boxes.empty()) {
    top_ = std::min(bottom_, top_ + section.height);
    return;
  }

  if (role == Role::Repeated || section.kind == SectionKind::PageHeader) {
    paste(strip, 0, INT_MAX, report_.page.left, top_, role, *page_);
    top_ += section.height;
    return;
  }
  const int lowest = foot(strip);
  const int needed = neededHeight(section, lowest);
  const bool roomier = hasBody_ || (hasTitle_ && needed <= bottom_ - report_.page.top);  // on the next page
  const bool full = needed > bottom_ - top_ && section.keepTogether && roomier;
  breakWanted_ = breakWanted_ || (hasBody_ && before);
  if (breakWanted_ || full || bottom_ <= top_) {
    std::optional<LastRow> row;
    if (section.kind == SectionKind::ReportFooter && !breakWanted_) row = takeLastRow(needed);
    if (row) openGroups_ = row->groups;  // for their headings
    nextPage(false);
    if (row) {
      openGroups_ = 0;
      paste(row->strip, 0, INT_MAX, report_.page.left, top_, Role::Body, *page_);
      top_ += row->height;
    }
  }
  lastRow_.reset();
  if (section.kind == SectionKind::Detail && hasBody_ && section.height <= bottom_ - top_)
    lastRow_ = {strip,
                section.height,
                openGroups_,
                page_->boxes.size(),
                page_->lines.size(),
                page_->rules.size(),
                page_->text.size()};

  if (section.ownSheet && !hasBody_) page_->ownSheet = true;
  const int end = std::min(section.height, lowest);
  for (int from = 0;;) {
    const int room = bottom_ - top_;
    const bool fits = end - from <= room;
    const bool more = paste(strip, from, fits ? INT_MAX : from + room, report_.page.left, top_, role, *page_);
    if (fits || !more) {
      top_ = std::min(bottom_, top_ + section.height - from);
      break;
    }
    from += room;
    nextPage(true);
  }
  if (section.kind == SectionKind::ReportHeader)
    hasTitle_ = true;
  else if (section.kind != SectionKind::GroupHeader)
    hasBody_ = true;
  breakWanted_ = breakWanted_ || after;
}

}  // namespace report
