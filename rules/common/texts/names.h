#pragma once
#include <QString>

#include "rules/common/settings.h"

// Names of people, as Vietnamese writes them: family name, middle names, given name last.

struct HoTen {
  QString family;  ///< and middle names
  QString given;
};
/// Family and given name for two columns. With `apart` off, or for a single word, the whole name is in
/// `family`.
HoTen SplitHoTen(const QString& fullName, bool apart = options().intachhoten);

/// The given name first, as teachers are looked up: "An Nguyễn Văn".
QString GetTen(const QString& fullName);
/// Without the blanks that were typed too many around the given name.
QString FormatHoTen(const QString& fullName);
/// Orders people as class lists do: by given name, then by the rest. Kept in the column `tenviet` of their
/// records.
QString NameSortKey(const QString& fullName);
/// The same for all ways to write a name: in capitals, with blanks too many, and "Hòa" as "Hoà".
QString NameMatchKey(const QString& fullName);

/// Every word with a capital; the other letters stay as they are.
QString ProperCase(const QString& text);
/// The words' first letters in capitals: "ba con mèo" gives "BCM".
QString GetInitials(const QString& text);
/// A short account name without accents: "ba con mèo" gives "BCMeo".
QString NormalizeName(const QString& fullName);
