#pragma once
#include <QString>

/// Without Vietnamese (and other) accents, letter case kept: "ĐẶNG thị ánh" gives "DANG thi anh".
QString StripAccents(const QString& text);

/// For LIKE: texts that hold this one, whatever their accents and letter case, as the search in a grid finds
/// them.
QString HoldsPattern(const QString& text);
/// For LIKE: the text itself, also where it has a "_", "%" or "[".
QString LiteralPattern(const QString& text);

/// Orders texts by the Vietnamese alphabet when the keys are compared character by character: A before Ă
/// before Â, and within a vowel no tone, grave, hook, tilde, acute, dot below. The database keeps such keys:
/// with others an upgrade has to renew them.
QString VnSortKey(const QString& text);

/// A text of the settings or of a designed form, in which "|" ends a line. `height` gets 360 twips a line.
QString SplitLines(const QString& text, int* height = nullptr);
/// The same for a place that has room for one line.
QString JoinLines(QString text);
