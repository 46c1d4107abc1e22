#pragma once
#include "reportlib/cards/cardsheet.h"
#include "reportlib/core/students.h"

namespace cards {

inline constexpr char kNation[] = "CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM",
                      kMotto[] = "Độc lập - Tự do - Hạnh phúc";

/// What every card may say of the school. In capitals:
/// - {parent} and {school}, and {commonName}, which is shorter;
/// - {upper} and {lower}: the first two, or school and address where there is no parent body.
///
/// As they are: {website}, and {today}, the place with the day of printing.
Content schoolTexts();

/// The remarks on the students whose cards stay empty, being without a record or outside the user's scope.
QStringList emptyCards(const StudentRecords& students, QStringList codes);

/// The page of the cards whose distance from the upper edge is set for each workstation's printer.
report::PageSetup adjustablePage(int left);
/// Such a page with the frames of the cards that have a back.
Design twoSided(std::vector<Box> boxes, int variant = 0);

}  // namespace cards
