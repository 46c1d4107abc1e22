#include "rules/statistics/storedlists.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/codelist.h"
#include "rules/common/visibility.h"
#include "sql/lock.h"

namespace statistics {
namespace {

constexpr auto kGone = "Báo cáo này đã bị xóa.";

QString checkedTitle(const QString& title) {
  constexpr int kLongest = 255;
  if (title.trimmed().isEmpty()) throw Refusal("Phải có tên báo cáo");
  return title.trimmed().left(kLongest);
}

qint64 store(ListKind kind, const QString& title, const QString& content) {
  requireRight(commandOf(kind), Right::Edit);
  return db().insert("insert into udeBaoCao (Loai, TieuDe, NoiDung) values (?, ?, ?)",
                     {int(kind), checkedTitle(title), content});
}

QString contentOf(ListKind kind, qint64 id) {
  const sql::Recordset list =
      db().query("select NoiDung from udeBaoCao where Loai = ? and ID = ?", {int(kind), id});
  if (list.isEmpty()) throw Refusal(kGone);
  return list.first().text(0);
}

}  // namespace

QString commandOf(ListKind kind) { return kind == ListKind::Search ? kSearchCommand : "clip_luu"; }

QList<StoredList> storedLists(ListKind kind) {
  QList<StoredList> lists;
  for (const sql::Row row :
       db().query("select ID, TieuDe from udeBaoCao where Loai = ? order by ID", {int(kind)}))
    lists.append({row.integer(0), row.text(1)});
  return lists;
}

qint64 storeStudents(const QString& title, const QStringList& students) {
  if (students.isEmpty()) throw Refusal("Không có nội dung báo cáo");
  return store(ListKind::Students, title, students.join(',') + ',');
}

qint64 storeSearch(const QString& title, const Search& search) {
  return store(ListKind::Search, title, storedForm(search));
}

QStringList storedStudents(qint64 id) {
  QStringList students;
  for (const QString& code : codesOf(contentOf(ListKind::Students, id)))
    if (maySee(code)) students += code;
  students.removeDuplicates();
  return students;
}

Search storedSearch(qint64 id) { return searchFromStored(contentOf(ListKind::Search, id)); }

void renameStoredLists(ListKind kind, QList<Edited<StoredList>>& lists) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "stored texts");
  requireRight(commandOf(kind), Right::Edit);
  const QList<StoredList> stored = storedLists(kind);
  Joining joining;
  QList<sql::Params> rows;
  for (Edited<StoredList>& list : lists) {
    const auto known = std::ranges::find(stored, list.seen.id, &StoredList::id);
    if (known == stored.end()) throw Refusal(kGone);
    joining.layTyped(list.seen.title, list.now.title, known->title, list.seen.title + " - Tên báo cáo");
    rows.append({checkedTitle(list.now.title), int(kind), list.seen.id});
  }
  joining.finish();
  db().execMany("update udeBaoCao set TieuDe = ? where Loai = ? and ID = ?", rows);
  transaction.commit();
}

void deleteStoredList(ListKind kind, qint64 id) {
  requireRight(commandOf(kind), Right::Edit);
  db().exec("delete from udeBaoCao where Loai = ? and ID = ?", {int(kind), id});
}

}  // namespace statistics
