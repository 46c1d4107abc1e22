#include "rules/printcentre/storedtexts.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/printcentre/printoptions.h"

namespace printcentre {
namespace {

constexpr std::pair<const char*, QString StoredText::*> kColumns[] = {
    {"TieuDe", &StoredText::TieuDe},   {"VeViec", &StoredText::VeViec},   {"VeViec2", &StoredText::VeViec2},
    {"KinhGui", &StoredText::KinhGui}, {"NoiDung", &StoredText::NoiDung}, {"CuoiBC", &StoredText::CuoiBC},
    {"NguoiKy", &StoredText::NguoiKy}, {"KyThay", &StoredText::KyThay},   {"ten", &StoredText::ten},
};

QString boldKey(qint64 id) { return QString("InDam%1").arg(id); }

}  // namespace

ui::ComboItems LoadCboBC() {
  ui::ComboItems items;
  for (const sql::Row row : db().query("select ID, TieuDe, VeViec from udeBaoCao where Loai = 0 order by ID"))
    items.append({.text = row.text(1) + " (" + row.text(2) + ')', .number = row.integer(0)});
  return items;
}

StoredText SetNoticeDefaults() {
  return {.TieuDe = "THÔNG BÁO",
          .VeViec = "V/v ...",
          .KinhGui = "Kính gửi:",
          .CuoiBC = gCuoiBC,
          .NguoiKy = "Chức vụ Người ký ",
          .KyThay = "Chức vụ ký thay",
          .ten = "Tên người ký"};
}

std::optional<StoredText> findStoredText(qint64 id) {
  const sql::Recordset rows = db().query("select * from udeBaoCao where Loai = 0 and ID = ?", {id});
  if (rows.isEmpty()) return {};
  StoredText text{.id = id, .bold = GetConfig(boldKey(id)) == "1"};
  for (const auto& [column, part] : kColumns) text.*part = rows.first().text(column);
  return text;
}

std::optional<qint64> SaveBaoCao(const StoredText& text) {
  sql::Transaction transaction(db());
  requireRight(kPrintCommand, Right::Edit);
  if (text.TieuDe.trimmed().isEmpty()) throw Refusal("Phải nhập Thông tin dòng đầu tiên ");
  QStringList columns;
  sql::Params values;
  for (const auto& [column, part] : kColumns) {
    columns += column;
    values += text.*part;
  }

  qint64 id = text.id;
  if (id == 0)
    id = db().insert("insert into udeBaoCao (Loai, " + columns.join(", ") + ") values (0, " +
                         sql::placeholders(values.size()) + ')',
                     values);
  else if (db().exec("update udeBaoCao set " + columns.join(" = ?, ") + " = ? where Loai = 0 and ID = ?",
                     values + sql::Params{id}) == 0)
    return {};
  SetConfig(boldKey(id), text.bold ? "1" : "0");
  transaction.commit();
  return id;
}

}  // namespace printcentre
