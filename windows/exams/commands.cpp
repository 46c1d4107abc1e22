#include "windows/exams/commands.h"

#include "rules/exams/guards.h"
#include "windows/exams/examlists.h"
#include "windows/exams/examplanwindow.h"
#include "windows/exams/listdesigner.h"
#include "windows/exams/register/commands.h"
#include "windows/exams/roomallocation.h"
#include "windows/exams/roommarksheet.h"

namespace {

template <class Window>
QWidget* open(const TreeChoice&) {
  return new Window;
}

constexpr int kEditing = Right::Edit | Right::Print, kDeleting = kEditing | Right::Delete;

// clang-format off
constexpr struct {
  const char *key, *caption, *icon;
  Opens opens;
  int rights;
  QWidget* (*window)(const TreeChoice&);
} kCommands[] = {
    {exams::kPlanCommand,      "Kế hoạch thi",             "calendar", Opens::Once,     kEditing,  open<udeKehoach_thi>},
    {exams::kRoomsCommand,     "Xếp danh sách phòng thi",  "room",     Opens::Once,     kDeleting, open<QL_udePhongThi>},
    {exams::kListsCommand,     "Quản lý danh sách thi",    "exam",     Opens::Once,     kEditing,  open<QL_DSThi>},
    {exams::kTemplatesCommand, "Tạo danh sách thi",        "edit",     Opens::Floating, kDeleting, open<QL_udeTaoDanhSach>},
    {grades::kExamRoomCommand, "Nhập điểm theo phòng thi", "mark",     Opens::Once,     kEditing,  open<udeDiemNhapPhongThi>},
};
// clang-format on

}  // namespace

void exams::addCommands(CommandRegistry& registry) {
  for (const auto& [key, caption, icon, opens, rights, window] : kCommands)
    registry.add(
        {.key = key, .caption = caption, .opens = opens, .rights = rights, .icon = icon, .window = window});
  addRegisterCommands(registry);
}
