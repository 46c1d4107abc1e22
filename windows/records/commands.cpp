#include "windows/records/commands.h"

#include "rules/common/codes.h"
#include "windows/records/archivewindow.h"
#include "windows/records/bilinguallist.h"
#include "windows/records/classallocation.h"
#include "windows/records/groupmove.h"
#include "windows/records/internshipwindow.h"
#include "windows/records/prioritylist.h"
#include "windows/records/priorityreport.h"
#include "windows/records/recordwindow.h"
#include "windows/records/stafflist.h"
#include "windows/records/studentlist.h"

namespace {

template <class Window>
QWidget* make(const TreeChoice& choice) {
  return new Window(choice);
}

/// Applicants have a list of their own, where the admissions are there.
void openStudents(const TreeChoice& choice) {
  if (choice.kind != "nh" && isApplicant(choice.code) && CommandRegistry::instance().find("xt_hs"))
    return runCommand("xt_hs", choice);
  auto* list = new udeListHosoSV(choice);
  list->setObjectName("ql_sv");
  list->setWindowTitle(list->windowTitle() + " - " + choice.name);
  ShowChildForm(list);
}

}  // namespace

void records::addCommands(CommandRegistry& registry) {
  constexpr int kAll = Right::Edit | Right::Delete | Right::Print;
  registry.add({.key = "ql_sv",
                .caption = "Danh sách sinh viên",
                .opens = Opens::Action,
                .needs = Needs::ClassMajorOrGroup,
                .rights = kAll,
                .audience = Audience::Teachers,
                .icon = "class",
                .action = openStudents});
  registry.add({.key = "ql_song",
                .caption = "Danh sách song ngữ",
                .opens = Opens::NewEach,
                .needs = Needs::Class,
                .rights = Right::Edit | Right::Print,
                .icon = "web",
                .window = make<udeListHoso_SongNgu>});
  registry.add({.key = "ql_tt",
                .caption = "Quản lý thực tập",
                .rights = kAll,
                .icon = "unit",
                .window = make<TT_ThucTap>});
  registry.add({.key = "ql_luutru",
                .caption = "Danh sách lưu trữ",
                .rights = Right::Edit | Right::Print,
                .icon = "folder",
                .window = make<udeLuuTru>});
  registry.add({.key = "ql_uutien",
                .caption = "Danh sách chế độ ưu tiên",
                .rights = Right::Edit | Right::Print,
                .icon = "money",
                .window = make<UdeListUuTien>});
  registry.add({.key = "rep_uutien",
                .caption = "Danh sách diện ưu tiên",
                .opens = Opens::NewEach,
                .icon = "list",
                .window = make<udeUuTien>});
  registry.add({.key = "ql_canbo",
                .caption = "Danh sách giảng viên",
                .needs = Needs::Unit,
                .rights = kAll,
                .icon = "users",
                .window = make<udeListHosoGV>});
  // These are given by other windows.
  registry.add({.key = "udeHoso",
                .caption = "Hồ sơ cá nhân",
                .audience = Audience::Teachers,
                .icon = "user",
                .window = make<udeHoso>});
  registry.add({.key = "clip_chuyen",
                .caption = "Chuyển nhóm hồ sơ",
                .opens = Opens::Floating,
                .icon = "folder",
                .window = make<ChuyenNhom>});
  registry.add({.key = "udePhanLop",
                .caption = "Phân lớp tự động",
                .opens = Opens::Floating,
                .icon = "class",
                .window = make<udePhanLop>});
}
