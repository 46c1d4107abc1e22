#pragma once
#include <QString>
#include <QStringList>

namespace sys {

/// Finds names the way people type them: letter case never counts, accents count only where they were typed,
/// and the words may come in any order. "ung dung tin" and "Tin học" both find "Tin học ứng dụng".
class Search {
 public:
  explicit Search(const QString& typed);
  bool isEmpty() const { return words_.isEmpty(); }

  enum class Fit : quint8 { None, Inside, WordStart, Start };
  /// How well a text fits what was typed. It is given in its `form`, which callers with many texts keep.
  Fit fit(const QString& form) const;
  bool finds(const QString& text) const { return fit(form(text)) != Fit::None; }

  /// The searched form of a text. Several lines count as several texts for `Fit::Start`.
  static QString form(const QString& text);

 private:
  QString typed_;
  QStringList words_;
};

/// With "Đ" for the Icelandic letter that looks like it and stands for it in old files.
QString withVietnameseD(QString text);
/// Small letters without any accent; "Đ" becomes "d".
QString plainLetters(const QString& text);
/// Small letters with the tone on the second vowel, "hoà" for "hòa": people and their keyboards write both.
/// So they do the Icelandic letter that looks like "đ", and "H’ Mơ" for "H'Mơ".
QString inOneSpelling(const QString& text);
/// Whether two names differ at most in letter case, in where a tone stands, and in hyphens, blanks and
/// apostrophes between letters: "Hòa Bình" is "Hoà Bình", and "Ê-đê" is "Ê Đê".
bool isSameName(const QString& a, const QString& b);
/// The same where one of them may be written without accents.
bool mayBeSameName(const QString& a, const QString& b);
/// Whether a text may stand for a name of which something else tells, too: its last words, with accents or
/// without, or in an old font.
bool mayStandFor(const QString& text, const QString& name);

}  // namespace sys
