#include "sql/tsqllexer.h"

#include "sql/batch.h"

using namespace Qt::StringLiterals;

namespace sql::tsql {
namespace {

bool startsWord(QChar c) { return c.isLetter() || c == u'_' || c == u'#'; }
bool continuesWord(QChar c) { return startsWord(c) || c.isDigit() || c.isMark() || c == u'$' || c == u'@'; }

class Lexer {
 public:
  explicit Lexer(const SourceText& source) : source_(source), text_(source.text()) {}

  std::vector<Token> run() {
    std::vector<Token> found;
    found.reserve(text_.size() / 4 + 2);
    while (skipBlanks()) found.push_back(next());
    found.push_back({Token::Kind::End, int(text_.size()), {}});
    return found;
  }

 private:
  QChar peek(int ahead = 0) const { return at_ + ahead < text_.size() ? text_[at_ + ahead] : QChar(); }

  /// Passes blanks and comments; false at the end.
  bool skipBlanks() {
    while (at_ < text_.size()) {
      if (text_[at_].isSpace()) {
        ++at_;
      } else if (peek() == u'-' && peek(1) == u'-') {
        while (at_ < text_.size() && text_[at_] != u'\n') ++at_;
      } else if (peek() == u'/' && peek(1) == u'*') {
        skipComment();
      } else {
        return true;
      }
    }
    return false;
  }

  void skipComment() {
    const int start = int(at_);
    int depth = 0;
    do {
      if (at_ >= text_.size()) source_.fail(start, u"Chú thích không có kết thúc"_s);
      const bool opens = peek() == u'/' && peek(1) == u'*', closes = peek() == u'*' && peek(1) == u'/';
      depth += opens - closes;
      at_ += opens || closes ? 2 : 1;
    } while (depth > 0);
  }

  Token next() {
    const int start = int(at_);
    const QChar c = peek();
    if ((c == u'N' || c == u'n') && peek(1) == u'\'') ++at_;
    switch (peek().unicode()) {
      case u'\'':
        return {Token::Kind::String, start, quoted(u'\''), 0, c != u'\''};
      case u'"':
        return {Token::Kind::Name, start, quoted(u'"')};
      case u'[':
        return {Token::Kind::Name, start, quoted(u']')};
      case u'?':
        if (params_ == kMostParams) source_.refuse(start, u"Một lệnh chỉ nhận %1 giá trị"_s.arg(kMostParams));
        ++at_;
        return {Token::Kind::Param, start, {}, params_++};
      case u'@':
        return word(Token::Kind::Variable);
      default:
        break;
    }
    if (c.isDigit() || (c == u'.' && peek(1).isDigit())) return number();
    if (startsWord(c)) return word(Token::Kind::Word);
    return symbol();
  }

  /// A doubled end sign stands for itself.
  QString quoted(QChar end) {
    const int start = int(at_++);
    QString value;
    while (at_ < text_.size()) {
      const QChar c = text_[at_++];
      if (c == end && peek() != end) return value;
      if (c == end) ++at_;
      value += c;
    }
    source_.fail(start, u"Thiếu dấu %1"_s.arg(end));
  }

  Token word(Token::Kind kind) {
    const qsizetype start = at_;
    do ++at_;
    while (at_ < text_.size() && continuesWord(text_[at_]));
    return {kind, int(start), text_.mid(start, at_ - start)};
  }

  // A word may follow a number without a blank: "1And Not".
  Token number() {
    const qsizetype start = at_;
    if (peek() == u'0' && (peek(1) == u'x' || peek(1) == u'X')) {
      at_ += 2;
      while (QByteArray("0123456789abcdefABCDEF").contains(peek().toLatin1()) && !peek().isNull()) ++at_;
      return {Token::Kind::Binary, int(start), text_.mid(start + 2, at_ - start - 2)};
    }
    while (peek().isDigit()) ++at_;
    if (peek() == u'.') ++at_;
    while (peek().isDigit()) ++at_;
    const bool sign = peek(1) == u'+' || peek(1) == u'-';
    if ((peek() == u'e' || peek() == u'E') && peek(sign ? 2 : 1).isDigit()) {
      at_ += sign ? 2 : 1;
      while (peek().isDigit()) ++at_;
    }
    return {Token::Kind::Number, int(start), text_.mid(start, at_ - start)};
  }

  Token symbol() {
    static constexpr QLatin1String kPairs[] = {QLatin1String("<>"), QLatin1String("<="), QLatin1String(">="),
                                               QLatin1String("!="), QLatin1String("!<"), QLatin1String("!>")};
    const int start = int(at_);
    for (const QLatin1String pair : kPairs) {
      if (peek() == pair[0] && peek(1) == pair[1]) {
        at_ += 2;
        return {Token::Kind::Symbol, start, pair};
      }
    }
    if (!u"()=<>+-*/%&|^~,.;"_s.contains(peek())) source_.fail(start, u"Ký tự lạ \"%1\""_s.arg(peek()));
    return {Token::Kind::Symbol, start, QString(text_[at_++])};
  }

  const SourceText& source_;
  const QString& text_;
  qsizetype at_ = 0;
  int params_ = 0;
};

}  // namespace

void SourceText::fail(int at, const QString& why, Error::Kind kind, int number) const {
  constexpr int kAround = 30;
  const int line = int(QStringView(text_).left(at).count(u'\n')) + 1;
  const int from = std::max(0, at - kAround);
  QString words = text_.mid(from, 2 * kAround).simplified();
  if (from > 0) words.prepend(u"…");
  if (from + 2 * kAround < text_.size()) words.append(u"…");
  throw Error(kind, u"%1 (dòng %2, gần «%3»)."_s.arg(why, QString::number(line), words), number);
}

std::vector<Token> tokens(const SourceText& source) { return Lexer(source).run(); }

}  // namespace sql::tsql
