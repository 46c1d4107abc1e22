#include "rules/common/persons/newcodes.h"

#include <QSet>

#include "rules/common/cachedtable.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "sql/lock.h"

namespace {

constexpr auto kDigits = "0123456789";
constexpr auto kLetters = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";

void addSerials(QStringList& serials, const char* firstSigns, const char* secondSigns) {
  for (const char* first = firstSigns; *first; ++first)
    for (const char* second = secondSigns; *second; ++second)
      serials += QString(QLatin1Char(*first)) + QLatin1Char(*second);
}

/// In the order they are handed out; a class of 100 students or more goes on with letters.
QStringList serialsFor(int students) {
  QStringList serials;
  if (students < 100) addSerials(serials, kDigits, kDigits);
  serials.removeOne("00");
  if (students < 260) addSerials(serials, kDigits, kLetters);
  addSerials(serials, kLetters, kDigits);
  addSerials(serials, kLetters, kLetters);
  return serials;
}

}  // namespace

QStringList nextStudentCodes(const QString& classCode, int count) {
  QSet<QString> taken;
  for (const sql::Row row :
       db().query("select mahs from udeHoSoSV where mahs like ?", {classCode.left(kClassCode) + '%'}))
    taken += lookupKey(row.text(0));
  QStringList free;
  for (const QString& serial : serialsFor(int(taken.size()))) {
    if (free.size() >= count) break;
    const QString code = classCode.left(kClassCode) + serial;
    if (!taken.contains(lookupKey(code))) free += code;
  }
  return free;
}

QString NextMaHs(const QString& classCode) { return nextStudentCodes(classCode, 1).value(0); }

void lockStudentCodes(const QString& classCode) { const sql::Lock lock(db(), "students " + classCode); }

QStringList nextStaffCodes(const QString& unit, int count, const QStringList& unsaved) {
  const QString prefix = unit.trimmed().leftJustified(5, '0');
  QSet<QString> taken;
  for (const QString& code : unsaved) taken += lookupKey(code);
  for (const sql::Row row : db().query("select mahs from udeHosoGV where mahs like ?", {prefix + '%'}))
    taken += lookupKey(row.text(0));
  // Whoever got the code of a deleted teacher would get that teacher's classes too.
  for (const QString& code : codesWhere(CodeOf::Staff, CodePlace::Deletion::Withheld, prefix))
    taken += lookupKey(code);
  QStringList free;
  for (int serial = 1; serial < 100 && free.size() < count; ++serial)
    if (const QString code = prefix + QString("%1").arg(serial, 2, 10, QChar('0'));
        !taken.contains(lookupKey(code)))
      free += code;
  return free;
}

QString PadBoPhanMa(const QString& unit, const QStringList& unsaved) {
  return nextStaffCodes(unit, 1, unsaved).value(0);
}

QString FormatBoPhanMa(const QString& prefix, const QStringList& taken, int width, bool dropLast) {
  QSet<int> numbers;
  for (const QString& code : taken) {
    const QString counted = dropLast && code.size() > 1 ? code.chopped(1) : code;
    if (counted.size() >= width) numbers += counted.right(width).toInt();
  }
  int number = 1;
  while (number < 1000 && numbers.contains(number)) ++number;
  return prefix + QString("%1").arg(number, width, 10, QChar('0'));
}
