#pragma once
#include <QDate>
#include <QString>

// The place-and-date line under reports. Each user keeps the text as he typed it, "Đà Nẵng, ngày ... tháng
// ... năm 2026"; the date is put in when the line is needed.

namespace shell {

/// What stands before the date, without its last comma.
QString placeOf(const QString& typed);
/// The line for printing, with the date or with room to write day and month by hand.
QString placeAndDate(const QString& typed, QDate today, bool fillIn);

struct PlaceAndDate {
  QString typed;
  bool fillIn = false;  ///< today's date is printed

  bool operator==(const PlaceAndDate&) const = default;
};
/// The current user's, or the school's where he has none.
PlaceAndDate readPlaceAndDate();
/// Stores what differs from the line as it was shown: who only wants today's date follows the school's place.
void savePlaceAndDate(const PlaceAndDate& line, const PlaceAndDate& shown);

/// Puts the line under all reports (`gCuoiBC`).
void usePlaceAndDate(const PlaceAndDate& line);
/// The same line with the day that it is now: the program may have stayed open overnight.
void renewPlaceAndDate();

}  // namespace shell
