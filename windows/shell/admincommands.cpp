#include "windows/shell/admincommands.h"

#include "rules/common/codes.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/session.h"
#include "windows/shell/accounts/accountdialog.h"
#include "windows/shell/accounts/accountlist.h"
#include "windows/shell/accounts/passworddialog.h"
#include "windows/shell/settings/fieldformats.h"
#include "windows/shell/settings/placelist.h"
#include "windows/shell/tools/audittrail.h"
#include "windows/shell/tools/backupdialog.h"
#include "windows/shell/tools/backuprequest.h"
#include "windows/shell/tools/mailwindow.h"

void shell::addAdminCommands(CommandRegistry& registry) {
  registry.add({.key = "sys_user",
                .caption = "Quản trị người dùng",
                .audience = Audience::Admin,
                .icon = "users",
                .window = [](const TreeChoice& choice) { return new sysGV(choice.code.left(kUnitCode)); }});
  registry.add({.key = "sysaccount",  // from the staff list, with a staff code
                .caption = "Tài khoản và quyền truy cập",
                .opens = Opens::Dialog,
                .audience = Audience::Admin,
                .icon = "key",
                .window = [](const TreeChoice& choice) { return new udeUserRight(choice.code); }});
  registry.add({.key = "sys_pass",
                .caption = "Đổi mật khẩu",
                .opens = Opens::Dialog,
                .audience = Audience::Everyone,
                .icon = "key",
                .window = [](const TreeChoice&) { return new sysPass; }});
  registry.add({.key = "sys_gs",
                .caption = "Giám sát tiến trình làm việc",
                .rights = Right::Delete | Right::Print,
                .icon = "eye",
                .window = [](const TreeChoice&) { return new udeGiamSat; }});
  registry.add({.key = "sys_format",
                .caption = "Định dạng hiển thị",
                .rights = Right::Edit | Right::Print,
                .icon = "list",
                .window = [](const TreeChoice&) { return new udeFormat; }});
  registry.add({.key = "sys_dp",
                .caption = "Hệ thống địa phương hành chính",
                .opens = Opens::Floating,
                .rights = Right::Edit | Right::Delete,
                .icon = "tree",
                .window = [](const TreeChoice&) { return new tmBrowseDP; }});
  registry.add({.key = "dbzip",
                .caption = "Sao lưu dữ liệu",
                .opens = Opens::Dialog,
                .rights = Right::Edit,
                .icon = "backup",
                .window = [](const TreeChoice&) { return new udeBkup; }});
  registry.add({.key = "help_bk",
                .caption = "Yêu cầu SERVER tạo Backup dữ liệu",
                .opens = Opens::Floating,
                .icon = "database",
                .window = [](const TreeChoice&) { return new udeBackup; }});
  registry.add({.key = "clip_email",  // to a comma list of students, or to those in the clipboard
                .caption = "Gửi Email",
                .opens = Opens::Anew,
                .rights = Right::Edit,
                .icon = "mail",
                .window = [](const TreeChoice& choice) {
                  return new GuiEmail(choice.kind == "sv" ? choice.code.split(',', Qt::SkipEmptyParts)
                                                          : clippedStudents());
                }});
}
