// Notices and admission letters on the templates that the school writes.

#include <QRegularExpression>

#include "reportlib/certificates/certificate.h"
#include "reportlib/core/kit/tables.h"
#include "reportlib/core/lines.h"
#include "reportlib/core/students.h"
#include "rules/admissions/noticelayout.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/fees.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/texts/codelist.h"

using namespace admissions;
using namespace report;

namespace certificates {
namespace {

constexpr int kLeft = 225, kExtraLeft = 100, kSignerLeft = 5130, kRoomToSign = 800;
const QString kFeeTag = QStringLiteral("<<HPHK");

Control formatted(Control look, const std::optional<LineFormat>& format) {
  if (!format) return look;
  look.font = {.size = std::clamp(format->size, 4.0, 72.0), .bold = format->bold, .italic = format->italic};
  if (format->align == LineFormat::Align::Left) look.align = Align::Left;
  if (format->align == LineFormat::Align::Centre) look.align = Align::Centre;
  if (format->align == LineFormat::Align::Right) look.align = Align::Right;
  return look;
}

PageSetup paperOf(const NoticeLayout& layout) {
  const bool upright = layout.paper == NoticePaper::A4 || layout.paper == NoticePaper::TwoOnA4;
  return {.paper = upright || layout.paper == NoticePaper::A4Landscape ? Paper::A4 : Paper::A5,
          .landscape = !upright,
          .left = 850,
          .top = std::clamp(layout.page.topMargin, 0, 5000),
          .right = 400,
          .bottom = 0};
}

/// What all notices of a run share.
struct Design {
  const NoticeLayout layout;
  const PageSetup page = paperOf(layout);
  const int width = page.size().width() - 1400;
  const kit::Stationery stationery = {};
  /// The template asks for it, whether or not the school's other papers bear it.
  const QImage logo =
      layout.page.withLogo ? loadPicture(GetSettingDbIni("Option", "LogoTruong", {}, Scope::User)) : QImage();
};

/// One person's notice, in blocks between which a page may end.
class Notice {
 public:
  Notice(const Design& design, const sql::Row& person)
      : design_(design), layout_(design.layout), person_(person), code_(person.text("mahs").trimmed()) {
    InTenTruong();
    addLines(NoticePlace::Title, {.font = {.size = 16, .bold = true}, .align = Align::Centre});
    for (const int subject : {NoticePlace::Subject1, NoticePlace::Subject2})
      addLines(subject, {.font = kPlain, .align = Align::Centre});
    blocks_.back().height += 200;
    InThongTinSV();
    for (int number = NoticePlace::FirstBody; number <= NoticePlace::LastBody; ++number) addLines(number);
    addSigner();
    for (int number = NoticePlace::FirstExtra; number <= NoticePlace::LastExtra; ++number)
      addLines(number, {.font = kPlain}, kExtraLeft);
  }

  int height() const {
    int sum = 0;
    for (const kit::Block& block : blocks_) sum += block.height;
    return sum;
  }

  void moveTo(kit::Sheet& sheet) {
    Form form(sheet, 0, design_.width);
    form.picture(layout_.page.logo.translated(0, sheet.top), design_.logo, false);
    if (layout_.page.withFrame) form.frame(layout_.page.frame.translated(0, sheet.top));
    for (kit::Block& block : blocks_) sheet.add(std::move(block));
  }

 private:
  /// The line's parts, between its "|", with the person's data in them.
  QList<Control> partsOf(int number, const Control& look) const {
    const NoticeLine& line = layout_.line(number);
    QList<Control> parts;
    if (line.text.isEmpty()) return parts;
    for (const QString& text : onLines(line.text).split(u'\n')) {
      Control& part = parts.emplaceBack(formatted(look, line.format));
      ApplyFontSpec(text, part);
      part.text = ReplaceStudentTags(part.text, person_);
    }
    return parts;
  }

  int spacing() const { return std::clamp(layout_.page.lineSpacing, 0, 2000); }

  void addLines(int number, const Control& look = {.font = kPlain}, int left = kLeft) {
    for (const Control& part : partsOf(number, look)) {
      if (part.text.contains(kFeeTag))
        InBangHocPhi(part.text);
      else
        Lines(blocks_.emplace_back(), left, design_.width - left).add(part, part.text, spacing());
    }
  }

  void InTenTruong() {
    constexpr int kMotto = 4900;
    Letterhead head = design_.stationery.letterhead;
    head.letterWidth = kShortPaperLetters;
    head.logo.clear();  // it has a place of its own
    head.colour = Qt::black;
    for (const Control& part : partsOf(NoticePlace::Number, head.number)) {
      const QString above = head.number.text;
      head.number = part;
      if (!above.isEmpty()) head.number.text.prepend(above + u'\n');
    }
    head.school = !layout_.page.withoutSchool;
    if (!head.school) head.placeAndDate.clear();
    kit::Block lines;
    addLetterhead(lines, head, head.school ? design_.width : kMotto);
    kit::place(blocks_.emplace_back(), std::move(lines), head.school ? 0 : (design_.width - kMotto) / 2, 0);
    blocks_.back().height += 200;
  }

  void InThongTinSV() {
    const QList<Control> caption = partsOf(NoticePlace::Addressee, {.font = kPlain});
    QStringList addressee;
    for (const Control& part : caption) addressee << part.text;
    const Font font = caption.isEmpty() ? kPlain : caption.first().font;
    Entry name{kLeft,
               addressee.isEmpty() ? " " : addressee.join(u'\n'),
               2835,
               person_.text("Hoten"),
               {.size = font.size, .bold = true},
               font};
    const auto details =
        layout_.model == NoticeModel::Training
            ? QStringList{"Mã:",  GetMaSVFromRs(person_),    "Ngành đào tạo:", GetTenNganh(code_),
                          "Lớp:", GetThongTinLop(code_).name}
            : QStringList{"Nam/nữ:",    person_.flag("GioiTinh") ? "Nam" : "Nữ",
                          "Ngày sinh:", person_.text("ngaySinh"),
                          "Nơi sinh:",  GetTenDiaPhuong(person_.text("NoiSinh").trimmed())};
    for (const QList<Entry>& entries :
         {QList<Entry>{name, {6840, details[0], 7840, details[1]}},
          {{kLeft, details[2], 2835, details[3]}, {6840, details[4], 7840, details[5]}}})
      blocks_.emplace_back(rowOf(entries, design_.width)).height += spacing();
    blocks_.back().height += 90;
  }

  /// "<<HPHK12016.2>>": from term 1 of the school year 2016-2017 on, two terms.
  void InBangHocPhi(const QString& tag) {
    static const QRegularExpression form(kFeeTag + R"((\d)(\d{4}).(\d))");
    const QRegularExpressionMatch asked = form.match(tag);
    const int first = GetHocKyLop(asked.captured(2) + asked.captured(1), code_);
    kit::Rows rows;
    // Term 0 would be the whole course; here it means that the student did not study then.
    for (int term = first; first > 0 && term < first + std::min(asked.captured(3).toInt(), 2); ++term) {
      const double fee = GetHocPhi(code_, term), spared = GetMienGiam(code_, term),
                   paid = SumDaNopHocPhi(code_, term);
      rows.append(
          {{QString("%1 : %2").arg(GetNamHocTuHocKy(term, code_).term).arg(GetNamHocFromMaLop(code_, term)),
            moneyText(fee), moneyText(spared), moneyText(fee - spared), moneyText(paid),
            moneyText(fee - spared - paid)}});
    }
    if (rows.isEmpty()) return;
    kit::Table table{
        .left = 405, .headingHeight = 290, .rowHeight = 270, .between = Line::Solid, .shaded = false};
    for (const char* caption : {"Học kỳ", "Học phí", "Miễn giảm", "Phải nộp", "Đã nộp", "Còn lại"})
      table.columns.append({caption, 1530});
    kit::place(blocks_.emplace_back(), kit::tableBlock(table, rows), 0, 30);
    blocks_.back().height += 70;
  }

  void addSigner() {
    kit::Block& block = blocks_.emplace_back();
    Lines signer(block, kSignerLeft, design_.width - kSignerLeft, 60), note(block, 45, kSignerLeft - 135, 60);
    bool roomLeft = false;  // by empty lines of the school's own
    for (const int number : {NoticePlace::SignerTitle, NoticePlace::SignerDeputy, NoticePlace::SignerName}) {
      const QList<Control> parts = partsOf(number, {.font = kBold, .align = Align::Centre});
      roomLeft |=
          std::ranges::any_of(parts, [](const Control& part) { return part.text.trimmed().isEmpty(); });
      if (number == NoticePlace::SignerName && !roomLeft && signer.top > 60)
        block.height = signer.top += kRoomToSign;
      for (const Control& part : parts) signer.add(part, part.text);
    }
    for (const Control& part : partsOf(NoticePlace::Note, {.font = kSmall})) note.add(part, part.text);
    block.height += 90;
  }

  const Design& design_;
  const NoticeLayout& layout_;
  const sql::Row person_;
  const QString code_;
  std::deque<kit::Block> blocks_;
};

/// Goes where a further notice of this height begins.
void makeWay(kit::Sheet& sheet, const Design& design, int height) {
  switch (design.layout.paper) {
    case NoticePaper::A4Landscape:
    case NoticePaper::A4:
    case NoticePaper::A5Landscape:
      return sheet.nextPaper();
    case NoticePaper::TwoOnA4: {
      // Cut along the line, both halves look alike.
      const int middle = design.page.size().height() / 2, cut = middle - design.page.top;
      if (sheet.top > cut || middle + height > sheet.height()) return sheet.nextPaper();
      sheet.page().add({.kind = Kind::Line,
                        .left = 180,
                        .top = cut,
                        .width = 9990,
                        .height = 0,
                        .borders = {.top = Line::Dotted}});
      sheet.top = middle;
      return;
    }
    default:
      sheet.top += 300;
      if (height > sheet.room()) sheet.nextPaper();
  }
}

Printout rptThongbao(const QString& VstrCode, const NoticeLayout& layout) {
  const Design design{layout};
  const QStringList codes = codesOf(VstrCode);
  const StudentRecords records(codes);
  const QString title = firstLine(design.layout.line(NoticePlace::Title).text);
  Printout printout =
      kit::printSheet(design.page, title.isEmpty() ? "Thông báo" : title, [&](kit::Sheet& sheet) {
        for (const QString& code : codes) {
          const std::optional<sql::Row> person = records.find(code);
          if (!person) continue;
          Notice notice(design, *person);
          if (sheet.top > 0) makeWay(sheet, design, notice.height());
          notice.moveTo(sheet);
        }
      });
  printout.remarks = records.missing(codes);
  return printout;
}

Printout lettersOfAdmission(const QString& applicants, const NoticeLayout& layout) {
  return printFor(Purpose::Admission, applicants,
                  [&](const QString& codes) { return rptThongbao(codes, layout); });
}

const bool built = gReport().InThongbao.isMadeBy([](QString VstrCode, QString maThongBao) {
  const NoticeLayout layout = loadNoticeLayout(maThongBao);
  return isLetterOfAdmission(layout.id) ? lettersOfAdmission(VstrCode, layout)
                                        : rptThongbao(VstrCode, layout);
}) && gReport().InGiayBaoTrungTuyen.isMadeBy([](QString maHS, QString mathe, bool KhongView) {
  Printout letters = lettersOfAdmission(maHS, loadNoticeLayout(mathe));
  if (KhongView && letters.document.pageCount() > 0) printAtOnce(letters.document);
  return letters;
});

}  // namespace
}  // namespace certificates
