#pragma once
#include <QDialog>

#include "grid/grid.h"
#include "rules/records/reductions.h"

struct MoveResult;

/// A list that belongs to one student, with the rights of the student list: to save, to copy a cell down, and
/// to close, which asks about what is not saved.
class StudentDialog : public QDialog {
  Q_OBJECT
 public:
  grid::Grid& grid() { return *grid_; }
  /// False, with a message shown, when nothing was stored.
  bool SaveData();
  void reject() override;

 protected:
  StudentDialog(const QString& caption, const QString& student, const QString& about, QWidget* parent);
  void layOut(const QString& layoutName, std::span<const grid::Column> columns);
  virtual void store(const QList<int>& changedRows) = 0;
  virtual bool isMeant() { return true; }

  const QString masv_;
  grid::Grid* grid_;

 private:
  QList<int> changedRows() const;
};

/// "Chế độ miễn giảm": the student's reduction group in each term.
class udeCNMien : public StudentDialog {
  Q_OBJECT
 public:
  explicit udeCNMien(const QString& student, QWidget* parent = nullptr);

 private:
  void showReduction(int row, const records::Reduction& reduction);
  void store(const QList<int>& changedRows) override;
  QMap<int, records::Reduction> seen_;  ///< by term
};

/// "Danh sách miễn thi": what his class studies, with a tick where the student is exempt.
class udeMienThi : public StudentDialog {
  Q_OBJECT
 public:
  explicit udeMienThi(const QString& student, QWidget* parent = nullptr);

 private:
  void store(const QList<int>& changedRows) override;
  bool isMeant() override;
};
