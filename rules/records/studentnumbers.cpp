#include "rules/records/studentnumbers.h"

#include "rules/common/cachedtable.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/webpassword.h"
#include "rules/common/settings.h"
#include "rules/common/texts/dates.h"
#include "rules/common/visibility.h"
#include "rules/records/access.h"

namespace records {
namespace {

constexpr int kLastCount = 9999, kMostZeros = 7;

}  // namespace

QHash<QString, QString> holdersOfNumbers(const QStringList& numbers) {
  QHash<QString, QString> holders;
  for (const sql::InList& some : sql::inLists(numbers))
    for (const sql::Row row :
         db().query("select masv, mahs from udeHoSoSV where masv in " + some.sql, some.values))
      holders.insert(lookupKey(row.text(0)), row.text(1).trimmed());
  return holders;
}

int countNumbersOfCohort(const QString& cohort) {
  return int(
      db().value("select count(*) from udeHoSoSV where masv like ?", {cohort.right(2) + '%'}).integer());
}

NumberPattern builtPattern(const QString& cohort, const QString& level, const QString& major, int start) {
  if (level.size() != 1) throw Refusal("Mã Hệ chưa đúng");
  if (major.size() != 3) throw Refusal("Mã Ngành chưa đúng");
  return {cohort.right(2) + level + major, 10, start};
}

NumberPattern prefixPattern(const QString& length, const QString& prefix, int start) {
  if (length.toInt() <= 0 || prefix.isEmpty()) throw Refusal("Kiểm tra thông tin phát sinh mã.");
  return {prefix, length.toInt(), start};
}

QStringList PhatSinhMaSV(const NumberPattern& pattern, int count, const QStringList& inList) {
  QSet<QString> taken;
  for (const QString& number : inList) taken += lookupKey(number);
  for (const sql::Row row :
       db().query("select masv from udeHoSoSV where masv like ?", {pattern.prefix + '%'}))
    taken += lookupKey(row.text(0));
  const qsizetype room = pattern.length - pattern.prefix.size();
  QStringList numbers;
  for (int next = pattern.start; numbers.size() < count; ++next) {
    const QString digits = QString::number(next);
    if (next > kLastCount) throw Refusal(QString("Không đủ mã trống, số thứ tự chỉ đến %1.").arg(kLastCount));
    if (digits.size() > room) throw Refusal("Số ký tự của mã nhỏ.");
    const QString number = pattern.prefix + (QString(kMostZeros, '0') + digits).right(room);
    if (!taken.contains(lookupKey(number))) numbers += number;
  }
  return numbers;
}

int KhoiTaoMatKhau() {
  sql::Transaction transaction(db());
  requireRight(kStudentList, Right::Edit);
  const QString usual = proposedWebPassword();
  QList<sql::Params> passwords;
  for (const sql::Row student :
       db().query("select ID, mahs, ngaySinh from udeHoSoSV where isnull(matkhau, '') = ''")) {
    const QDate born = DateFromText(student.text("ngaySinh")).date();
    const QString password = born.isValid() ? born.toString("dd/MM/yyyy") : usual;
    if (!password.isEmpty() && maySee(student.text("mahs")))
      passwords += {ScramblePass(password), student["ID"]};
  }
  const qint64 given =
      db().execMany("update udeHoSoSV set matkhau = ? where ID = ? and isnull(matkhau, '') = ''", passwords);
  transaction.commit();
  return int(given);
}

void setUsualWebPassword(const QString& password) {
  requireRight(kStudentList, Right::Edit);
  SetSecretConfig(kWebPasswordSetting, password);
}

QStringList resetWebPasswords(QStringList students, const QString& password) {
  sql::Transaction transaction(db());
  requireRight(kStudentList, Right::Edit);
  for (const QString& student : std::as_const(students)) requireScope(student);
  holdStudents(students);
  storeOnlyFor(Purpose::Person, students);
  DatMatKhauWebSV(students, password);
  transaction.commit();
  return students;
}

}  // namespace records
