#include "reportlib/books/cover.h"

#include "reportlib/core/clsreport.h"
#include "reportlib/core/lines.h"
#include "rules/common/settings.h"

using namespace report;

namespace books {

kit::Block Cover::block() const {
  constexpr int kInset = 300;
  const int width = size.width() - 2 * kInset;
  const auto write = [&](kit::Block& block, const QString& text, Font font, int gap = 40) {
    kit::addText(block, text, {.width = width, .font = font, .align = Align::Centre}, gap);
  };
  const auto list = [&](kit::Block& block, const QList<kit::Particular>& lines) {
    const int left = std::max(200, (width - 7400) / 2);
    for (kit::Particular line : lines) {
      const int next = block.height + lineHeight;
      line.bold = true;
      kit::addParticulars(block, {{line}}, {{left, left + 2400}}, kit::Colon::AfterCaption, width, 13);
      block.height = std::max(block.height, next);
    }
  };

  Form upper(width, lineHeight);
  if (motto) {
    write(upper, "CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", {.size = 12, .bold = true});
    write(upper, "Độc lập - Tự do - Hạnh phúc", {.size = 13, .bold = true});
    upper.add(
        {.kind = Kind::Line, .left = width / 2 - 1200, .top = upper.height, .width = 2400, .height = 0});
    upper.height += 300;
  }
  const PaperNames& names = gReport().names();
  const bool address = !contacts.isEmpty();  // which then stands below
  write(upper, onLines((address ? names.DonViCapTren : names.upperLine()).toUpper()), {.size = 12});
  write(upper, onLines((address ? names.DonVi : names.lowerLine()).toUpper()), {.size = 13, .bold = true});
  for (const QString& line : contacts) write(upper, line, {.size = 10.5}, 20);
  upper.height = std::max(upper.height + 300, size.height() * 28 / 100);
  write(upper, onLines(title), {.size = titleSize, .bold = true}, size.height() / 18);
  list(upper, about);

  Form lower(width, lineHeight);
  list(lower, people);
  if (!signatures.isEmpty()) lower.signatures(signatures);
  write(lower, lastLine, {.size = 13, .bold = true});

  kit::Block cover;
  const int foot = std::max(kInset + upper.height, size.height() - 2 * kInset - lower.height);
  kit::place(cover, std::move(upper), kInset, kInset);
  kit::place(cover, std::move(lower), kInset, foot);
  cover.height = std::max(cover.height, size.height());
  cover.add({.kind = Kind::Rectangle,
             .width = size.width(),
             .height = cover.height,
             .borders = {.top = Line::Thick}});
  return cover;
}

Contacts::Contacts() {
  const StoredSettings stored({"qeldiachi", "qeldienthoai", "nickHT", "webtruong"});
  address = stored.value("qeldiachi");
  phone = stored.value("qeldienthoai");
  email = stored.value("nickHT");
  web = stored.value("webtruong");
}

}  // namespace books
