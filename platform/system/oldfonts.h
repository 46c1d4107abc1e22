#pragma once
#include <QString>

// Texts for the 8-bit Vietnamese fonts that some schools' blanks are still printed with. Fonts whose names
// begin with "." take the TCVN3 ("ABC") form, "VNI-..." fonts the VNI form. What is no Vietnamese letter
// stays as it is.
//
// Callers may hand over a table of their own, read once for a whole list: the forms of all letters, of the
// small ones first.

namespace sys {

/// Capitals with a tone take the codes of the small letters: the ABC fonts have separate faces for capitals.
QString UnicodeToTcvn3(const QString& text, const QString& schoolTable = {});
/// Back from the TCVN3 form, such as lists typed with the ABC fonts. Toned capitals come back as small
/// letters.
QString Tcvn3ToUnicode(const QString& text);
QString UnicodeToVniWin(const QString& text, const QString& schoolTable = {});

}  // namespace sys
