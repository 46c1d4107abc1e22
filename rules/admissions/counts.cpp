#include "rules/admissions/counts.h"

#include "rules/admissions/applicants.h"
#include "rules/common/cachedtable.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/visibility.h"

namespace admissions {
namespace {

constexpr int kProvinceCode = 2;

/// Major and payments come from where they are kept, not from the record's copies, which may be old.
void readPeriod(QList<Counted>& records, const CountFilter& filter, const Days& days, bool isEarlier) {
  Intake intake = filter.intake;
  if (isEarlier) {
    if (intake.year > 0) --intake.year;
    intake.cohort.reset();  // each year's have names of their own
  }
  // A record without a day of entry is older than any.
  const Condition entered = days.from.isValid()
                                ? within("udeHoSoSV.Ngaytao", days)
                                : anyOf({within("udeHoSoSV.Ngaytao", days), {"udeHoSoSV.Ngaytao is null"}});
  const Condition which =
      ofRecordKinds() && intake.condition() && entered && Condition{"udeHoSoSV.Hoten <> ''"};
  const auto fits = [](std::optional<bool> wanted, bool is) { return wanted.value_or(is) == is; };
  const QHash<QString, Paid> payments = paymentsOf(which);
  for (const sql::Row row : db().query(
           "select udeHoSoSV.mahs, Hoten, masv, ngaySinh, NoiSinh, diaChi, Mobile, sohs, NguonTin, DiaChiMa, "
           "TNPTTH, NopHS, m.MaNganhDT from udeHoSoSV left join udeNganh m on m.manganh = "
           "left(udeHoSoSV.mahs, 5) where " +
               which.sql + " order by udeHoSoSV.mahs",
           which.values)) {
    const QString code = row.text("mahs").trimmed();
    const Paid paid = payments.value(code);
    const Counted one{.code = code,
                      .name = row.text("Hoten"),
                      .number = row.text("masv"),
                      .birthDate = row.text("ngaySinh"),
                      .birthplace = row.text("NoiSinh"),
                      .address = row.text("diaChi"),
                      .mobile = row.text("Mobile"),
                      .fileNumber = row.number("sohs"),
                      .source = row.text("NguonTin").trimmed(),
                      .home = row.text("DiaChiMa").trimmed(),
                      .school = row.text("TNPTTH").trimmed(),
                      .major = row.text("MaNganhDT").trimmed(),
                      .handedIn = row.flag("NopHS"),
                      .paidFee = paid.fees > 0,
                      .paidTuition = paid.tuition > 0,
                      .isEarlier = isEarlier,
                      .isSeen = maySee(code)};
    if (fits(filter.handedIn, one.handedIn) && fits(filter.paidFee, one.paidFee) &&
        fits(filter.paidTuition, one.paidTuition))
      records += one;
  }
}

QString keyOf(const Counted& record, CountBy by) {
  switch (by) {
    case CountBy::Source:
      return record.source;
    case CountBy::Home:
      return record.home.left(kProvinceCode);
    case CountBy::SchoolProvince:
      return record.school.left(kProvinceCode);
    case CountBy::Major:
      return record.major;
    default:
      return record.school;
  }
}

QList<CountGroup> groupsFrom(const QString& select, const sql::Params& values = {}) {
  QList<CountGroup> groups;
  for (const sql::Row row : db().query(select + " collate Vietnamese_CI_AS", values))
    groups.append({row.text(0).trimmed(), row.text(0).trimmed(), row.text(1)});
  return groups;
}

QList<CountGroup> majorsOf(const Intake& intake) {
  QList<CountGroup> majors;
  for (const CountGroup& item :
       groupsFrom("select ma, ten from udeTieuthuc where left(ma, 2) = 'T8' and len(ma) > 2 order by ten"))
    if (const Category* found = findCategory(item.key))
      if (const Category major = *found;
          (intake.levels.isEmpty() || intake.levels.contains(int(major.weight))) &&
          (intake.majors.isEmpty() || intake.majors.contains(major.nameE)))
        majors.append({major.nameE, GetTenTieuThucTrongSo("CD", major.weight), major.name});
  return majors;
}

}  // namespace

QList<Counted> readCounted(const CountFilter& filter, const Days& later, const std::optional<Days>& earlier) {
  QList<Counted> records;
  if (earlier) readPeriod(records, filter, *earlier, true);
  readPeriod(records, filter, later, false);
  return records;
}

QList<CountGroup> countGroups(CountBy by, const Intake& intake, const QString& province) {
  switch (by) {
    case CountBy::Source:
      return groupsFrom(
          "select ma, ten from udeTieuthuc where left(ma, 2) = 'NT' and len(ma) > 2 order by ten");
    case CountBy::Major:
      return majorsOf(intake);
    case CountBy::School:
      return groupsFrom(
          "select madp, TenDP from udeDiaPhuong where len(madp) >= 5 and Loai = 'TR' and madp like ? order "
          "by TenDP",
          {province + '%'});
    default:
      return groupsFrom(
          "select madp, TenDP from udeDiaPhuong where len(madp) = 2 and isnull(Loai, 'DP') = 'DP' order by "
          "TenDP");
  }
}

QList<Counted> CountRow::behind(const Measure& measure) const {
  QList<Counted> records;
  std::ranges::copy_if(members, std::back_inserter(records), measure);
  return records;
}

QList<CountRow> dealOut(const QList<Counted>& records, CountBy by, const QList<CountGroup>& groups) {
  QList<CountRow> rows(1);
  QHash<QString, qsizetype> rowOf;
  for (const CountGroup& group : groups) {
    if (group.key.isEmpty() || rowOf.contains(lookupKey(group.key))) continue;
    rowOf.insert(lookupKey(group.key), rows.size());
    rows.append({group});
  }
  for (const Counted& record : records) rows[rowOf.value(lookupKey(keyOf(record, by)))].members += record;
  return rows;
}

std::optional<double> growth(qsizetype earlier, qsizetype later) {
  if (earlier > 0) return 100.0 * double(later - earlier) / double(earlier);
  return later > 0 ? std::optional(100.0) : std::nullopt;
}

}  // namespace admissions
