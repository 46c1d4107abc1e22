#pragma once
#include <QApplication>
#include <QDialog>
#include <QFileInfo>
#include <QPointer>
#include <QRegularExpression>
#include <QScopedValueRollback>

#include "rules/common/database.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "widgets/combolist.h"
#include "widgets/commandbar.h"
#include "widgets/dialogs.h"
#include "windows/shell/dispatcher.h"
#include "windows/shell/main/mainwindow.h"

/// For those who give every command of the registry and use its window without knowing it.
namespace sweeping {

/// They end the program, or wait for a service beside the server.
inline const QStringList kLeftOut = {"sys_exit", "help_bk"};

/// Whether the next row of a test's tables is to be tried: a long test runs in parts, each with its share.
inline bool isInThisPart() {
  static const QStringList part = qEnvironmentVariable("VELMORAN_PART", "0/1").split('/');
  static int row = 0;
  return row++ % part[1].toInt() == std::max(0, part[0].toInt() - 1);
}

/// Says yes to every question, opens no file, and keeps the error boxes that aren't refusals.
class WillingUser : public ui::Dialogs {
 public:
  explicit WillingUser(const QString& folder) : folder_(folder) { ui::setDialogs(this); }
  ~WillingUser() override { ui::setDialogs(nullptr); }

  QString doing;
  QStringList faults;
  bool sawDialog = false;
  bool wasTold = false;  ///< something, in a box
  std::function<void(QDialog&)> useDialog;
  std::function<void(const QString&)> onError;

  void fault(const QString& text) { faults += doing + ": " + text; }
  void error(const QString&, const QString& text) override {
    static const QRegularExpression tagged(R"( - [A-Za-z_]{3}[\w:-]*$|dbquery|Không đọc được dữ liệu)");
    wasTold = true;
    if (text.contains(tagged)) fault(text);
    if (onError) onError(text);
  }
  void information(const QString&, const QString&) override { wasTold = true; }
  bool question(const QString&, const QString&) override { return true; }
  std::optional<QString> input(const QString&, const QString&, const QString& preset) override {
    return preset;
  }
  QString openFile(const QString&, const QString&, const QString&) override { return {}; }
  QString saveFile(const QString&, const QString&, const QString& preset) override {
    return folder_ + "/saved-" + QFileInfo(preset).fileName();
  }
  QString chooseFolder(const QString&, const QString&) override { return folder_; }
  std::optional<QFont> chooseFont(const QFont&) override { return {}; }
  std::optional<QColor> chooseColour(const QColor&) override { return {}; }
  bool run(QDialog& dialog) override {
    sawDialog = true;
    if (inDialog_) return false;
    const QScopedValueRollback inside(inDialog_, true);
    dialog.show();
    useDialog(dialog);
    dialog.hide();
    return dialog.result() == QDialog::Accepted;
  }

 private:
  const QString folder_;
  bool inDialog_ = false;
};

/// Using one part may take others away.
template <class Part>
QList<QPointer<Part>> partsOf(const QWidget* window) {
  const QList<Part*> parts = window ? window->findChildren<Part*>() : QList<Part*>();
  return {parts.begin(), parts.end()};
}

/// The buttons and ticks of a band, also those in its menus.
inline QList<ui::Tool> flat(const QList<ui::Tool>& band) {
  QList<ui::Tool> tools;
  for (const ui::Tool& tool : band)
    if (tool.kind == ui::Tool::Kind::Button || tool.kind == ui::Tool::Kind::Tick)
      tools += tool;
    else
      tools += flat(tool.tools);
  return tools;
}

inline bool isEnabled(const ui::CommandBar& bar, const QString& key) {
  return std::ranges::any_of(flat(bar.tools()),
                             [&](const ui::Tool& tool) { return tool.key == key && tool.enabled; });
}

/// What the tree would offer the user for a command, with all that windows hand each other.
inline TreeChoice choiceFor(const Command& command) {
  const auto first = [](const QString& select, const QString& column) {
    const Condition seen = visibleCodes(column);
    const sql::Recordset rows = db().query(select.arg(seen.sql), seen.values);
    return rows.isEmpty() ? std::pair<QString, QString>()
                          : std::pair(rows.first().text(0), rows.first().text(1));
  };
  const auto [code, name] =
      first("select malop, tenlop from udeLop where malop like '1%' and ketthuc = 0 and %1 order by malop",
            "malop");
  if (command.needs == Needs::ApplicantGroup || command.key.startsWith("xt_") ||
      command.key.startsWith("ts_")) {
    const auto [group, caption] =
        first("select malop, tenlop from udeLop where malop like '2%' and %1 order by malop", "malop");
    return {"lo", group, caption};
  }
  if (command.needs == Needs::StudyGroup) {
    const auto [group, caption] = first(
        "select g.malopHP, g.tenlop from udeLopHocPhan g inner join udeLopHocPhanCT m on m.malopHP = "
        "g.malopHP where %1 order by g.malopHP",
        "m.mahs");
    return {"nh", group, caption};
  }
  if (command.key == "ql_ndiem") {
    const sql::Recordset taught = db().query(
        "select w.Malop, w.mahp from udeTKB w where w.Tuan is null and w.hoanthanh = 0 and len(w.Malop) = 10 "
        "and (w.MaGV = ? or w.Malop = ?) order by case when w.MaGV = ? then 0 else 1 end",
        {gMaHs, code, gMaHs});
    return {.kind = "lo", .code = taught.first().text(0), .name = name, .courseUnit = taught.first().text(1)};
  }
  if (command.key == "udeHoso") return {"sv", code + "01", name};
  if (command.key == "sysaccount") return {"gv", "1010003", name};
  if (command.key.startsWith("clip_")) return {"hs", code + "01", name};
  return {"lo", code, name};
}

/// The same for wider nodes too, up to the whole school, where the command can be given for them.
inline QList<TreeChoice> choicesFor(const Command& command) {
  const TreeChoice narrow = choiceFor(command);
  QList<TreeChoice> choices{narrow};
  if (narrow.kind == "lo")
    choices += {{"ng", narrow.code.left(5), "Ngành"},
                {"ko", narrow.code.left(3), "Khoa"},
                {"ro", narrow.code.left(1), "Hệ thống tổ chức"}};
  choices.removeIf(
      [&](const TreeChoice& choice) { return !shell::missingChoice(command, choice).isEmpty(); });
  return choices;
}

/// The windows in the main window and beside it.
inline QList<QWidget*> openWindows(udeMain& main) {
  QList<QWidget*> windows = main.area().windows();
  for (QWidget* window : QApplication::topLevelWidgets())
    if (window->isVisible() && window != &main && !window->isModal()) windows += window;
  return windows;
}

/// Chooses the first item of a box in which nothing is chosen.
inline void fillIfEmpty(ui::ComboList& box) {
  if (!box.isVisible() || !box.isEnabled() || box.currentIndex() >= 0) return;
  const auto first = std::ranges::find(box.items(), false, &ui::ComboItem::heading);
  if (first == box.items().end()) return;
  box.setCurrentIndex(int(first - box.items().begin()));
  emit box.chosen(box.current());
}

}  // namespace sweeping
