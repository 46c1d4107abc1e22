#pragma once
#include <functional>
#include <vector>

#include "sql/connection.h"

// The steps that bring an old database forward, as data: a marker and what is to be done. Steps name tables,
// columns, fields and categories; what those look like stands in the school's schema and seeds. So an old
// table comes to today's shape at once, whichever step touches it first, and a step whose work is done
// already does nothing.

namespace upgrade {

/// What a step may use while it runs.
class Run {
 public:
  Run(sql::Connection& connection, bool isAgreed) : db(connection), isAgreed_(isAgreed) {}
  sql::Connection& db;

  /// Whether the administrator has agreed to have marks converted. Without, he is asked after the run, in
  /// which the database is locked, and another one follows.
  bool mayConvertMarks() {
    waits_ |= !isAgreed_;
    return isAgreed_;
  }
  bool waitsForAgreement() const { return waits_; }

 private:
  bool isAgreed_;
  bool waits_ = false;
};

using Action = std::function<void(Run&)>;

/// Thrown by an action to leave its step without a marker, although nothing failed.
struct NotNow {
  bool askAgain;  ///< the lists that hold the step stay open, so that the next login comes back to it
};

struct Step;
using StepList = const std::vector<Step>& (*)();

struct Step {
  const char* marker;  ///< row of `udeConfig`; without one the step runs whenever its list is entered
  std::vector<Action> actions;
  std::vector<StepList> lists = {};  ///< run before the actions; the step is done when they all are
  /// Before the step's transaction begins, in which nobody else can write; throws `NotNow`.
  Action condition = {};
};

// Newest first, and the older lists are entered from the middle of a newer one.
const std::vector<Step>& steps2019();
const std::vector<Step>& steps2018();
const std::vector<Step>& steps2016();
const std::vector<Step>& steps2015();
const std::vector<Step>& stepsTimetable();
const std::vector<Step>& steps2013();
const std::vector<Step>& steps2012();
/// What this release needs of every database.
const std::vector<Step>& stepsLatest();

/// A setting of the database that is brought forward, which needn't be the one that `GetConfig` asks.
QString config(sql::Connection& connection, const QString& key, const QString& preset = {});

// Names are lists with commas.
Action tables(const char* names);
Action columns(const char* table, const char* names);
/// Gives text columns their present length, other columns their present type.
Action widen(const char* table, const char* names);
/// Columns of a record table, with their rows in the field dictionary.
Action fields(const char* table, const char* names);
/// Category groups with their first items, where the school has none of the group; single items by their
/// codes.
Action categories(const char* groups);
Action indexes(const char* tables);
Action views();
Action routines();
Action run(const char* statement);
/// The statement for the mark table of every major; "{table}" stands for its name.
Action onMarkTables(const char* statement);
Action markTableColumns(const char* names);
void markTableIndexes(Run& run);

}  // namespace upgrade
