#include "rules/records/staff.h"

#include "rules/common/audit.h"
#include "rules/common/cachedtable.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/currentuser.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/photofiles.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/persons/staffsettings.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "rules/records/access.h"
#include "rules/records/corrections.h"
#include "sql/lock.h"

namespace records {
namespace {

constexpr char kCodeLock[] = "staff codes";

using Move = CodePlace::Move;

QList<CodePlace> placesThat(std::initializer_list<Move> moves) {
  QList<CodePlace> places = placesOf(CodeOf::Staff);
  places.removeIf(
      [&](const CodePlace& place) { return std::ranges::find(moves, place.move) == moves.end(); });
  return places;
}

/// Where both have a right on one command, that of the receiver stands.
void recodeRights(const QList<CodeChange>& changes) {
  QList<sql::Params> doubles;
  for (const auto& [from, to] : changes)
    for (const char* program : {"", "TKB"}) doubles += {from + program, to + program};
  db().execMany(
      "delete from udeRights where mahs = ? and menukey in (select menukey from udeRights where mahs = ?)",
      doubles);
  changeCodes(placesThat({Move::Right}), changes);
}

void refuseHoldersOfRights(const QStringList& staff) {
  for (const sql::InList& some : sql::inLists(staff))
    for (const sql::Row holder :
         db().query("select mahs, Hoten from udeHosoGV where mahs in " + some.sql +
                        " and (mahs in (select left(mahs, 7) from udeRights) or account = 'ADMIN' or exists "
                        "(select 1 from udeSysFields where listacc like '%,' + udeHosoGV.mahs + '%'))",
                    some.values))
      throw Refusal(holder.text("Hoten") + " (" + holder.text("mahs") +
                    ") đã được cấp quyền sử dụng chương trình: chỉ quản trị viên mới chuyển được.");
}

QSet<QString> storedCodes() {
  QSet<QString> codes;
  for (const sql::Row row : db().query("select mahs from udeHosoGV")) codes += lookupKey(row.text(0));
  return codes;
}

constexpr char kNoCode[] = "Bộ phận không còn mã hồ sơ trống.";

/// May be empty; refused where it can't be one of the unit's.
QString typedCode(const QString& unit, const Edits& edits, int record) {
  const QString code = edits.now.row(record).text("mahs");
  if (!code.isEmpty() && (code.size() != kStaffCode || !code.startsWith(unit)))
    throw Refusal(QString("Dòng %1, cột Mã: mã cán bộ có %2 ký tự và bắt đầu bằng %3")
                      .arg(edits.lines.indexOf(record) + 1)
                      .arg(kStaffCode)
                      .arg(unit));
  refuseOddSigns(code);
  return code;
}

}  // namespace

QString staffUnit(const QString& nodeKind, const QString& code) {
  constexpr int kSectionCode = 5;  // two characters of a staff code are its number
  return code.left(nodeKind == "bm" ? kSectionCode : kUnitCode);
}

Condition staffOfUnit(const QString& unit) {
  if (!maySeeStaff(unit)) throw Refusal("Bộ phận này nằm ngoài phạm vi quản lý của bạn.");
  return BuildHoSoGVFilter() &&
         Condition{"udeHosoGV.mahs like ? and udeHosoGV.mahs <> '0000000'", {unit + '%'}};
}

sql::Recordset loadStaff(const Condition& which) {
  return db().query(selectRecords(kStaffTable) + " where " + which.sql + " order by stt, mahs", which.values);
}

void saveStaff(const QString& unit, const Edits& edits, Order order) {
  sql::Transaction transaction(db());
  requireRecord(unit);
  checkFields(edits);
  QList<int> added = edits.changedRecords();
  added.removeIf([&](int record) { return !edits.now.isAdded(record); });
  if (!added.isEmpty()) {
    const sql::Lock lock(db(), kCodeLock);
    giveCodes(
        edits, added, FreeCodes(CodeOf::Staff, unit),
        [&](int record) { return typedCode(unit, edits, record); }, kNoCode);
  }
  requireCorrections(edits);
  completeRecords(edits);
  if (order == Order::Store) numberLines(edits.now, edits.lines);
  edits.now.update();
  transaction.commit();
}

MoveResult ChuyenBoPhanGV(const QStringList& staff, const QString& unit) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), kCodeLock);
  requireRecord(unit, Right::Edit | Right::Delete);
  const QSet<QString> stored = storedCodes();
  MoveResult result;
  QStringList coming;
  for (const QString& code : staff)
    if (!stored.contains(lookupKey(code)))
      result.failed += code + ": không còn hồ sơ này";
    else if (!code.startsWith(unit))
      coming += code;
  requireStaff(coming);
  if (!gIsAdmin) refuseHoldersOfRights(coming);
  const QStringList codes = FreeCodes(CodeOf::Staff, unit).forMovers(coming);
  if (codes.size() < coming.size()) throw Refusal(kNoCode);
  QList<CodeChange> changes;
  const PhotoFiles photos(coming);
  result.moved = int(coming.size());
  QStringList audit;
  for (qsizetype i = 0; i < coming.size(); ++i) {
    changes += CodeChange{coming[i], codes[i]};
    result.newCodes.insert(coming[i], codes[i]);
    audit += "Chuyển bộ phận: " + coming[i] + " -> " + codes[i];
  }
  changeCodes(placesThat({Move::Follows, Move::HandedOn}), changes);
  recodeRights(changes);
  moveStaffSettings(changes);
  transaction.commit();
  followCurrentUser();  // who may have been among them
  WriteAudit(audit);
  result.failed += photos.follow(result.newCodes);
  return result;
}

QStringList movableData(const QString& staff) { return usesOf(placesThat({Move::HandedOn}), staff); }

void ChuyenMaGV(const QString& old, const QString& current) {
  sql::Transaction transaction(db());
  requireRecord(current, Right::Edit | Right::Delete);
  if (old.size() != kStaffCode || lookupKey(old) == lookupKey(current))
    throw Refusal("Mã hồ sơ cũ phải là mã 7 ký tự của một hồ sơ khác.");
  requireStaff({old});
  refuseWithout(kStaffTable, "mahs", current);
  changeCodes(placesThat({Move::HandedOn}), {{old, current}});
  if (gIsAdmin) recodeRights({{old, current}});
  transaction.commit();
  WriteAudit("Chuyển dữ liệu cán bộ: " + old + " -> " + current);
}

}  // namespace records
