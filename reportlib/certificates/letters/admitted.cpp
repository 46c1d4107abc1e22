#include "reportlib/certificates/letters/admitted.h"

#include "rules/admissions/turneddown.h"
#include "rules/common/texts/codelist.h"

namespace certificates {

Printout printForAdmitted(const QString& applicants, const std::function<Printout(const QString&)>& print) {
  QStringList codes = codesOf(applicants);
  const QMap<QString, QString> others = admissions::turnedDownAmong(codes);
  codes.removeIf([&](const QString& code) { return others.contains(code.trimmed()); });
  Printout letters;
  if (!codes.isEmpty()) letters = print(codes.join(u','));
  if (!others.isEmpty()) letters.remarks << "Không in vì chưa trúng tuyển: " + others.values().join(", ");
  return letters;
}

}  // namespace certificates
