#include "sql/action.h"

#include <QAbstractEventDispatcher>
#include <QPointer>

#include "sql/answers.h"

namespace sql {
namespace {

/// An action that goes through many classes forgets the first ones on its way.
constexpr qsizetype kMostRows = 250'000;

/// These answer differently each time, or from tables that the statement doesn't name: views and functions.
bool isUnsteady(const QString& sql) {
  static const QRegularExpression parts(R"(\b(newid|rand|getdate)\s*\(|\b(v_|view_|dbo\.)\w)",
                                        QRegularExpression::CaseInsensitiveOption);
  return sql.contains(parts);
}

/// While the program waits, other people work.
void forgetWhenWaiting() {
  thread_local QPointer<QAbstractEventDispatcher> watched;
  QAbstractEventDispatcher* const events = QAbstractEventDispatcher::instance();
  if (watched == events) return;
  watched = events;
  if (events)
    QObject::connect(events, &QAbstractEventDispatcher::aboutToBlock, events,
                     [] { Answers::ofThread().forgetAll(); });
}

}  // namespace

Action::Action() {
  forgetWhenWaiting();
  Answers& answers = Answers::ofThread();
  if (++answers.actions_ == 1) answers.forgetAll();
}

Action::~Action() {
  Answers& answers = Answers::ofThread();
  if (--answers.actions_ == 0) answers.forgetAll();
}

qint64 Action::moment() {
  const Answers& answers = Answers::ofThread();
  return answers.actions_ > 0 ? answers.moment_ : 0;
}

Answers& Answers::ofThread() {
  thread_local Answers answers;
  return answers;
}

std::optional<Recordset> Answers::find(const Connection& connection, const QString& sql,
                                       const Params& params) const {
  const auto known = known_.constFind(sql);
  if (known == known_.cend()) return {};
  for (const Answer& answer : *known)
    if (answer.connection == &connection && answer.params == params) return answer.rows;
  return {};
}

void Answers::keep(const Connection& connection, const QString& sql, const Params& params,
                   const Recordset& rows) {
  if (actions_ == 0 || rows.rowCount() > kMostRows || isUnsteady(sql)) return;
  if (rows_ + rows.rowCount() > kMostRows) known_.clear();
  if (known_.isEmpty()) rows_ = 0;
  rows_ += rows.rowCount() + 1;
  known_[sql].append({&connection, params, rows});
}

void Answers::forgetWritten(const QString& sql) {
  if (actions_ == 0) return;
  static const QRegularExpression target(
      R"(^\s*(?:insert\s+into|update|delete\s+from|delete)\s+(?:[\w\[\]]+\.)*\[?(\w+))",
      QRegularExpression::CaseInsensitiveOption);
  const QString table = target.match(sql).captured(1);
  if (table.isEmpty()) return forgetAll();
  known_.removeIf([&](const auto& known) { return known.key().contains(table, Qt::CaseInsensitive); });
}

void Answers::forgetAll() {
  known_.clear();
  ++moment_;
}

}  // namespace sql
