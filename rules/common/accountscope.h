#pragma once
#include <QStringList>

/// Whose records an account works with (see visibility.h). The staff record stores it in `accountRight`, as
/// one of the codes below or a list of units and years of intake: "101,2023". The whole school covers all
/// others, and each unit or cohort includes own teaching, so codes that say nothing more don't count.
class AccountScope {
 public:
  static constexpr char kWholeSchool[] = "9999";
  static constexpr char kOwnTeaching[] = "8888";
  static constexpr char kNone[] = "0";  ///< leaves own teaching, and the commands of clerks

  explicit AccountScope(const QString& stored);
  explicit AccountScope(const QStringList& codes);

  /// Nothing was ever stored; such an account can give only the commands that are for everyone.
  bool isUnset() const { return codes_.isEmpty(); }
  bool isNone() const { return codes_ == QStringList(kNone); }
  bool isWholeSchool() const { return codes_.contains(kWholeSchool); }
  /// A teacher's: own teaching and nothing else.
  bool isOwnTeaching() const { return codes_ == QStringList(kOwnTeaching); }
  /// A faculty's: the code of the only unit; empty for all other scopes.
  QString onlyUnit() const { return codes_.size() == 1 ? units_.value(0) : QString(); }

  const QStringList& codes() const { return codes_; }      ///< those that count
  const QStringList& units() const { return units_; }      ///< "101"
  const QStringList& cohorts() const { return cohorts_; }  ///< as codes have them: "23"

 private:
  QStringList codes_, units_, cohorts_;
};

/// The current user's; ADMIN's is the whole school.
AccountScope userScope();
