#pragma once
#include "grid/grid.h"
#include "rules/graduation/recognition.h"

namespace graduation {

/// The columns that every view begins with, made from those of any list of students.
QList<grid::Column> personalColumns(QList<grid::Column> studentColumns);

/// The computed columns of the recognition list under one regulation, and what stands in them. Only the
/// graduation mark "diemTBCTK" and the class "XloaiTK" can be typed over.
class RecognitionView {
 public:
  RecognitionView(View view, const Regulation& regulation, const grades::MajorRules& major);

  QString layoutName() const;
  QList<grid::Column> columns() const;
  void fill(grid::Grid& grid, int row, const Standing& standing) const;

 private:
  QString subjectKey(const grades::GraduationComponent& component) const;
  QList<grid::Column> componentColumns() const;
  void fillOutcome(grid::Grid& grid, int row, const Standing::Outcome& outcome) const;

  const View view_;
  const Regulation regulation_;
  const QString major_;
  const QList<grades::GraduationComponent> components_;
};

}  // namespace graduation
