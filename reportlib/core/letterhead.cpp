#include "reportlib/core/letterhead.h"

#include "report/report.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/lines.h"

using namespace report;

namespace {

constexpr int kMotto = 4900;  // the national title in one line
constexpr int kLogo = 850;
constexpr int kGap = 150;  // between the blocks

constexpr Font kPlain{.size = 11}, kBoldFont{.size = 11, .bold = true}, kMottoFont{.size = 12, .bold = true},
    kDate{.size = 11, .italic = true};

/// A short line under a block, in its middle.
void underline(Section& section, Lines& lines, int left, int width, int length) {
  section.add({.kind = Kind::Line,
               .left = left + (width - length) / 2,
               .top = lines.top + 30,
               .width = length,
               .height = 0});
  lines.top += 90;
}

int addSchool(Section& section, const Letterhead& head, int room) {
  int left = 0;
  if (const QImage logo = loadPicture(head.logo); !logo.isNull()) {
    section.add({.kind = Kind::Picture, .width = kLogo, .height = kLogo, .picture = logo, .stretch = false});
    left = kLogo + kGap;
  }
  const double asked = head.letterWidth * double(std::max(head.upper.size(), head.lower.size()));
  const int widest = std::max(room - left, 1000);
  const int width = int(std::clamp<double>(asked, std::min(2500, widest), widest));
  Lines lines(section, left, width);
  lines.addAll({.font = kPlain, .align = Align::Centre, .colour = head.colour}, head.upper.toUpper());
  lines.addAll({.font = kBoldFont, .align = Align::Centre, .colour = head.colour}, head.lower.toUpper());
  if (!head.upper.isEmpty() || !head.lower.isEmpty()) underline(section, lines, left, width, width / 3);
  if (!head.number.text.isEmpty()) {
    lines.top += 60;
    lines.addAll(head.number, head.number.text);
  }
  return left ? std::max(lines.top, kLogo) : lines.top;
}

int addMotto(Section& section, int left, int width, const Letterhead& head) {
  Lines lines(section, left, width);
  lines.add({.font = kBoldFont, .align = Align::Centre, .colour = head.colour},
            head.english ? "SOCIALIST REPUBLIC OF VIETNAM" : "CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM");
  lines.add({.font = kMottoFont, .align = Align::Centre, .colour = head.colour},
            head.english ? "Independence Freedom Happiness" : "Độc lập - Tự do - Hạnh phúc");
  underline(section, lines, left, width, 2100);
  return lines.top;
}

}  // namespace

Letterhead::Letterhead(const ReportSettings& settings)
    : upper(gReport().names().upperLine()),
      lower(gReport().names().lowerLine()),
      placeAndDate(gReport().names().CuoiBC),
      logo(settings.LogoTruong),
      letterWidth(settings.KhoanCachTenTruong) {}

int addLetterhead(Section& section, const Letterhead& head, int width) {
  const int right = std::min(kMotto, width), left = width - right;
  int height = 0;
  if (head.school) height = addSchool(section, head, head.motto ? left - kGap : width);
  if (head.motto) {
    const int foot = addMotto(section, left, right, head);
    height = std::max(height, foot);
    if (!head.placeAndDate.isEmpty()) {
      Lines date(section, left, right, foot + 60);
      date.add({.font = kDate, .align = Align::Centre}, head.placeAndDate);
      height = std::max(height, date.top);
    }
  }
  section.height = std::max(section.height, height);
  return height;
}
