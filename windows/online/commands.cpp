#include "windows/online/commands.h"

#include "windows/online/quizzes/testwindow.h"
#include "windows/online/requests/portalwindow.h"
#include "windows/online/surveys/surveywindow.h"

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
