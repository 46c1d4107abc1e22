#include "rules/common/lookups/categories.h"

#include <algorithm>

#include "rules/common/cachedtable.h"
#include "rules/common/texts/texts.h"

namespace {

/// Where codes stand outside the records that the field dictionary describes.
// clang-format off
constexpr struct {
  const char* group;
  const char* table;
  const char* column;
  const char* caption;
} kOtherFields[] = {
    {"KC", "udeHocPhan",    "macongthuc",   "học phần"},
    {"KC", "udeNganhdiem",  "macongthuc",   "thi tốt nghiệp"},
    {"KC", "udeCongThuc",   "mact",         "công thức điểm"},
    {"KD", "udeCongThuc",   "MaDiem",       "công thức điểm"},
    {"KO", "udeNganh",      "KhoaQuanly",   "ngành học"},
    {"TI", "udeHocPhan",    "maThi",        "học phần"},
    {"TI", "udeHocPhanCT",  "LoaiBaiGiang", "bài giảng"},
    {"TU", "udeHocPhan",    "maTT",         "học phần"},
    {"LP", "udeHocPhan",    "loaiPhong",    "học phần"},
    {"LP", "udePhongHoc",   "loaiPhong",    "phòng học"},
    {"LP", "udeTKB",        "RB_KieuPhong", "kế hoạch giảng dạy"},
    {"LP", "TKB_RBuoc",     "RB_KieuPhong", "ràng buộc xếp lịch"},
    {"VT", "udePhongHoc",   "ViTri",        "phòng học"},
    {"VT", "udeLop",        "diadiemhoc",   "lớp"},
    {"VT", "udeLopHocPhan", "diadiemhoc",   "nhóm học phần"},
    {"VT", "udeTKB",        "ViTri",        "kế hoạch giảng dạy"},
    {"VT", "TKB_RBuoc",     "ViTri",        "ràng buộc xếp lịch"},
    {"PH", "udeHocPhan",    "listPhong",    "học phần"},
    {"N1", "udeLopHocPhan", "Nhom",         "nhóm học phần"},
    {"N9", "udeLop",        "NhomSoGB",     "lớp"},
    {"N9", "udeHoSoSV",     "NhomSoGB",     "hồ sơ"},
    {"LD", "udeHoSoSV",     "lydoluu",      "hồ sơ lưu"},
    {"LD", "udeHosoGV",     "lydo",         "hồ sơ cán bộ lưu"},
    {"DO", "udemiengiam",   "Doituong",     "miễn giảm"},
    {"DO", "udeMucHP",      "Loai",         "mức học phí"},
    {"HA", "udeMucHP",      "Loai",         "mức học phí"},
    {"HA", "udeKetQua",     "xeploai1",     "kết quả học tập"},
    {"HA", "udeTotNghiep",  "xeploai",      "tốt nghiệp"},
    {"DH", "udeTotNghiep",  "DanhHieu",     "tốt nghiệp"},
    {"DH", "udeVanBang",    "DanhHieu",     "văn bằng"},
    {"H1", "udeHocPhi",     "HinhThuc",     "phiếu thu"},
    {"H1", "udeChiTietHP",  "HinhThuc",     "phiếu thu"},
    {"BV", "udeChiTietHP",  "BenhVien",     "phiếu thu"},
    {"TO", "udeChiTietHP",  "Khoan",        "phiếu thu"},
    {"T9", "udeChiTietHP",  "Khoan",        "phiếu thu"},
    {"N5", "udeXulyOnline", "MaCV",         "xử lý online"},
    {"N5", "udeYeucau",     "MaCV",         "yêu cầu online"},
    {"N7", "udeYeucau",     "tinhtrang",    "yêu cầu online"},
    {"N7", "udeYeucau",     "tinhtrangTC",  "yêu cầu online"},
    {"KS", "KS_CauHoi",     "Nhom",         "câu hỏi khảo sát"},
};
// clang-format on

CachedTable<QList<Category>>& dictionary() {
  static CachedTable<QList<Category>> groups(
      "udeTieuthuc", "nhom",
      "select *, left(ma, 2) as nhom from udeTieuthuc where len(ma) > 2 order by stt, ma",
      [](QList<Category>& group, const sql::Row& row) {
        group.append({.code = row.text("ma").trimmed(),
                      .name = row.text("ten"),
                      .nameE = row.text("tenE"),
                      .weight = row.number("trongso"),
                      .isDefault = row.flag("Defa"),
                      .hidden = row.flag("an"),
                      .regulation = row.text("madn")});
      });
  return groups;
}

const Category* find(const QString& group, const auto& fits) {
  const auto& groups = dictionary().all();
  const auto items = groups.constFind(lookupKey(group));
  if (items == groups.cend()) return nullptr;
  const auto found = std::ranges::find_if(*items, fits);
  return found == items->end() ? nullptr : &*found;
}

/// Weights are stored in single precision: 0.1 comes back as 0.100000001.
bool hasWeight(const Category& item, double weight) { return float(item.weight) == float(weight); }

}  // namespace

QList<Category> categories(const QString& group) { return dictionary()[group]; }

const Category* findCategory(const QString& code) {
  return find(code.left(2), [key = code.trimmed()](const Category& item) {
    return item.code.compare(key, Qt::CaseInsensitive) == 0;
  });
}

const Category* findCategory(const QString& group, double weight) {
  return find(group, [weight](const Category& item) { return hasWeight(item, weight); });
}

void reloadCategories() { dictionary().forget(); }

QString GetTieuThuc(const QString& code) {
  const Category* item = findCategory(code);
  return item ? item->name : QString();
}

QString GetTenTieuThucTrongSo(const QString& group, double weight) {
  const Category* item = findCategory(group, weight);
  return item ? item->name : QString();
}

QString FillTieuThucByPrefix(const QString& group, double weight, const QString& within) {
  QString code;
  for (const Category& item : categories(group))
    if (hasWeight(item, weight) && (within.isEmpty() || within.contains(item.code, Qt::CaseInsensitive)))
      code = item.code;
  return code;
}

QString GetTrongSoTieuThuc(const QString& code) {
  const Category* item = findCategory(code);
  return item ? QString::number(item->weight, 'g', 6) : QString();
}

QString GetDefaultTieuThuc(const QString& group) {
  for (const Category& item : categories(group))
    if (item.isDefault) return item.code;
  return {};
}

ui::ComboItems categoryItems(const QString& group) {
  QList<Category> items = categories(group);
  items.removeIf([](const Category& item) { return item.hidden; });
  const bool byWeight = group.compare("CD", Qt::CaseInsensitive) == 0;
  std::stable_sort(items.begin(), items.end(), [&](const Category& a, const Category& b) {
    return byWeight ? a.weight < b.weight : VnSortKey(a.name) < VnSortKey(b.name);
  });
  const bool withRegulation = group.compare("HT", Qt::CaseInsensitive) == 0;
  ui::ComboItems result;
  for (const Category& item : std::as_const(items)) {
    result.append({.text = item.name, .key = item.code, .number = int(item.weight)});
    result.last().more << item.code << QString::number(item.weight, 'g', 6);
    if (withRegulation) result.last().more << item.regulation;
  }
  return result;
}

QList<CodedField> codedFields(const QString& group) {
  QList<CodedField> fields;
  for (const sql::Row field :
       db().query("select tab, TenField, min(TenGoi) from udeSysFields where Kieu = ? group by tab, TenField",
                  {group}))
    fields.append({field.text(0).trimmed(), field.text(1).trimmed(), field.text(2)});
  for (const auto& [kind, table, column, caption] : kOtherFields)
    if (group.compare(kind, Qt::CaseInsensitive) == 0) fields.append({table, column, caption});
  // The dictionary also describes fields that this school's database never had.
  fields.removeIf([](const CodedField& field) {
    return !db().tableExists(field.table) ||
           std::ranges::none_of(db().columns(field.table), [&](const sql::ColumnInfo& column) {
             return column.name.compare(field.column, Qt::CaseInsensitive) == 0;
           });
  });
  return fields;
}

void UpdateSysFieldValue(const QString& kind, const QString& oldCode, const QString& newCode) {
  sql::Transaction transaction(db());
  for (const CodedField& field : codedFields(kind)) {
    const QString column = db().column(field.table, field.column);
    db().exec("update " + db().table(field.table) + " set " + column + " = ? where " + column + " = ?",
              {newCode, oldCode});
  }
  transaction.commit();
}
