#pragma once
#include <QString>

// Addresses are texts, "Số: 12, Lê Lợi, commune, district, province", whose last parts are found in the
// catalogue of places by their names.

namespace lookups {

struct Address {
  QString number, street;
  QString commune, district, province;  ///< names
  QString place;                        ///< code of the smallest of them that the catalogue has
};

/// "TP Hồ Chí Minh" and "tỉnh Đồng Nai" are found as well as "TP. Hồ Chí Minh" and "Đồng Nai". What names no
/// place of the catalogue goes into the street, so nothing of the text is lost.
Address TachDiaChi(const QString& text);
/// Every word with a capital. Without a house number it begins with a blank.
QString GhepDiaChi(const Address& address);

/// Adds a district to a province or a commune to a district, under the first free number from 10 on, and
/// gives its code. Refuses when there is none.
QString addPlaceBelow(const QString& parent, const QString& name);

/// The column that keeps the place code of an address field; empty when the table has none.
QString placeColumnOf(const QString& table, const QString& field);

}  // namespace lookups
