#pragma once
#include <QTemporaryDir>

#include "bench/filedriver.h"
#include "data/school/school.h"
#include "rules/common/cachedtable.h"
#include "rules/common/database.h"
#include "tests/support/schoolfile.h"
#include "tests/support/smallschool.h"

// For benches that compare what a small and a large school send.

namespace bench {

/// How often each statement was sent, by its text up to the first value.
inline QHash<QString, int> sent;
/// Steps of SQLite's machine that each statement took, by its text with lists of values cut to one, and all
/// so far; see bench/steps.h.
inline QHash<QString, qint64> steps;
inline qint64 stepsSoFar = 0;

inline int total(const QHash<QString, int>& statements) {
  return std::accumulate(statements.begin(), statements.end(), 0);
}

/// Notes every trip but those that are full of rows to store, and keeps all that is written in one
/// transaction that it takes back.
class WatchedDriver : public FileDriver {
 public:
  explicit WatchedDriver(const sql::Login& login) : FileDriver(login) { FileDriver::begin(); }
  ~WatchedDriver() override { FileDriver::rollback(); }

  sql::Effect run(const sql::Command& command, sql::RowBuffer* result) override {
    static const QString fullList = sql::placeholders(1000);
    const bool isBatch = command.sql.contains(fullList) && !command.sql.startsWith("select");
    if (!isBatch) note(command);
    const StepsOf taken(command);
    return FileDriver::run(command, result);
  }
  std::vector<sql::Effect> runTrip(std::span<const sql::Command> trip) override {
    // More rows take more full trips; a trip for each student is what must not be.
    std::vector<sql::Command> more(trip.begin(), trip.end());
    more.push_back(trip.back());
    if (sql::tripsOf(more).size() == 1) note(trip.front());
    const StepsOf taken(trip.front());
    return FileDriver::runTrip(trip);
  }
  void begin() override {}
  void commit() override {}
  void rollback() override {}

 private:
  static void note(const sql::Command& command) { ++sent[command.sql.left(command.sql.indexOf('?'))]; }

  struct StepsOf {
    explicit StepsOf(const sql::Command& command) : statement(QString(command.sql).remove(", ?")) {}
    ~StepsOf() {
      if (stepsSoFar > before) steps[statement] += stepsSoFar - before;
    }
    const QString statement;
    const qint64 before = stepsSoFar;
  };
};

/// A copy of a sample school, with its photos and outside databases beside it.
inline sql::Login schoolIn(const QTemporaryDir& folder, int students) {
  const sql::Login login{sql::kEmbeddedServer, folder.filePath("school.db")};
  QFile::copy(schoolFile(students), login.database);
  sql::Connection connection(login);
  school::addSurroundings(connection, folder.path());
  return login;
}

/// Anew, so that nothing is kept in memory from before, and as ADMIN.
inline void watch(const sql::Login& school) {
  gStudentRowsAge = std::chrono::hours(1);
  useConnection(smallSchool());  // lets go of the file
  useConnection(std::make_unique<sql::Connection>(
      school, [](const sql::Login& to) { return std::make_unique<WatchedDriver>(to); }));
  logInAs("ADMIN");
}

}  // namespace bench
