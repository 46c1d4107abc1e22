#include "rules/common/texts/names.h"

#include "rules/common/texts/texts.h"
#include "system/search.h"

HoTen SplitHoTen(const QString& fullName, bool apart) {
  if (!apart) return {fullName, {}};
  const QString name = fullName.trimmed();
  const qsizetype blank = name.lastIndexOf(' ');
  if (blank < 0) return {name, {}};
  return {name.left(blank).trimmed(), name.mid(blank + 1)};
}

QString GetTen(const QString& fullName) {
  const HoTen name = SplitHoTen(fullName, true);
  return name.given.isEmpty() ? name.family : name.given + ' ' + name.family;
}

QString FormatHoTen(const QString& fullName) {
  const HoTen name = SplitHoTen(fullName, true);
  return name.given.isEmpty() ? name.family : name.family + ' ' + name.given;
}

QString NameSortKey(const QString& fullName) { return VnSortKey(GetTen(fullName.simplified())); }

QString NameMatchKey(const QString& fullName) {
  const auto isInvisible = [](QChar sign) { return sign.category() == QChar::Other_Format; };
  return sys::inOneSpelling(fullName.simplified()).removeIf(isInvisible);
}

QString ProperCase(const QString& text) {
  QString result = text.trimmed();
  for (qsizetype i = 0; i < result.size(); ++i)
    if (i == 0 || result[i - 1] == ' ') result[i] = result[i].toUpper();
  return result;
}

QString GetInitials(const QString& text) {
  QString initials;
  for (const QString& word : text.simplified().split(' ', Qt::SkipEmptyParts)) initials += word[0].toUpper();
  return initials;
}

QString NormalizeName(const QString& fullName) {
  const QString name = StripAccents(fullName).simplified();
  return GetInitials(name) + name.section(' ', -1).mid(1);
}
