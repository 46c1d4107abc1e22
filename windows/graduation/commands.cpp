#include "windows/graduation/commands.h"

#include "windows/graduation/blankdesigner.h"
#include "windows/graduation/recognitionwindow.h"
#include "windows/graduation/registerbook.h"
#include "windows/graduation/registerwindow.h"

void graduation::addCommands(CommandRegistry& registry) {
  constexpr int kAll = Right::Edit | Right::Delete | Right::Print;
  registry.add({.key = kRecognition,
                .caption = "Danh sách tốt nghiệp",
                .rights = Right::Edit | Right::Print,
                .icon = "check",
                .window = [](const TreeChoice& node) { return new TN_udeCongNhanTN(node); }});
  registry.add({.key = kRegister,
                .caption = "Danh sách cấp bằng tốt nghiệp",
                .rights = kAll,
                .icon = "diploma",
                .window = [](const TreeChoice& node) { return new TN_udeVanBang(node); }});
  registry.add({.key = kRegisterBook,
                .caption = "Thống kê văn bằng - chứng chỉ",
                .rights = Right::Print,
                .icon = "chart",
                .window = [](const TreeChoice&) { return new TN_TKVanbang; }});
  registry.add({.key = kBlankDesigner,
                .caption = "Thiết kế Mẫu in",
                .opens = Opens::Floating,
                .rights = kAll,
                .icon = "picture",
                .window = [](const TreeChoice&) { return new TN_ThietKePhoi; }});
}
