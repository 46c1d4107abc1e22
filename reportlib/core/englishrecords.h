#pragma once
#include <QDate>
#include <QHash>
#include <QStringList>

/// What the office has put into English of a student's record (`udeHoSoSVe`), as it was typed.
struct EnglishRecord {
  QString name;  ///< in capitals
  QString born, birthplace, address;
  QString cardIssued, cardIssuer;  ///< of the identity card
};
/// By student code; those without one are left out.
QHash<QString, EnglishRecord> englishRecords(const QStringList& students);

/// "20 Nov 2025"
QString englishDate(QDate date);

/// The school's place with today's date, as bilingual papers have it.
struct TodayInBoth {
  TodayInBoth();
  QString vietnamese, english;
};
