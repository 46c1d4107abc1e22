#include "windows/admissions/commands.h"

#include "rules/admissions/packages.h"
#include "rules/common/codes.h"
#include "windows/admissions/countwindow.h"
#include "windows/admissions/intakelist.h"
#include "windows/admissions/noticewindow.h"
#include "windows/admissions/packagelist.h"
#include "windows/admissions/registrationlist.h"
#include "windows/admissions/selectionlist.h"

namespace admissions {
namespace {

/// Students have a list of their own.
void openApplicants(const TreeChoice& choice) {
  if (!isApplicant(choice.code)) return runCommand("ql_sv", choice);
  auto* list = new udeListHoSoSV_DK(choice);
  list->setObjectName(kRegistrationCommand);
  list->setWindowTitle(list->windowTitle() + " - " + choice.name);
  ShowChildForm(list);
}

}  // namespace

void addCommands(CommandRegistry& registry) {
  registry.add({.key = kRegistrationCommand,
                .caption = "Danh sách đăng ký",
                .opens = Opens::Action,
                .needs = Needs::ClassOrMajor,
                .rights = Right::Edit | Right::Delete | Right::Print,
                .icon = "users",
                .action = openApplicants});
  registry.add({.key = kSelectionCommand,
                .caption = "Danh sách xét tuyển",
                .opens = Opens::NewEach,
                .needs = Needs::ApplicantGroup,
                .rights = Right::Edit | Right::Print,
                .icon = "check",
                .window = [](const TreeChoice& group) { return new udeListHoSoSV_XT(group); }});
  registry.add({.key = "ts_tinh",
                .caption = "Thống kê %",
                .rights = Right::Print,
                .icon = "chart",
                .window = [](const TreeChoice&) { return new ts_Tke_SoLuong; }});
  registry.add({.key = "ts_tk",
                .caption = "Thống kê hồ sơ tuyển sinh",
                .rights = Right::Print,
                .icon = "list",
                .window = [](const TreeChoice&) { return new ts_Tke; }});
  registry.add({.key = kPackagesCommand,
                .caption = "Kế hoạch tuyển sinh",
                .opens = Opens::Floating,
                .rights = Right::Edit | Right::Delete | Right::Print,
                .icon = "calendar",
                .window = [](const TreeChoice&) { return new TS_goiHSo; }});
  registry.add({.key = kNoticeCommand,
                .caption = "Tuỳ biến in thông báo",
                .opens = Opens::Floating,
                .rights = Right::Edit | Right::Delete | Right::Print,
                .icon = "mail",
                .window = [](const TreeChoice& choice) { return new udeGiaybao(choice); }});
  registry.add({.key = "clip_tb",
                .caption = "Tuỳ biến in thông báo",
                .opens = Opens::Action,
                .icon = "bell",
                .action = [](const TreeChoice&) { runCommand(kNoticeCommand, {}); }});
}

}  // namespace admissions
