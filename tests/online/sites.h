#pragma once
#include <QTemporaryDir>
#include <QtTest>

#include "data/school/school.h"
#include "rules/common/database.h"
#include "rules/common/settings.h"
#include "system/machine.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/online/sitewindow.h"

/// The small school with its portal and its test site; `renew` gives each test fresh copies of all three.
class Sites {
 public:
  Sites() {
    sys::setAppFolder(folder_.path());
    ui::applyStyle();
    const auto school = smallSchool();
    school::addSurroundings(*school, folder_.path());
    school->copyTo(path("school.db"));
  }

  QString path(const QString& name) const { return folder_.filePath(name); }

  void renew() {
    closeConnections();
    useConnection(sql::Connection::memoryCopyOf(path("school.db")));
    logInAs("ADMIN");
    for (const auto& [file, key] : {std::pair("moodle.db", "TN"), std::pair("portal.db", "DK")}) {
      const QString copy = path(QString::number(++copies_) + file);
      sql::Connection({.server = sql::kEmbeddedServer, .database = path(file)}).copyTo(copy);
      SetConfig(QString("qelServerSql_Database") + key, copy);
    }
    online::readLogin(online::Site::Tests);
    online::readLogin(online::Site::Portal);
  }

 private:
  QTemporaryDir folder_;
  int copies_ = 0;
};

inline grid::Grid& gridOf(const QWidget& window, const char* layoutName) {
  for (grid::Grid* grid : window.findChildren<grid::Grid*>())
    if (grid->layoutName() == layoutName) return *grid;
  throw std::runtime_error("no such grid");
}

/// As large as the main window makes it on a small screen.
inline void showUp(QWidget& window) {
  window.resize(1080, 520);
  window.show();
}

inline int rowsIn(sql::Connection& connection, const QString& from) {
  return int(connection.value("select count(*) from " + from).integer());
}
