#pragma once
#include <QDateTime>
#include <optional>
#include <string>
#include <string_view>

// Dates of the embedded file: their stored form (see tsql.h), the forms that the server reads, and those that
// its CONVERT writes.

namespace sql {

struct Moment {
  QDate date;
  int milliseconds = 0;  ///< since midnight

  int hour() const { return milliseconds / 3'600'000; }
  int minute() const { return milliseconds / 60'000 % 60; }
  int second() const { return milliseconds / 1000 % 60; }
};

std::string stored(const Moment& moment);
std::optional<Moment> fromStored(std::string_view text);

/// A text in any form that the server takes; `style` is that of CONVERT and matters where day and month could
/// be mixed up. An empty text is 1 January 1900.
std::optional<Moment> readMoment(std::string_view text, int style = 0);

/// The moment as CONVERT writes it; nothing for a style that it doesn't have.
std::optional<std::string> writtenMoment(const Moment& moment, int style);

/// The number that DATEPART gives; `part` as in "month", "mm" or "m". Nothing for an unknown part.
std::optional<qint64> partOf(const Moment& moment, std::string_view part);
/// How many borders of `part` lie between the two, as DATEDIFF counts.
std::optional<qint64> difference(std::string_view part, const Moment& from, const Moment& to);
/// The moment moved by a number of parts, as DATEADD does it; a month that is too short gives its last day.
std::optional<Moment> plus(std::string_view part, qint64 count, const Moment& moment);

}  // namespace sql
