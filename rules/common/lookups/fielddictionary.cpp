#include "rules/common/lookups/fielddictionary.h"

#include "rules/common/cachedtable.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/settings.h"
#include "sql/lock.h"

namespace lookups {
namespace {

const QString kAdmissions = "TS";

struct {
  const char* kind;
  const char* text;
} constexpr kKinds[] = {{"202", "Text (Văn bản)"},         {"203", "Text (Văn bản)"},
                        {"3", "Int (Số nguyên)"},          {"4", "Float (Số thực)"},
                        {"135", "Datetime  (Kiểu ngày)"},  {"11", "Yes/No (Lựa chọn)"},
                        {"MNG", "Danh sách ngành"},        {"MDP", "Địa phương"},
                        {"MTR", "Địa phương: Trường học"}, {"MDQ", "Địa phương: Đơn vị quân đội"}};

/// Names of the category groups.
CachedTable<QString>& groups() {
  static CachedTable<QString> groups("udeTieuthuc", "ma", "select ma, ten from udeTieuthuc where len(ma) = 2",
                                     [](QString& name, const sql::Row& row) { name = row.text("ten"); });
  return groups;
}

Field fieldOf(const sql::Row& row) {
  return {.id = row["ID"].integer(),
          .name = row.text("TenField"),
          .caption = row.text("TenGoi"),
          .note = row.text("BoSung"),
          .kind = row.text("Kieu").trimmed(),
          .group = row.integer("Nhom"),
          .order = row.integer("stt"),
          .inLists = row.flag("ViewList"),
          .inAdmissions = row.flag("Tuyensinh"),
          .inFees = row.flag("HocPhi"),
          .mandatory = row.flag("KiemTra"),
          .editors = row.text("listacc").split(',', Qt::SkipEmptyParts)};
}

/// Lists of earlier versions mean something else; they are emptied before the first right is given.
void forgetOldRights() {
  const QString marker = "UPDATE_18.07.16";
  if (GetConfig(marker, "0") != "0") return;
  db().exec("update udeSysFields set listacc = ''");
  SetConfig(marker, "1");
}

/// The stored rows of these fields, and which row each id has.
std::pair<sql::Recordset, QHash<qint64, int>> storedFields() {
  std::pair<sql::Recordset, QHash<qint64, int>> stored;
  stored.first = db().query("select * from udeSysFields where hidden = 0");
  for (const sql::Row row : stored.first) stored.second.insert(row["ID"].integer(), row.index());
  return stored;
}

void setMember(QStringList& list, const QString& member, bool belongs) {
  list.removeAll(member);
  if (belongs) list.append(member);
}

}  // namespace

QList<FieldPage> loadFields(Records records) {
  const bool students = records == Records::Students;
  QList<FieldPage> pages = {
      {students ? "udehososv" : "udehosogv", students ? "Hồ sơ sinh viên" : "Hồ sơ giảng viên"}};
  for (const sql::Row row : db().query(
           "select tabname, TenGoi from udeSysTabs where Loai = ? order by stt, tabname", {students ? 0 : 1}))
    pages.append({row.text(0), row.text(1)});
  QHash<QString, FieldPage*> pageOf;
  for (FieldPage& page : pages) pageOf.insert(page.table.toLower(), &page);
  for (const sql::Row row : db().query("select * from udeSysFields where hidden = 0 order by Nhom, stt, ID"))
    if (FieldPage* page = pageOf.value(row.text("tab").trimmed().toLower()))
      page->fields.append(fieldOf(row));
  for (qsizetype i = 1; i < pages.size(); ++i)  // only the record itself has groups
    std::stable_sort(pages[i].fields.begin(), pages[i].fields.end(),
                     [](const Field& a, const Field& b) { return a.order < b.order; });
  return pages;
}

void saveFields(QList<Edited<Field>>& fields, Records records) {
  sql::Transaction transaction(db());
  requireRight(kFormatCommand, Right::Edit);
  auto [stored, rowOf] = storedFields();
  Joining joining;
  for (Edited<Field>& edit : fields) {
    const int row = rowOf.value(edit.now.id, -1);
    if (row < 0) continue;
    const Field is = fieldOf(stored.row(row));
    const auto store = [&, &stored = stored](const char* column, const char* caption, auto Field::*part) {
      joining.lay(edit.seen.*part, edit.now.*part, is.*part, is.caption + " - " + caption);
      if (edit.now.*part != is.*part) stored.set(row, column, edit.now.*part);
    };
    store("TenGoi", "Tên gọi", &Field::caption);
    store("BoSung", "Bổ sung", &Field::note);
    store("ViewList", "Danh sách", &Field::inLists);
    store("Nhom", "Nhóm", &Field::group);
    store("stt", "TT", &Field::order);
    if (records == Records::Staff) continue;
    store("Tuyensinh", "Tuyển sinh", &Field::inAdmissions);
    store("HocPhi", "Học phí", &Field::inFees);
    store("KiemTra", "Kiểm tra", &Field::mandatory);
  }
  joining.finish();
  stored.update();
  transaction.commit();
}

void saveFieldRights(const QList<FieldRight>& fields, const QStringList& staff) {
  if (staff.isEmpty()) throw Refusal("Chọn cán bộ trước khi lưu quyền cập nhật");
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "field rights");
  requireRight(kFormatCommand, Right::Edit);
  forgetOldRights();
  auto [stored, rowOf] = storedFields();
  for (const FieldRight& field : fields) {
    const int row = rowOf.value(field.id, -1);
    if (row < 0) continue;
    QStringList editors = stored.row(row).text("listacc").split(',', Qt::SkipEmptyParts);
    for (const QString& person : staff) {
      if (field.inRecord) setMember(editors, person, *field.inRecord);
      if (field.inAdmissions) setMember(editors, person + kAdmissions, *field.inAdmissions);
    }
    stored.set(row, "listacc", editors.isEmpty() ? QString() : "," + editors.join(',') + ",");
  }
  stored.update();
  transaction.commit();
}

QString GetKieuDuLieuText(const QString& kind) {
  for (const auto& known : kKinds)
    if (kind == QLatin1String(known.kind)) return known.text;
  return "Tiêu thức: " + groups()[kind] + "(" + kind + ")";
}

}  // namespace lookups
