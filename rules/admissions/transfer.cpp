#include "rules/admissions/transfer.h"

#include "rules/admissions/applicants.h"
#include "rules/common/cachedtable.h"
#include "rules/common/codechanges.h"
#include "rules/common/lookups/addresses.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/session.h"
#include "rules/common/texts/names.h"
#include "rules/records/access.h"
#include "rules/records/corrections.h"
#include "rules/records/fieldedits.h"
#include "sql/lock.h"
#include "system/clock.h"
#include "system/search.h"

namespace admissions {
namespace {

constexpr char kOnlineCommand[] = "xt_online";
constexpr char kHappened[] = "Chuyển Hồ sơ về từ web";
constexpr char kMarkBegins[] = " (đăng ký số ";

/// An applicant's field and the site's column that it is copied from.
constexpr std::pair<const char*, const char*> kTexts[] = {{"Email", "Email"},
                                                          {"Mobile", "Phone"},
                                                          {"diaChi", "Address"},
                                                          {"namTN", "GraduatedYear"},
                                                          {"Ghichu", "Note"}};
constexpr std::pair<const char*, const char*> kScores[] = {
    {"Diem1", "Score_1"}, {"Diem2", "Score_2"}, {"Diem3", "Score_3"}, {"DiemTong", "Score_Average"}};

QString nameOf(const sql::Row& application) {
  return sys::withVietnameseD(
      (application.text("firstname") + ' ' + application.text("LastName")).simplified());
}
QString birthDateOf(const sql::Row& application) {
  return application.date("BirthDate").toString("dd/MM/yyyy");
}

/// Ends the note in the applicant's history. No transaction spans both databases, so the school's own has to
/// know what was taken over.
QString markOf(const sql::Row& application) {
  return kMarkBegins +
         (application.text("ID") + ' ' + application.date("CreatedDate").toString("dd/MM/yyyy")).trimmed() +
         ')';
}

/// Today's codes by the marks.
QHash<QString, QString> earlierTransfers() {
  QHash<QString, QString> codes;
  for (const sql::Row line :
       db().query("select mahs, Ghichu from udeQTHT where noidunghoc = ? order by ID", {kHappened}))
    if (const qsizetype mark = line.text(1).lastIndexOf(kMarkBegins); mark >= 0)
      codes.insert(line.text(1).mid(mark), line.text(0));
  return codes;
}

/// A record whose history has no such mark.
struct Unmarked {
  QString name, born;
  QDate made;
};
/// Those that may be the applications', by code and by day of birth.
QMultiHash<QString, Unmarked> recordsWithoutMark(const sql::Recordset& applications) {
  QMultiHash<QString, Unmarked> records;
  sql::Params codes, days;
  for (const sql::Row application : applications)
    if (const QString code = application.text("mahs").trimmed(); !code.isEmpty()) {
      codes += code;
      days += birthDateOf(application);
    }
  if (codes.isEmpty()) return records;
  const QString some = sql::placeholders(codes.size());
  for (const sql::Row row :
       db().query("select mahs, Hoten, ngaySinh, Ngaytao from udeHoSoSV where (mahs in (" + some +
                      ") or (ngaySinh <> '' and ngaySinh in (" + some +
                      "))) and not exists (select 1 from udeQTHT noted where noted.mahs = udeHoSoSV.mahs and "
                      "noted.noidunghoc = ? and noted.Ghichu like ?)",
                  codes + days + sql::Params{kHappened, '%' + QString(kMarkBegins) + '%'})) {
    const Unmarked record{row.text(1).simplified(), row.text(2).trimmed(), row.date(3)};
    records.insert(lookupKey(row.text(0)), record);
    records.insert(record.born, record);
  }
  return records;
}

/// Earlier programs made no marks, and left the site the code that an applicant had before he came into a
/// class. By now it may be somebody else's. Who studied here years ago has a record from then, too.
bool isAmong(const QMultiHash<QString, Unmarked>& others, const sql::Row& application) {
  const QString name = nameOf(application), born = birthDateOf(application);
  return std::ranges::any_of(others.values(lookupKey(application.text("mahs"))),
                             [&](const Unmarked& one) {
                               return !one.name.isEmpty() && records::isCorrectedName(name, one.name) &&
                                      records::isCorrectedBirthDate(born, one.born);
                             }) ||
         std::ranges::any_of(others.values(born), [&](const Unmarked& one) {
           return sys::mayBeSameName(name, one.name) && one.made >= application.date("CreatedDate");
         });
}

/// What became of an application. The site can't tell: it also names codes of records that were deleted while
/// it was away, or that a restored backup lacks.
enum class State : quint8 { New, Gone, Here };

/// Visits those that the site still has, in the order given, with the codes that the school's notes have.
void forApplications(const QList<qint64>& ids,
                     const std::function<void(const sql::Row&, State, const QString& code)>& visit) {
  const QHash<QString, QString> earlier = earlierTransfers();
  for (const sql::InList& some : sql::inLists(sql::Params(ids.begin(), ids.end()))) {
    const sql::Recordset rows =
        dbTuyenSinh().query("select * from rozedor_Registration where ID in " + some.sql, some.values);
    const QMultiHash<QString, Unmarked> others = recordsWithoutMark(rows);
    for (const sql::Value& id : some.values) {
      const int row = rows.find("ID", id);
      if (row < 0) continue;
      const sql::Row application = rows.row(row);
      const QString code = earlier.value(markOf(application)), named = application.text("mahs").trimmed();
      const bool isHere = !code.isEmpty() || (!named.isEmpty() && isAmong(others, application));
      visit(application, isHere ? State::Here : named.isEmpty() ? State::New : State::Gone, code);
    }
  }
}

void addApplicant(sql::Recordset& applicants, const sql::Row& application, const QString& code,
                  qint64 place) {
  const int record = applicants.addRow();
  const QList<sql::ColumnInfo> columns = db().columns(records::kStudentTable);
  // The site takes longer texts than the record does, and keeps them whole.
  const auto setText = [&](const char* field, const QString& text) {
    const auto column =
        std::ranges::find_if(columns, [&](const sql::ColumnInfo& one) { return isField(one.name, {field}); });
    applicants.set(record, field,
                   column != columns.end() && column->length > 0 ? text.left(column->length) : text);
  };
  const QString name = nameOf(application);
  setText("mahs", code);
  setText("manganh", code.left(kMajorCode));
  setText("khoa", GetKhoaLop(code));
  setText("Hoten", name);
  setText("tenviet", NameSortKey(name));
  setText("ngaySinh", birthDateOf(application));
  setText("DiaChiMa", lookups::TachDiaChi(application.text("Address")).place);
  setText("NGUOITAO", gMaHs);
  setText("NGUOISUA", gMaHs);
  for (const auto& [field, column] : kTexts)
    setText(field, records::tidied(field, application.text(column).trimmed()));
  for (const auto& [field, column] : kScores) applicants.set(record, field, application.number(column));
  applicants.set(record, "stt", place);
  applicants.set(record, "GioiTinh", application.flag("Sex"));
  applicants.set(record, "TrungTuyen", application.flag("Result"));
  applicants.set(record, "Ngaytao",
                 application.isNull("CreatedDate") ? sys::now() : application.dateTime("CreatedDate"));
}

}  // namespace

QMap<qint64, QString> deletedApplicants(const QList<qint64>& applications) {
  QMap<qint64, QString> deleted;
  forApplications(applications, [&](const sql::Row& application, State state, const QString&) {
    if (state == State::Gone) deleted.insert(application["ID"].integer(), nameOf(application));
  });
  return deleted;
}

QMap<qint64, QString> applicantsWhoAreThere(QList<qint64> applications, const QString& group) {
  QMultiHash<QString, QString> names;  // by day of birth
  // Classes have the major's code with another first digit; not every school gives them its official one.
  for (const sql::Row row :
       db().query("select ngaySinh, Hoten from udeHoSoSV where isnull(luu, 0) = 0 and "
                  "substring(mahs, 6, 2) = ? and left(mahs, 5) in (select one.manganh from udeNganh own join "
                  "udeNganh one on substring(one.manganh, 2, 4) = substring(own.manganh, 2, 4) or "
                  "(own.MaNganhDT <> '' and one.MaNganhDT = own.MaNganhDT) where own.manganh = ?)",
                  {cohortOf(group), group.left(kMajorCode)}))
    names.insert(row.text(0).trimmed(), row.text(1).simplified());
  QMap<qint64, QString> there;
  std::ranges::sort(applications);
  forApplications(applications, [&](const sql::Row& application, State state, const QString&) {
    const QString name = nameOf(application), born = birthDateOf(application);
    if (state == State::Here || born.isEmpty()) return;
    if (std::ranges::any_of(names.values(born),
                            [&](const QString& one) { return sys::mayBeSameName(name, one); }))
      there.insert(application["ID"].integer(), name);
    names.insert(born, name);
  });
  return there;
}

QList<OtherMajor> applicationsForOtherMajors(const QList<qint64>& applications, const QString& group) {
  const QString own = GetMaNganhDT(group);
  QList<OtherMajor> others;
  forApplications(applications, [&](const sql::Row& application, State state, const QString&) {
    if (const QString major = application.text("MajorCode").trimmed();
        state != State::Here && !major.isEmpty() && major != own)
      others.append({application["ID"].integer(), application.text("Major")});
  });
  return others;
}

Transfer takeOverApplications(const QList<qint64>& applications, const QString& group,
                              const QList<qint64>& again) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "online applications");
  requireRight(kOnlineCommand, Right::Edit);
  lockStudentCodes(group);
  requireGroup(group);
  QStringList free = nextStudentCodes(group, int(applications.size()));
  const qint64 last = db().value("select max(stt) from udeHoSoSV where mahs like ?", {group + '%'}).integer();
  sql::Recordset applicants = loadApplicants(withIds({}));
  const QMap<qint64, QString> there = applicantsWhoAreThere(applications, group);

  Transfer transfer;
  QList<HistoryLine> history;
  QList<sql::Params> codesForSite;
  forApplications(applications, [&](const sql::Row& application, State state, QString code) {
    const qint64 id = application["ID"].integer();
    if (state == State::Here || ((state == State::Gone || there.contains(id)) && !again.contains(id))) {
      ++transfer.takenBefore;
    } else {
      if (free.isEmpty()) throw Refusal("Nhóm không còn đủ mã hồ sơ trống.");
      code = free.takeFirst();
      addApplicant(applicants, application, code, last + ++transfer.taken);
      history.append({code, kHappened, "Người chuyển: " + GetHoTenGV(gMaHs) + markOf(application)});
    }
    if (!code.isEmpty() && lookupKey(code) != lookupKey(application.text("mahs")))
      codesForSite += sql::Params{code, id};
  });
  applicants.update();
  if (!history.isEmpty()) AddQTHT(history);
  transaction.commit();

  try {
    dbTuyenSinh().execMany("update rozedor_Registration set mahs = ? where ID = ?", codesForSite);
  } catch (const sql::Error& failure) {
    transfer.siteFailure = failure.message();
  }
  return transfer;
}

}  // namespace admissions
