#pragma once
#include <QString>
#include <optional>

namespace sys {

/// Rounds a decimal number as on paper: halves go away from zero, and 7.95 is 7.95 although no binary number
/// is.
double roundHalfUp(double value, int decimals);
/// The same with halves to the even neighbour.
double roundHalfEven(double value, int decimals);

/// A number as grids and reports show it: "0", "0.0", "0.00" or "### ### ###" (blanks between thousands).
/// Every "0" is a digit that always shows, so "00" gives "05" and "### ### ###" shows nothing for zero.
/// An empty format gives the shortest text.
QString formatNumber(double value, const QString& format);

/// Reads a typed number with a point or a comma as decimal sign, and amounts as `formatNumber` shows them
/// ("1 500 000"); nothing for anything else.
std::optional<double> parseNumber(const QString& text);
/// Reads a typed amount of money, in which points and commas part the thousands: "60.000" and "1,500,000".
/// What they can't part so is read as any number.
std::optional<double> parseAmount(const QString& text);
/// Whether the text is the number without the zeros in front, which a spreadsheet takes from telephones.
bool lacksZeros(const QString& text, const QString& number);

}  // namespace sys
