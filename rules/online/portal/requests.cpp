#include "rules/online/portal/requests.h"

#include "rules/common/audit.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/mainwindow.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "rules/online/sites.h"
#include "sql/columntexts.h"
#include "sql/lock.h"

namespace requests {
namespace {

const QString kFollowed = "yeucau_listcanhbao";

constexpr struct {
  const char* column;
  std::optional<QString> Handling::*value;
} kHandled[] = {{"tinhtrangTC", &Handling::finance},
                {"tinhtrang", &Handling::status},
                {"NoiDungXULY", &Handling::answer},
                {"GhichuXULY", &Handling::note}};

const struct {
  QString key;
  Alert PortalOptions::*alert;
} kAlerts[] = {{"yeucau_canhbao", &PortalOptions::requests}, {"nhapdiem_canhbao", &PortalOptions::marks}};

QStringList assignedKinds(const QString& handler) {
  const Condition whose = handler.isEmpty() ? Condition() : Condition{"maPhong = ?", {handler}};
  return sql::codesIn(
      db().query("select distinct MaCV from udeXulyOnline where MaCV <> '0' and " + whose.sql, whose.values));
}

Condition oneOf(const QString& column, const QStringList& codes) {
  QList<Condition> each;
  for (const QString& code : codes) each.append({column + " = ?", {code}});
  return anyOf(each);
}

Condition ownKinds() { return gIsAdmin ? Condition() : oneOf("MaCV", assignedKinds(gMaHs)); }

}  // namespace

sql::Recordset handlers() {
  return db().query(
      "select mahs, Hoten, account from udeHosoGV where account <> 'admin' and account <> '' "
      "order by Hoten collate Vietnamese_CI_AS, mahs");
}

Kinds LoadLoaiYeuCau(const QString& handler) {
  Kinds kinds{assignedKinds(handler)};
  if (handler.isEmpty()) return kinds;
  // Earlier versions kept the list under the administrator, who saved it.
  const QString list =
      GetConfig(handler + kFollowed + handler, GetConfig(kFollowed + handler, {}, Scope::User));
  for (const QString& entry : list.split(','))
    if (entry.startsWith(handler)) kinds.followed += entry.sliced(handler.size());
  return kinds;
}

void SaveLoaiYeuCau(const QString& handler, const Edited<Kinds>& kinds) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "request kinds");
  online::requireAdministrator();
  const auto& [seen, now] = kinds;
  const Kinds stored = LoadLoaiYeuCau(handler);
  if (now.followed != seen.followed) {
    QStringList entries;
    for (const QString& kind : joinedSet(seen.followed, now.followed, stored.followed))
      entries += handler + kind;
    SetConfig(handler + kFollowed + handler, entries.join(','));
  }
  QList<sql::Params> given, taken{{handler, "0"}};
  for (const ui::ComboItem& kind : categoryItems("N5")) {
    const bool isAssigned = now.assigned.contains(kind.key);
    if (isAssigned == seen.assigned.contains(kind.key)) continue;
    if (!isAssigned)
      taken += {handler, kind.key};
    else if (!stored.assigned.contains(kind.key))
      given += {handler, kind.key};
  }
  db().execMany("delete from udeXulyOnline where maPhong = ? and MaCV = ?", taken);
  db().execMany("insert into udeXulyOnline (maPhong, MaCV) values (?, ?)", given);
  transaction.commit();
}

Listed LoadYeuCau(const QString& kind, const QStringList& statuses, const QDateTime& handledSince) {
  constexpr int kRounding = 10;  // milliseconds that a stored time may be off
  Condition where = ownKinds();
  if (!kind.isEmpty()) where = where && Condition{"MaCV = ?", {kind}};
  if (!statuses.isEmpty()) {
    Condition listed = oneOf("tinhtrang", statuses);
    if (handledSince.isValid())
      listed =
          anyOf({listed, {"nguoixuly = ? and ngayxuly >= ?", {gMaHs, handledSince.addMSecs(-kRounding)}}});
    where = where && listed;
  }
  Listed listed{
      dbDangKy().query("select * from udeYeucau where " + where.sql + " order by ngayGUI, ID", where.values)};
  for (const sql::Row row : listed.rows)
    if (maySee(row.text("mahs").trimmed())) listed.visible += row.index();
  return listed;
}

sql::Recordset LoadQuaTrinhXuLy(qint64 request) {
  return dbDangKy().query("select * from QuaTrinhXyLy where IDYeucau = ? order by ID", {request});
}

QDateTime SaveXuLy(const QList<Handling>& handlings, bool overNewer) {
  sql::Connection& portal = dbDangKy();
  sql::Transaction transaction(portal);
  const sql::Lock lock(portal, "requests");
  requireRight(online::kRequestsCommand, Right::Edit);
  QHash<qint64, const Handling*> open;
  sql::Params ids;
  for (const Handling& handling : handlings) {
    open.insert(handling.request, &handling);
    ids += handling.request;
  }
  const Condition own = ownKinds();
  const QDateTime now = portal.value("select getdate()").dateTime();
  QList<sql::Params> states;
  QStringList newer;
  QSet<qint64> handledMeanwhile;
  for (const sql::InList& some : sql::inLists(ids))
    for (const sql::Row row :
         portal.query("select * from udeYeucau where " + own.sql + " and ID in " + some.sql,
                      own.values + some.values)) {
      const QString student = row.text("mahs").trimmed();
      requireScope(student);
      const Handling& handling = *open.take(row["ID"].integer());
      if (row.dateTime("ngayxuly") != handling.seen) {
        handledMeanwhile += handling.request;
        newer += QString("%1: %2 (%3) %4")
                     .arg(GetHoSoSV(student).name, GetTieuThuc(row.text("tinhtrang")),
                          GetHoTenGV(row.text("nguoixuly")), row.text("NoiDungXULY"));
      }
      sql::Params state;
      for (const auto& [column, value] : kHandled)
        state += (handling.*value) ? sql::Value(*(handling.*value)) : row[column];
      states += state << now << gMaHs << handling.request;
    }
  if (!open.isEmpty())
    throw Refusal("Có yêu cầu không còn trên web, hoặc không còn do bạn xử lý. Hãy đọc lại danh sách.");
  if (!newer.isEmpty() && !overNewer)
    throw HandledMeanwhile("Người khác vừa xử lý các yêu cầu này:\n" + newer.join('\n'), handledMeanwhile);
  portal.execMany(
      "update udeYeucau set tinhtrangTC = ?, tinhtrang = ?, NoiDungXULY = ?, GhichuXULY = ?, ngayxuly = ?, "
      "nguoixuly = ? where ID = ?",
      states);
  portal.execMany(
      "insert into QuaTrinhXyLy (tinhtrangTC, tinhtrang, NoiDungXULY, GhichuXULY, ngayxuly, MaGV, IDYeucau) "
      "values (?, ?, ?, ?, ?, ?, ?)",
      states);
  transaction.commit();
  return now;
}

PortalOptions loadOptions() {
  PortalOptions options{.plan = GetConfig("idcodeweb")};
  for (const auto& [key, alert] : kAlerts) {
    const int minutes = GetConfig(key + "Phut").toInt();
    options.*alert = {minutes > 0 && GetConfig(key, "1", Scope::User) == "1", minutes};
  }
  return options;
}

void saveOptions(const PortalOptions& options, const PortalOptions& shown) {
  sql::Transaction transaction(db());
  requireRight(online::kRequestsCommand, Right::Edit);
  for (const auto& [key, member] : kAlerts) {
    const Alert &alert = options.*member, &before = shown.*member;
    if (alert.on != before.on) SetConfig(key, alert.on ? "1" : "0", {}, Scope::User);
    if (alert.on && alert.minutes != before.minutes) SetConfig(key + "Phut", QString::number(alert.minutes));
  }
  if (options.plan != shown.plan) SetConfig("idcodeweb", options.plan);
  transaction.commit();
  restartCounters();
}

void markSeen() {
  const QString now = GetServerNowText();
  SetConfig("yeucau_lasttime", now, "True", Scope::User);
  // The school's is where those begin who have never looked.
  if (allows(GetRight(online::kRequestsCommand), Right::Edit)) SetConfig("yeucau_lasttime", now, "True");
}

}  // namespace requests
