#include "program/catalog/classcommands.h"

#include "program/catalog/udehocbong.h"
#include "program/catalog/udelistlop.h"

void catalog::addClassCommands(CommandRegistry& registry) {
  constexpr int kAll = Right::Edit | Right::Delete | Right::Print;
  const auto classList = [&](const QString& key, const QString& caption) {
    registry.add({.key = key,
                  .caption = caption,
                  .opens = Opens::Once,
                  .needs = Needs::Major,
                  .rights = kAll,
                  .icon = "class",
                  .window = [=](const TreeChoice& choice) { return new udeListLop(caption, key, choice); }});
  };
  classList("ql_loplist", "Danh sách lớp");
  classList("ql_loplistxt", "Danh sách khoá");
  registry.add({.key = "ql_kh",
                .caption = "Kế hoạch học tập thực tế của lớp",
                .opens = Opens::Once,
                .needs = Needs::Class,
                .rights = Right::Edit,
                .icon = "list",
                .window = [](const TreeChoice& choice) { return new udeHocBong(choice); }});
}
