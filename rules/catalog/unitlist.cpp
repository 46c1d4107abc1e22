#include "rules/catalog/unitlist.h"

#include <QSet>

#include "rules/common/accountscope.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/rights.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/visibility.h"
#include "rules/grades/entry/entrygate.h"

namespace {

enum ItemNumber : int { Summary = 0, General = 1, Other = 2 };

QString listKey(const QString& code, const QString& credits) { return code + QString(13, ' ') + credits; }

/// What the user may choose in a class, by scope and teaching.
class Chooser {
 public:
  explicit Chooser(const QString& classCode) : classCode_(classCode), scope_(userScope()) {
    if (gIsAdmin) return;
    const QStringList taught = GetLopGVDay(classCode);
    taught_ = QSet(taught.begin(), taught.end());
    leadsClass_ = grades::classesLed().contains(classCode);
    forFaculties_ = GetRight(EntryRight::kFaculty) == 1 && !scope_.units().isEmpty();
  }

  bool may(const QString& unit) const {
    if (gIsAdmin) return true;
    if (forFaculties_ && !scope_.units().contains(unit.left(kUnitCode))) return false;
    if (taught_.contains(unit)) return true;
    if (scope_.isOwnTeaching()) return leadsClass_;
    if (scope_.isUnset() || scope_.isNone()) return false;
    return scope_.onlyUnit().isEmpty() || isOfFaculty();
  }

  /// Graduation exams are for the whole school and for the class's own faculty.
  bool mayGraduate() const { return scope_.isWholeSchool() || isOfFaculty(); }

 private:
  /// The class belongs to the faculty that is the user's whole scope.
  bool isOfFaculty() const {
    const QString unit = scope_.onlyUnit();
    return !unit.isEmpty() && classCode_.startsWith(unit);
  }

  const QString classCode_;
  const AccountScope scope_;
  QSet<QString> taught_;
  bool leadsClass_ = false, forFaculties_ = false;
};

ui::ComboItem unitItem(const sql::Row& unit, const QString& term) {
  const QString code = unit.text("mahp"), credits = unit.text("heso");
  return {.text = unit.text("TenHP"),
          .key = listKey(code, credits),
          .number = unit.flag("btvh") ? General : Other,
          .more = {unit.text("VietTat"), credits, code, unit.text("sogio"), unit.text("lythuyet"),
                   unit.text("thuchanh"), term}};
}

ui::ComboItem componentItem(const sql::Row& component, const QString& name, const QString& code,
                            const QString& term) {
  const QString credits = component.text("heso");
  return {.text = name,
          .key = listKey(code, credits),
          .number = Other,
          .more = {component.text("VietTat"), credits, code, "", "", component.text("thuchanh"), term}};
}

/// The units that may replace others, by code.
QHash<QString, int> readSubstitutes(const sql::Recordset& plan, sql::Recordset& units) {
  QSet<QString> codes;
  for (const sql::Row row : plan)
    for (const QString& code : row.text("tuChon").split(',', Qt::SkipEmptyParts))
      codes.insert(code.trimmed());
  QHash<QString, int> rows;
  if (codes.isEmpty()) return rows;
  sql::Params values;
  for (const QString& code : std::as_const(codes)) values << code;
  units =
      db().query("select * from udeHocPhan where mahp in (" + sql::placeholders(values.size()) + ")", values);
  for (const sql::Row row : units) rows.insert(row.text("mahp"), row.index());
  return rows;
}

}  // namespace

QStringList unitListCaptions(const QString& classCode) {
  return {"Tên học phần", "Viết tắt", creditsWord(classCode), "Mã HP", "Số tiết", "LT", "TH", "Học kỳ"};
}

ui::ComboItems LoadHocPhanLop(const QString& classCode, const UnitList& wanted) {
  QString sql =
      "select u.mahp, u.TenHP, u.VietTat, u.heso, u.sogio, u.lythuyet, u.thuchanh, u.btvh, k.tuChon, b.lanhb "
      "from udeHocBong b inner join udeHocPhan u on u.mahp = b.mahp "
      "left join udeNganh_HocPhan k on k.manganh = left(b.Malop, 5) and k.mahp = b.mahp "
      "where b.Malop like ? and (b.lanhb > 0 or k.mahp = b.mahp)";
  sql::Params params{classCode + '%'};
  if (wanted.term) {
    sql += " and b.lanhb = ?";
    params << wanted.term;
  }
  sql::Recordset plan = db().query(sql + " order by b.lanhb, b.stt, b.ID", params);
  if (plan.isEmpty() && classCode.size() == kMajorCode && wanted.term == 0)
    plan = db().query(
        "select u.mahp, u.TenHP, u.VietTat, u.heso, u.sogio, u.lythuyet, u.thuchanh, u.btvh, k.tuChon, "
        "k.HocKy as lanhb from udeNganh_HocPhan k inner join udeHocPhan u on u.mahp = k.mahp "
        "where k.manganh = ? order by k.HocKy, k.stt, k.ID",
        {classCode});
  sql::Recordset substitutes;
  const QHash<QString, int> substituteRows = readSubstitutes(plan, substitutes);
  const Chooser chooser(classCode);

  ui::ComboItems items;
  QSet<QString> listed;  // several classes may have the same plan
  for (const sql::Row row : plan) {
    const QString place = row.text("mahp") + ' ' + row.text("lanhb");
    if (listed.contains(place)) continue;
    listed.insert(place);
    const QString term = GetHocKyText(row.integer("lanhb"), classCode);
    const bool isOffered = chooser.may(row.text("mahp"));
    if (isOffered) items.append(unitItem(row, term));
    for (const QString& code : row.text("tuChon").split(',', Qt::SkipEmptyParts))
      if (const auto found = substituteRows.constFind(code.trimmed());
          found != substituteRows.cend() && chooser.may(code.trimmed())) {
        items.append(unitItem(substitutes.row(*found), term));
        items.last().level = isOffered ? 1 : 0;
      }
  }

  const bool withExams = wanted.graduation && chooser.mayGraduate();
  if (!wanted.components && !withExams) return items;
  const sql::Recordset components = db().query(
      "select * from udeNganhdiem where manganh = ? order by stt, ID", {classCode.left(kMajorCode)});
  if (wanted.components)
    for (const sql::Row row : components)
      items.append(componentItem(row, "  - " + row.text("tendiem"), row.text("MaDiem"), " "));
  if (!withExams) return items;
  for (const sql::Row row : components)
    for (int attempt = 1; attempt <= 4 && !row.text("macongthuc").isEmpty(); ++attempt)
      items.append(componentItem(row, QString("Thi tốt nghiệp L%1: %2").arg(attempt).arg(row.text("tendiem")),
                                 QString("L%1%2").arg(attempt).arg(row.text("MaDiem")),
                                 QString("Lần %1").arg(attempt)));
  items.append({.text = "Tổng hợp điểm Tốt nghiệp", .key = "TN", .number = Summary});
  return items;
}
