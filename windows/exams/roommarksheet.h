#pragma once
#include "rules/exams/candidates.h"
#include "rules/exams/roommarks.h"
#include "windows/base/childwindow.h"

class QLabel;
class QRadioButton;
namespace ui {
class ComboList;
}

/// "Nhập điểm theo phòng thi": the marks of one room or envelope of a round, by candidate number or, without
/// anything that tells who it is, by anonymisation code. What is typed is stored at once.
class udeDiemNhapPhongThi : public ChildWindow {
  Q_OBJECT
 public:
  udeDiemNhapPhongThi();
  void choose(const TreeChoice& choice) override;
  grid::Grid& grid() { return *grid_; }

 private:
  void makeChoices();
  void openLatest();
  void roundChosen();
  void listPlaces();
  const exams::MarkedSubject* subject() const;
  bool isAnonymous() const;
  void load();
  void BuildCotDiem(const exams::RoomSheet& sheet);
  void LoadThiSinhNhapDiem(const QList<exams::Candidate>& candidates, const exams::RoomSheet& sheet);
  void showMarks(int row, const grades::Marks& marks);
  void showLines(const exams::RoomSheet& sheet);
  void takeTyped(int column, QString& text, bool& accept);
  void SaveDiemPhong();

  void refresh();
  void importCells();
  void print();

  static const ToolOf<udeDiemNhapPhongThi> kTools[];
  exams::Exam round_;
  QList<exams::MarkedSubject> subjects_;
  QList<grades::MarkColumn> columns_;
  QHash<QString, exams::RoomLine> seen_;  ///< by student, as the list shows them
  bool dealtAnew_ = false;                ///< codes, since the user has read them; their rows stand as before
  QList<std::pair<int, int>> edited_;     ///< rows and columns of the action that is going on

  grid::Grid* grid_;
  ui::ComboList *rounds_, *subjectList_, *places_;
  QLabel* placeLabel_;
  QRadioButton *byCode_, *byEnvelope_;
};
