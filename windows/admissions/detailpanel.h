#pragma once
#include <QWidget>

#include "grid/grid.h"
#include "sql/recordset.h"

class RecordSheet;

/// One applicant's fields of the admissions, one under the other, beside the registration list.
class DetailPanel : public QWidget {
  Q_OBJECT
 public:
  /// The grid is the window's, made with `columns`.
  explicit DetailPanel(grid::Grid& grid);
  static std::span<const grid::Column> columns();

  const QString& applicant() const { return code_; }
  /// A new applicant, who gets a name, and with it a record, when the list stores his row.
  bool isReserved() const;
  bool hasChanges() const;
  void LoadDetail(const QString& applicant);
  /// What is typed here for somebody who was deleted, or has got another code since, can't be stored any
  /// more: it goes, and he is named.
  void letGoOfWhoIsGone();
  /// Stores the fields that were changed here, and lets the lists follow.
  void SaveDetail();

 signals:
  void saveWanted();
  void saved();

 private:
  grid::Grid& grid_;
  RecordSheet* sheet_;
  QString code_;
  sql::Recordset record_;
};
