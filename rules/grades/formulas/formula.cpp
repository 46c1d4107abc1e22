#include "rules/grades/formulas/formula.h"

#include <muParser.h>

#include <cmath>

namespace grades {

namespace {
const QRegularExpression& reference() {
  static const QRegularExpression pattern("\\[([^\\[\\]]*)\\]");
  return pattern;
}
}  // namespace

QStringList operandsOf(const QString& text) {
  QStringList operands;
  for (const QRegularExpressionMatch& match : reference().globalMatch(text))
    if (!operands.contains(match.captured(1))) operands.append(match.captured(1));
  return operands;
}

struct Formula::Compiled {
  mu::Parser parser;
  QStringList operands;
  std::vector<double> values;  ///< one for each operand; the parser reads them in place
  QString text;

  /// `token` is what the parser stumbled over, with its own names of the operands; nothing at the end.
  [[noreturn]] void fail(const std::string& token) const {
    QString where = QString::fromStdString(token).trimmed();
    for (qsizetype i = operands.size(); i-- > 0;)
      where.replace(QString("operand%1").arg(i), '[' + operands[i] + ']');
    if (!where.isEmpty()) where = " ở \"" + where + '"';
    throw FormulaError("Công thức không hợp lệ" + where + ": " + text);
  }

  double evaluate() {
    try {
      int results = 0;
      const double* all = parser.Eval(results);
      // "0,4" with a decimal comma would be two expressions, of which the second counts.
      if (results != 1) fail(",");
      return all[0];
    } catch (const mu::ParserError& error) {
      fail(error.GetToken());
    }
  }
};

Formula::Formula(const QString& text) {
  QString expression = text;
  expression.remove(u'\t');
  if (expression.trimmed().isEmpty()) return;

  auto compiled = std::make_shared<Compiled>();
  compiled->text = expression;
  compiled->operands = operandsOf(expression);
  QString translated;
  qsizetype copied = 0;
  for (const QRegularExpressionMatch& match : reference().globalMatch(expression)) {
    translated += QStringView(expression).mid(copied, match.capturedStart() - copied);
    translated += QString(" operand%1 ").arg(compiled->operands.indexOf(match.captured(1)));
    copied = match.capturedEnd();
  }
  translated += QStringView(expression).mid(copied);

  compiled->values.assign(size_t(compiled->operands.size()), 5.0);  // any mark will do to try the expression
  for (size_t i = 0; i < compiled->values.size(); ++i)
    compiled->parser.DefineVar("operand" + std::to_string(i), &compiled->values[i]);
  try {
    compiled->parser.SetExpr(translated.toStdString());
  } catch (const mu::ParserError& error) {
    compiled->fail(error.GetToken());
  }
  compiled->evaluate();
  d = std::move(compiled);
}

const QStringList& Formula::operands() const {
  static const QStringList none;
  return d ? d->operands : none;
}

double Formula::value(const std::function<double(const QString& operand)>& read) const {
  if (!d) return 0;
  for (size_t i = 0; i < d->values.size(); ++i) d->values[i] = read(d->operands[qsizetype(i)]);
  const double result = d->evaluate();
  if (!std::isfinite(result)) throw FormulaError(QString("Công thức không có giá trị: %1").arg(d->text));
  return result;
}

}  // namespace grades
