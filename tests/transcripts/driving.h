#pragma once
#include <QtTest>

#include "report/preview.h"
#include "rules/common/database.h"
#include "tests/support/choosing.h"
#include "windows/shared/students/studentlistwindow.h"
#include "windows/transcripts/commands.h"

// Working a class's windows as a clerk does.

using Window = std::unique_ptr<StudentListWindow>;

inline Window openWindow(const QString& command, const QString& classCode) {
  CommandRegistry registry;
  transcripts::addCommands(registry);
  Window window(
      static_cast<StudentListWindow*>(registry.find(command)->window({.kind = "lo", .code = classCode})));
  window->setAttribute(Qt::WA_DeleteOnClose, false);
  window->resize(1110, 600);
  window->show();
  return window;
}

inline Window readWindow(const QString& command, const QString& classCode, const QString& period,
                         const QString& tool = "load") {
  Window window = openWindow(command, classCode);
  chooseIn(*window, "cboHK", period);
  window->DoToolBar(tool);
  return window;
}

/// A student's cells in the columns whose keys stand in `keys`, with "|" between them.
inline QString cells(const Window& window, const QString& student, const QString& keys) {
  const grid::Grid& list = window->grid();
  QStringList texts;
  for (const QString& key : keys.split(u' '))
    texts << (list.column(key) > 0 ? list.text(list.findRow(student), key) : "none");
  return texts.join(u'|');
}

/// The last two digits of the codes of the students who are seen.
inline QString listed(const Window& window) {
  QStringList numbers;
  for (int row = 1; row <= window->grid().rowCount(); ++row)
    if (const QString key = window->grid().rowKey(row); !key.isEmpty() && window->grid().isRowVisible(row))
      numbers << key.right(2);
  return numbers.join(u' ');
}

/// The pages that a tool shows.
inline report::Document printed(const Window& window, const QString& tool = "in") {
  report::Document document;
  const QScopedValueRollback show(ShowChildForm, std::function<void(QWidget*)>([&](QWidget* preview) {
                                    document = static_cast<report::Preview*>(preview)->document();
                                    delete preview;
                                  }));
  window->DoToolBar(tool);
  return document;
}

inline qint64 statementsOf(const Window& window, const QString& tool) {
  const qint64 before = db().statementCount();
  window->DoToolBar(tool);
  return db().statementCount() - before;
}
