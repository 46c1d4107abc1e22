#pragma once
#include "rules/exams/classexam.h"
#include "windows/base/childwindow.h"
#include "windows/shared/exams/examlist.h"
#include "windows/shared/exams/examparts.h"

class QLabel;
namespace ui {
class DateBox;
}

/// "Lập danh sách thi": makes the students that another window hands over the candidates of a class's exam,
/// with their numbers, anonymisation codes and rooms. Opened through examlist.h.
class TaoKhoathi : public ChildWindow {
  Q_OBJECT
 public:
  explicit TaoKhoathi(const ExamListRequest& request);
  grid::Grid& grid() { return *grid_; }

 private:
  void makeBoxes();
  void DieuChinh();
  void FindKhoaThi();
  void setExam(const std::optional<exams::Exam>& exam);
  void leaveEarlierExams();
  void leaveEarlierSitters();
  void showState();
  void LoadDanhSachMoi();
  void LoadDanhSachKhoaThi();
  void showList(const QList<exams::Candidate>& list);
  void showTimes(const exams::Exam& exam);
  void showEntry(int row, const exams::Candidate& one);
  exams::Candidate candidateAt(int row) const;
  void spreadRoom();
  QList<int> rowsBelow(int row, bool withRoom) const;
  void copyRoom(int from);
  void nameTeacher(const QString& teacher);
  exams::ListChanges changesTo(const QHash<QString, exams::Candidate>& stored) const;
  std::optional<bool> beginsNext(const exams::ListChanges& changes) const;
  QString auditSubject() const override;
  bool save() override;

  void saveList() { save(); }
  void deleteExam();
  void review();
  void setUpPrints();
  void PhatsinhSBD();
  void PhatsinhPhach();
  void hideRow();
  void copyDown();
  void shrink();
  void leave() { close(); }

  std::optional<exams::Papers> papersOfRoom();
  void printList();
  void printCodes();
  void printCodeMarks();
  void printRoom(bool forSigning);

  static const ToolOf<TaoKhoathi> kTools[];
  exams::ClassExamKey key_;
  QStringList students_;
  const exams::ListDuty duty_;
  std::optional<exams::Exam> exam_;
  exams::Exam found_;  ///< the same before it got a day to come; none once somebody left after that
  QHash<QString, exams::Candidate> stored_;  ///< of the rows, as they were read
  QSet<QString> takenOut_;
  QList<int> roomEdits_;  ///< rows of the action that is going on
  int fullHeight_ = 0;    ///< while the list is put away

  grid::Grid* grid_;
  QLabel *sign_, *subject_, *classes_;
  exams::NumberBoxes* numbers_;
  ui::DateBox* date_;
  QLineEdit *time_, *duration_, *note_;
  ui::ComboList *rooms_, *teachers_;
};
