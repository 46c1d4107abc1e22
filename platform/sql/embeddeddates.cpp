#include "sql/embeddeddates.h"

#include <QLocale>

#include "sql/tsql.h"

using namespace Qt::StringLiterals;

namespace sql {
namespace {

constexpr qint64 kDay = 86'400'000;

enum class Part : quint8 {
  Year,
  Quarter,
  Month,
  DayOfYear,
  Day,
  Week,
  Weekday,
  Hour,
  Minute,
  Second,
  Millisecond
};

std::optional<Part> partNamed(std::string_view name) {
  struct Name {
    std::string_view name;
    Part part;
  };
  static constexpr Name kNames[] = {{"year", Part::Year},       {"yy", Part::Year},
                                    {"yyyy", Part::Year},       {"quarter", Part::Quarter},
                                    {"qq", Part::Quarter},      {"q", Part::Quarter},
                                    {"month", Part::Month},     {"mm", Part::Month},
                                    {"m", Part::Month},         {"dayofyear", Part::DayOfYear},
                                    {"dy", Part::DayOfYear},    {"y", Part::DayOfYear},
                                    {"day", Part::Day},         {"dd", Part::Day},
                                    {"d", Part::Day},           {"week", Part::Week},
                                    {"wk", Part::Week},         {"ww", Part::Week},
                                    {"weekday", Part::Weekday}, {"dw", Part::Weekday},
                                    {"w", Part::Weekday},       {"hour", Part::Hour},
                                    {"hh", Part::Hour},         {"minute", Part::Minute},
                                    {"mi", Part::Minute},       {"n", Part::Minute},
                                    {"second", Part::Second},   {"ss", Part::Second},
                                    {"s", Part::Second},        {"millisecond", Part::Millisecond},
                                    {"ms", Part::Millisecond}};
  for (const Name& known : kNames)
    if (known.name == name) return known.part;
  return std::nullopt;
}

/// Weeks begin on Sunday.
qint64 weekOf(QDate date) { return (date.toJulianDay() + 1) / 7; }

qint64 monthsOf(QDate date) { return qint64(date.year()) * 12 + date.month() - 1; }

// How CONVERT writes each style: the letters of `QDateTime`, with the English names of months.
struct Style {
  int number;
  const char* format;
};
constexpr Style kStyles[] = {{1, "MM/dd/yy"},
                             {2, "yy.MM.dd"},
                             {3, "dd/MM/yy"},
                             {4, "dd.MM.yy"},
                             {5, "dd-MM-yy"},
                             {8, "HH:mm:ss"},
                             {10, "MM-dd-yy"},
                             {11, "yy/MM/dd"},
                             {12, "yyMMdd"},
                             {20, "yyyy-MM-dd HH:mm:ss"},
                             {21, "yyyy-MM-dd HH:mm:ss.zzz"},
                             {23, "yyyy-MM-dd"},
                             {101, "MM/dd/yyyy"},
                             {102, "yyyy.MM.dd"},
                             {103, "dd/MM/yyyy"},
                             {104, "dd.MM.yyyy"},
                             {105, "dd-MM-yyyy"},
                             {108, "HH:mm:ss"},
                             {110, "MM-dd-yyyy"},
                             {111, "yyyy/MM/dd"},
                             {112, "yyyyMMdd"},
                             {114, "HH:mm:ss:zzz"},
                             {120, "yyyy-MM-dd HH:mm:ss"},
                             {121, "yyyy-MM-dd HH:mm:ss.zzz"},
                             {126, "yyyy-MM-ddTHH:mm:ss"}};

bool isDayFirst(int style) {
  const int form = style % 100;
  return form == 3 || form == 4 || form == 5 || form == 13;
}

/// "25/12/2024 8:00" as "12/25/2024 8:00".
QString withMonthFirst(const QString& text) {
  static const QRegularExpression dayAndMonth(u"^\\s*(\\d{1,2})([-/.])(\\d{1,2})(?=[-/.])"_s);
  QString turned = text;
  return turned.replace(dayAndMonth, u"\\3\\2\\1"_s);
}

}  // namespace

std::string stored(const Moment& moment) {
  char text[32];
  int length = std::snprintf(text, sizeof text, "%04d-%02d-%02d", moment.date.year(), moment.date.month(),
                             moment.date.day());
  if (moment.milliseconds)
    length += std::snprintf(text + length, sizeof text - length, " %02d:%02d:%02d", moment.hour(),
                            moment.minute(), moment.second());
  if (moment.milliseconds % 1000)
    length += std::snprintf(text + length, sizeof text - length, ".%03d", moment.milliseconds % 1000);
  return {text, size_t(length)};
}

std::optional<Moment> fromStored(std::string_view text) {
  if (text.size() != 10 && text.size() != 19 && text.size() != 23) return std::nullopt;
  static constexpr std::string_view kForm = "0000-00-00 00:00:00.000";
  for (size_t i = 0; i < text.size(); ++i)
    if (kForm[i] == '0' ? text[i] < '0' || text[i] > '9' : text[i] != kForm[i]) return std::nullopt;
  const auto number = [&](size_t from, size_t count) {
    int value = 0;
    for (const char digit : text.substr(from, count)) value = value * 10 + digit - '0';
    return value;
  };
  Moment moment{QDate(number(0, 4), number(5, 2), number(8, 2))};
  if (!moment.date.isValid()) return std::nullopt;
  if (text.size() > 10)
    moment.milliseconds = ((number(11, 2) * 60 + number(14, 2)) * 60 + number(17, 2)) * 1000;
  if (text.size() > 19) moment.milliseconds += number(20, 3);
  return moment;
}

std::optional<Moment> readMoment(std::string_view text, int style) {
  constexpr int kFirstYear = 1753;  // that a server's datetime can hold
  if (std::optional<Moment> kept = fromStored(text))
    return kept->date.year() < kFirstYear ? std::nullopt : kept;
  QString written = QString::fromUtf8(text.data(), qsizetype(text.size())).trimmed();
  if (written.isEmpty()) return Moment{QDate(1900, 1, 1)};
  if (isDayFirst(style)) written = withMonthFirst(written);
  const QDateTime read = Value(written).dateTime();
  if (!read.isValid() || read.date().year() < kFirstYear) return std::nullopt;
  return Moment{read.date(), read.time().msecsSinceStartOfDay()};
}

std::optional<std::string> writtenMoment(const Moment& moment, int style) {
  const QDateTime when(moment.date, QTime::fromMSecsSinceStartOfDay(moment.milliseconds));
  if (style == 0 || style == 100) {
    // "Mar  5 2024  8:30AM"
    const int hour = moment.hour() % 12 ? moment.hour() % 12 : 12;
    return u"%1 %2 %3 %4:%5%6"_s.arg(QLocale::c().monthName(moment.date.month(), QLocale::ShortFormat))
        .arg(moment.date.day(), 2)
        .arg(moment.date.year())
        .arg(hour, 2)
        .arg(moment.minute(), 2, 10, QChar(u'0'))
        .arg(moment.hour() < 12 ? u"AM" : u"PM")
        .toStdString();
  }
  for (const Style& known : kStyles)
    if (known.number == style) return when.toString(QLatin1String(known.format)).toStdString();
  return std::nullopt;
}

std::optional<qint64> partOf(const Moment& moment, std::string_view name) {
  const std::optional<Part> part = partNamed(name);
  if (!part) return std::nullopt;
  const QDate date = moment.date;
  switch (*part) {
    case Part::Year:
      return date.year();
    case Part::Quarter:
      return (date.month() + 2) / 3;
    case Part::Month:
      return date.month();
    case Part::DayOfYear:
      return date.dayOfYear();
    case Part::Day:
      return date.day();
    case Part::Week:
      return weekOf(date) - weekOf(QDate(date.year(), 1, 1)) + 1;
    case Part::Weekday:
      return date.dayOfWeek() % 7 + 1;
    case Part::Hour:
      return moment.hour();
    case Part::Minute:
      return moment.minute();
    case Part::Second:
      return moment.second();
    case Part::Millisecond:
      return moment.milliseconds % 1000;
  }
  return std::nullopt;
}

std::optional<qint64> difference(std::string_view name, const Moment& from, const Moment& to) {
  const std::optional<Part> part = partNamed(name);
  if (!part) return std::nullopt;
  const qint64 days = from.date.daysTo(to.date);
  const auto borders = [&](qint64 length) {
    return (days * kDay + to.milliseconds) / length - from.milliseconds / length -
           ((days * kDay + to.milliseconds) % length < 0 ? 1 : 0);
  };
  switch (*part) {
    case Part::Year:
      return to.date.year() - from.date.year();
    case Part::Quarter:
      return monthsOf(to.date) / 3 - monthsOf(from.date) / 3;
    case Part::Month:
      return monthsOf(to.date) - monthsOf(from.date);
    case Part::Week:
      return weekOf(to.date) - weekOf(from.date);
    case Part::DayOfYear:
    case Part::Day:
    case Part::Weekday:
      return days;
    case Part::Hour:
      return borders(3'600'000);
    case Part::Minute:
      return borders(60'000);
    case Part::Second:
      return borders(1000);
    case Part::Millisecond:
      return borders(1);
  }
  return std::nullopt;
}

std::optional<Moment> plus(std::string_view name, qint64 count, const Moment& moment) {
  const std::optional<Part> part = partNamed(name);
  if (!part) return std::nullopt;
  const auto later = [&](qint64 milliseconds) {
    const qint64 whole = moment.milliseconds + milliseconds;
    const qint64 days = whole / kDay - (whole % kDay < 0 ? 1 : 0);
    return Moment{moment.date.addDays(days), int(whole - days * kDay)};
  };
  switch (*part) {
    case Part::Year:
      return Moment{moment.date.addYears(int(count)), moment.milliseconds};
    case Part::Quarter:
      return Moment{moment.date.addMonths(int(count) * 3), moment.milliseconds};
    case Part::Month:
      return Moment{moment.date.addMonths(int(count)), moment.milliseconds};
    case Part::Week:
      return Moment{moment.date.addDays(count * 7), moment.milliseconds};
    case Part::DayOfYear:
    case Part::Day:
    case Part::Weekday:
      return Moment{moment.date.addDays(count), moment.milliseconds};
    case Part::Hour:
      return later(count * 3'600'000);
    case Part::Minute:
      return later(count * 60'000);
    case Part::Second:
      return later(count * 1000);
    case Part::Millisecond:
      return later(count);
  }
  return std::nullopt;
}

QByteArray toStoredDate(const QDateTime& moment) {
  return QByteArray::fromStdString(stored({moment.date(), moment.time().msecsSinceStartOfDay()}));
}

}  // namespace sql
