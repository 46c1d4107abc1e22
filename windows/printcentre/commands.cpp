#include "windows/printcentre/commands.h"

#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "widgets/dialogs.h"
#include "windows/printcentre/printcentre.h"
#include "windows/printcentre/storedlistwindow.h"
#include "windows/printcentre/userreports/reportlist.h"

namespace printcentre {
namespace {

using statistics::ListKind;

/// The one window of the print centre; the other commands tell it whom to print for.
constexpr char kCentre[] = "rep_rpt";

void printForClass(TreeChoice choice) {
  choice.kind = udeListReport::kClassToPrint;
  runCommand(kCentre, choice);
}

QStringList clipboard() {
  const QStringList students = clippedStudents();
  if (students.isEmpty()) throw Refusal("Clipboard chưa có sinh viên nào.");
  return students;
}

void storeClipboard(const TreeChoice&) {
  requireRight(commandOf(ListKind::Students), Right::Edit);
  const QStringList students = clipboard();
  const QString title = ui::dialogs().input(gAppName, "Tên báo cáo", {}).value_or(QString());
  if (!title.trimmed().isEmpty()) statistics::storeStudents(title, students);
}

}  // namespace

void addCommands(CommandRegistry& registry) {
  registry.add({.key = kPrintCommand,
                .caption = "Danh sách mẫu biểu",
                .opens = Opens::Action,
                .needs = Needs::Class,
                .rights = Right::Edit,
                .audience = Audience::Teachers,
                .icon = "print",
                .action = printForClass});
  registry.add({.key = kCentre,
                .caption = "Mẫu biểu đang chọn",
                .opens = Opens::Floating,
                .audience = Audience::Teachers,
                .icon = "list",
                .window = [](const TreeChoice& choice) { return new udeListReport(choice); }});
  registry.add({.key = "clip_in",
                .caption = "In Mẫu biểu",
                .opens = Opens::Action,
                .audience = Audience::Teachers,
                .icon = "print",
                .action = [](const TreeChoice&) { runCommand(kCentre, {.students = clipboard()}); }});
  registry.add({.key = kUserReports,
                .caption = "Danh mục báo cáo",
                .rights = Right::Edit | Right::Delete | Right::Print,
                .icon = "folder",
                .window = [](const TreeChoice&) { return new udeListBaoCao; }});
  registry.add({.key = commandOf(ListKind::Students),
                .caption = "Lưu danh sách Clipboard",
                .opens = Opens::Action,
                .rights = Right::Edit,
                .icon = "save",
                .action = storeClipboard});
  registry.add({.key = "clip_mo",
                .caption = "Danh sách lưu trữ tạm thời",
                .opens = Opens::Anew,
                .icon = "folder",
                .window = [](const TreeChoice& choice) {
                  return new udeBaoCao1(choice.kind == statistics::kSearchCommand ? ListKind::Search
                                                                                  : ListKind::Students);
                }});
}

}  // namespace printcentre
