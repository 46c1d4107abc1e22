#pragma once
#include <QPushButton>
#include <QtTest>

#include "grid/grid.h"
#include "rules/common/database.h"
#include "rules/common/mainwindow.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/grabs.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "windows/base/commands.h"

namespace intake {

/// The first column of all rows, with blanks between them.
inline QString all(const QString& select, const sql::Params& values = {}) {
  QStringList texts;
  for (const sql::Row row : db().query(select, values)) texts += row.text(0);
  return texts.join(' ');
}

inline void beginTest() {
  useSmallSchool();
  LoadOptions();
  gListChoice = {};
  gClipSV.clear();
  currentChoice = [] { return TreeChoice(); };
}

/// An empty one of the intake of 2026, with a notice book that nobody has used.
inline TreeChoice newGroup(const QString& code = "2010126K21", const QString& book = "N902") {
  db().exec("insert into udeLop (Malop, tenLop, khoa, ketthuc, NhomSoGB) values (?, 'TS', ?, 0, ?)",
            {code, "K" + code.left(5), book});
  return {"lo", code, "TS"};
}

inline void addApplicant(const QString& code, const QString& name, double score = 0) {
  db().exec("insert into udeHoSoSV (mahs, Hoten, Diem1, NGUOITAO, Ngaytao) values (?, ?, ?, ?, getdate())",
            {code, name, score, gMaHs});
}

inline void pay(const QString& code, const QString& item) {
  db().exec("insert into udeChiTietHP (mahs, Khoan, Thu, sotien) values (?, ?, 1, 1000)", {code, item});
}

inline QStringList shownTexts(const grid::Grid& grid, const char* column) {
  QStringList texts;
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (grid.isRowVisible(row)) texts += grid.shownText(row, column);
  return texts;
}

inline void showAsOnScreen(QWidget& window) {
  window.setAttribute(Qt::WA_DeleteOnClose, false);
  window.resize(1100, 520);
  window.show();
}

}  // namespace intake
