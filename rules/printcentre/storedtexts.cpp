#include "rules/printcentre/storedtexts.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/printcentre/printoptions.h"
#include "sql/lock.h"

namespace printcentre {
namespace {

constexpr struct {
  const char *column, *caption;
  QString StoredText::*part;
} kColumns[] = {
    {"TieuDe", "Tiêu đề", &StoredText::TieuDe},
    {"VeViec", "Về việc", &StoredText::VeViec},
    {"VeViec2", "Dòng tiếp theo", &StoredText::VeViec2},
    {"KinhGui", "Kính gửi", &StoredText::KinhGui},
    {"NoiDung", "Nội dung", &StoredText::NoiDung},
    {"CuoiBC", "Nơi và ngày viết", &StoredText::CuoiBC},
    {"NguoiKy", "Chức vụ người ký", &StoredText::NguoiKy},
    {"KyThay", "Chức vụ ký thay", &StoredText::KyThay},
    {"ten", "Tên người ký", &StoredText::ten},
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
  for (const auto& [column, caption, part] : kColumns) text.*part = rows.first().text(column);
  return text;
}

std::optional<qint64> SaveBaoCao(Edited<StoredText>& edit) {
  sql::Transaction transaction(db());
  requireRight(kPrintCommand, Right::Edit);
  StoredText& text = edit.now;
  if (text.TieuDe.trimmed().isEmpty()) throw Refusal("Phải nhập Thông tin dòng đầu tiên ");
  if (text.id != 0) {
    const sql::Lock lock(db(), "stored texts");
    const std::optional<StoredText> stored = findStoredText(text.id);
    if (!stored) return {};
    Joining joining;
    for (const auto& [column, caption, part] : kColumns)
      joining.lay(edit.seen.*part, text.*part, (*stored).*part, caption);
    joining.lay(edit.seen.bold, text.bold, stored->bold, "In đậm nội dung");
    joining.finish();
  }
  QStringList columns;
  sql::Params values;
  for (const auto& [column, caption, part] : kColumns) {
    columns += column;
    values += text.*part;
  }
  if (text.id == 0)
    text.id = db().insert("insert into udeBaoCao (Loai, " + columns.join(", ") + ") values (0, " +
                              sql::placeholders(values.size()) + ')',
                          values);
  else
    db().exec("update udeBaoCao set " + columns.join(" = ?, ") + " = ? where Loai = 0 and ID = ?",
              values + sql::Params{text.id});
  SetConfig(boldKey(text.id), text.bold ? "1" : "0");
  transaction.commit();
  return text.id;
}

}  // namespace printcentre
