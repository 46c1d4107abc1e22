#pragma once
#include "rules/exams/anonymising.h"
#include "rules/exams/entrants.h"
#include "rules/exams/placement.h"
#include "windows/base/childwindow.h"
#include "windows/shared/exams/examparts.h"

class QCheckBox;
class QLabel;
class QRadioButton;

/// "Xếp danh sách phòng thi": for one subject of a round, the students to be placed at the left; at the right
/// the rooms, and under them the candidates of a room or an envelope. Everything is stored at once.
class QL_udePhongThi : public ChildWindow {
  Q_OBJECT
 public:
  QL_udePhongThi();
  void LoadKhoaThi();
  void choose(const TreeChoice&) override { LoadKhoaThi(); }

  grid::Grid& students() { return *students_; }
  grid::Grid& rooms() { return *rooms_; }
  grid::Grid& candidates() { return *candidates_; }

 private:
  /// A tool of one of the three lists. Its bar shows it by `label`; neighbours with one label share a menu.
  struct BandTool {
    ToolOf<QL_udePhongThi> tool;
    const char* label;
    bool changesRound = false;  ///< and is hidden for a held one
  };

  // The window.
  void makeChoices();
  QWidget* makePanel(grid::Grid& grid, std::span<const BandTool> band, QWidget* beside = nullptr);
  QWidget* makeRemarks();
  QWidget* makeEnvelopeChoice();
  void followEdits();
  void followHeld();
  void roundChosen();
  void subjectChosen();
  void listSubjects(const ui::ComboItems& items);
  exams::Sitting sitting() const;
  qint64 needRound(const char* otherwise = "Kiểm tra lại Khóa thi") const;
  QString needSubject() const;
  void editRounds();

  // The students.
  exams::EntrantChoice entrantChoice(bool onlyUnplaced) const;
  using ReadEntrants = std::function<QList<exams::Entrant>(exams::Remarks*)>;
  void listEntrants(const ReadEntrants& read);
  void showEntrants();
  void showRemarks();
  int addEntrant(const exams::Entrant& one);
  void listAgain(const QStringList& students);
  void LoadDSThiSinh();
  void loadUnplaced();
  void LoadDSClipboard();
  void LoadDSTheoCay();
  void loadUnitsOfTree();
  void hideStudents(const QList<int>& rows);
  void hideSelected();
  void hidePassed();
  void sortByName();
  void numberStudents();
  QList<exams::Numbered> numbered(const QList<int>& rows) const;
  void KtraSBD() const;
  void placeAll(exams::Fill fill);
  void TuDongXepPhong() { placeAll(exams::Fill::BySeats); }
  void TuDongXepPhongTheolop() { placeAll(exams::Fill::ByClass); }
  void XoaChitiet_KhoasThi();

  // The rooms.
  void LoadPhong(bool reorder);
  void readRooms() { LoadPhong(false); }
  void recountRooms();
  void storeRoom(int row);
  exams::SeatedRoom roomAt(int row) const;
  QString currentRoom() const;
  int tinhSoGhe();
  void orderRooms();
  void dropRoom();
  void roomChosen();

  // The candidates.
  void requireViewing() const;
  void envelopeChosen();
  void LoadTui();
  void LoadDSPhong();
  void ThemVaoPhong();
  void LoaiKhoiPhong();
  void giveCodes();
  void clearCodes();
  void CapNhatTui();
  void storeEdits();

  // The papers.
  void setUpPrints();
  exams::Papers papers() const;
  QString subjectText() const;
  void InDanPhongThi();
  void InDSThiKyTen();
  void InDSThiKyTenM1();
  void InDSThiDiem();
  void InPhachPhong();
  void InPhachDiemPhong();
  void InDanhSachTuTao();
  void printShown();
  void printCards() { printPictured(false); }
  void printPhotos() { printPictured(true); }
  void printPictured(bool photos);

  static const BandTool kStudentTools[], kRoomTools[], kCandidateTools[];
  exams::Exam round_;  ///< without an id while none is chosen
  /// How the shown students are read, for each subject anew: exemptions and marks are the subject's.
  ReadEntrants readEntrants_;
  exams::Remarks told_;                      ///< of them
  QSet<QString> leftOut_;                    ///< of them by the user, for all subjects
  QSet<QString> renumbered_;                 ///< though they had numbers in the round
  std::optional<exams::Among> viewed_;       ///< what the candidates' list shows
  QHash<qint64, exams::Candidate> listed_;   ///< its rows as they were read
  QHash<QString, exams::SeatedRoom> known_;  ///< and those of the rooms
  QList<exams::PaperChange> paperEdits_;     ///< of the action that is going on
  QList<std::pair<ui::CommandBar*, QString>> changingTools_;

  grid::Grid *students_, *candidates_, *rooms_;
  ui::ComboList *rounds_, *subjects_, *envelopes_;
  exams::NumberBoxes* numbers_;
  QLabel* remarks_;
  QRadioButton* byName_;
  QCheckBox *withMarks_, *byEnvelope_;
};
