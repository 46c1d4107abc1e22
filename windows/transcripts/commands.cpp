#include "windows/transcripts/commands.h"

#include "rules/common/messages.h"
#include "windows/transcripts/allmarks.h"
#include "windows/transcripts/bestmarks.h"
#include "windows/transcripts/marktranscript.h"
#include "windows/transcripts/yearresults.h"

namespace {

using transcripts::Sheet;

bool by22(const TreeChoice& choice, Sheet sheet) {
  return transcripts::sheetRegulation(choice.code, sheet).by22();
}

template <class Older, class Of22, Sheet sheet>
QWidget* byRegulation(const TreeChoice& choice) {
  return by22(choice, sheet) ? new Of22(choice.code) : new Older(choice.code);
}

/// Has a window for two regulations only, and each of them once.
QString yearlyVariant(const TreeChoice& choice) {
  if (!udeBangDiemToanKhoa_Nam::serves(choice.code)) throw Refusal("Không áp dụng cho lớp này.");
  return by22(choice, Sheet::Yearly) ? "22" : "";
}

}  // namespace

void transcripts::addCommands(CommandRegistry& registry) {
  registry.add({.key = "ql_bdiem",
                .caption = "Bảng điểm",
                .opens = Opens::NewEach,
                .needs = Needs::Class,
                .rights = Right::Edit | Right::Print,
                .audience = Audience::Teachers,
                .icon = "mark",
                .window = byRegulation<udeBangDiemToanKhoa, udeBangDiemToanKhoa_22, Sheet::Transcript>});
  registry.add({.key = "ql_bdiemHL",
                .caption = "Bảng điểm học lại",
                .opens = Opens::NewEach,
                .needs = Needs::Class,
                .rights = Right::Edit | Right::Print,
                .audience = Audience::Teachers,
                .icon = "swap",
                .window = byRegulation<udeBangDiemToanKhoa_HL, udeBangDiemToanKhoa_HL22, Sheet::Restudy>});
  registry.add({.key = "ql_nam",
                .caption = "Kết quả học tập (Năm, Khóa)",
                .opens = Opens::Once,
                .needs = Needs::Class,
                .rights = Right::Edit | Right::Print,
                .icon = "chart",
                .window = byRegulation<udeBangDiemToanKhoa_Nam, udeBangDiemToanKhoa_Nam22, Sheet::Yearly>,
                .variant = yearlyVariant});
  registry.add({.key = "ql_chitiet",
                .caption = "Chi tiết điểm",
                .opens = Opens::NewEach,
                .needs = Needs::Class,
                .rights = Right::Edit | Right::Print,
                .icon = "list",
                .window = [](const TreeChoice& choice) { return new udeDiemtatCa(choice.code); }});
  registry.add({.key = "ql_chitietmax",
                .caption = "Bảng điểm tổng hợp chi tiết",
                .opens = Opens::NewEach,
                .needs = Needs::Class,
                .rights = Right::Edit | Right::Print,
                .icon = "excel",
                .window = [](const TreeChoice& choice) { return new udeDiemtatCaMax(choice.code); }});
}
