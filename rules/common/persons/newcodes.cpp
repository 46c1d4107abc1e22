#include "rules/common/persons/newcodes.h"

#include "rules/common/cachedtable.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "sql/lock.h"

namespace {

constexpr auto kDigits = "0123456789";
constexpr auto kLetters = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";
constexpr int kSerial = 2, kNumbers = 99;
constexpr int kSectionCode = 5;  ///< that of a whole unit ends in zeros

void addSerials(QStringList& serials, const char* firstSigns, const char* secondSigns) {
  for (const char* first = firstSigns; *first; ++first)
    for (const char* second = secondSigns; *second; ++second)
      serials += QString(QLatin1Char(*first)) + QLatin1Char(*second);
}

/// A class of 100 students or more goes on with letters.
QStringList serialsFor(int students) {
  QStringList serials;
  if (students < 100) addSerials(serials, kDigits, kDigits);
  serials.removeOne("00");
  if (students < 260) addSerials(serials, kDigits, kLetters);
  addSerials(serials, kLetters, kDigits);
  addSerials(serials, kLetters, kLetters);
  return serials;
}

bool hasLetter(const QString& serial) { return serial[0].isLetter() || serial[1].isLetter(); }

}  // namespace

FreeCodes::FreeCodes(CodeOf owner, const QString& start) {
  const CodePlace record = placesOf(owner).constFirst();
  for (const sql::Row row : db().query(
           QString("select %1 from %2 where %1 like ?").arg(record.column, record.table), {start + '%'}))
    taken_ += lookupKey(row.text(0));
  QStringList serials = serialsFor(owner == CodeOf::Student ? int(taken_.size()) : 0);
  if (owner != CodeOf::Student) serials.resize(kNumbers);
  // Only now: what is given up between the two readings still counted as taken in the first.
  qsizetype since = 0;
  for (const auto& [code, former] : restingCodes(owner, start))
    resting_.insert(lookupKey(code), {++since, lookupKey(former)});

  const QString stem = owner == CodeOf::Staff ? start.trimmed().leftJustified(kSectionCode, '0') : start;
  // Whoever got the code of a deleted teacher would get that teacher's classes too.
  for (const QString& code : codesWhere(owner, CodePlace::Deletion::Withheld, start))
    taken_ += lookupKey(code.left(stem.size() + kSerial));
  for (const QString& serial : std::as_const(serials))
    if (!isTaken(stem + serial)) free_ += stem + serial;
  std::ranges::stable_sort(free_, {}, [&](const QString& code) {
    return std::pair(hasLetter(code.right(kSerial)), resting_.value(lookupKey(code)).since);
  });
}

bool FreeCodes::isTaken(const QString& code) const { return taken_.contains(lookupKey(code)); }

QStringList FreeCodes::next(qsizetype count, const QStringList& unsaved) const {
  QStringList codes = free_.mid(0, count + unsaved.size());
  codes.removeIf([&](const QString& code) { return unsaved.contains(code, Qt::CaseInsensitive); });
  return codes.mid(0, count);
}

QStringList FreeCodes::forNew(const QStringList& chosen) const {
  const QStringList due = next(chosen.size());
  QStringList codes = chosen, kept;
  for (QString& code : codes)
    if (isTaken(code) || kept.contains(code, Qt::CaseInsensitive) ||
        (resting_.contains(lookupKey(code)) && !due.contains(code, Qt::CaseInsensitive)))
      code.clear();
    else if (!code.isEmpty())
      kept += code;
  QStringList others = next(codes.size() - kept.size(), kept);
  for (QString& code : codes)
    if (code.isEmpty() && !others.isEmpty()) code = others.takeFirst();
  return codes;
}

QStringList FreeCodes::forMovers(const QStringList& people, qsizetype passedOver) const {
  QHash<QString, QString> former;  // codes that rest, by whose they were
  for (const QString& code : free_) former.insert(resting_.value(lookupKey(code)).owner, code);
  QStringList codes;
  for (const QString& one : people) codes += former.value(lookupKey(one));
  QStringList others = next(passedOver + people.size(), codes).mid(passedOver);
  for (QString& code : codes)
    if (code.isEmpty() && !others.isEmpty()) code = others.takeFirst();
  return codes.mid(0, codes.indexOf(QString()));
}

void lockStudentCodes(const QString& classCode) { const sql::Lock lock(db(), "students " + classCode); }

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
