#include "rules/statistics/majortree.h"

#include "rules/common/cachedtable.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"

namespace statistics {
namespace {

/// The place of each code in the order of a statement.
QHash<QString, int> placesIn(const QString& select) {
  QHash<QString, int> places;
  for (const sql::Row row : db().query(select)) places.insert(lookupKey(row.text(0)), row.index());
  return places;
}

}  // namespace

QList<Tally> tallyStudents(const Condition& where, const QStringList& values, const Condition& joined) {
  const QString groups =
      (QStringList{"left(udeHoSoSV.mahs, 5)", "substring(udeHoSoSV.mahs, 9, 2)"} + values).join(", ");
  QList<Tally> tallies;
  for (const sql::Row row : db().query(QString("select count(*), %1 from udeHoSoSV %2 where %3 group by %1")
                                           .arg(groups, joined.sql, where.sql),
                                       joined.values + where.values)) {
    Tally tally{row.text(1), row.text(2).left(1).toInt(), row.text(2).mid(1).toInt(), {}, row.integer(0)};
    for (int value = 0; value < values.size(); ++value) tally.values += row.text(3 + value).trimmed();
    if (!majorOf(tally.major).code.isEmpty()) tallies += tally;
  }
  return tallies;
}

void addMajorRows(Table& table, const QList<MajorCounts>& majors, Outline outline, int top) {
  const bool byUnit = outline == Outline::Units;
  static constexpr auto kUnits = "select madv from udeDonvi order by stt, madv";
  const QHash<QString, int> units = byUnit ? placesIn(kUnits) : QHash<QString, int>();
  const QHash<QString, int> order = placesIn(QString("select manganh from udeNganh order by %1, manganh")
                                                 .arg(byUnit ? "tennganh collate Vietnamese_CI_AS" : "stt"));
  struct Place {
    int level, mode, unit;
    QString faculty;
    int major;
    bool operator<(const Place& other) const {
      return std::tie(level, mode, unit, faculty, major) <
             std::tie(other.level, other.mode, other.unit, other.faculty, other.major);
    }
  };
  std::map<Place, MajorCounts> rows;
  for (const MajorCounts& one : majors) {
    const QString faculty = byUnit ? one.major.left(kUnitCode) : majorOf(one.major).faculty.trimmed();
    const Place place{one.level, one.mode, units.value(lookupKey(faculty)), faculty,
                      order.value(lookupKey(one.major))};
    if (const auto [row, isNew] = rows.try_emplace(place, one); !isNew) add(row->second.counts, one.counts);
  }

  const Place* above = nullptr;
  for (const auto& [place, row] : rows) {
    const bool newLevel = !above || above->level != place.level;
    const bool newMode = newLevel || above->mode != place.mode;
    const QString mode = GetTenTieuThucTrongSo("HT", place.mode);
    if (newLevel)
      table.rows.append({.level = top,
                         .texts = {{"cap", GetTenTieuThucTrongSo("CD", place.level)}},
                         .tint = tint::kBlue,
                         .bold = true});
    if (newMode && byUnit)
      table.rows.append({.level = top + 16, .texts = {{"he", mode}}, .tint = tint::kPeach});
    if (newMode || above->faculty != place.faculty) {
      const QString name = byUnit ? GetTenDonViMa(place.faculty) : GetTieuThuc(place.faculty);
      // Without rows for the modes, a faculty that stands twice under a level has to say why.
      table.rows.append(
          {.level = top + 32,
           .texts = {{"cap", byUnit ? "" : mode}, {"he", "  " + (name.isEmpty() ? "Chưa xác định" : name)}},
           .tint = tint::kGreen});
    }
    table.rows.append(
        {.level = top + 48,
         .key = row.major,
         .texts = {{"he", "    - " + (byUnit ? "" : row.major + ": ") + GetTenNganh(row.major, true)}},
         .counts = row.counts});
    above = &place;
  }
}

QList<TableColumn> leadingColumns() {
  return {textColumn("STT", "STT", 70), textColumn("cap", "Cấp đào tạo", 110),
          textColumn("he", "Hình thức đào tạo/Khoa/Ngành", 260),
          countColumn(kStudents, "Tổng số SV", tint::kGreen)};
}

}  // namespace statistics
