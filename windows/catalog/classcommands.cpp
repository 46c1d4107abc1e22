#include "windows/catalog/classcommands.h"

#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/session.h"
#include "windows/catalog/classlist.h"
#include "windows/catalog/classstudyplan.h"
#include "windows/catalog/groupmembers.h"
#include "windows/catalog/participationreport.h"
#include "windows/catalog/plannedlessons.h"
#include "windows/catalog/studygrouplist.h"
#include "windows/catalog/teacherunits.h"
#include "windows/shared/students/clipmoves.h"

namespace {

QString named(const QString& heading, const QStringList& lines) {
  return lines.isEmpty() ? QString()
                         : "\n\n" + heading + '\n' + lines.mid(0, kNamesShown).join('\n') +
                               (lines.size() > kNamesShown ? "\n..." : "");
}

void tellRegistered(const catalog::Enrolled& enrolled, const QString& group) {
  ShowInfoMsg(QString("Đã đăng ký %1 sinh viên vào nhóm: %2").arg(enrolled.members).arg(group) +
              named("Cũng đang học học phần này ở nhóm khác của cùng kế hoạch:", enrolled.alsoInOthers) +
              named("Điểm của những người sau không vào bảng điểm, vì kế hoạch của lớp không có học phần "
                    "này (nếu lớp học mã cũ, hãy đăng ký vào nhóm của mã cũ):",
                    enrolled.outsidePlans));
}

/// "nh_add" and "nh_lop" differ in whom they bring.
void registerIn(const TreeChoice& group,
                const std::function<catalog::Enrolled(const grades::StudiesAgain& decided)>& enrol) {
  catalog::Enrolled enrolled;
  if (grades::askWhoStudiesAgain([&](const grades::StudiesAgain& decided) { enrolled = enrol(decided); }))
    tellRegistered(enrolled, group.name);
}

void registerClipboard(const TreeChoice& group) {
  if (!allows(GetRight(catalog::kEnrolClipboard), Right::Edit)) return ShowNoRightMsg();
  const QStringList students = clippedStudents();
  if (students.isEmpty()) return ShowInfoMsg("Clipboard chưa có hồ sơ sinh viên.");
  if (AskYesNo(QString("Đăng ký %1 sinh viên trong Clipboard vào nhóm: %2 ?")
                   .arg(students.size())
                   .arg(group.name)))
    registerIn(group, [&](const grades::StudiesAgain& decided) {
      return catalog::Nhom_DangKy(group.code, students, decided);
    });
}

void registerClass(const TreeChoice& group) {
  if (!allows(GetRight(catalog::kEnrolClass), Right::Edit)) return ShowNoRightMsg();
  const TreeChoice node = currentChoice();
  if (node.kind != "lo") return ShowInfoMsg("Chọn một lớp trên cây tổ chức");
  if (AskYesNo(
          QString("Đăng ký sinh viên của lớp: %1 vào nhóm: %2 ?").arg(GetLopHPInfo(node.code), group.name)))
    registerIn(group, [&](const grades::StudiesAgain& decided) {
      return catalog::Nhom_DangKy_Lop(group.code, node.code, decided);
    });
}

}  // namespace

void catalog::addClassCommands(CommandRegistry& registry) {
  constexpr int kAll = Right::Edit | Right::Delete | Right::Print;
  const auto classList = [&](const QString& key, const QString& caption) {
    registry.add({.key = key,
                  .caption = caption,
                  .opens = Opens::Once,
                  .needs = Needs::Major,
                  .rights = kAll,
                  .icon = "class",
                  .window = [=](const TreeChoice& choice) { return new udeListLop(caption, key, choice); },
                  // The groups of applicants have other columns.
                  .variant = [](const TreeChoice& choice) { return choice.code.left(1); }});
  };
  classList("ql_loplist", "Danh sách lớp");
  classList("ql_loplistxt", "Danh sách khoá");
  registry.add({.key = "ql_kh",
                .caption = "Kế hoạch học tập thực tế của lớp",
                .opens = Opens::Once,
                .needs = Needs::Class,
                .rights = Right::Edit | Right::Print,
                .icon = "list",
                .window = [](const TreeChoice& choice) { return new udeHocBong(choice); }});
  registry.add({.key = "ql_baigiang",  // with the rights on the class's plan
                .caption = "Chi tiết học phần",
                .opens = Opens::NewEach,
                .needs = Needs::ClassOrMajor,
                .icon = "clock",
                .window = [](const TreeChoice& choice) { return new udeHocBongCT(choice); }});
  registry.add({.key = "udeGV",
                .caption = "Kế hoạch giảng dạy",
                .opens = Opens::Once,
                .icon = "calendar",
                .window = [](const TreeChoice&) { return new udeGV; }});

  registry.add({.key = "nh_tao",
                .caption = "Danh sách nhóm",
                .opens = Opens::Once,
                .rights = kAll,
                .icon = "users",
                .window = [](const TreeChoice&) { return new udeListLopHP; }});
  registry.add({.key = "nn_ht",
                .caption = "Quá trình học tập",
                .opens = Opens::NewEach,
                .needs = Needs::StudyGroup,
                .rights = Right::Edit | Right::Print,
                .icon = "users",
                .window = [](const TreeChoice& group) { return new Nhom_QuaTrinh(group); }});
  registry.add({.key = "nh_bc",
                .caption = "Báo cáo tham gia lớp học",
                .opens = Opens::Once,
                .needs = Needs::StudyGroup,
                .rights = Right::Edit | Right::Print,
                .icon = "chart",
                .window = [](const TreeChoice& group) { return new Nhom_TK(group); }});
  registry.add({.key = catalog::kEnrolClipboard,
                .caption = "Đăng ký hồ sơ trong Clipboard vào nhóm",
                .opens = Opens::Action,
                .needs = Needs::StudyGroup,
                .rights = Right::Edit,
                .icon = "paste",
                .action = registerClipboard});
  registry.add({.key = catalog::kEnrolClass,
                .caption = "Đăng ký sinh viên của lớp vào nhóm",
                .opens = Opens::Action,
                .needs = Needs::StudyGroup,
                .rights = Right::Edit,
                .icon = "class",
                .action = registerClass});
}
