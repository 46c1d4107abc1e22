#include "tests/support/lockorder.h"

#include <QMap>
#include <QRegularExpression>

#include "sql/connection.h"
#include "sql/waiting.h"

namespace {

struct Name {
  QString kind;  ///< "marks" of "marks 10101"
  QString text;

  bool operator==(const Name&) const = default;
};

/// Databases beside the school's have their own.
Name nameOf(const sql::Connection& connection, const QString& text) {
  static const QRegularExpression code(" [^ ]*[0-9][^ ]*$");
  const QString database = connection.login().database;
  const QString site = database == ":memory:" ? "" : database + ": ";
  return {site + text.left(text.indexOf(code)), site + text};
}

/// What was taken while something else was held: by the kinds of both, with the names.
using Order = QMap<std::pair<QString, QString>, QString>;

Order toldOrder() {
  const QStringList kinds{"study register", "plans", "exam", "marks", "students", "settings"};
  Order order;
  for (qsizetype later = 1; later < kinds.size(); ++later)
    for (qsizetype first = 0; first < later; ++first)
      order[{kinds[first], kinds[later]}] = "lock.h tells the other order";
  return order;
}

void judge(const sql::Connection& connection, const QString& text) {
  static Order order = toldOrder();
  static thread_local QList<Name> held;
  static thread_local qint64 transaction = 0;
  const qint64 moment = sql::Transaction::moment();
  if (std::exchange(transaction, moment) != moment) held.clear();
  const Name name = nameOf(connection, text);
  if (held.contains(name)) return;
  for (const Name& before : std::as_const(held)) {
    const QString taken = QString("\"%1\" after \"%2\"").arg(name.text, before.text);
    const QString other = before.kind == name.kind
                              ? (name.text < before.text ? "those of one kind are sorted" : "")
                              : order.value({name.kind, before.kind});
    if (!other.isEmpty())
      qFatal("Two clerks may wait for each other: %s, but %s", qPrintable(taken), qPrintable(other));
    order.insert({before.kind, name.kind}, "elsewhere " + taken);
  }
  held += name;
}

}  // namespace

void watchLockOrder() { sql::tellOfLock = judge; }
