#include "rules/grades/entry/markentry.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/persons/addedtests.h"
#include "rules/common/rights.h"
#include "rules/common/session.h"

namespace grades {
namespace {

bool holdsRight(const QString& staff, const char* right) {
  return gIsAdmin || db().value("select count(*) from udeRights where mahs = ? and menukey = ? and quyen = 1",
                                {staff, right})
                         .flag();
}

}  // namespace

QHash<QString, QStringList> GetCongThucDiem(const QString& classCode, const QStringList& units) {
  QHash<QString, QStringList> components;
  if (units.isEmpty()) return components;
  const QString ofUnits = "mahp in (" + sql::placeholders(units.size()) + ')';
  const sql::Params codes(units.begin(), units.end());
  for (const sql::Row row :
       db().query("select u.mahp, f.MaDiem from udeHocPhan u left join udeCongThuc f on f.mact = "
                  "u.macongthuc where len(u.macongthuc) > 0 and u." +
                      ofUnits + " order by f.stt, f.ID",
                  codes)) {
    QStringList& list = components[row.text(0).trimmed()];
    if (!row.isNull(1)) list.append(row.text(1).trimmed());
  }
  const QString owner = classCode.left(kClassCode);
  const AddedTests tests = AddedTests::ofOwners({owner, owner.left(kMajorCode)}, units);
  for (auto [unit, list] : components.asKeyValueRange())
    for (const AddedTest& test : tests.ofClass(owner, unit)) list.append(test.name);
  return components;
}

int GetHocKyHocPhan(const QString& unit, const QString& classCode) {
  return int(
      db().value(
              "select lanhb from udeHocBong where mahp = ? and Malop in (?, ?) order by len(Malop) desc, ID",
              {unit, classCode.left(kClassCode), classCode.left(kMajorCode)})
          .integer());
}

QString GetKhoaDauDangHoc(const QString& levelAndMode) {
  return db()
      .value("select min(substring(malop, 6, 2)) from udeLop where isnull(ketthuc, 0) = 0 and malop like ?",
             {"1_______" + levelAndMode + '%'})
      .text();
}

bool CoQuyenNhapDiemTN(const QString& staff, const QString& classCode) {
  if (gIsAdmin ||
      !db().value("select KhoaTN from udeLop where malop = ?", {classCode.left(kClassCode)}).flag())
    return true;
  return holdsRight(staff, EntryRight::kGraduation);
}

}  // namespace grades
