#include "windows/base/menucall.h"

std::function<void(const GridMenuCall&)> openGridMenu = [](const GridMenuCall& call) {
  ui::CommandBar::popup(call.tools, call.at, [run = call.runTool](const ui::Tool& tool) { run(tool.key); });
};
std::function<void(const GridMenuCall&, const QString&)> runGridMenu = [](const GridMenuCall&,
                                                                          const QString&) {};
