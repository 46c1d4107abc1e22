#include "system/search.h"

namespace sys {

QString plainLetters(const QString& text) {
  const QString parts = text.normalized(QString::NormalizationForm_D);
  QString plain;
  plain.reserve(text.size());
  for (const QChar letter : parts)
    if (letter.category() != QChar::Mark_NonSpacing)
      plain += letter.toLower() == u'đ' ? u'd' : letter.toLower();
  return plain;
}

QString Search::form(const QString& text) {
  const QString lines = u'\n' + text;
  return lines.normalized(QString::NormalizationForm_C).toLower() + plainLetters(lines);
}

Search::Search(const QString& typed)
    : typed_(typed.normalized(QString::NormalizationForm_C).toLower().simplified()),
      words_(typed_.split(u' ', Qt::SkipEmptyParts)) {}

Search::Fit Search::fit(const QString& form) const {
  // The form holds the text with and without its accents, so a word typed with accents fits only the former.
  for (const QString& word : words_)
    if (!form.contains(word)) return Fit::None;
  if (form.contains(u'\n' + typed_)) return Fit::Start;
  return form.contains(u' ' + typed_) ? Fit::WordStart : Fit::Inside;
}

}  // namespace sys
