#include "rules/attendance/criteria.h"

#include <QSet>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"

namespace attendance {
namespace {

QList<Criterion> criteriaOf(const sql::Recordset& rows) {
  QList<Criterion> criteria;
  for (const sql::Row row : rows)
    criteria.append({row.text(0).trimmed(), row.text(1), row.text(2), row.number(3), row.integer(4)});
  return criteria;
}

bool hasScores(const QString& set) {
  for (const sql::Row major :
       db().query("select manganh from udeNganh where len(manganh) = ?", {kMajorCode})) {
    const QString table = markTable(major.text(0));
    if (criteriaSetOf(major.text(0)) == set && !table.isEmpty() &&
        !db().query("select top 1 1 from " + table +
                    " where mahp = 'RLHK' and maheso like 'D%' and diem is not null")
             .isEmpty())
      return true;
  }
  return false;
}

}  // namespace

QString criteriaSetOf(const QString& code) { return IsQuyDinhMoi(code) ? "R102" : "R101"; }

QList<Criterion> loadCriteria(const QString& set) {
  return criteriaOf(db().query(
      "select MaTieuChi, Tieuchi, TieuchiCT, diem, stt from udeTieuChi where maloai = ? order by stt, ID",
      {set}));
}

QList<Criterion> loadSubCriteria(const QString& set) {
  return criteriaOf(db().query(
      "select MaTieuChi, NoiDung, '', diem, stt from udetieuChiCT where MaTieuChi = ? order by stt, ID",
      {set}));
}

void saveCriteria(const QString& set, QList<Edited<Criterion>>& criteria, const QString& command) {
  sql::Transaction transaction(db());
  requireRight(command, Right::Edit);
  sql::Recordset stored = db().query("select * from udeTieuChi where maloai = ?", {set});
  const QList<Criterion> known = loadCriteria(set);
  Joining joining;
  for (Edited<Criterion>& edit : criteria) {
    const auto is = std::ranges::find(known, edit.now.code, &Criterion::code);
    if (is == known.end()) throw Refusal("Tiêu chí " + edit.now.code + " không còn nữa.");
    joining.lay(edit, *is, QString("Tiêu chí %1").arg(is->number), Part{"Nội dung", &Criterion::text},
                Part{"Chi tiết", &Criterion::details}, Part{"Điểm tối đa", &Criterion::maximum},
                Part{"Số thứ tự", &Criterion::number});
  }
  joining.finish();
  QSet<int> places;
  bool moved = false;
  for (const auto& [is, now] : std::as_const(criteria)) {
    if (now.number < 1 || places.contains(now.number))
      throw Refusal("Mỗi tiêu chí phải có một số thứ tự riêng, từ 1 trở lên.");
    places += now.number;
    const int row = stored.find("MaTieuChi", now.code);
    if (now.text != is.text) stored.set(row, "Tieuchi", now.text);
    if (now.details != is.details) stored.set(row, "TieuchiCT", now.details);
    if (now.maximum != is.maximum) stored.set(row, "diem", now.maximum);
    if (now.number != is.number) stored.set(row, "stt", now.number);
    moved |= now.number != is.number;
  }
  if (moved && hasScores(set))
    throw Refusal("Đã có điểm rèn luyện nhập theo thứ tự này nên không đổi được thứ tự các tiêu chí.");
  stored.update();
  transaction.commit();
}

}  // namespace attendance
