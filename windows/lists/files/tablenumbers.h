#pragma once
#include <QStringList>

namespace lists {

/// Where most lines of a table have numbers: running ones, codes, dates, telephones, marks. Whoever has one
/// there is a record; titles, headings and signatures have none, and counts are too short for a date or a
/// telephone.
class TableNumbers {
 public:
  explicit TableNumbers(const QList<QStringList>& rows);
  bool areIn(const QStringList& row) const;
  bool isEmpty() const { return !telling_.contains(true); }
  /// Whether a text is what the column mostly has.
  bool fits(qsizetype column, const QString& text) const;
  /// It has numbers where the records have them.
  bool isSum(const QStringList& row) const;

 private:
  enum class Kind : quint8 { Blank, Words, Number, Code };
  static Kind kindOf(const QString& text);
  static bool isLong(const QString& text);
  /// Men or women, as below a list: "Nam | 5". Among given names "Nam" is one.
  static bool countsPeople(const QStringList& row);
  static bool haveGivenNames(const QList<QStringList>& rows);

  bool hasGivenNames_ = false;
  QList<Kind> kinds_;  ///< by column
  QList<bool> telling_;
  QList<bool> areLong_;  ///< but for the counts below
};

/// Titles, headings and signatures tell nothing. Where nobody has numbers, all rows but sums are meant.
QList<QStringList> recordsIn(const QList<QStringList>& rows);

}  // namespace lists
