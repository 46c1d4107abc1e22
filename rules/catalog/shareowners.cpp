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

struct Hours {
  double theory = 0, practice = 0;

  double all() const { return theory + practice; }
  void take(const Hours& other) {
    theory -= other.theory;
    practice -= other.practice;
  }
};
Hours hoursOf(const sql::Row& share) { return {share.number("LT"), share.number("TH")}; }

/// What the unit of each plan row has. One whose hours nobody has entered has no end.
QHash<qint64, Hours> hoursOfUnits(const QString& planRows) {
  constexpr double kEndless = std::numeric_limits<double>::infinity();
  QHash<qint64, Hours> hours;
  for (const sql::Row row :
       db().query("select w.ID, u.lythuyet, u.thuchanh from udeTKB w left join udeHocPhan u "
                  "on u.mahp = w.mahp where w.ID in (" +
                  planRows + ')')) {
    const Hours own{row.number(1), row.number(2)};
    hours.insert(row[0].integer(), own.all() > 0 ? own : Hours{kEndless, kEndless});
  }
  return hours;
}

/// Of the hours that somebody leaves, those that the unit has left.
Hours spare(const Hours& leaving, const Hours& left) {
  if (leaving.all() <= left.all()) return leaving;  // in whatever kind they were given
  return {std::max(0.0, std::min(leaving.theory, left.theory)),
          std::max(0.0, std::min(leaving.practice, left.practice))};
}

void add(sql::Recordset& shares, int from, int to, const Hours& taught) {
  const Hours own = hoursOf(shares.row(to));
  shares.set(to, "LT", own.theory + taught.theory);
  shares.set(to, "TH", own.practice + taught.practice);
  shares.set(to, "sogio", own.all() + taught.all());
  for (const char* hours : {"ChamThi", "coithi", "rade", "Khac"})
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
  QHash<qint64, Hours> left = hoursOfUnits(ids.join(','));
  QHash<QString, int> shareOf;
  const auto keyOf = [](const ShareOwner& owner) {
    return QString::number(owner.planRow) + '/' + owner.teacher.toUpper();
  };
  QList<std::pair<int, ShareOwner>> leaving;
  for (const sql::Row share : shares) {
    const ShareOwner owner{share["makh"].integer(), share.text("MaGV").trimmed()};
    if (const ShareOwner after = next(owner); after == owner) {
      shareOf.insert(keyOf(owner), share.index());
      left[owner.planRow].take(hoursOf(share));
    } else {
      leaving.emplaceBack(share.index(), after);
    }
  }
  QList<sql::Params> joined;
  for (const auto& [share, owner] : std::as_const(leaving)) {
    const Hours hours = hoursOf(shares.row(share));
    if (const auto own = shareOf.constFind(keyOf(owner)); own != shareOf.cend()) {
      const Hours taught = spare(hours, left[owner.planRow]);
      add(shares, share, *own, taught);
      left[owner.planRow].take(taught);
      joined.append({shares.row(share)["ID"]});
      continue;
    }
    left[owner.planRow].take(hours);
    shares.set(share, "makh", owner.planRow);
    shares.set(share, "MaGV", owner.teacher);
    shareOf.insert(keyOf(owner), share);
  }
  shares.update();
  db().execMany("delete from udeTKB_GV where ID = ?", joined);
}

}  // namespace catalog
