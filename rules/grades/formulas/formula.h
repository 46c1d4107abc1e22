#pragma once
#include <QStringList>
#include <functional>
#include <memory>
#include <stdexcept>

namespace grades {

/// A formula that cannot be used: not an expression, no finite value, or one that needs its own result.
class FormulaError : public std::runtime_error {
 public:
  explicit FormulaError(const QString& message) : std::runtime_error(message.toStdString()) {}
  QString message() const { return QString::fromUtf8(what()); }
};

/// An arithmetic expression over operands in square brackets, such as "[KD98]*0.4+[KD01]*0.6" or "[DIEM1]*2".
/// It is compiled once and evaluated for as many rows as there are. Copies share the compiled expression.
class Formula {
 public:
  /// No formula; its value is 0.
  Formula() = default;
  /// Tabs don't count. Throws `FormulaError` when the text is no expression.
  explicit Formula(const QString& text);

  bool isEmpty() const { return !d; }
  /// What stands between the brackets, each once, in the order of the text.
  const QStringList& operands() const;
  /// `read` gives the value of an operand. Throws `FormulaError` for a division by zero and the like.
  double value(const std::function<double(const QString& operand)>& read) const;

 private:
  struct Compiled;
  std::shared_ptr<Compiled> d;
};

/// The operands of a text that need not be a valid formula yet.
QStringList operandsOf(const QString& text);

}  // namespace grades
