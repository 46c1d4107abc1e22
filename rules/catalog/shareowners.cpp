#include "rules/catalog/shareowners.h"

#include "rules/common/database.h"
#include "rules/grades/entry/teachercolumns.h"

namespace catalog {
namespace {

/// A share without a list of columns has them all.
sql::Value columnsOfBoth(const sql::Row& one, const sql::Row& other) {
  if (one.isNull("Cotdiem") || other.isNull("Cotdiem")) return {};
  grades::TeacherColumns columns(one.text("Cotdiem"));
  columns.join(grades::TeacherColumns(other.text("Cotdiem")));
  return columns.text();
}

void add(sql::Recordset& shares, int from, int to) {
  for (const char* hours : {"LT", "TH", "sogio", "ChamThi", "coithi", "rade", "Khac"})
    if (!shares.row(from).isNull(hours))
      shares.set(to, hours, shares.row(to).number(hours) + shares.row(from).number(hours));
  for (const char* text : {"NgayNhapDiem", "Ghichu"})
    if (shares.row(to).text(text).isEmpty()) shares.set(to, text, shares.row(from)[text]);
  shares.set(to, "Cotdiem", columnsOfBoth(shares.row(to), shares.row(from)));
  if (shares.row(from).flag("Them")) shares.set(to, "Them", true);
}

}  // namespace

void handOverShares(const QList<qint64>& planRows, const std::function<ShareOwner(const ShareOwner&)>& next) {
  if (planRows.isEmpty()) return;
  // In the text, since what is edited comes from one statement.
  QStringList ids;
  for (const qint64 id : planRows) ids += QString::number(id);
  sql::Recordset shares =
      db().query("select * from udeTKB_GV where makh in (" + ids.join(',') + ") order by ID");
  QHash<QString, int> shareOf;
  const auto keyOf = [](const ShareOwner& owner) {
    return QString::number(owner.planRow) + '/' + owner.teacher.toUpper();
  };
  QList<std::pair<int, ShareOwner>> leaving;
  for (const sql::Row share : shares) {
    const ShareOwner owner{share["makh"].integer(), share.text("MaGV").trimmed()};
    if (const ShareOwner after = next(owner); after == owner)
      shareOf.insert(keyOf(owner), share.index());
    else
      leaving.emplaceBack(share.index(), after);
  }
  QList<sql::Params> joined;
  for (const auto& [share, owner] : std::as_const(leaving)) {
    if (const auto own = shareOf.constFind(keyOf(owner)); own != shareOf.cend()) {
      add(shares, share, *own);
      joined.append({shares.row(share)["ID"]});
      continue;
    }
    shares.set(share, "makh", owner.planRow);
    shares.set(share, "MaGV", owner.teacher);
    shareOf.insert(keyOf(owner), share);
  }
  shares.update();
  db().execMany("delete from udeTKB_GV where ID = ?", joined);
}

}  // namespace catalog
