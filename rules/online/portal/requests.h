#pragma once
#include <QDateTime>
#include <QSet>
#include <optional>

#include "rules/common/joining.h"
#include "sql/recordset.h"

// What students ask for on the school's web portal, who handles it, and who is told of it.

namespace requests {

/// Staff with an account, by name: `mahs`, `Hoten`, `account`.
sql::Recordset handlers();

/// Codes of category "N5".
struct Kinds {
  QStringList assigned;
  QStringList followed;  ///< of which the handler is told; an empty code stands for the line "all"

  bool operator==(const Kinds&) const = default;
};
/// Without a handler: the kinds that anybody is assigned.
Kinds LoadLoaiYeuCau(const QString& handler);
/// Stores what was ticked or taken back since they were read. For the administrator.
void SaveLoaiYeuCau(const QString& handler, const Edited<Kinds>& kinds);

/// Rows of `udeYeucau` in the order in which they were sent: of one kind or all, with one of the statuses or
/// any. Others than the administrator get those of their kinds and within their scope. What the user has
/// handled himself since a moment of the portal's is among them whatever its status.
struct Listed {
  sql::Recordset rows;
  QList<int> visible;
};
Listed LoadYeuCau(const QString& kind, const QStringList& statuses, const QDateTime& handledSince = {});
/// Every state in which a request was saved, from the first on.
sql::Recordset LoadQuaTrinhXuLy(qint64 request);

/// What a handler changed in a request.
struct Handling {
  qint64 request = 0;
  QDateTime seen;  ///< its `ngayxuly` when it was read
  std::optional<QString> finance, status, answer, note;
};
/// Somebody else has handled some of the requests since they were read; the text says who, and what.
struct HandledMeanwhile : Refusal {
  HandledMeanwhile(const QString& text, const QSet<qint64>& requests) : Refusal(text), requests(requests) {}
  QSet<qint64> requests;
};
/// Writes what was changed, with the handler and the portal's time, and a line of history for each; all or
/// none. Gives that time.
QDateTime SaveXuLy(const QList<Handling>& handlings, bool overNewer = false);

/// What the main window counts, and how often.
struct Alert {
  bool on = false;  ///< for this user
  int minutes = 0;  ///< for the whole school
};
struct PortalOptions {
  Alert requests, marks;
  QString plan;  ///< the term that the portal shows first
};
PortalOptions loadOptions();
/// Stores what differs from the options as they were shown.
void saveOptions(const PortalOptions& options, const PortalOptions& shown);
/// Requests up to now aren't new to the user any more.
void markSeen();

}  // namespace requests
