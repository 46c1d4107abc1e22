#pragma once
#include "rules/common/condition.h"
#include "rules/common/joining.h"
#include "rules/records/fieldedits.h"

// The English twins of students' personal data (`udeHoSoSVe`), which bilingual papers print.

namespace records {

inline constexpr char kEnglishDates[] = "ngayAnh";  ///< the setting with their form, that of diplomas, too
QString englishDateForm();                          ///< as it is stored, or the usual one of this list

struct PersonalData {
  QString name, birthDate, birthplace, address, cardDate, cardPlace, duration;
};
struct BilingualStudent {
  QString code, identityCard;
  PersonalData vietnamese, english;
};
QList<BilingualStudent> loadBilingual(const Condition& students);

/// Without accents, the birth date in the form "dd mmm yyyy" or as given.
PersonalData inEnglish(const PersonalData& vietnamese, const QString& dateFormat);
/// Their English data; all or nothing.
void saveEnglish(QList<Edited<BilingualStudent>>& students);
/// With these changes in the students' records: English data that said what `inEnglish` made of the
/// Vietnamese follows.
void followInEnglish(const Edits& edits);

}  // namespace records
