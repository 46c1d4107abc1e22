#include "system/numberformat.h"

#include <QRegularExpression>
#include <algorithm>
#include <charconv>
#include <cmath>

namespace sys {
namespace {

/// Rounds to a whole number; `goesUp` decides for a half between `whole` and `whole + 1`.
template <class Rule>
double roundDecimal(double value, int decimals, Rule goesUp) {
  const double power = std::pow(10.0, std::abs(decimals));
  const double scaled = decimals >= 0 ? std::abs(value) * power : std::abs(value) / power;
  if (!(scaled < 1e15)) return value;  // no digits behind the point are left, or not a number
  double whole = std::floor(scaled);
  const double rest = scaled - whole;
  // Sums and means of marks miss the half they mean by a few of the last binary digits.
  const double slack = std::clamp(scaled * 1e-12, 1e-12, 1e-3);
  if (rest > 0.5 + slack || (rest >= 0.5 - slack && goesUp(whole))) whole += 1;
  if (whole == 0) return 0;  // never "-0"
  return std::copysign(decimals >= 0 ? whole / power : whole * power, value);
}

/// What a format such as "### #00.0#" asks for.
struct Pattern {
  int wholeDigits = 0;     ///< shown always
  int decimals = 0;        ///< at most
  int fixedDecimals = 0;   ///< shown always
  bool thousands = false;  ///< blanks between groups of three
};

Pattern readPattern(const QString& format) {
  Pattern pattern;
  bool behindPoint = false;
  for (const QChar sign : format) {
    if (sign == u'.') {
      behindPoint = true;
    } else if (sign == u' ') {
      pattern.thousands = true;
    } else if (sign == u'0' || sign == u'#') {
      if (!behindPoint) {
        pattern.wholeDigits += sign == u'0';
      } else {
        ++pattern.decimals;
        if (sign == u'0') pattern.fixedDecimals = pattern.decimals;
      }
    }
  }
  return pattern;
}

QString shortestText(double value) {
  // Fifteen digits hide what binary arithmetic adds: 0.1 + 0.2 reads 0.3.
  const double tidy = QString::number(value, 'g', 15).toDouble();
  return QString::number(tidy == 0 ? 0.0 : tidy, 'f', QLocale::FloatingPointShortest);
}

}  // namespace

double roundHalfUp(double value, int decimals) {
  return roundDecimal(value, decimals, [](double) { return true; });
}

double roundHalfEven(double value, int decimals) {
  return roundDecimal(value, decimals, [](double whole) { return std::fmod(whole, 2) != 0; });
}

QString formatNumber(double value, const QString& format) {
  if (!std::isfinite(value)) return {};
  if (format.isEmpty()) return shortestText(value);
  const Pattern pattern = readPattern(format);
  const double rounded = roundHalfUp(value, pattern.decimals);
  QString text = QString::number(std::abs(rounded), 'f', pattern.decimals);

  const qsizetype point = pattern.decimals > 0 ? text.size() - pattern.decimals - 1 : text.size();
  QString whole = text.left(point);
  QString decimals = text.mid(point + 1);
  while (decimals.size() > pattern.fixedDecimals && decimals.endsWith(u'0')) decimals.chop(1);

  if (whole == u"0") whole.clear();
  whole = whole.rightJustified(pattern.wholeDigits, u'0');
  if (pattern.thousands)
    for (qsizetype place = whole.size() - 3; place > 0; place -= 3) whole.insert(place, u' ');
  if (!decimals.isEmpty()) whole += u'.' + decimals;
  return rounded < 0 ? u'-' + whole : whole;
}

std::optional<double> parseNumber(const QString& text) {
  QStringView typed = QStringView(text).trimmed();
  const bool negative = typed.startsWith(u'-');
  if (negative || typed.startsWith(u'+')) typed = typed.mid(1);
  std::string plain;
  int digitsInGroup = 0;
  bool grouped = false, behindPoint = false;
  for (const QChar sign : typed) {
    if (sign >= u'0' && sign <= u'9') {
      ++digitsInGroup;
      plain += char(sign.unicode());
    } else if ((sign == u'.' || sign == u',') && !behindPoint) {
      if (grouped && digitsInGroup != 3) return {};
      behindPoint = true;
      plain += '.';
    } else if ((sign == u' ' || sign == QChar::Nbsp) && !behindPoint && digitsInGroup > 0) {
      if (grouped ? digitsInGroup != 3 : digitsInGroup > 3) return {};
      grouped = true;
      digitsInGroup = 0;
    } else {
      return {};
    }
  }
  if (grouped && !behindPoint && digitsInGroup != 3) return {};
  double value = 0;
  const char* end = plain.data() + plain.size();
  const auto [stop, failure] = std::from_chars(plain.data(), end, value);
  if (failure != std::errc() || stop != end) return {};
  return negative ? -value : value;
}

std::optional<double> parseAmount(const QString& text) {
  // A fraction may follow behind the other sign, as spreadsheets write it: "60,000.00".
  static const QRegularExpression kGrouped(
      QStringLiteral(R"(^\s*([-+]?[1-9]\d{0,2}([.,])\d{3}(?:\2\d{3})*)(?:(?!\2)[.,](\d+))?\s*$)"));
  const QRegularExpressionMatch match = kGrouped.match(text);
  if (!match.hasMatch()) return parseNumber(text);
  return parseNumber(match.captured(1).remove(match.captured(2)) + u'.' + match.captured(3) + u'0');
}

bool lacksZeros(const QString& text, const QString& number) {
  const QString rest = text.trimmed();
  const qsizetype lost = number.size() - rest.size();
  return !rest.isEmpty() && lost > 0 && number == QString(lost, u'0') + rest && parseNumber(number);
}

}  // namespace sys
