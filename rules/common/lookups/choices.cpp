#include "rules/common/lookups/choices.h"

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/fieldkinds.h"
#include "rules/common/lookups/plainitems.h"
#include "system/clock.h"
#include "system/numberformat.h"

ui::ComboItem allItem(const QString& key) { return {.text = "Tất cả", .key = key, .level = -1}; }

ui::ComboItems withAll(const ui::ComboItems& items, const QString& key) {
  return ui::ComboItems{allItem(key)} + items;
}

// --- Majors

ui::ComboItems FillNganh(const QString& prefix) {
  ui::ComboItems items;
  for (const sql::Row row :
       db().query("select manganh, tennganh from udeNganh where (ketthuc = 0 or ketthuc is null) "
                  "and manganh like ? order by manganh",
                  {prefix + '%'}))
    items.append({.text = row.text(1), .key = row.text(0).trimmed(), .more = {row.text(0)}});
  return items;
}

ui::ComboItems FillNganhList(const QString& code) {
  ui::ComboItems items;
  for (const sql::Row row :
       db().query("select n.manganh, n.tennganh, n.Mota, d.tendv from udeNganh n "
                  "inner join udeDonvi d on d.madv = left(n.manganh, 3) "
                  "where (d.an = 0 or d.an is null) and (n.ketthuc = 0 or n.ketthuc is null) "
                  "and n.manganh like ? order by n.manganh, n.tennganh, n.Mota",
                  {code.left(kMajorCode) + '%'})) {
    const QString description = row.text("Mota");
    items.append(
        {.text = row.text("tennganh") + (description.isEmpty() ? QString() : '(' + description + ')'),
         .key = row.text("manganh").trimmed(),
         .more = {row.text("tendv"), row.text("manganh")}});
  }
  return items;
}

ui::ComboItems FillNganhGrid(int level) {
  ui::ComboItems items;
  for (const sql::Row row : db().query("select manganh, tennganh, Mota from udeNganh "
                                       "where (ketthuc = 0 or ketthuc is null) and manganh in "
                                       "(select left(Malop, 5) from udeLop where substring(Malop, 9, 1) = ?) "
                                       "order by manganh",
                                       {QString::number(level)}))
    items.append({.text = row.text("tennganh"),
                  .key = row.text("manganh").trimmed(),
                  .more = {GetTenDonViMa(row.text("manganh")), row.text("Mota")}});
  return withAll(items, "00");
}

ui::ComboItems FillTieuThucT8(int level) {
  ui::ComboItems items;
  for (const ui::ComboItem& item : categoryItems("T8")) {
    if (level && item.number != level) continue;
    const QString official = findCategory(item.key)->nameE;
    items.append({.text = item.text,
                  .key = official,
                  .number = item.number,
                  .more = {official, GetTenTieuThucTrongSo("CD", item.number), item.key}});
  }
  return withAll(items);
}

// --- Places

ui::ComboItems FillDiaPhuong(Places kind) {
  // Schools stand in the ordinary provinces, military units in provinces of their own.
  constexpr auto kSelect =
      "select madp, TenDP from udeDiaPhuong "
      "where isnull(Loai, 'DP') = ? or (? = 'TR' and isnull(Loai, 'DP') = 'DP' and len(madp) = 2) "
      "order by madp";
  const QString type = kind == Places::Schools ? "TR" : kind == Places::MilitaryUnits ? "DQ" : "DP";
  ui::ComboItems items;
  for (const sql::Row row : db().query(kSelect, {type, type})) {
    const QString code = row.text(0).trimmed();
    const int level = code.size() == 2 ? 0 : code.size() == 6 ? 2 : 1;
    items.append({.text = code + " - " + row.text(1), .key = code, .level = level});
  }
  return items;
}

ui::ComboItems FillDiaPhuongCon(const QString& parent) {
  ui::ComboItems items;
  const QString above = parent.trimmed();
  if (above.size() > 4) return items;
  for (const sql::Row row :
       db().query("select madp, TenDP from udeDiaPhuong where isnull(Loai, 'DP') = 'DP' "
                  "and len(madp) = ? and madp like ? order by TenDP collate Vietnamese_CI_AS, madp",
                  {above.size() + 2, above + '%'}))
    items.append({.text = row.text(1), .key = row.text(0).trimmed()});
  return items;
}

ui::ComboItems SetDiaPhuongText(const QString& code) {
  const QString province = code.trimmed().left(2);
  if (province.isEmpty()) return FillDiaPhuongCon();
  const QString name = GetTenDiaPhuong(province);
  ui::ComboItems items;
  for (const sql::Row row : db().query("select madp, TenDP from udeDiaPhuong where Loai = 'TR' and len(madp) "
                                       "> 2 and madp like ? order by TenDP collate Vietnamese_CI_AS, madp",
                                       {province + '%'}))
    items.append(
        {.text = row.text(1) + (name.isEmpty() ? QString() : ", " + name), .key = row.text(0).trimmed()});
  return items;
}

// --- Plans

namespace {

QString schoolYear(int year) { return QString("%1-%2").arg(year).arg(year + 1); }

/// The text in brackets, with a blank before it; nothing for an empty one.
QString bracketed(const QString& text, const char* before = "") {
  return text.isEmpty() ? QString() : QLatin1String(before) + '(' + text + ')';
}

sql::Recordset plans(const QString& year, const char* order) {
  return db().query(
      "select idcode, NgayBD, NgayKt, Ghichu from udeKehoach where len(idcode) = 7 and idcode like ? "
      "and isnull(MaHocPhan, '') = '' order by idcode " +
          QString(order),
      {year + '%'});
}

}  // namespace

ui::ComboItems FillKeHoach() {
  ui::ComboItems items;
  for (const sql::Row row : plans({}, "desc")) {
    const QString code = row.text("idcode");
    items.append({.text = QString("Học kỳ %1 năm học ").arg(planTerm(code)) +
                          schoolYear(planYear(code).toInt()) + bracketed(row.text("Ghichu")),
                  .key = code});
  }
  return items;
}

ui::ComboItems FillKeHoachNam(const QString& year) {
  ui::ComboItems items;
  for (const sql::Row row : plans(year, "")) {
    const QDate begins = row.date("NgayBD");
    const QString dates =
        begins.isValid() ? begins.toString("dd/MM/yyyy") + " - " + row.date("NgayKt").toString("dd/MM/yyyy")
                         : QString();
    const QString code = row.text("idcode");
    items.append(
        {.text = QString("Học kỳ ") + planTerm(code) + bracketed(dates, " ") + bracketed(row.text("Ghichu")),
         .key = code,
         .number = planTerm(code).toInt()});
  }
  return items;
}

ui::ComboItems FillHocKy() {
  ui::ComboItems items;
  QString year;
  for (const sql::Row row : plans({}, "desc")) {
    const QString code = row.text("idcode");
    const QString years = schoolYear(planYear(code).toInt());
    if (year != planYear(code)) items.append({.text = years, .heading = true});
    year = planYear(code);
    items.append({.text = QString("HK %1 (%2)").arg(planTerm(code)).arg(years), .key = code, .level = 1});
  }
  return items;
}

ui::ComboItems FillNamKy(const QString& classCode) {
  constexpr int kTermsAYear = 2;  // a summer's come behind them
  const int terms = GetSoHocKyNganh(classCode);
  int regular = 0;
  ui::ComboItems items;
  for (const sql::Row row : db().query("select distinct left(idcode, 5) as term from udeKehoach "
                                       "where len(idcode) >= 5 and left(idcode, 4) >= ? order by term",
                                       {"20" + cohortOf(classCode)})) {
    const QString code = row.text(0);
    regular += planTerm(code).toInt() <= kTermsAYear;
    if (terms && regular > terms) break;
    const int year = code.mid(2, 2).toInt();
    items.append({.text = QString("%1 (%2-%3)")
                              .arg(planTerm(code))
                              .arg(year, 2, 10, QChar('0'))
                              .arg(year + 1, 2, 10, QChar('0')),
                  .key = code});
  }
  return withAll(items);
}

ui::ComboItems FillNamKeHoach(const QString& fromYear) {
  ui::ComboItems items;
  for (const sql::Row row : db().query("select distinct left(idcode, 4) as year from udeKehoach "
                                       "where left(idcode, 4) >= ? order by year",
                                       {fromYear}))
    items.append({.text = row.text(0) + " - " + QString::number(row.integer(0) + 1), .key = row.text(0)});
  return items;
}

ui::ComboItems GetMoTaNganh(const QString& major, bool withYears) {
  const Major found = majorOf(major);
  const int terms = found.ended ? 0 : found.terms;
  ui::ComboItems items = termItems(terms, withYears);
  if (withYears && terms) items += wholeCourseItem(terms);
  return items;
}

ui::ComboItems AddToanKhoaItem() {
  ui::ComboItems items{{.text = "Toàn khoá"}};
  for (int term = 1; term <= 20; ++term) items.append({.text = QString::number(term), .number = term});
  return items;
}

// --- Cohorts and students

ui::ComboItems FillKhoaNam(const QString& year) {
  ui::ComboItems items;
  for (const sql::Row row : db().query("select distinct isnull(khoa, '') as khoa from udeLop "
                                       "where substring(Malop, 6, 2) like ? order by khoa",
                                       {year.isEmpty() ? "%" : year.right(2)})) {
    const QString cohort = row.text(0);
    items.append({.text = cohort.isEmpty() ? "Chưa xác định" : cohort, .key = cohort});
  }
  return withAll(items, "All");
}

ui::ComboItems FillKhoaTree() {
  ui::ComboItems items;
  int last = 0;
  for (const sql::Row row :
       db().query("select distinct substring(Malop, 6, 2) as nam, isnull(khoa, '') as khoa "
                  "from udeLop order by nam, khoa")) {
    const int year = 2000 + row.integer(0);
    if (year != last) items.append({.text = QString("Năm %1").arg(year), .number = year});
    last = year;
    const QString cohort = row.text(1);
    items.append({.text = cohort.isEmpty() ? "...." : cohort,
                  .key = cohort,
                  .number = cohort.isEmpty() ? 0 : year,
                  .level = 1});
  }
  return withAll(items, "All");
}

ui::ComboItems yearItems() {
  constexpr int kFirst = 2005, kAhead = 2;
  ui::ComboItems items;
  for (int year = kFirst; year <= sys::today().year() + kAhead; ++year)
    items.append({.text = QString::number(year), .key = QString::number(year), .number = year});
  return items;
}

ui::ComboItems FillSVLop(const QString& classCode) {
  ui::ComboItems items;
  for (const sql::Row row : db().query("select mahs, Hoten, masv from udeHoSoSV where mahs like ? order by "
                                       "tenviet collate Latin1_General_BIN, mahs",
                                       {classCode.left(kClassCode) + '%'}))
    items.append({.text = row.text("Hoten"), .key = row.text("mahs"), .more = {row.text("masv")}});
  return items;
}

ui::ComboItems FillTinhTrangHoSo() {
  return {
      allItem("0"), {.text = "Học tiếp"}, {.text = "Lưu ban", .key = "4"}, {.text = "Thôi học", .key = "8"}};
}

// --- Staff, rooms, schedules

ui::ComboItems staffItems() {
  ui::ComboItems items;
  for (const sql::Row row : db().query("select Hoten, mahs from udeHosoGV where mahs <> '0000000' order by "
                                       "tenviet collate Latin1_General_BIN, mahs"))
    items.append(
        {.text = row.text(0), .key = row.text(1), .more = {row.text(1), GetTenDonViMa(row.text(1))}});
  return items;
}

ui::ComboItems roomItems() {
  ui::ComboItems items;
  for (const sql::Row row : db().query("select maPhong, sochohoc from udePhongHoc order by stt, ID"))
    items.append({.text = row.text(0), .key = row.text(0), .more = {row.text(1)}});
  return items;
}

ui::ComboItems scheduleItems() {
  return {
      {.text = " "},
      {.text = "Sáng: 2,4,6", .key = "10,2,4"},
      {.text = "Chiều: 2,4,6", .key = "20,2,4"},
      {.text = "Tối: 2,4,6", .key = "30,2,4"},
      {.text = "Sáng: 3,5,7", .key = "11,3,5"},
      {.text = "Chiều: 3,5,7", .key = "21,3,5"},
      {.text = "Tối: 3,5,7", .key = "31,3,5"},
  };
}

// --- Fees

ui::ComboItems FillLoaiHoSo() {
  ui::ComboItems items{allItem(),
                       {.text = "Học phí", .key = "0"},
                       {.text = "Thi lại", .key = "1"},
                       {.text = "Học lại", .key = "2"},
                       {.text = "Thu theo nhóm", .key = "3"}};
  const std::pair<const char*, const char*> groups[] = {{"Khoản thu tuyển sinh", "T9"},
                                                        {"Khoản thu khác", "TO"}};
  for (const auto& [heading, group] : groups) {
    items.append({.text = heading});
    for (const ui::ComboItem& item : categoryItems(group))
      items.append({.text = item.text,
                    .key = item.key,
                    .number = item.number,
                    .more = {sys::formatNumber(item.number, "### ### ###"), item.key},
                    .level = 1});
  }
  return items;
}

ui::ComboItems FillNhanVienThu() {
  ui::ComboItems items;
  for (const sql::Row row :
       db().query("select NhanVien from udeHocPhi where NhanVien <> '' group by NhanVien "
                  "order by NhanVien collate Vietnamese_CI_AS"))
    items.append({.text = row.text(0), .key = row.text(0)});
  return withAll(items);
}

ui::ComboItems FillQuyenThu() {
  ui::ComboItems items;
  QString year;
  for (const sql::Row row : db().query("select Nam, ma, ten from udeQuyenThu where Nam in "
                                       "(select top 3 Nam from udeQuyenThu group by Nam order by Nam desc) "
                                       "order by Nam desc, ID")) {
    if (year != row.text("Nam")) {
      year = row.text("Nam");
      items.append({.text = year, .key = year});
    }
    items.append({.text = row.text("ma"), .key = row.text("ma"), .more = {row.text("ten")}, .level = 1});
  }
  return withAll(items);
}

// --- Templates and conditions

ui::ComboItems LoadCboMauIn(const QString& kind) {
  ui::ComboItems items;
  for (const sql::Row row :
       db().query("select ID, tenthe from udemauIn where isnull(Loai, '') = ? and tenthe <> '' "
                  "order by tenthe collate Vietnamese_CI_AS, ID",
                  {kind}))
    items.append({.text = row.text("tenthe"), .number = row.integer("ID")});
  return items;
}

QString templateName(const QString& id) {
  static CachedTable<QString> names("udemauIn", "ID", "select ID, tenthe from udemauIn",
                                    [](QString& name, const sql::Row& row) { name = row.text("tenthe"); });
  return names[id];
}

ui::ComboItems FillDieuKien(const QString& fieldKind, int datePart) {
  ui::ComboItems items{{.text = "="}, {.text = "<>"}};
  const FieldKind kind = ::fieldKind(fieldKind);
  if (kind == FieldKind::Date || kind == FieldKind::Number) {
    for (const char* comparison : {">", ">=", "<", "<="}) items.append({.text = comparison});
    if (kind == FieldKind::Date)
      for (ui::ComboItem& item : items) item.number = datePart;
  } else if (kind == FieldKind::Text || kind == FieldKind::Memo) {
    items.append({.text = "Có chứa bên trái", .number = 1});
    items.append({.text = "Có chứa bên phải", .number = 2});
    items.append({.text = "Có chứa trong", .number = 3});
  } else if (kind == FieldKind::Place || kind == FieldKind::School || kind == FieldKind::MilitaryUnit) {
    items.append({.text = "Các địa phương trực thuộc", .number = 1});
  }
  return items;
}
