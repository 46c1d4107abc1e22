#include "windows/exams/register/commands.h"

#include "windows/exams/register/eligibilitylist.h"
#include "windows/exams/register/registereditor.h"
#include "windows/exams/register/registerstatistics.h"
#include "windows/exams/register/retakewindow.h"

void exams::addRegisterCommands(CommandRegistry& registry) {
  constexpr int kAll = Right::Edit | Right::Delete | Right::Print;
  registry.add({.key = "ql_dk",
                .caption = "Xét điều kiện dự thi học phần",
                .opens = Opens::NewEach,
                .needs = Needs::Class,
                .rights = Right::Edit | Right::Print,
                .icon = "check",
                .window = [](const TreeChoice& theClass) { return new ude_DKDT(theClass); }});
  registry.add({.key = "ql_cam",
                .caption = "Quá trình học tập (Miễn,cấm thi, Vắng...)",
                .needs = Needs::Class,
                .rights = kAll,
                .audience = Audience::Teachers,
                .icon = "edit",
                .window = [](const TreeChoice& theClass) { return new udeCamThi(theClass); }});
  registry.add({.key = "bc_vang",
                .caption = "Thống kê tiết vắng",
                .rights = Right::Print,
                .icon = "clock",
                .window = [](const TreeChoice& node) { return new udeCamThi_TK(node); }});
  registry.add({.key = "ql_tl",
                .caption = "Danh sách Thi lại - Học lại",
                .opens = Opens::NewEach,
                .needs = Needs::UnitOrGroup,
                .rights = kAll,
                .icon = "swap",
                .window = [](const TreeChoice& node) { return new udeDiem_ThiLai(node); }});
  // With the rights of "ql_tl".
  registry.add({.key = "nh_thilai",
                .caption = "Danh sách Thi lại - Học lại",
                .opens = Opens::NewEach,
                .needs = Needs::StudyGroup,
                .icon = "swap",
                .window = [](const TreeChoice& group) { return new udeDiem_ThiLai(group); }});
  registry.add({.key = "tk_tlai",
                .caption = "Thống kê số lượng thi lại, học lại",
                .rights = Right::Print,
                .icon = "chart",
                .window = [](const TreeChoice& node) { return new udeTK_ThiHocLai(node); }});
}
