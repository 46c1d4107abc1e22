#pragma once
#include <QDateTime>
#include <QString>

// Dates as the school writes them: day first. Only January and February carry a leading zero in a written
// date, as official papers have it ("05/3/1985"); it keeps anybody from making March of January.

/// The birth date that somebody typed ("5.3.85", "05031985", "3/85", "1985") in the written form. A year of
/// two digits lies between 1930 and 2029, but never ahead; a year alone and what cannot be read stay as they
/// are.
QString ParseDateText(const QString& typed);
/// The same with two digits in every month, as records take it: "05/03/1985".
QString NormalizeDateText(const QString& typed);
/// The day that a birth date counts as where it is compared: a missing day or month is the first. Invalid
/// when it can't be read.
QDate birthDay(const QString& typed);
/// The same in a statement, of a column: "20070305", Null when it can't be read.
QString birthDaySql(const QString& column);
/// Whether a column holds dates as texts, as records have birth dates and most others, since some lack the
/// day or the month: it is compared and sorted by `birthDaySql`.
bool holdsDatesAsTexts(const QString& column, const QString& type);
/// The moment in a text, with or without a time ("5/3/1985", "05/03/1985 07:30:00"); invalid when there is
/// none.
QDateTime DateFromText(const QString& text);

/// A typed birth date in English words. `format` is the school's setting "ngayAnh" in the form "dd mmmm
/// yyyy"; a date without a day leaves the day out.
QString DateToWords(const QString& typed, const QString& format = "dd mmmm yyyy");

/// "Thứ 2 " to "Thứ 7 ", "  CN  ", and the tail.
QString GetThuText(QDate date, const QString& tail = {});
/// 2 for Monday to 7 for Saturday, 0 for Sunday.
int GetThuTrongTuan(QDate date);
/// The Monday of the date's week; Sunday is its last day.
QDate GetThuNgay(QDate date);

/// Seconds since 1970 UTC of a moment in Vietnam, whatever the workstation's time zone is.
qint64 DateToSeconds(const QDateTime& moment);
/// A date without a time counts as seven in the morning.
qint64 DateToSeconds(QDate date);
