#include "program/online/windows/commands.h"

#include "program/online/windows/requests/portalwindow.h"
#include "program/online/windows/surveys/surveywindow.h"
#include "program/online/windows/tests/testwindow.h"

void online::addCommands(CommandRegistry& registry) {
  constexpr int kAll = Right::Edit | Right::Delete | Right::Print;
  registry.add({.key = kTestsCommand,
                .caption = SiteWindow::captionOf(kTestsCommand),
                .rights = kAll,
                .icon = "web",
                .window = [](const TreeChoice&) { return new frmAdmin_TracNghiem; }});
  registry.add({.key = kSurveysCommand,
                .caption = SiteWindow::captionOf(kSurveysCommand),
                .rights = kAll,
                .icon = "chart",
                .window = [](const TreeChoice&) { return new frmAdmin_KhaoSat; }});
  registry.add({.key = kRequestsCommand,
                .caption = SiteWindow::captionOf(kRequestsCommand),
                .rights = Right::Edit | Right::Print,
                .icon = "web",
                .window = [](const TreeChoice&) { return new frmadmin_web; }});
}
