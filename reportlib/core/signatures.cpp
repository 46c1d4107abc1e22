#include "reportlib/core/signatures.h"

#include "reportlib/core/lines.h"

using namespace report;

namespace {

constexpr Font kTitle{.size = 11, .bold = true}, kHint{.size = 10, .italic = true};
constexpr int kLeastRoom = 700;  // to sign in, whatever the gap says

QList<const SignatureBlock*> shownBlocks(const ReportTemplate& layout) {
  QList<const SignatureBlock*> shown;
  for (const SignatureBlock* block :
       {&layout.Rep_NguoiLap, &layout.Rep_TruongPhong, &layout.Rep_TruongKhoa, &layout.Rep_Giamdoc})
    if (block->shown) shown << block;
  return shown;
}

}  // namespace

int widthBesideSignatures(const ReportTemplate& layout, int width) {
  const auto count = shownBlocks(layout).size();
  return count == 0 ? width : count == 1 ? width / 2 : count == 2 ? width / 3 : 0;
}

int addSignatures(Section& section, const ReportTemplate& layout, const QString& placeAndDate, int width,
                  int top, bool besideText) {
  const QList<const SignatureBlock*> blocks = shownBlocks(layout);
  if (blocks.isEmpty()) return top;
  const int count = int(blocks.size());
  const int free = count == 1 ? width / 2 : besideText ? widthBesideSignatures(layout, width) : 0;
  const int each = (width - free) / count;

  if (!placeAndDate.isEmpty()) {
    const int room = std::max(each, width / 3);
    Lines date(section, width - each + (each - room) / 2 - std::max(0, (room - each) / 2), room, top);
    date.add({.font = layout.Font_CuoiBC, .align = Align::Centre}, placeAndDate, 40);
    top = date.top;
  }
  double highest = 0;
  for (const SignatureBlock* block : blocks) highest = std::max(highest, block->raised);

  int foot = top;
  for (int i = 0; i < count; ++i) {
    const SignatureBlock& block = *blocks[i];
    const bool isPrincipal = &block == &layout.Rep_Giamdoc;
    const int begin = top + millimetres(highest);
    Lines lines(section, free + i * each, each, begin - millimetres(block.raised));
    lines.addAll({.font = kTitle, .align = Align::Centre}, block.title);
    if (isPrincipal) lines.addAll({.font = kTitle, .align = Align::Centre}, layout.Rep_Kythay);
    if (layout.layRep_KyHoTen && !(isPrincipal && !layout.Rep_Kythay.isEmpty()))
      lines.add({.font = kHint, .align = Align::Centre}, "(Ký, ghi rõ họ tên)");
    lines.top = std::max(begin + millimetres(block.gap), lines.top + kLeastRoom);
    lines.addAll({.font = kTitle, .align = Align::Centre}, block.name);
    foot = std::max(foot, lines.top);
  }
  section.height = std::max(section.height, foot);
  return foot;
}
