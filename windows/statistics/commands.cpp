#include "windows/statistics/commands.h"

#include "windows/statistics/classificationwindows.h"
#include "windows/statistics/organisationcounts.h"
#include "windows/statistics/promotionwindows.h"
#include "windows/statistics/recordcounts.h"
#include "windows/statistics/recordsearch.h"
#include "windows/statistics/summarywindow.h"

namespace {

template <class Window>
Command opening(const char* key, const char* caption, const char* icon, int rights = Right::Print) {
  return {
      .key = key, .caption = caption, .rights = rights, .icon = icon, .window = [](const TreeChoice& choice) {
        auto* window = new Window;
        window->choose(choice);
        return window;
      }};
}

}  // namespace

void statistics::addCommands(CommandRegistry& registry) {
  constexpr int kRecomputes = Right::Edit | Right::Print;
  registry.add(opening<udeThongke>(kSearchCommand, "Tìm kiếm và thống kê", "filter",
                                   Right::Edit | Right::Delete | Right::Print));
  registry.add(opening<udeTK_Hoso>("rep_tkeHS", "Thống kê hồ sơ", "users"));
  registry.add(opening<udeTK_HosoTC>("bc_th", "Thống kê tổng hợp (Tổ chức)", "unit"));
  registry.add(opening<BC_BaoCaoChung>("tsonline", "Báo cáo chung", "chart"));
  registry.add(opening<udeTK_NganhLop>("rep_nl", "Thống kê số lượng ngành - lớp", "tree"));
  registry.add(opening<udeRepKhaGioi>("rep_KhaGioi", "Thống kê sinh viên khá giỏi", "chart", kRecomputes));
  registry.add(opening<udeDSKhaGioi>("rep_kg", "Danh sách học lực", "list", kRecomputes));
  registry.add(opening<udeRepLenLop>("rep_LenLop", "Thống kê sinh viên lên lớp, lưu ban", "chart"));
  registry.add(opening<udeXetLLop>("ql_llop", "Xét lên lớp lưu ban", "up"));
}
