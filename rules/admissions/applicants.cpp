#include "rules/admissions/applicants.h"

#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/photofiles.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
#include "rules/records/access.h"
#include "rules/records/personalrecord.h"
#include "sql/columntexts.h"
#include "system/clock.h"

namespace admissions {
namespace {

RecordIds idsWhere(const Condition& which) {
  RecordIds ids;
  for (const sql::Row row : db().query("select ID from udeHoSoSV where " + which.sql, which.values))
    ids += row[0].integer();
  return ids;
}

/// What was reserved today is still being typed; two desks may share an account, so only the list that
/// reserved a record shows it.
Condition notReserved() {
  return {"(udeHoSoSV.Hoten <> '' or isnull(NGUOITAO, '') = '' or Ngaytao < ?)", {sys::today()}};
}

void requireOwn(const QList<sql::Row>& applicants) {
  if (!keepsOwnRecords()) return;
  for (const sql::Row& applicant : applicants)
    if (applicant.text("NGUOITAO").trimmed() != gMaHs)
      throw Refusal("Hồ sơ " + applicant.text("mahs") + " do người khác tạo, bạn không sửa được.");
}

}  // namespace

QString GetMaNganhDT(const QString& code) {
  return LookupValue("MaNganhDT", "udeNganh", "manganh = ?", {code.left(kMajorCode)}).trimmed();
}

void requireGroup(const QString& group) {
  if (!isApplicant(group) || kindOf(group) != CodeKind::Class)
    throw Refusal("Chọn một nhóm tuyển sinh trong cây trước.");
  records::requireClass(group);
  refuseWithout("udeLop", "Malop", group);
}

RecordIds idsOf(const Condition& which) { return idsWhere(BuildHoSoFilter() && which); }

RecordIds idsOfCodes(const QStringList& codes) {
  RecordIds ids;
  for (const sql::InList& some : sql::inLists(codes))
    ids += idsWhere(visibleCodes("mahs") && Condition{"mahs in " + some.sql, some.values});
  return ids;
}

/// They stand in the text: an editable recordset comes from one statement, which carries only 2,000 values.
Condition withIds(const RecordIds& ids) {
  QString list = "0";
  for (const qint64 id : ids) list += ',' + QString::number(id);
  return {"udeHoSoSV.ID in (" + list + ')'};
}

Condition under(const QString& code) { return {"udeHoSoSV.mahs like ?", {code + '%'}}; }

sql::Recordset loadApplicants(const Condition& which, ListOrder order) {
  return db().query(
      records::selectRecords(records::kStudentTable) + " where " + which.sql + " order by " +
          (order == ListOrder::AsEntered ? "ID" : "left(mahs, 10), tenviet collate Latin1_General_BIN, mahs"),
      which.values);
}

QHash<QString, Paid> paymentsOf(const Condition& which) {
  QHash<QString, Paid> paid;
  for (const sql::Row row :
       db().query("select mahs, sum(case when isnull(Khoan, '') in ('', '0') then sotien else 0 end), "
                  "sum(case when isnull(Khoan, '') in ('', '0') then 0 else sotien end) from udeChiTietHP "
                  "where Thu = 1 and mahs in (select udeHoSoSV.mahs from udeHoSoSV where " +
                      which.sql + ") group by mahs",
                  which.values))
    paid.insert(row.text(0).trimmed(), {row.number(1), row.number(2)});
  return paid;
}

Condition registeredIn(const QString& group, const QString& creator, int limit) {
  Condition all = BuildHoSoFilter(group) && under(group) && notReserved();
  if (!creator.isEmpty()) all = all && Condition{"NGUOITAO = ?", {creator}};
  if (limit <= 0) return all;
  const qint64 last = db().value("select max(ID) from udeHoSoSV where " + all.sql, all.values).integer();
  return all && Condition{"ID > ?", {last - limit}};
}

Condition applicantsWith(SearchIn field, const QString& text) {
  const char* column = field == SearchIn::Code   ? "mahs"
                       : field == SearchIn::Name ? "Hoten"
                                                 : "cast(cast(sohs as bigint) as nvarchar(20))";
  // File numbers are shown, and so copied, with leading zeros.
  const QString sought =
      field == SearchIn::FileNumber && text.toInt() > 0 ? QString::number(text.toInt()) : text;
  return under("2") && notReserved() && Condition{column + QString(" like ?"), {HoldsPattern(sought)}};
}

ui::ComboItems creatorItems() {
  ui::ComboItems items;
  for (const sql::Row row :
       db().query("select mahs, Hoten, account from udeHosoGV g where exists (select 1 from udeHoSoSV "
                  "where NGUOITAO = g.mahs) order by Hoten collate Vietnamese_CI_AS, mahs"))
    items.append({.text = row.text(1),
                  .key = row.text(0).trimmed(),
                  .more = {row.text(2), GetTenDonViMa(row.text(0))}});
  return items;
}

bool keepsOwnRecords() { return !gIsAdmin && GetConfig("tuyensinhluuhoso") == "1"; }

records::StoredStudent reserveApplicant(const QString& group) {
  sql::Transaction transaction(db());
  requireRight(kRegistrationCommand, Right::Edit);
  lockStudentCodes(group);
  requireGroup(group);
  const QString code = NextMaHs(group);
  if (code.isEmpty()) throw Refusal("Nhóm không còn mã hồ sơ trống.");
  const qint64 last = db().value("select max(stt) from udeHoSoSV where mahs like ?", {group + '%'}).integer();
  const qint64 id = db().insert(
      "insert into udeHoSoSV (mahs, manganh, stt, btvh, Ngaytao, NGUOITAO) values (?, ?, ?, 0, getdate(), ?)",
      {code, code.left(kMajorCode), last + 1, gMaHs});
  transaction.commit();
  return {id, code};
}

void releaseReserved(const RecordIds& ids) {
  if (ids.isEmpty()) return;
  const Condition unused =
      Condition{
          "isnull(Hoten, '') = '' and NGUOITAO = ? and not exists (select 1 from "
          "udeChiTietHP paid where paid.mahs = udeHoSoSV.mahs)",
          {gMaHs}} &&
      withIds(ids);
  sql::Transaction transaction(db());
  const QStringList codes =
      sql::codesIn(db().query("select mahs from udeHoSoSV where " + unused.sql, unused.values));
  if (codes.isEmpty()) return;
  holdStudents(codes);
  db().afterCommit([photos = PhotoFiles(codes)] {
    const QStringList stayed = photos.setAside();
    if (!stayed.isEmpty()) ShowInfoMsg(stayed.join('\n'));
  });
  // The records first, so that their codes don't rest but are the next ones again.
  db().exec("delete from udeHoSoSV where " + unused.sql, unused.values);
  deleteCodes(CodeOf::Student, codes);
  transaction.commit();
}

void requireUnmoved(const records::Edits& edits) {
  QHash<qint64, QString> codes;
  for (const int record : edits.changedRecords())
    if (!edits.now.isAdded(record))
      codes.insert(edits.seen.row(record)["ID"].integer(), edits.seen.row(record).text("mahs"));
  if (codes.isEmpty()) return;
  for (const sql::Row row : db().query("select ID, mahs from udeHoSoSV where " + withIds(codes.keys()).sql))
    if (codes.value(row[0].integer()) == row.text(1)) codes.remove(row[0].integer());
  if (!codes.isEmpty())
    throw sql::Error(sql::Error::Kind::Conflict,
                     "Hồ sơ đã bị xóa hoặc chuyển đi: " + codes.values().join(", "));
}

void saveApplicants(const QString& group, const records::Edits& edits, records::Order order) {
  QList<sql::Row> stored;
  for (const int record : edits.changedRecords())
    if (!edits.now.isAdded(record)) stored += edits.seen.row(record);
  sql::Transaction transaction(db());
  requireOwn(stored);
  requireUnmoved(edits);
  records::saveStudents(group, edits, order);
  transaction.commit();
}

void saveApplicant(const sql::Row& seen, const QHash<QString, sql::Value>& values) {
  sql::Transaction transaction(db());
  requireOwn({seen});
  records::saveRecord(seen, values, kRegistrationCommand);
  transaction.commit();
}

}  // namespace admissions
