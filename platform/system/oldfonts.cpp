#include "system/oldfonts.h"

#include <QHash>
#include <QStringList>

namespace sys {
namespace {

const QString kSmall = "áàảãạăắằẳẵặâấầẩẫậéèẻẽẹêếềểễệíìỉĩịóòỏõọôốồổỗộơớờởỡợúùủũụưứừửữựýỳỷỹỵđ";

using Forms = QHash<QChar, QString>;

Forms formsOf(const QString& letters, const QStringList& forms) {
  Forms result;
  // The first place of a letter counts.
  for (qsizetype i = std::min(letters.size(), forms.size()) - 1; i >= 0; --i) result[letters[i]] = forms[i];
  return result;
}

QString convert(const QString& text, const Forms& forms) {
  QString result;
  result.reserve(2 * text.size());
  for (const QChar letter : text.normalized(QString::NormalizationForm_C))
    result += forms.value(letter, letter);
  return result;
}

/// A table of 200 characters: the small letters; the same without the last, but Ă, Â, Ê, Ô, Ơ and Ư in
/// capitals; the capitals.
Forms tcvn3(const QString& table) {
  QString middle = kSmall.chopped(1);
  for (const QChar letter : QString("ăâêôơư")) middle.replace(letter, letter.toUpper());
  return formsOf(kSmall + middle + kSmall.toUpper(), table.split(QString(), Qt::SkipEmptyParts));
}

Forms vni(const QString& table) { return formsOf(kSmall + kSmall.toUpper(), table.split(',')); }

QString builtInTcvn3() {
  const QString small = QString::fromLatin1(
      "\xB8\xB5\xB6\xB7\xB9\xA8\xBE\xBB\xBC\xBD\xC6\xA9\xCA\xC7\xC8\xC9\xCB"  // a
      "\xD0\xCC\xCE\xCF\xD1\xAA\xD5\xD2\xD3\xD4\xD6"                          // e
      "\xDD\xD7\xD8\xDC\xDE"                                                  // i
      "\xE3\xDF\xE1\xE2\xE4\xAB\xE8\xE5\xE6\xE7\xE9\xAC\xED\xEA\xEB\xEC\xEE"  // o
      "\xF3\xEF\xF1\xF2\xF4\xAD\xF8\xF5\xF6\xF7\xF9"                          // u
      "\xFD\xFA\xFB\xFC\xFE\xAE");                                            // y, đ
  QString middle = small.chopped(1);
  const QString plain = QString::fromLatin1("\xA8\xA9\xAA\xAB\xAC\xAD"),
                capital = QString::fromLatin1("\xA1\xA2\xA3\xA4\xA5\xA6");
  for (qsizetype i = 0; i < plain.size(); ++i) middle.replace(plain[i], capital[i]);
  return small + middle + small.chopped(1) + QChar(0xA7);
}

QString builtInVni() {
  const QString small =
      "aù,aø,aû,aõ,aï,aê,aé,aè,aú,aü,aë,aâ,aá,aà,aå,aã,aä,eù,eø,eû,eõ,eï,eâ,eá,eà,eå,eã,eä,í,ì,æ,ó,ò,"
      "où,oø,oû,oõ,oï,oâ,oá,oà,oå,oã,oä,ô,ôù,ôø,ôû,ôõ,ôï,uù,uø,uû,uõ,uï,ö,öù,öø,öû,öõ,öï,yù,yø,yû,yõ,î,ñ";
  return small + ',' + small.toUpper();
}

}  // namespace

QString UnicodeToTcvn3(const QString& text, const QString& schoolTable) {
  static const Forms builtIn = tcvn3(builtInTcvn3());
  return convert(text, schoolTable.isEmpty() ? builtIn : tcvn3(schoolTable));
}

QString UnicodeToVniWin(const QString& text, const QString& schoolTable) {
  static const Forms builtIn = vni(builtInVni());
  return convert(text, schoolTable.isEmpty() ? builtIn : vni(schoolTable));
}

QString Tcvn3ToUnicode(const QString& text) {
  static const QHash<QChar, QChar> letters = [] {
    QHash<QChar, QChar> result;
    const Forms forms = tcvn3(builtInTcvn3());
    // Small letters last, since toned capitals share their codes.
    for (const QString& half : {kSmall.toUpper(), kSmall})
      for (const QChar letter : half) result[forms.value(letter).front()] = letter;
    return result;
  }();
  QString result = text;
  for (QChar& letter : result) letter = letters.value(letter, letter);
  return result;
}

}  // namespace sys
