#pragma once
#include "sql/tsqllexer.h"
#include "sql/tsqltree.h"

namespace sql::tsql {

/// Reads a text into its statements. Throws `Error::Untranslatable` at the first word that it doesn't
/// understand.
class Parser {
 public:
  explicit Parser(const SourceText& source) : source_(source), tokens_(tokens(source)) {}

  std::vector<Statement> statements();
  /// Reads what a `DefineRoutine` holds: a text from the word FUNCTION or PROCEDURE on.
  Routine routine();

 private:
  /// What nests in a text nests as calls here and in all that walks the tree: a search of some thousand
  /// brackets would use up the stack.
  class Level {
   public:
    explicit Level(Parser& parser) : parser_(parser) { deeper(); }
    ~Level() { parser_.depth_ -= levels_; }
    Q_DISABLE_COPY_MOVE(Level)
    void deeper();

   private:
    Parser& parser_;
    int levels_ = 0;
  };

  // Words and signs.
  const Token& now() const { return tokens_[next_]; }
  const Token& ahead(int count = 1) const { return tokens_[std::min(next_ + count, tokens_.size() - 1)]; }
  bool isWord(const char* word) const { return now().isWord(QLatin1String(word)); }
  bool isSymbol(const char* symbol) const { return now().isSymbol(QLatin1String(symbol)); }
  bool accept(const char* word);
  bool acceptSymbol(const char* symbol);
  /// Passes over several words in a row, all or none of them.
  bool acceptAll(std::initializer_list<const char*> words);
  void expect(const char* word);
  void expectSymbol(const char* symbol);
  [[noreturn]] void unexpected() const;
  bool atName() const;
  QString name();
  /// The name of a table, view or routine; "dbo." and brackets fall away.
  QString objectName();
  /// Names in brackets: (a, b …)
  QStringList names();
  int integer();
  QString string();
  void skipBrackets();

  // Values and conditions.
  ExprPtr make(Expr::Form form, int at, QString name = {}) const;
  ExprPtr joined(Expr::Form form, QString name, ExprPtr left, ExprPtr right) const;
  ExprPtr condition();
  ExprPtr conjunction();
  ExprPtr negation();
  ExprPtr comparison();
  ExprPtr sum();
  ExprPtr product();
  ExprPtr factor();
  ExprPtr primary();
  ExprPtr bracketed();
  ExprPtr named();
  ExprPtr call(int at, QString qualifier, QString name);
  ExprPtr conversion(int at, bool cast);
  ExprPtr caseOf();
  std::vector<ExprPtr> list();
  std::vector<OrderTerm> orderTerms();
  /// A text type that names no length gets `textLength`.
  Type type(int textLength);

  // Queries.
  QueryPtr query();
  Select select();
  SelectItem selectItem();
  Top top();
  QString aliasOf();
  std::vector<std::unique_ptr<Source>> sources();
  std::unique_ptr<Source> joinedSource();
  std::unique_ptr<Source> joinedTo(std::unique_ptr<Source> left);
  std::unique_ptr<Source> singleSource();
  void skipHints();

  // Statements.
  Statement statement();
  std::vector<Statement> block();
  Statement insert();
  Statement update();
  Statement deleteRows();
  Statement create();
  Statement createTable(int at);
  Statement createView(int at, bool replace);
  Statement createIndex(bool unique);
  Statement defineRoutine(int at, bool replace);
  Statement alter();
  Statement alterTable(int at);
  Statement drop();
  Statement setOption();
  Statement execute();
  Statement backup();
  Statement ifExists();
  ColumnDefinition columnDefinition();
  Key key(int at, QString name);
  std::vector<KeyColumn> keyColumns();
  void skipStorageOptions();

  const SourceText& source_;
  std::vector<Token> tokens_;
  size_t next_ = 0;
  int depth_ = 0;
};

}  // namespace sql::tsql
