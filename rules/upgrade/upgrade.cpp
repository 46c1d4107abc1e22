#include "rules/upgrade/upgrade.h"

#include <QHash>
#include <QScopedValueRollback>
#include <QSet>

#include "rules/common/audit.h"
#include "rules/common/session.h"
#include "rules/upgrade/conversions.h"
#include "rules/upgrade/databaselock.h"
#include "sql/waiting.h"
#include "widgets/progress.h"

namespace upgrade {
namespace {

/// Closes the list of 2018: once set, none of its steps is looked at again.
constexpr char kSecondList[] = "UPDATE_27.9.2019";

/// One-time repairs that windows make when they are first used.
const QStringList kMarkersOfWindows = {"UPDATE_10.10.16", "UPDATE_18.07.16"};

const std::vector<Step>& outerSteps() {
  static const std::vector<Step> steps = [] {
    std::vector<Step> all = steps2019();
    all.push_back({kSecondList, {}, {steps2018}});
    for (const Step& step : stepsLatest()) all.push_back(step);
    return all;
  }();
  return steps;
}

void collectMarkers(const std::vector<Step>& steps, QStringList& markers) {
  for (const Step& step : steps) {
    if (step.marker && !markers.contains(QLatin1String(step.marker))) markers += step.marker;
    for (const StepList list : step.lists) collectMarkers(list(), markers);
  }
}

/// Stored values of the markers. Any value but "0" means done.
class Markers {
 public:
  Markers(sql::Connection& connection, const QStringList& names) : connection_(connection) {
    sql::Params values;
    for (const QString& name : names) values += name;
    for (const sql::Row row :
         connection.query("select VarName, VarValue, VarCapTion from udeConfig where VarName in (" +
                              sql::placeholders(values.size()) + ")",
                          values)) {
      if (row.text(1) == "0")
        failures_[row.text(0)] = row.text(2);
      else
        done_ += row.text(0);
    }
  }

  bool isDone(const QString& marker) const { return done_.contains(marker); }

  /// Belongs into the transaction of the step.
  void set(const QString& marker) { write(marker, "1", {}); }
  void remember(const QString& marker) { done_ += marker; }

  /// False when the same failure was noted before.
  bool noteFailure(const QString& marker, const QString& failure) {
    const QString text = failure.left(250);
    if (failures_.value(marker) == text) return false;
    write(marker, "0", text);
    failures_[marker] = text;
    return true;
  }

 private:
  void write(const QString& marker, const QString& value, const QString& caption) {
    if (connection_.exec("update udeConfig set VarValue = ?, VarCapTion = ? where VarName = ?",
                         {value, caption, marker}) == 0)
      connection_.exec("insert into udeConfig (VarName, VarValue, VarCapTion) values (?, ?, ?)",
                       {marker, value, caption});
  }

  sql::Connection& connection_;
  QSet<QString> done_;
  QHash<QString, QString> failures_;
};

class Runner {
 public:
  Runner(sql::Connection& connection, bool isAgreed)
      : run_(connection, isAgreed),
        markers_(connection, markers()),
        progress_(upgrade::markers().size(), "Nâng cấp dữ liệu") {}

  /// True when nothing of the list is left for another login.
  bool runList(const std::vector<Step>& steps) {
    bool complete = true;
    for (const Step& step : steps) complete &= runStep(step);
    return complete;
  }

  Result result() const { return {done_, failures_, run_.waitsForAgreement()}; }

 private:
  bool runStep(const Step& step) {
    if (step.marker && markers_.isDone(step.marker)) return true;
    bool listsComplete = true;
    for (const StepList list : step.lists) listsComplete &= runList(list());
    if (!listsComplete) return false;

    const QString name = step.marker ? step.marker : "-";
    progress_.step("Nâng cấp dữ liệu " + name);
    try {
      if (step.condition) step.condition(run_);
      sql::Transaction transaction(run_.db);
      for (const Action& action : step.actions) action(run_);
      if (step.marker) markers_.set(step.marker);
      transaction.commit();
    } catch (const NotNow& reason) {
      return !reason.askAgain;
    } catch (const std::exception& failure) {
      note(name, QString::fromUtf8(failure.what()));
      return false;
    }
    if (step.marker) {
      markers_.remember(step.marker);
      done_ += name;
    }
    return true;
  }

  void note(const QString& step, const QString& failure) {
    failures_ += step + ": " + failure;
    try {
      if (markers_.noteFailure(step, failure))
        WriteAudit("Nâng cấp dữ liệu, bước " + step + " chưa xong: " + failure);
    } catch (const sql::Error& error) {
      qWarning("upgrade step %s: %s; not noted: %s", qUtf8Printable(step), qUtf8Printable(failure),
               error.what());
    }
  }

  Run run_;
  Markers markers_;
  ui::Progress progress_;
  QStringList done_, failures_;
};

bool isUpToDate(sql::Connection& connection) {
  QStringList outer;
  for (const Step& step : outerSteps()) outer += step.marker;
  const Markers markers(connection, outer);
  return std::ranges::all_of(outer, [&](const QString& marker) { return markers.isDone(marker); }) &&
         connection.tableExists("UdeDoiTac");
}

Result runSteps(sql::Connection& connection, bool isAgreed) {
  const QScopedValueRollback patience(sql::answerSeconds, 0);
  const DatabaseLock lock(connection);
  Runner runner(connection, isAgreed);
  runner.runList({{nullptr, {[](Run& run) { CreateDoiTacSchema(run.db); }}}});
  runner.runList(outerSteps());
  return runner.result();
}

}  // namespace

QStringList markers() {
  static const QStringList all = [] {
    QStringList names;
    collectMarkers(outerSteps(), names);
    return names;
  }();
  return all;
}

Result run(sql::Connection& connection, const std::function<bool()>& mayConvertMarks) {
  if (isUpToDate(connection)) return {};
  const Result first = runSteps(connection, false);
  // Nobody else waits while the administrator makes up his mind.
  if (!first.waitsForAgreement || !gIsAdmin || !mayConvertMarks || !mayConvertMarks()) return first;
  Result second = runSteps(connection, true);
  second.done = first.done + second.done;
  return second;
}

void markAllDone(sql::Connection& connection) {
  QList<sql::Params> rows;
  for (const QString& marker : markers() + kMarkersOfWindows) rows += {marker, "1", ""};
  connection.execMany("insert into udeConfig (VarName, VarValue, VarCapTion) values (?, ?, ?)", rows);
}

}  // namespace upgrade
