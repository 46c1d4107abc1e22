#include "rules/administration/summaries.h"

#include "rules/administration/accounts.h"
#include "rules/common/accountscope.h"
#include "rules/common/database.h"

namespace administration {
namespace {

using Kind = SummaryRow::Kind;

/// Empty for nothing, so that the numbers that matter stand out.
QString shown(int count) { return count ? QString::number(count) : QString(); }

/// Rows of year and two counts, under a heading and over their total.
QList<SummaryRow> years(const SummaryRow& heading, const sql::Recordset& counts) {
  QList<SummaryRow> rows{heading};
  int first = 0, second = 0;
  for (const sql::Row row : counts) {
    rows.append({Kind::Data, "Năm: 20" + row.text(0), shown(row.integer(1)), shown(row.integer(2))});
    first += row.integer(1);
    second += row.integer(2);
  }
  rows.append({Kind::Total, "Tổng:", QString::number(first), QString::number(second)});
  return rows;
}

QList<SummaryRow> staffByUnit() {
  QList<SummaryRow> rows{{Kind::Heading, "Hồ sơ", "giảng viên", {}}};
  int number = 0, total = 0;
  for (const sql::Row row : db().query("select udeDonvi.tendv, count(*) from udeHosoGV "
                                       "inner join udeDonvi on udeDonvi.madv = left(udeHosoGV.mahs, 3) "
                                       "where isnull(udeHosoGV.account, '') <> 'ADMIN' group by "
                                       "udeDonvi.tendv order by udeDonvi.tendv collate Vietnamese_CI_AS")) {
    rows.append({Kind::Data, QString::number(++number), row.text(0), row.text(1)});
    total += row.integer(1);
  }
  rows.append({Kind::Total, "Tổng:", {}, QString::number(total)});
  return rows;
}

SummaryRow scopeRow(const QString& stored, const QString& count) {
  const AccountScope scope(stored);
  if (scope.isWholeSchool()) return {Kind::Data, "Quyền", "toàn trường", count};
  if (scope.isOwnTeaching()) return {Kind::Data, "Quyền", "giảng viên", count};
  const QString name = scopeName(stored);
  return name.isEmpty() ? SummaryRow{Kind::Data, "Không", "phân quyền", count}
                        : SummaryRow{Kind::Data, "Quyền", name, count};
}

}  // namespace

QList<SummaryRow> recordSummary() {
  const QString records =
      "from udeHoSoSV inner join udeNganh on udeNganh.manganh = left(udeHoSoSV.MaHS, 5) "
      "inner join udeLop on udeLop.Malop = left(udeHoSoSV.MaHS, 10) and udeLop.Malop not like '2%' ";
  const QString byYear = "group by substring(udeHoSoSV.MaHS, 6, 2) order by nam";
  QList<SummaryRow> rows =
      years({Kind::Heading, "Hồ sơ", "Đang học", "Lưu trữ"},
            db().query("select substring(udeHoSoSV.MaHS, 6, 2) as nam, "
                       "sum(case when udeHoSoSV.luu = 1 then 0 else 1 end), "
                       "sum(case when udeHoSoSV.luu = 1 then 1 else 0 end) " +
                       records + "where isnull(udeNganh.ketthuc, 0) = 0 and isnull(udeLop.ketthuc, 0) = 0 " +
                       byYear));
  rows += years(
      {Kind::Heading, "Hồ sơ", "Đã kết thúc", "Tốt nghiệp"},
      db().query(
          "select substring(udeHoSoSV.MaHS, 6, 2) as nam, count(*), count(graduates.mahs) " + records +
          "left join (select distinct mahs from udeVanbang where isnull(xeploai, '') not like N'Không%') "
          "graduates on graduates.mahs = udeHoSoSV.MaHS where udeNganh.ketthuc = 1 or udeLop.ketthuc = 1 " +
          byYear));
  return rows + staffByUnit();
}

QList<SummaryRow> userSummary() {
  QList<SummaryRow> rows;
  int accounts = 0;
  for (const sql::Row row : db().query("select accountRight, count(*) from udeHosoGV where account <> '' and "
                                       "account <> 'ADMIN' group by accountRight order by accountRight")) {
    rows.append(scopeRow(row.text(0), row.text(1)));
    accounts += row.integer(1);
  }
  rows.prepend({Kind::Heading, "Tổng số", "Người dùng:", QString::number(accounts)});

  rows.append({Kind::Heading, {}, "Online", "Login"});
  for (const sql::Row row :
       db().query("select substring(VarName, 7, 50), VarCapTion, udeHosoGV.Hoten from udeConfig "
                  "left join udeHosoGV on udeHosoGV.account = substring(VarName, 7, 50) "
                  "where VarName like 'BatDau%' and VarValue = '1' order by right(VarCapTion, 8)"))
    rows.append({Kind::Data, row.text(0), row.text(2), row.text(1)});
  return rows;
}

}  // namespace administration
