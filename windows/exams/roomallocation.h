#pragma once
#include "windows/base/childwindow.h"
#include "windows/exams/allocation/candidatelist.h"
#include "windows/exams/allocation/entrantlist.h"
#include "windows/exams/allocation/roomlist.h"

/// "Xếp danh sách phòng thi": for one subject of a round, the students to be placed at the left; at the right
/// the rooms, and under them the candidates of a room or an envelope. Everything is stored at once.
///
/// What concerns one of these lists alone is in allocation/, the papers are in roomallocationprints.cpp.
class QL_udePhongThi : public ChildWindow {
  Q_OBJECT
 public:
  QL_udePhongThi();
  void LoadKhoaThi();
  void choose(const TreeChoice&) override { LoadKhoaThi(); }

  grid::Grid& students() { return entrants_->grid(); }
  grid::Grid& rooms() { return rooms_->grid(); }
  grid::Grid& candidates() { return candidates_->grid(); }

 private:
  /// A tool of one of the three lists. Its bar shows it by `label`; neighbours with one label share a menu.
  struct BandTool {
    ToolOf<QL_udePhongThi> tool;
    const char* label;
    bool changesRound = false;  ///< and is hidden for a held one
  };
  /// Runs one that its list has for itself.
  template <void (exams::EntrantList::*tool)()>
  void run() {
    (entrants_->*tool)();
  }
  template <void (exams::RoomList::*tool)()>
  void run() {
    (rooms_->*tool)();
  }
  template <void (exams::CandidateList::*tool)()>
  void run() {
    (candidates_->*tool)();
  }

  // The window.
  void makeChoices();
  QWidget* makePanel(grid::Grid& grid, std::span<const BandTool> band, QWidget* beside = nullptr);
  QWidget* makeEnvelopeChoice();
  void followLists();

  // The round and the subject.
  void followHeld();
  void roundChosen();
  void listSubjects(const ui::ComboItems& items);
  void subjectChosen();
  void editRounds();
  void LoadDSTheoCay();
  void loadUnitsOfTree();

  // What concerns several lists.
  void requireViewing() const;
  void roomChosen();
  void envelopeChosen();
  void orderRooms();
  void dropRoom();
  void recountRooms();
  void placeAll(exams::Fill fill);
  void TuDongXepPhong() { placeAll(exams::Fill::BySeats); }
  void TuDongXepPhongTheolop() { placeAll(exams::Fill::ByClass); }
  void XoaChitiet_KhoasThi();
  void ThemVaoPhong();
  void LoaiKhoiPhong();
  void CapNhatTui();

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
  ui::ComboList *rounds_, *subjects_;
  const exams::ExamChoice chosen_{round_, *subjects_};
  exams::EntrantList* entrants_;
  exams::CandidateList* candidates_;
  exams::RoomList* rooms_;
  QList<std::pair<ui::CommandBar*, QString>> changingTools_;
};
