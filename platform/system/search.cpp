#include "system/search.h"

#include <QRegularExpression>
#include <QStringList>

#include "system/oldfonts.h"

namespace sys {

QString withVietnameseD(QString text) { return text.replace(u'Ð', u'Đ').replace(u'ð', u'đ'); }

QString inOneSpelling(const QString& text) {
  constexpr QStringView kO = u"òóỏõọ", kU = u"ùúủũụ", kA = u"àáảãạ", kE = u"èéẻẽẹ", kY = u"ỳýỷỹỵ";
  QString result = text.normalized(QString::NormalizationForm_C).toLower().replace(u'ð', u'đ');
  for (const QChar apostrophe : QStringView(u"’‘ʼ´`")) result.replace(apostrophe, u'\'');
  result.replace(QLatin1String("' "), QLatin1String("'"));
  for (qsizetype i = 1; i < result.size(); ++i) {
    const QChar second = result[i];
    if (second != u'a' && second != u'e' && second != u'y') continue;
    const qsizetype tone = (second == u'y' ? kU : kO).indexOf(result[i - 1]);
    if (tone < 0) continue;
    result[i - 1] = second == u'y' ? u'u' : u'o';
    result[i] = (second == u'a' ? kA : second == u'e' ? kE : kY)[tone];
  }
  return result;
}

QString plainLetters(const QString& text) {
  const QString parts = withVietnameseD(text).normalized(QString::NormalizationForm_D);
  QString plain;
  plain.reserve(text.size());
  for (const QChar letter : parts)
    if (letter.category() != QChar::Mark_NonSpacing)
      plain += letter.toLower() == u'đ' ? u'd' : letter.toLower();
  return plain;
}

namespace {

/// Whether the letters are the same but for accents, which may stand on another one. Lists have thousands of
/// names, and most differ in one of the first.
bool haveSameLetters(QStringView a, QStringView b) {
  const auto next = [](QStringView& rest) {
    while (!rest.isEmpty() && !rest[0].isLetterOrNumber()) rest = rest.sliced(1);
    const QChar letter = rest.isEmpty() ? QChar() : rest[0].toLower();
    rest = rest.sliced(letter.isNull() ? 0 : 1);
    return letter;
  };
  for (;;) {
    const QChar one = next(a), other = next(b);
    if (one.isNull() || other.isNull()) return one == other;
    if (one != other && one.unicode() < 128 && other.unicode() < 128) return false;
  }
}

}  // namespace

bool isSameName(const QString& a, const QString& b) {
  static const QRegularExpression signs(R"((?<=\p{L})[\p{Pd}'\s]+(?=\p{L}))");
  const auto form = [](const QString& name) { return inOneSpelling(name).remove(signs); };
  return haveSameLetters(a, b) && form(a) == form(b);
}

QString Search::form(const QString& text) {
  const QString lines = inOneSpelling(u'\n' + text);
  return lines + plainLetters(lines);
}

bool mayBeSameName(const QString& a, const QString& b) {
  const QString one = inOneSpelling(a), other = inOneSpelling(b);
  return one == other || plainLetters(one) == other || one == plainLetters(other);
}

bool mayStandFor(const QString& text, const QString& name) {
  const auto isEnd = [](const QString& words, const QString& of) {
    return (u' ' + of).endsWith(u' ' + words);
  };
  const QString one = inOneSpelling(text), own = inOneSpelling(name);
  return isEnd(one, own) || isEnd(one, plainLetters(own)) ||
         std::ranges::any_of(QStringList{name, name.toUpper()}, [&](const QString& written) {
           return isEnd(text, UnicodeToTcvn3(written)) || isEnd(text, UnicodeToVniWin(written));
         });
}

Search::Search(const QString& typed)
    : typed_(inOneSpelling(typed).simplified()), words_(typed_.split(u' ', Qt::SkipEmptyParts)) {}

Search::Fit Search::fit(const QString& form) const {
  // The form holds the text with and without its accents, so a word typed with accents fits only the former.
  for (const QString& word : words_)
    if (!form.contains(word)) return Fit::None;
  if (form.contains(u'\n' + typed_)) return Fit::Start;
  return form.contains(u' ' + typed_) ? Fit::WordStart : Fit::Inside;
}

}  // namespace sys
