#include "reportlib/core/storedtext.h"

#include <QTextDocumentFragment>
#include <vector>

namespace {

/// Letters of the Vietnamese Windows code page that differ from Latin-1; the marks stand behind their vowel.
QChar fromCodePage(uchar byte) {
  switch (byte) {
    // clang-format off
    case 0xc3: return QChar(0x0102);  case 0xe3: return QChar(0x0103);  // Ă
    case 0xd0: return QChar(0x0110);  case 0xf0: return QChar(0x0111);  // Đ
    case 0xd5: return QChar(0x01a0);  case 0xf5: return QChar(0x01a1);  // Ơ
    case 0xdd: return QChar(0x01af);  case 0xfd: return QChar(0x01b0);  // Ư
    case 0xcc: return QChar(0x0300);  case 0xec: return QChar(0x0301);
    case 0xd2: return QChar(0x0309);  case 0xde: return QChar(0x0303);  case 0xf2: return QChar(0x0323);
    case 0x96: return QChar(0x2013);  case 0x93: return QChar(0x201c);  case 0x94: return QChar(0x201d);
    default:   return QChar(byte);
      // clang-format on
  }
}

/// Reads the words of an RTF text; fonts, colours, pictures and everything unknown are passed over.
class RtfWords {
 public:
  explicit RtfWords(const QString& rtf) : rtf_(rtf) {}

  QString read() {
    while (at_ < rtf_.size()) {
      const QChar letter = rtf_[at_++];
      if (letter == u'{')
        groups_.push_back(groups_.empty() ? Group() : groups_.back());
      else if (letter == u'}')
        groups_.pop_back();
      else if (letter == u'\\')
        readControl();
      else if (letter != u'\r' && letter != u'\n')
        put(letter);
      if (groups_.empty()) break;
    }
    return words_.normalized(QString::NormalizationForm_C).trimmed();
  }

 private:
  struct Group {
    bool hidden = false;
    int substitutes = 1;  ///< letters behind a Unicode one, for programs that don't know it
  };

  void put(QChar letter) {
    if (skip_ > 0)
      --skip_;
    else if (!groups_.empty() && !groups_.back().hidden)
      words_ += letter;
  }

  void readControl() {
    if (at_ >= rtf_.size() || groups_.empty()) return;
    const QChar first = rtf_[at_];
    if (!first.isLetter()) {
      ++at_;
      if (first == u'\'') {
        put(fromCodePage(uchar(rtf_.mid(at_, 2).toUInt(nullptr, 16))));
        at_ += 2;
      } else if (first == u'*') {
        groups_.back().hidden = true;
      } else {
        put(first == u'~' ? u' ' : first);
      }
      return;
    }
    const qsizetype begin = at_;
    while (at_ < rtf_.size() && rtf_[at_].isLetter()) ++at_;
    const QString word = rtf_.mid(begin, at_ - begin);
    const qsizetype digits = at_;
    while (at_ < rtf_.size() && (rtf_[at_].isDigit() || (at_ == digits && rtf_[at_] == u'-'))) ++at_;
    const int number = rtf_.mid(digits, at_ - digits).toInt();
    if (at_ < rtf_.size() && rtf_[at_] == u' ') ++at_;

    static const QStringList hidden{"fonttbl", "colortbl", "stylesheet", "info", "pict", "header", "footer"};
    if (word == "par" || word == "line") {
      put(u'\n');
    } else if (word == "tab") {
      put(u' ');
    } else if (word == "uc") {
      groups_.back().substitutes = std::clamp(number, 0, 8);
    } else if (word == "u") {
      put(QChar(ushort(number)));
      skip_ = groups_.back().substitutes;
    } else if (hidden.contains(word)) {
      groups_.back().hidden = true;
    }
  }

  const QString& rtf_;
  qsizetype at_ = 0;
  std::vector<Group> groups_;
  int skip_ = 0;
  QString words_;
};

}  // namespace

QString plainText(const QString& stored) {
  if (stored.startsWith("{\\rtf")) return RtfWords(stored).read();
  if (Qt::mightBeRichText(stored)) return QTextDocumentFragment::fromHtml(stored).toPlainText();
  return stored;
}
