#include "reportlib/core/leftout.h"

#include "rules/common/cachedtable.h"
#include "rules/common/lookups/people.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/texts/codelist.h"
#include "rules/common/visibility.h"

namespace {

/// With their codes, as two of a class may have the same name.
QStringList remarksOn(const Remarks& people, const QString& opening) {
  if (people.isEmpty()) return {};
  QHash<QString, QString> names;
  for (const sql::Row row :
       StudentRows(people.keys(), "select mahs, masv, Hoten from udeHoSoSV where mahs %1")) {
    const QString code = row.text("mahs").trimmed(), number = GetMaSVFromRs(row).trimmed();
    names.insert(lookupKey(code),
                 row.text("Hoten").trimmed() + " (" + (number.isEmpty() ? code : number) + ')');
  }
  QStringList lines = linesOf(people, [&](const QString& one) { return names.value(lookupKey(one)); });
  for (QString& line : lines) line.prepend(opening);
  return lines;
}

}  // namespace

QStringList stillPrinted(const Remarks& listed) { return remarksOn(listed, "Vẫn in, dù "); }
QStringList notPrinted(const Remarks& leftOut) { return remarksOn(leftOut, "Không in vì "); }

QStringList leaveOffPaper(QStringList& people, const Remarks& notMeant) {
  if (people.size() == 1) return stillPrinted(notMeant);
  people.removeIf([&](const QString& one) { return notMeant.contains(one); });
  return notPrinted(notMeant);
}

Printout printFor(Purpose purpose, const QString& VstrCode,
                  const std::function<Printout(const QString& codes)>& print) {
  QStringList people = codesOf(VstrCode);
  people.removeIf([](const QString& code) { return !maySee(code); });  // the paper itself tells of them
  const Remarks notMeant = notMeantFor(purpose, people);
  const bool stays = people.size() == 1 && purpose != Purpose::Admission;
  QStringList codes = VstrCode.split(u',');
  if (!stays) codes.removeIf([&](const QString& code) { return notMeant.contains(code.trimmed()); });
  Printout printout;
  if (!codes.isEmpty()) printout = print(codes.join(u','));
  printout.remarks << (stays ? stillPrinted(notMeant) : notPrinted(notMeant));
  return printout;
}
