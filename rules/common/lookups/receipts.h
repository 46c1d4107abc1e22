#pragma once
#include <QDate>
#include <QList>
#include <QString>
#include <optional>

/// What a student paid at one time (`udeChiTietHP`).
struct Receipt {
  struct Line {
    QString item;  ///< category item; empty for tuition
    int term = 0;
    double amount = 0;

    /// "Học phí HK2", or the item's name.
    QString name() const;
  };

  QString student;
  QString number;  ///< "số chứng từ"
  QDate date;
  QString note;
  int instalment = 0;  ///< "đợt"; 0 when it has none
  QList<Line> lines;   ///< tuition first

  double total() const;
  QString reason() const;  ///< the names of its lines
};

/// Nothing when it has no line. Whose it is, and whether the user may see that student, is the caller's to
/// ask.
std::optional<Receipt> findReceipt(qint64 id);
