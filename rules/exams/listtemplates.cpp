#include "rules/exams/listtemplates.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/visibility.h"
#include "rules/exams/guards.h"
#include "sql/columntexts.h"
#include "sql/lock.h"

namespace exams {

int addListTemplate(const QString& name) {
  requireRight(kTemplatesCommand, Right::Edit);
  return int(db().insert("insert into udemauIn (tenThe, Loai) values (?, 10)", {name}));
}

void renameListTemplate(int id, Edited<QString>& name) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), QString("list template %1").arg(id));
  requireRight(kTemplatesCommand, Right::Edit);
  if (name.now.isEmpty()) throw Refusal("Nhập tên Mẫu in");
  const sql::Recordset stored = db().query("select tenThe from udemauIn where ID = ? and Loai = 10", {id});
  if (stored.isEmpty()) throw Refusal("Mẫu in này đã bị xóa.");
  Joining joining;
  joining.lay(name.seen, name.now, stored.first().text(0), "Tên mẫu");
  joining.finish();
  db().exec("update udemauIn set tenThe = ? where ID = ?", {name.now, id});
  transaction.commit();
}

void deleteListTemplate(int id) {
  sql::Transaction transaction(db());
  requireRight(kTemplatesCommand, Right::Delete);
  if (db().exec("delete from udemauIn where ID = ? and Loai = 10", {id}) > 0)
    db().exec("delete from udeMauInDanhSach where IDmau = ?", {id});
  transaction.commit();
}

QStringList specimenStudents() {
  const Condition visible = visibleCodes("mahs");
  return sql::textsIn(db().query("select top 10 mahs from udeHoSoSV where " + visible.sql + " order by mahs",
                                 visible.values));
}

}  // namespace exams
