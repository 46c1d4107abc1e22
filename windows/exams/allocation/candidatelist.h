#pragma once
#include "rules/exams/anonymising.h"
#include "windows/exams/allocation/examchoice.h"
#include "windows/shared/exams/examparts.h"

class QCheckBox;

namespace exams {

/// The candidates of a room, or of an envelope or all. Codes, envelopes and notes are stored as they are
/// entered.
class CandidateList : public QObject {
  Q_OBJECT
 public:
  /// Lives as long as the grid, which has the `candidateColumns`.
  CandidateList(grid::Grid* grid, const ExamChoice& chosen);

  // What stands beside the grid.
  QCheckBox* const byEnvelope;
  ui::ComboList* const envelopes;

  grid::Grid& grid() { return *grid_; }
  void showRoom(const QString& room);  ///< nobody where it has no name
  void showEnvelope();                 ///< that is chosen beside the grid
  std::optional<QString> room() const { return viewed_ ? viewed_->room : std::nullopt; }
  void read();  ///< with the choice of envelopes

  void giveCodes();
  void clearCodes();
  void setEnvelope(const QList<int>& rows, int envelope);

 private:
  void LoadTui();
  void LoadDSPhong();
  void noteEdit(int row, int column);
  void storeEdits();

  grid::Grid* grid_;
  const ExamChoice chosen_;
  std::optional<Among> viewed_;      ///< what is shown
  QHash<qint64, Candidate> listed_;  ///< as they were read
  QList<PaperChange> edits_;         ///< of the action that is going on
};

}  // namespace exams
