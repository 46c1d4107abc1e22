#include "rules/records/corrections.h"

#include <QRegularExpression>

#include "rules/common/texts/dates.h"
#include "system/search.h"

namespace records {
namespace {

/// One too many, one missing or another one, or two that have changed places.
bool isOneSignApart(QStringView one, QStringView other) {
  while (!one.isEmpty() && !other.isEmpty() && one.front() == other.front()) {
    one = one.sliced(1);
    other = other.sliced(1);
  }
  while (!one.isEmpty() && !other.isEmpty() && one.back() == other.back()) {
    one.chop(1);
    other.chop(1);
  }
  return (one.size() < 2 && other.size() < 2) ||
         (one.size() == 2 && other.size() == 2 && one[0] == other[1] && one[1] == other[0]);
}

QStringList wordsOf(const QString& name) {
  static const QRegularExpression others("[^\\p{L}\\d]+");
  return sys::plainLetters(name).split(others, Qt::SkipEmptyParts);
}

}  // namespace

std::array<int, 3> partsOfBirthDate(const QString& date) {
  QStringList parts = NormalizeDateText(date).split('/');
  while (parts.size() < 3) parts.prepend({});
  if (parts[2].size() > 4) return {};
  return {parts[0].toInt(), parts[1].toInt(), parts[2].toInt()};
}

bool isCorrectedName(const QString& before, const QString& now) {
  const QStringList own = wordsOf(before), typed = wordsOf(now);
  if (own.isEmpty() || typed.isEmpty() || isOneSignApart(own.join(""), typed.join(""))) return true;
  if (own.size() > 1 && own.first() == typed.first() && own.last() == typed.last()) return true;
  qsizetype kept = 0;
  for (const QString& word : typed) kept += kept < own.size() && word == own[kept];
  return kept == own.size();
}

bool isCorrectedBirthDate(const QString& before, const QString& now) {
  const auto own = partsOfBirthDate(before), typed = partsOfBirthDate(now);
  int same = 0, others = 0;
  for (int i = 0; i < 3; ++i)
    if (own[i] > 0 && typed[i] > 0) ++(own[i] == typed[i] ? same : others);
  return others == 0 || (others == 1 && same > 0) || isOneSignApart(before, now);
}

void requireCorrections(const Edits& edits) {
  if (edits.where == EditedIn::Record) return;
  QMap<QString, QString> others;
  for (const int record : edits.changedRecords()) {
    if (edits.now.isAdded(record)) continue;
    const sql::Row before = edits.seen.row(record), now = edits.now.row(record);
    const QString name = now.text("Hoten"), born = now.text("ngaySinh");
    QStringList given;
    if (!isCorrectedName(before.text("Hoten"), name)) given += "tên mới " + name;
    if (!isCorrectedBirthDate(before.text("ngaySinh"), born)) given += before.text("ngaySinh") + " → " + born;
    if (!given.isEmpty()) others.insert(before.text("mahs"), given.join(", "));
  }
  requireDecided(
      edits.decided, "Họ tên hoặc ngày sinh thành của người khác:", others,
      [&](const QString& code) { return edits.seen.row(edits.seen.find("mahs", code)).text("Hoten"); });
}

}  // namespace records
