#pragma once
#include "grid/grid.h"
#include "windows/exams/allocation/examchoice.h"

namespace exams {

/// The school's rooms, with what the chosen subject takes of them. Seats and notes are stored as they are
/// entered; the order in which rooms are filled goes with the candidates.
class RoomList : public QObject {
  Q_OBJECT
 public:
  static std::span<const grid::Column> columns();
  /// Lives as long as the grid, which has those columns.
  RoomList(grid::Grid* grid, const ExamChoice& chosen);

  grid::Grid& grid() { return *grid_; }
  void LoadPhong();
  void recount();  ///< after candidates came or went; the orders that were typed stay

  SeatedRoom current() const { return roomAt(grid_->currentRow()); }
  QList<SeatedRoom> used() const;  ///< those with an order, by it
  int tinhSoGhe();                 ///< of these; the title tells it, too
  void showUsed();                 ///< alone
  void dropCurrent();

 private:
  SeatedRoom roomAt(int row) const;
  void offerOrder(int row, int column);
  void store(int row);

  grid::Grid* grid_;
  const ExamChoice chosen_;
  QHash<QString, SeatedRoom> known_;  ///< as they were read
};

}  // namespace exams
