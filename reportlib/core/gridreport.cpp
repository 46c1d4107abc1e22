#include "reportlib/core/gridreport.h"

#include "report/textfit.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/infolines.h"
#include "reportlib/core/letterhead.h"
#include "reportlib/core/lines.h"
#include "reportlib/core/signatures.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/texts/codelist.h"
#include "rules/common/texts/infoblock.h"

using namespace report;

namespace {

const bool built = gReport().GetTemplateReport.isMadeBy(
    [](QString rptKey, const grid::Grid& grid, GridTexts texts) -> Printout {
      const LoadedTemplate loaded = LoadReportLayout(rptKey, grid.layoutName(), usualLayout(grid));
      return {rptTemplate(grid, texts, loaded.layout).run(), loaded.remarks};
    });

constexpr int kLeastWidth = 7500;  // of a paper cut to its table: letterhead and signatures need it
constexpr Font kText{.size = 11}, kNote{.face = "Courier New", .size = 10, .italic = true};

/// A small table without lines: cells row by row, the last row in bold when it holds the totals.
void addTable(Section& section, int& top, const QString& cells, const QList<int>& widths, Font font,
              bool boldTotals) {
  const QStringList texts = cells.split(u'|');
  const qsizetype columns = widths.size();
  if (columns == 0) return;
  for (qsizetype first = 0; first < texts.size(); first += columns) {
    font.bold = boldTotals && first + columns >= texts.size();
    int left = 0, foot = top;
    for (qsizetype i = 0; i < columns && first + i < texts.size(); ++i) {
      Lines cell(section, left, widths[i], top);
      cell.add({.font = font}, texts[first + i]);
      foot = std::max(foot, cell.top);
      left += widths[i];
    }
    top = foot + 30;
  }
}

double widestLine(const QString& text, const Font& font) {
  double widest = 0;
  for (const QString& line : text.split(u'\n')) widest = std::max(widest, Typeface::of(font).width(line));
  return widest;
}

/// Notes hold statistics whose figures stand under each other: a broken line would give them to other names.
Font fontOfNote(const QString& note, int width) {
  constexpr double kSmallest = 6;  // a longer line is prose
  Font font = kNote;
  while (font.size > kSmallest && widestLine(note, font) > width) font.size -= 0.5;
  return widestLine(note, font) > width ? kNote : font;
}

QList<int> widthsOf(const QString& text, double unit) {
  QList<int> widths;
  for (const QString& width : text.split(u'|'))
    if (const double number = width.toDouble(); number > 0) widths << int(number * unit);
  return widths;
}

}  // namespace

PageSetup pageOf(const ReportTemplate& layout) {
  return {.paper = layout.Giay_loai.startsWith(u'8') ? Paper::A3 : Paper::A4,
          .landscape = layout.Giay_loai.endsWith(u'1'),
          .left = millimetres(layout.Giay_Trai),
          .top = millimetres(layout.Giay_Tren),
          .right = millimetres(layout.Giay_Phai),
          .bottom = millimetres(layout.Giay_Duoi)};
}

ReportTemplate usualLayout(const grid::Grid& grid) {
  // Narrower than this part of its width on the screen a column breaks its texts into pieces.
  constexpr double kUpright = 0.7, kFurtherPages = 80;
  ReportTemplate layout;
  const GridTable table(grid, layout, false);
  const double natural = table.naturalWidth();
  const PageSetup sheet;
  if (sheet.printableWidth() >= natural * kUpright) return layout;
  layout.Giay_loai = "91";
  const int room = pageOf(layout).printableWidth();
  if (room >= natural * GridTable::kTight || room >= table.leastWidth()) return layout;
  layout.layRep_NhieuTrang = true;
  layout.layRep_TyLe = kFurtherPages;
  layout.layRep_SoCot = std::max<double>(layout.layRep_SoCot, table.columnsUpToName());
  return layout;
}

rptTemplate::About rptTemplate::aboutOf(const grid::Grid& grid) {
  const QString info = grid.printInfo().trimmed();
  if (!info.contains("||") && info.contains(u' ')) return {.above = info};  // words, no class
  const QStringList parts = info.split("||"), codes = codesOf(parts.value(0));
  const QString unit = parts.value(1).trimmed();
  About about{Everybody(codes, unit, isGroup(unit) ? unit : QString()), unit, {}, parts.value(4)};
  about.heading = about.whom.term();
  if (about.heading.isEmpty()) about.heading = parts.value(3).trimmed();
  if (unit.isEmpty() && codes.size() == 1 && codes[0].size() == kStudentCode) about.student = codes[0];
  return about;
}

rptTemplate::rptTemplate(const grid::Grid& grid, const GridTexts& texts, const ReportTemplate& layout)
    : grid_(grid),
      texts_(texts),
      layout_(layout),
      about_(grid.printInfo() == "NOHEADER" ? About() : aboutOf(grid)),
      bare_(grid.printInfo() == "NOHEADER"),
      table_(grid, layout_, settings_.intachhoten) {
  title = firstLine(titleText());
  if (title.isEmpty()) title = grid.title().isEmpty() ? "Danh sách" : grid.title();
  setPaper();
  table_.setWidth(width_);
  addHead();
  addHeadings();
  if (!texts_.picture.isNull()) addPicture();
  addFoot();
  progress_.emplace(qint64(grid.rowCount()) * table_.partCount(), "Lập trang in");
}

QString rptTemplate::titleText() const {
  if (!texts_.TenBaoCao.isEmpty()) return texts_.TenBaoCao;
  return layout_.Rep_tenBC.isEmpty() && !bare_ ? texts_.usualTitle : layout_.Rep_tenBC;
}

void rptTemplate::setPaper() {
  page = pageOf(layout_);
  if (!layout_.layRep_VuaTrang && !layout_.layRep_NhieuTrang && table_.naturalWidth() > 0) {
    const QSize sheet = page.size();
    page.paper = Paper::Custom;
    page.landscape = false;
    page.height = sheet.height() / 56.7;
    page.width = (std::max(table_.naturalWidth(), kLeastWidth) + page.left + page.right) / 56.7;
  }
  width_ = page.printableWidth();
  if (width_ < kLeastWidth / 2) throw Refusal("Lề giấy không chừa chỗ cho nội dung báo cáo.");
}

// --- Above the table -------------------------------------------------------------------------------------

void rptTemplate::addHead() {
  Section& head = section(SectionKind::ReportHeader);
  int top = 0;
  if (!bare_ && !layout_.layRep_KoInCongHoc) {
    Letterhead letterhead(settings_);
    if (layout_.layRep_InTenKhoa) {
      letterhead.motto = false;
      if (!about_.whom.isEmpty()) {
        letterhead.upper = gReport().names().DonVi;
        letterhead.lower = GetTieuThuc(about_.whom.faculty());
      }
    }
    if (!layout_.Rep_InngayThang) letterhead.placeAndDate.clear();
    top = addLetterhead(head, letterhead, width_) + 250;
  }

  Lines lines(head, 0, width_, top);
  const Control title{.font = layout_.Font_tenBC, .align = Align::Centre};
  lines.addAll(title, titleText(), 60);
  if (!texts_.s_arrWidthH.isEmpty())
    addTable(head, lines.top, texts_.s_arrH, widthsOf(texts_.s_arrWidthH, 1), table_.font(), false);

  if (!layout_.layRep_KoInNganhLopHe) {
    const Control centred{.font = kText, .align = Align::Centre};
    lines.addAll(centred, layout_.layRep_SautenBC, 40);
    const bool namesClass = !about_.whom.isEmpty() || !about_.unit.isEmpty();
    if (namesClass || !about_.heading.isEmpty()) {
      Control heading = title;
      heading.font.size = 11;
      lines.addAll(heading, about_.heading.toUpper(), 60);
      if (namesClass)
        addInfoBlock(head, lines.top, width_,
                     InPhieuCaNhan({.whom = about_.whom, .unit = about_.unit, .student = about_.student}));
    } else {
      Control heading = centred;
      heading.font = layout_.Font_Tieude;
      QStringList about = onLines(texts_.rptHeaderCenter).split(u'\n');
      about.removeAll(kNotEverybody);  // stands below, whatever else the heading tells
      lines.addAll(heading, about.join(u'\n'), 40);
    }
    lines.addAll({.font = kText}, texts_.rptFieldHead.isEmpty() ? layout_.Rep_TruocBC : texts_.rptFieldHead,
                 40);
    if (!texts_.rptHeaderCenter.contains(about_.above))  // a window's title may say it, too
      lines.addAll({.font = kText}, about_.above, 40);
  }
  if (grid_.title().contains(kNotEverybody))
    lines.addAll({.font = kText, .align = Align::Centre}, kNotEverybody, 40);
  head.height = lines.top > 0 ? lines.top + 100 : 0;
}

// --- The table -------------------------------------------------------------------------------------------

void rptTemplate::addHeadings() {
  Section& headings = section(SectionKind::GroupHeader, 1);
  headings.clear();
  table_.addHeadings(headings);
  if (table_.part() > 0 && !bare_) {  // its pages may be laid beside the first ones, or get lost among others
    constexpr int kLine = 360;
    for (const auto& control : headings.controls()) control->top += kLine;
    const QString name = about_.whom.className(), whose = name.isEmpty() ? name : " - " + name;
    headings.add({.width = width_,
                  .height = kLine,
                  .text = title + whose + " (tiếp theo)",
                  .font = {.size = 11, .bold = true},
                  .align = Align::Centre});
    headings.height += kLine;
  }
  headings.onEveryPage = !layout_.layRep_InlapTieuDe;
  headings.newPage = NewPage::Before;  // of the further parts; the first one stands under the title
}

/// The parts of a wide table are the groups of the report.
QString rptTemplate::groupValue(int) { return QString::number(table_.part()); }

void rptTemplate::format(Section& section) {
  // The picture stands under the last part. Its footer is printed while the next one may have begun.
  if (section.kind == SectionKind::GroupFooter)
    section.visible = field("part").toInt() == table_.partCount() - 1;
}

bool rptTemplate::fetch() {
  const bool more = table_.next();
  const bool begins = recordNumber() == 0 || !more;
  if (!more) {
    if (recordNumber() == 0 || table_.part() + 1 == table_.partCount()) return false;
    table_.beginPart(table_.part() + 1);
    addHeadings();
    table_.next();
  }
  setField("part", table_.part());
  const int headings = section(SectionKind::GroupHeader, 1).height;
  const int whole = page.printableHeight() - section(SectionKind::PageFooter).height;
  const int nextPage = whole - (layout_.layRep_InlapTieuDe ? 0 : headings);
  if (begins) room_ = whole - headings - (table_.part() == 0 ? section(SectionKind::ReportHeader).height : 0);
  detail().clear();
  table_.addRows(detail(), room_, nextPage);
  // A heading doesn't end a page: it wants room for a row of two lines below it.
  const int ahead = table_.headingsAhead();
  const bool turns = ahead > 0 && !begins && room_ < (ahead + 2) * detail().height;
  detail().newPage = turns ? NewPage::Before : NewPage::None;
  if (turns || detail().height > room_) room_ = nextPage;
  room_ -= detail().height;
  progress_->step();
  return true;
}

void rptTemplate::addPicture() {
  const QSize size =
      texts_.picture.size().scaled(width_, page.printableHeight() * 2 / 3, Qt::KeepAspectRatio);
  Section& foot = section(SectionKind::GroupFooter, 1);
  foot.add({.kind = Kind::Picture,
            .top = 150,
            .width = width_,
            .height = size.height(),
            .picture = texts_.picture,
            .stretch = false});
  foot.height = size.height() + 250;
}

// --- Below the table -------------------------------------------------------------------------------------

QString rptTemplate::countedRows() const {
  int shown = 0, hidden = 0;
  for (int row = 1; row <= grid_.rowCount(); ++row)
    if (!grid_.text(row, 1).isEmpty() && !grid_.isRowAside(row) && grid_.spanAt(row, 1).width() <= 1)
      ++(grid_.isRowVisible(row) ? shown : hidden);
  QString line = layout_.layRep_ThongKe;
  line.replace("[H]+[A]", QString::number(shown + hidden))
      .replace("[A]+[H]", QString::number(shown + hidden));
  return line.replace("[A]", QString::number(hidden)).replace("[H]", QString::number(shown));
}

void rptTemplate::addFoot() {
  Section& foot = section(SectionKind::ReportFooter);
  QStringList texts{countedRows(), texts_.rptFieldFoot.isEmpty() ? layout_.Rep_SauBC : texts_.rptFieldFoot};
  texts.removeAll(QString());
  const QString text = texts.join(u'|');

  // A short text stands beside the signatures, where one or two leave room; a longer one above them.
  constexpr int kTop = 120;
  const int beside = bare_ ? width_ : widthBesideSignatures(layout_, width_);
  bool fits = beside > 0 && texts_.s_arrF.isEmpty() && widestLine(texts_.Ntext, kNote) <= beside;
  for (const QString& line : onLines(text).split(u'\n')) {
    Control shown{.font = layout_.Font_CuoiBC};
    ApplyFontSpec(line, shown);
    fits = fits && Typeface::of(shown.font).width(shown.text) <= beside;
  }
  Lines lines(foot, 0, fits ? beside : width_, kTop);
  lines.addAll({.font = layout_.Font_CuoiBC}, text, 40);
  if (!texts_.Ntext.isEmpty()) lines.add({.font = fontOfNote(texts_.Ntext, width_)}, texts_.Ntext, 40);
  if (!texts_.s_arrF.isEmpty()) {
    lines.top += 100;
    addTable(foot, lines.top, texts_.s_arrF, widthsOf(texts_.s_arrWidthF, 56.7), table_.font(), true);
  }

  if (!bare_) {
    const bool dateBelow =
        layout_.Rep_InngayThang && (layout_.layRep_InTenKhoa || layout_.layRep_KoInCongHoc);
    addSignatures(foot, layout_, dateBelow ? gReport().names().CuoiBC : QString(), width_,
                  fits ? kTop : lines.top + 80, fits && !(text.isEmpty() && texts_.Ntext.isEmpty()));
  }
  foot.height = std::max(foot.height, lines.top);

  if (layout_.Rep_InSoTrang) addPageNumbers();
  if (layout_.layRep_InGio) addPrintTime();
}
