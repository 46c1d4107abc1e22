#pragma once
#include "rules/grades/book/markbook.h"

/// A class with one student, built in memory: course units with their marks by sitting.
class OneClass {
 public:
  /// `levelAndMode` such as "31" selects the regulation.
  explicit OneClass(const QString& levelAndMode, bool newRegulation = false);

  struct Unit {
    double credits = 1;
    int term = 1;
    bool conditional = false;
    bool generalCulture = false;
    bool testOnly = false;
  };
  /// Plans a course unit and gives the student marks in it, by `grades::Lan`. Codes count up from "101MĐ01".
  OneClass& add(const QList<std::pair<int, double>>& marks, const Unit& unit);
  OneClass& add(const QList<std::pair<int, double>>& marks) { return add(marks, Unit()); }
  /// Units that hold only a final mark.
  OneClass& finals(const QList<double>& marks, int term = 1);
  OneClass& graduation(const QString& component, double weight, const QList<double>& sittings,
                       bool topic = false);
  OneClass& conduct(int term, double mark);
  OneClass& discipline(int term, const QString& form, bool leaves = false);

  QString lastUnit() const { return plan->plan.last().course.code; }

  std::shared_ptr<grades::MajorRules> major;
  std::shared_ptr<grades::ClassRules> plan;
  grades::StudentMarks student;
};
