#pragma once
#include <QHash>
#include <QStringList>

#include "rules/common/lookups/regulation.h"
#include "rules/common/lookups/terms.h"

/// The people on a sheet. Its heading tells what is true of everybody: what they don't share is empty here.
/// On paper that stays dotted or is left out, and stands beside each person where there is room.
class Everybody {
 public:
  Everybody() = default;
  /// `codes` of students or of their classes, and the course unit, if the sheet is about one. The `owner` is
  /// the class or study group with which all of them take it, wherever they come from.
  explicit Everybody(const QStringList& codes, const QString& unit = {}, const QString& owner = {});

  /// What is told of each class by its code, where it is the same of all.
  template <class Tell>
  auto shared(Tell tell) const {
    decltype(tell(QString())) told{};
    for (const QString& code : classes_) {
      const auto one = tell(code);
      if (&code != &classes_.first() && !(one == told)) return decltype(told){};
      told = one;
    }
    return told;
  }

  bool isEmpty() const { return classes_.isEmpty(); }
  QString className() const;  ///< or the study group's
  QString major() const;
  QString level() const;
  QString mode() const;
  QString faculty() const;  ///< that manages the major, category "KO"
  /// Whether papers may speak of a trade and its modules.
  bool allLearnTrade() const;
  /// The words of their regulation, or those that fit all.
  RegulationLabels labels() const;

  /// In which the sheet's unit is taken, as a student counts his terms; 0 where no plan tells it.
  int termOf(const QString& student) const;
  /// "Học kỳ: 1   năm học: 2025 - 2026"
  QString term() const;

 private:
  SchoolTerm plannedFor(const QString& code) const;

  QString owner_;
  SchoolTerm when_;            ///< the owner takes the unit
  QStringList classes_;        ///< each once; a major where no class is known
  QHash<QString, int> terms_;  ///< of the unit, by class and major, as they count them
};
