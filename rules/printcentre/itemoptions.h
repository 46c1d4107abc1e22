#pragma once
#include "rules/printcentre/printoptions.h"

// Which options each family of papers has. They take the item's key, which the names of some settings end
// with.

namespace printcentre::offered {

// Those that the print switch reads, too.
inline constexpr char kTerm[] = "Inhocky";      ///< of the school year, "1" or "2"
inline constexpr char kSchoolYear[] = "Innam";  ///< "25" for 2025-2026
inline constexpr char kUnitCaption[] = "MonThi";
inline constexpr char kPeriod[] = "txtHocKy";      ///< "= 3", "< 4", "Năm 2"; empty for the whole course
inline constexpr char kYearOfCourse[] = "namsll";  ///< of the class book; 10 for all
inline constexpr char kGraduation[] = "nam";       ///< 10 fills it in in the record book, which has all years
inline constexpr char kWithoutConduct[] = "InRL";
inline constexpr char kLowestMark[] = "bmSText8";
inline constexpr char kBlankForm[] = "ChkTrong";
inline constexpr char kListTitle[] = "InTieuDe";  ///< category "TD"
inline constexpr char kBlankRows[] = "SoDong";
inline constexpr char kCardModel[] = "mauThe";
inline constexpr char kBackSide[] = "bmCheck13";
inline constexpr char kSitting[] = "cboKhoaThi";  ///< the exam's number, a blank, and the subject's code

/// For every item.
OptionList always();

OptionList studentCard(const QString& key);
OptionList examCard(const QString& key);
OptionList classList(const QString& key);
OptionList designedList(const QString& key);
OptionList letter(const QString& key);
OptionList graduation(const QString& key);
OptionList conduct(const QString& key);
OptionList transcript(const QString& key);
OptionList detailedMarks(const QString& key);
OptionList bilingualMarks(const QString& key);
OptionList termMarks(const QString& key);
OptionList yearOfCourse(const QString& key);
OptionList recordBook(const QString& key);
OptionList signers(const QString& key);

/// "= 1", "= 2", "Năm 1" ... for a major of so many terms.
QStringList periodTexts(int terms);
/// Classes and students count their terms from their own first one: gives a time that was chosen `from` one's
/// count in that of another. Empty for the whole course, and for who hadn't begun yet or was through.
QString recounted(const QString& period, const QString& from, const QString& to);

}  // namespace printcentre::offered
