#pragma once
#include <QString>
#include <vector>

#include "sql/connection.h"

namespace sql::tsql {

/// The text of a statement, for messages that show the spot.
class SourceText {
 public:
  explicit SourceText(QString text) : text_(std::move(text)) {}
  const QString& text() const { return text_; }
  /// Throws with the line and the words around `at`.
  [[noreturn]] void fail(int at, const QString& why, Error::Kind kind = Error::Kind::Untranslatable,
                         int number = 0) const;
  /// The same for what a server refuses as well, so that it is no fault of this translation.
  [[noreturn]] void refuse(int at, const QString& why) const { fail(at, why, Error::Kind::Failed); }

 private:
  QString text_;
};

/// The server's number for a table that isn't there.
inline constexpr int kNoTable = 208;

struct Token {
  enum class Kind : quint8 { End, Word, Name, String, Number, Binary, Param, Variable, Symbol };
  Kind kind = Kind::End;  ///< `Name` is an identifier in brackets or double quotes, never a keyword
  int at = 0;
  QString text;           ///< without quotes and brackets
  int index = 0;          ///< of a parameter, its number from 0
  bool national = false;  ///< a string with N before it

  bool isWord(QLatin1String word) const {
    return kind == Kind::Word && text.compare(word, Qt::CaseInsensitive) == 0;
  }
  bool isSymbol(QLatin1String symbol) const { return kind == Kind::Symbol && text == symbol; }
};

/// The words, names, values and signs of a text, without its comments; the last token is `End`.
std::vector<Token> tokens(const SourceText& source);

}  // namespace sql::tsql
