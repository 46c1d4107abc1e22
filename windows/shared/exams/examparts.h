#pragma once
#include "grid/grid.h"
#include "rules/exams/classexam.h"

class QLineEdit;
namespace ui {
class ComboList;
}

// What the windows of the examinations have in common.
namespace exams {

/// A text box with room for so many characters.
QLineEdit* shortBox(int characters, int longest = 50);

/// Prefix, first number and length of candidate numbers, beginning with the user's last.
class NumberBoxes : public QWidget {
 public:
  NumberBoxes();
  NumberPattern pattern() const;

 private:
  QLineEdit *prefix_, *first_, *length_;
};

/// Lists rounds with their kinds; the number is the id. The chosen one stays chosen.
void listRounds(ui::ComboList& box, const QList<Exam>& rounds);
ui::ComboItems subjectItems(const QList<Subject>& subjects);

/// Refuses to seat nobody, or anybody where the school has no room.
void requireSeating(qsizetype students, qsizetype rooms);

/// Before everybody's anonymisation codes are replaced.
bool askForNewCodes();

/// Who was left out of a list or a room, and why.
void tellOf(const Remarks& remarks);

/// The candidates of a room or an envelope: a row's key is the student, its id the candidate's.
std::span<const grid::Column> candidateColumns();
void showCandidates(grid::Grid& grid, const QList<Candidate>& candidates, bool withRooms = false);

/// Whose papers are printed: those of an envelope, or else of the room.
struct Papers {
  qint64 exam = 0;
  QString subject, room;
  int envelope = 0;
};
/// Everybody in the room, whoever may see him: a paper names those whom it leaves out. They stand last, so
/// that the lines to print are those on the screen.
QList<Candidate> seatedIn(const Papers& papers);
void printCodeList(const Papers& papers);
void printCodeMarks(const Papers& papers);
/// Opens the choice among the school's own lists. `timeText` is as `Exam::timeText` gives it.
void printDesignedList(QWidget& window, const Papers& papers, const QList<Candidate>& candidates,
                       const QString& timeText);

}  // namespace exams
