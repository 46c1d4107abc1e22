#include "rules/common/texts/dates.h"

#include <QLocale>
#include <QRegularExpression>
#include <optional>

#include "system/clock.h"

namespace {

struct TypedDate {
  int day = 0, month = 0, year = 0;
};

/// The numbers of a text of two or three parts. They need not be a date of the calendar: records hold days
/// such as 00.
std::optional<TypedDate> read(const QStringList& parts) {
  TypedDate date;
  bool whole = parts.size() == 2 || parts.size() == 3;
  for (const QString& part : parts) {
    bool isNumber = false;
    date = {date.month, date.year, part.toInt(&isNumber)};
    whole &= isNumber;
  }
  if (!whole) return {};
  if (parts.last().size() < 4) date.year = date.year % 100 + (date.year % 100 < 30 ? 2000 : 1900);
  return date;
}

QStringList partsOf(QString typed) {
  static const QRegularExpression blanks("[\\s\u00A0]"), separators("[._-]");
  QStringList parts = typed.remove(blanks).replace(separators, "/").split('/');
  if (parts.size() == 3 && parts[0].size() == 4) std::ranges::reverse(parts);  // "1985-03-05"
  return parts;
}

QString twoDigits(int number) { return QString::number(number).rightJustified(2, '0'); }

/// Of the two centuries that a short year may lie in, the one that has been.
std::optional<TypedDate> readBirthDate(const QStringList& parts) {
  std::optional<TypedDate> date = read(parts);
  if (date && parts.last().size() < 4 &&
      QDate(date->year, std::max(date->month, 1), std::max(date->day, 1)) > sys::today())
    date->year -= 100;
  return date;
}

QString write(const QString& typed, int lastPaddedMonth) {
  static const QRegularExpression digitsOnly(R"(^\s*([0-3]\d)(0\d|1[0-2])((?:19|20)?\d\d)\s*$)");
  const QRegularExpressionMatch digits = digitsOnly.match(typed);
  const QStringList parts = digits.hasMatch() ? digits.capturedTexts().sliced(1) : partsOf(typed);
  if (parts.size() == 1) return parts[0];
  if (parts.size() > 3) return {};
  const std::optional<TypedDate> date = readBirthDate(parts);
  if (!date) return typed.trimmed();
  const QString month =
      date->month <= lastPaddedMonth ? twoDigits(date->month) : QString::number(date->month);
  return (parts.size() == 3 ? twoDigits(date->day) + '/' : QString()) + month + '/' +
         QString::number(date->year);
}

}  // namespace

QString ParseDateText(const QString& typed) { return write(typed, 2); }

QString NormalizeDateText(const QString& typed) { return write(typed, 12); }

QDate birthDay(const QString& typed) {
  QStringList parts = partsOf(typed);
  if (parts.size() == 1) parts.prepend("1");
  const std::optional<TypedDate> date = readBirthDate(parts);
  return date ? QDate(date->year, std::max(date->month, 1), std::max(date->day, 1)) : QDate();
}

QString birthDaySql(const QString& column) {
  // Each step is a column of one row, so that the next can name it.
  return QString(R"((select case when isdate(born) = 1 then born end from (
      select replace(replace(case when turned like '[12][0-9][0-9][0-9].__.__' then turned
                                  when turned like '[0-9][0-9].__.__' and left(turned, 2) > '%2' then '19' + turned
                                  when turned like '[0-9][0-9].__.__' then '20' + turned
                                  when turned like '[0-9].__.__' then '200' + turned end,
                             '.00', '.01'), '.', '') as born from (
        select case when typed like '[12]___.__.__' then typed
                    when typed like '_._.%' then substring(typed, 5, 9) + '.0' + substring(typed, 3, 1) + '.0' + left(typed, 1)
                    when typed like '__._.%' then substring(typed, 6, 9) + '.0' + substring(typed, 4, 1) + '.' + left(typed, 2)
                    when typed like '_.__.%' then substring(typed, 6, 9) + '.' + substring(typed, 3, 2) + '.0' + left(typed, 1)
                    when typed like '__.__.%' then substring(typed, 7, 9) + '.' + substring(typed, 4, 2) + '.' + left(typed, 2)
                    when typed like '_.%' then substring(typed, 3, 9) + '.0' + left(typed, 1) + '.01'
                    when typed like '__.%' then substring(typed, 4, 9) + '.' + left(typed, 2) + '.01'
                    when typed not like '%.%' then typed + '.01.01' end as turned from (
          select replace(replace(replace(replace(%1, ' ', ''), '/', '.'), '-', '.'), '_', '.') as typed
        ) a) b) c))")
      .arg(column, twoDigits(sys::today().year() % 100));
}

bool holdsDatesAsTexts(const QString& column, const QString& type) {
  return type.endsWith("char") && column.contains("ngay", Qt::CaseInsensitive);
}

QDateTime DateFromText(const QString& text) {
  const QString day = text.trimmed().section(' ', 0, 0);
  const std::optional<TypedDate> date = read(partsOf(day));
  if (!date) return {};
  const QString time = text.trimmed().section(' ', 1);
  const QTime clock =
      time.isEmpty() ? QTime(0, 0) : QTime::fromString(time, time.count(':') == 2 ? "H:m:s" : "H:m");
  const QDate calendar(date->year, date->month, date->day);
  return calendar.isValid() && clock.isValid() ? QDateTime(calendar, clock) : QDateTime();
}

QString DateToWords(const QString& typed, const QString& format) {
  const QStringList parts = partsOf(typed);
  if (parts.size() == 1) return parts[0];
  const std::optional<TypedDate> date = readBirthDate(parts);
  const bool hasDay = parts.size() == 3;
  const QDate calendar = date ? QDate(date->year, date->month, hasDay ? date->day : 1) : QDate();
  if (!calendar.isValid()) return typed.trimmed();
  QString form = QString(format).replace('m', 'M');
  if (!hasDay) form = form.remove("dd").trimmed();
  return QLocale(QLocale::English).toString(calendar, form);
}

QString GetThuText(QDate date, const QString& tail) {
  const int day = GetThuTrongTuan(date);
  return (day ? QString("Thứ %1 ").arg(day) : QString("  CN  ")) + tail;
}

int GetThuTrongTuan(QDate date) { return date.dayOfWeek() == Qt::Sunday ? 0 : date.dayOfWeek() + 1; }

QDate GetThuNgay(QDate date) { return date.addDays(1 - date.dayOfWeek()); }

qint64 DateToSeconds(const QDateTime& moment) {
  constexpr int kHoursAheadOfUtc = 7;
  return DateToSeconds(moment.date()) + moment.time().msecsSinceStartOfDay() / 1000 - kHoursAheadOfUtc * 3600;
}

qint64 DateToSeconds(QDate date) { return QDate(1970, 1, 1).daysTo(date) * 86400; }
