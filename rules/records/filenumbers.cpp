#include "rules/records/filenumbers.h"

#include <cmath>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/visibility.h"
#include "sql/lock.h"

namespace records {

QMultiHash<QString, FileHolder> holdersOfFileNumbers(const QList<double>& numbers) {
  QMultiHash<QString, FileHolder> holders;
  for (const sql::InList& some : sql::inLists(sql::Params(numbers.begin(), numbers.end())))
    for (const sql::Row row :
         db().query("select sohs, mahs, ID, Hoten from udeHoSoSV where sohs > 0 and sohs in " + some.sql,
                    some.values))
      holders.insert(fileNumberKey(row.number(0), row.text(1)),
                     {row[2].integer(), row.text(1).trimmed(), row.text(3)});
  return holders;
}

QString whyTaken(double number, const FileHolder& holder) {
  const QString who = maySee(holder.code) ? QString("của %1 (%2)").arg(holder.name, holder.code) : "đã có";
  return QString("Trùng số hồ sơ: %1, %2 ở %3")
      .arg(sql::Value(number).text(), who, GetLopHPInfo(holder.code));
}

QString fileNumberKey(double number, const QString& code) {
  return cohortOf(code) + '/' + QString::number(number, 'f');
}

void refuseFileNumbers(const Edits& edits, const QList<int>& changed, const QString& classCode) {
  struct Wanted {
    double number;
    FileHolder by;
  };
  QList<Wanted> wanted;
  QList<double> numbers;
  for (const int record : changed) {
    if (!edits.changed(record, "sohs")) continue;
    const sql::Row person = edits.now.row(record);
    const double number = person.number("sohs");
    if (number != std::floor(number))
      throw Refusal("Số hồ sơ phải là số nguyên: " + sql::Value(number).text());
    wanted.append({number,
                   {person["ID"].integer(), edits.now.isAdded(record) ? classCode : person.text("mahs"),
                    person.text("Hoten")}});
    numbers += number;
  }
  if (wanted.isEmpty()) return;
  const sql::Lock lock(db(), "file numbers");
  QMultiHash<QString, FileHolder> holders = holdersOfFileNumbers(numbers);
  // Who gets another number gives up the old one.
  for (const auto& [number, by] : wanted)
    holders.removeIf([&](const auto& holder) { return holder.value().record == by.record; });
  for (const auto& [number, by] : wanted) {
    const QString key = fileNumberKey(number, by.code);
    if (number > 0 && holders.contains(key))
      throw Refusal(whyTaken(number, holders.value(key)) + "\nChưa lưu được, hãy sửa số hồ sơ của " +
                    by.name + '.');
    holders.insert(key, by);
  }
}

}  // namespace records
