#include "windows/attendance/commands.h"

#include "windows/attendance/absencerules.h"
#include "windows/attendance/attendancestatistics.h"
#include "windows/attendance/conduct/assessmentsheet.h"
#include "windows/attendance/conduct/conductentry.h"
#include "windows/attendance/conduct/conductsummary.h"
#include "windows/attendance/conduct/criteriaeditors.h"
#include "windows/attendance/conduct/onlinelocklist.h"
#include "windows/attendance/conduct/rankcounts.h"
#include "windows/attendance/daylocks.h"
#include "windows/attendance/rollcall.h"

namespace {

constexpr int kEditAndPrint = Right::Edit | Right::Print;

template <class Window>
QWidget* on(const TreeChoice& node) {
  return new Window(node);
}

void addAttendanceCommands(CommandRegistry& registry) {
  for (const auto& [key, needs] :
       {std::pair("ql_dd", Needs::ClassOrGroup), std::pair("nh_dd", Needs::StudyGroup)})
    registry.add({.key = key,
                  .caption = "Điểm danh",
                  .opens = Opens::NewEach,
                  .needs = needs,
                  .rights = kEditAndPrint,
                  .audience = Audience::Teachers,
                  .icon = "check",
                  .window = on<udeDiemdanh>});
  registry.add({.key = "ql_ddanh",
                .caption = "Khóa điểm danh theo ngày",
                .rights = kEditAndPrint,
                .audience = Audience::Teachers,
                .icon = "lock",
                .window = [](const TreeChoice&) { return new udeDiemDanh_lock; }});
  registry.add({.key = "bc_dd",
                .caption = "Thống kê điểm danh",
                .rights = kEditAndPrint,
                .icon = "chart",
                .window = on<udeDiemdanh_TK>});
  // Opened from the lists of classes, marks and eligibility.
  registry.add({.key = "QuydinhTietVang",
                .caption = "Quy định tiết vắng",
                .opens = Opens::Floating,
                .needs = Needs::Class,
                .audience = Audience::Teachers,
                .icon = "settings",
                .window = on<QuydinhTietVang>});
}

void addConductCommands(CommandRegistry& registry) {
  registry.add({.key = "ql_rl",
                .caption = "Điểm rèn luyện",
                .opens = Opens::NewEach,
                .needs = Needs::Class,
                .rights = kEditAndPrint | Right::Delete,
                .audience = Audience::Teachers,
                .icon = "mark",
                .window = on<RL_NhapDiem>});
  registry.add({.key = "rl_ct",
                .caption = "Phiếu đánh giá rèn luyện",
                .rights = kEditAndPrint,
                .audience = Audience::Teachers,
                .icon = "card",
                .window = on<RL_NhapDiemCT>});
  registry.add({.key = "rl_tonghop",
                .caption = "Tổng hợp điểm rèn luyện kỳ",
                .needs = Needs::Class,
                .rights = Right::Print,
                .icon = "list",
                .window = on<RL_NhapDiem_Sum>});
  registry.add({.key = "ql_thrl",
                .caption = "Tổng hợp điểm rèn luyện",
                .needs = Needs::Class,
                .rights = Right::Print,
                .icon = "users",
                .window = on<RL_Tonghop>});
  registry.add({.key = "rep_rl",
                .caption = "Thống kê điểm rèn luyện",
                .rights = Right::Print,
                .icon = "chart",
                .window = [](const TreeChoice&) { return new Rl_ThongKe; }});
  registry.add({.key = "rl_tc",
                .caption = "Thang điểm rèn luyện",
                .rights = Right::Edit,
                .icon = "settings",
                .window = on<RL_Thangdiem>});
  registry.add({.key = "rl_capnhat",
                .caption = "Nhập tiêu chí rèn luyện",
                .rights = Right::Edit,
                .icon = "edit",
                .window = on<RL_NhapTieuchi>});
  registry.add({.key = "rl_quantri",
                .caption = "Quản lý nhập điểm rèn luyện online",
                .rights = Right::Edit,
                .icon = "web",
                .window = on<RL_QuanlyNhapDiem>});
}

}  // namespace

void attendance::addCommands(CommandRegistry& registry) {
  addAttendanceCommands(registry);
  addConductCommands(registry);
}
