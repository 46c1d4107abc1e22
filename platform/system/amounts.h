#pragma once
#include "system/numberformat.h"

namespace sys {

/// Reads a typed amount of money, in which points and commas part the thousands: "60.000" and "1,500,000".
/// What they can't part so is read as any number.
std::optional<double> parseAmount(const QString& text);

}  // namespace sys
