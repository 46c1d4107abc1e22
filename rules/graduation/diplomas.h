#pragma once
#include <QDate>
#include <QHash>
#include <QStringList>
#include <optional>

#include "rules/common/persons/meantfor.h"
#include "sql/connection.h"

namespace graduation {

/// A student's line of the diploma register, as stored.
struct Diploma {
  qint64 id = 0;  ///< 0: the student has none
  QString namTN;
  QString xeploai, XeploaiE;
  /// Whether the office refused him though his marks sufficed. Unknown of lines that older versions saved.
  std::optional<bool> refusedByOffice;
  std::optional<double> DiemTN;
  QString DanhHieu;  ///< category "DH"
  QString SoQD;      ///< the decision that granted it
  QString sohieu;    ///< its serial number
  QString SoVaoSo;   ///< its number in the register book
  QDate ngayVaoSo, NgayCap;
  int lanCap = 0;  ///< above 1 it is a copy
  QString NguoiKy1, NguoiKy2, CvNguoiKy;
  bool KyNhan = false;  ///< the graduate has signed for it
};

/// By student; those without one are left out. The user's scope is left to the caller.
QHash<QString, Diploma> diplomasOf(const QStringList& students);

/// The decision that papers name: the graduate's own, or the school's `usual` one until his line has one.
/// Nothing for who hasn't graduated.
QString decisionOf(const Diploma& diploma, const QString& usual);

/// Inside a transaction that takes the school's recognition from these: names those whom the archive goes on
/// calling graduates, once it is stored.
void nameStillArchived(const QStringList& students);

/// A transaction during which nobody else writes the register, so that no student gets two lines and no
/// number two students.
class RegisterChange : public sql::Transaction {
 public:
  RegisterChange();
};

}  // namespace graduation
