#include "sql/value.h"

#include <charconv>
#include <cmath>

namespace sql {
namespace {

/// The number that a text begins with; 0 when it begins with none.
double leadingNumber(QStringView text) {
  text = text.trimmed();
  if (text.startsWith(u'+')) text = text.sliced(1);
  std::array<char, 64> ascii;
  size_t length = 0;
  for (const QChar c : text) {
    const bool numeric =
        (c >= u'0' && c <= u'9') || c == u'.' || c == u'-' || c == u'+' || c == u'e' || c == u'E';
    if (!numeric || length == ascii.size()) break;
    ascii[length++] = char(c.unicode());
  }
  double number = 0;
  std::from_chars(ascii.data(), ascii.data() + length, number);
  return number;
}

/// Cuts the number off the front of `text`; `digits` is 0 when there is none.
int takeNumber(QStringView& text, int& digits) {
  int number = 0;
  digits = 0;
  while (digits < text.size() && digits < 9 && text[digits] >= u'0' && text[digits] <= u'9')
    number = number * 10 + text[digits++].unicode() - u'0';
  text = text.sliced(digits);
  return number;
}

int fullYear(int year, int digits) { return digits > 2 ? year : year + (year < 50 ? 2000 : 1900); }

/// Cuts a date off the front of `text`: year first when it has four digits, else month, day, year.
QDate takeDate(QStringView& text) {
  int part[3] = {}, digits[3] = {};
  part[0] = takeNumber(text, digits[0]);
  if (digits[0] == 8) return {part[0] / 10000, part[0] / 100 % 100, part[0] % 100};
  if (digits[0] == 6) return {fullYear(part[0] / 10000, 2), part[0] / 100 % 100, part[0] % 100};
  for (int i = 1; i < 3; ++i) {
    if (text.isEmpty() || (text[0] != u'-' && text[0] != u'/' && text[0] != u'.')) return {};
    text = text.sliced(1);
    part[i] = takeNumber(text, digits[i]);
    if (!digits[i]) return {};
  }
  if (digits[0] == 4) return {part[0], part[1], part[2]};
  return {fullYear(part[2], digits[2]), part[0], part[1]};
}

/// "8:00", "08:00:30.123", "8:00 PM".
QTime readTime(QStringView text) {
  int digits = 0;
  int part[3] = {}, milliseconds = 0;
  part[0] = takeNumber(text, digits);
  if (!digits) return {};
  for (int i = 1; i < 3 && text.startsWith(u':'); ++i) {
    text = text.sliced(1);
    part[i] = takeNumber(text, digits);
    if (!digits) return {};
  }
  if (text.startsWith(u'.')) {
    text = text.sliced(1);
    const int fraction = takeNumber(text, digits);
    milliseconds = int(fraction * std::pow(10, 3 - digits));
  }
  text = text.trimmed();
  const bool afternoon = text.compare(u"PM", Qt::CaseInsensitive) == 0;
  if (afternoon || text.compare(u"AM", Qt::CaseInsensitive) == 0) {
    if (part[0] < 1 || part[0] > 12) return {};
    part[0] = part[0] % 12 + (afternoon ? 12 : 0);
  } else if (!text.isEmpty()) {
    return {};
  }
  return {part[0], part[1], part[2], milliseconds};
}

QDateTime readDateTime(QStringView text) {
  text = text.trimmed();
  const qsizetype colon = text.indexOf(u':');
  const bool timeOnly = colon > 0 && colon <= 2;
  const QDate date = timeOnly ? QDate(1900, 1, 1) : takeDate(text);
  if (!timeOnly && !text.isEmpty() && text[0] != u' ' && text[0] != u'T') return {};
  const QTime time = text.isEmpty() ? QTime(0, 0) : readTime(text.sliced(timeOnly ? 0 : 1).trimmed());
  return date.isValid() && time.isValid() ? QDateTime(date, time) : QDateTime();
}

}  // namespace

QString Value::text() const {
  switch (type()) {
    case Type::Null:
      return {};
    case Type::Integer:
      return QString::number(std::get<qint64>(data_));
    // Adding zero turns -0 into 0.
    case Type::Real:
      return QString::number(std::get<double>(data_) + 0.0, 'f', QLocale::FloatingPointShortest);
    case Type::Text:
      return std::get<QString>(data_);
    case Type::DateTime: {
      const QDateTime& when = std::get<QDateTime>(data_);
      return when.toString(when.time().msecsSinceStartOfDay() ? u"yyyy-MM-dd HH:mm:ss" : u"yyyy-MM-dd");
    }
    case Type::Blob:
      return QString::fromUtf8(std::get<QByteArray>(data_));
  }
  return {};
}

qint64 Value::integer() const {
  if (type() == Type::Integer) return std::get<qint64>(data_);
  const double value = number();
  // Beyond this a double skips numbers, and long codes are kept as texts.
  constexpr double exact = 1LL << 53;
  if (std::abs(value) < exact) return qint64(value);
  if (type() == Type::Text) {
    bool whole = false;
    const qint64 parsed = std::get<QString>(data_).toLongLong(&whole);
    if (whole) return parsed;
  }
  constexpr double limit = 9.2e18;
  return std::isnan(value) ? 0 : qint64(std::clamp(value, -limit, limit));
}

double Value::number() const {
  switch (type()) {
    case Type::Integer:
      return double(std::get<qint64>(data_));
    case Type::Real:
      return std::get<double>(data_);
    case Type::Text:
      return leadingNumber(std::get<QString>(data_));
    default:
      return 0;
  }
}

QDateTime Value::dateTime() const {
  if (type() == Type::DateTime) return std::get<QDateTime>(data_);
  return type() == Type::Text ? readDateTime(std::get<QString>(data_)) : QDateTime();
}

QByteArray Value::blob() const {
  if (type() == Type::Blob) return std::get<QByteArray>(data_);
  return type() == Type::Null ? QByteArray() : text().toUtf8();
}

}  // namespace sql
