#include "rules/common/texts/texts.h"

#include <QHash>
#include <QRegularExpression>
#include <QStringList>

#include "system/search.h"

QString StripAccents(const QString& text) {
  QString plain;
  plain.reserve(text.size());
  for (const QChar letter : text.normalized(QString::NormalizationForm_D)) {
    if (letter == u'đ') {
      plain += 'd';
    } else if (letter == u'Đ' || letter == u'Ð' || letter == u'ð') {  // the Icelandic letters look like it
      plain += 'D';
    } else if (letter.category() != QChar::Mark_NonSpacing) {
      plain += letter;
    }
  }
  return plain.normalized(QString::NormalizationForm_C);
}

namespace {

/// The letters of the alphabet with their relatives.
QStringList families() {
  return QString(
             "AÀẢÃÁẠĂẰẲẴẮẶÂẦẨẪẤẬ B C DĐÐ EÈẺẼÉẸÊỀỂỄẾỆ F G H IÌỈĨÍỊ J K L M N OÒỎÕÓỌÔỒỔỖỐỘƠỜỞỠỚỢ P Q R S T "
             "UÙỦŨÚỤƯỪỬỮỨỰ V W X YỲỶỸÝỴ Z")
      .split(' ');
}

/// Two characters for each letter: the family's small letter, which orders the families, and the place within
/// it. Letters without relatives have the same key in both cases.
QHash<QChar, QString> sortKeys() {
  QHash<QChar, QString> keys;
  for (const QString& family : families()) {
    char16_t place = u'0';
    for (const QChar capital : family)
      for (const QChar letter : {capital, capital.toLower()})
        keys[letter] = QString(family[0].toLower()) + (family.size() == 1 ? QChar(u'a') : QChar(place++));
  }
  return keys;
}

}  // namespace

QString HoldsPattern(const QString& text) {
  QString pattern = "%";
  const QStringList all = families() + QStringList{"%", "_", "["};
  for (const QChar letter : StripAccents(text).toUpper()) {
    const auto family =
        std::ranges::find_if(all, [letter](const QString& letters) { return letters[0] == letter; });
    pattern += family == all.end() ? QString(letter) : '[' + *family + ']';
  }
  return pattern + '%';
}

QString LiteralPattern(const QString& text) {
  QString pattern;
  for (const QChar letter : text)
    pattern +=
        letter == '_' || letter == '%' || letter == '[' ? '[' + QString(letter) + ']' : QString(letter);
  return pattern;
}

QString VnSortKey(const QString& text) {
  static const QHash<QChar, QString> keys = sortKeys();
  QString key;
  key.reserve(2 * text.size());
  for (const QChar letter : sys::withVietnameseD(text.normalized(QString::NormalizationForm_C))) {
    const auto found = keys.constFind(letter);
    found == keys.cend() ? key += letter : key += *found;
  }
  return key;
}

QString SplitLines(const QString& text, int* height) {
  if (height && !text.isEmpty()) *height = 360 * int(text.count('|') + 1);
  return QString(text).replace('|', '\n');
}

QString JoinLines(QString text) { return text.replace(QRegularExpression("\\s*\\|\\s*"), " "); }
