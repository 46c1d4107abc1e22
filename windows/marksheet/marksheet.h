#pragma once
#include "rules/marksheet/sheetactions.h"
#include "rules/marksheet/takingback.h"
#include "windows/marksheet/markcells.h"
#include "windows/shared/students/studentlistwindow.h"

class LockStrip;
class QLabel;
class QPushButton;
class RestudyPanel;
class udeDiemNhap_KhoaCot;

/// "Cập nhật điểm": the marks of a class, a whole major or a study group in one course unit, or those of its
/// graduation exam. Every entry is stored at once; only the ticks of the locks and of the web wait for
/// "save".
///
/// marksheet.cpp has the lists that choose, unitrows.cpp and graduationrows.cpp the two kinds of sheet,
/// sheettools.cpp the tools.
class udeDiemNhap_QD22 : public StudentListWindow {
  Q_OBJECT
 public:
  /// With `choice.courseUnit` that unit's sheet shows at once.
  explicit udeDiemNhap_QD22(const TreeChoice& choice);
  /// As choosing it in the list does; "TN" is the graduation sheet.
  void chooseUnit(const QString& unit);
  /// Marks are stored; ticks may wait.
  bool hasChanges() const override;

 private:
  /// Whose marks of the unit are shown.
  enum class Rows : quint8 { Owner, Restudying, ExamRoom };

  // Choosing
  void addLists();
  void addSheet();
  void listUnits();
  void ChonHocPhan();
  void LoadKyThi();
  void LoadPhongThi();
  void emptySheet();
  void closeSheet();
  void showRows(Rows rows);
  void reload() { showRows(rows_); }
  QList<ListedStudent> readStudents() const;
  QSet<QString> leftOut(const QStringList& columns) const override;
  void ApDungQuyenNhap();
  void filterRows();
  bool passesFilters(int row) const;
  void renumber() override;
  bool laTotNghiep() const { return entry_.unit == "TN"; }
  /// Who has missed too much gets his zeros there.
  bool isTidied() const { return rows_ == Rows::Owner && owner_.size() != kMajorCode && !laTotNghiep(); }
  QList<int> openColumns() const;
  void goToFirstOpenCell(const QStringList& passedOver = {});
  QString auditSubject() const override;
  QString openUnit() const override { return entry_.unit; }
  bool save() override;
  void store(const QList<marksheet::EditedCell>& cells);
  void takeBack();
  void showStored(const QStringList& students);
  void showAfterFailure(const QStringList& students, int stored);

  // The sheet of a course unit
  void loadDiem();
  void setupgrid();
  void setTitles();
  void addLine(const ListedStudent& student, const grades::MarkLine& line);
  void showLine(int row, const grades::MarkLine& line);
  void showLocks();
  void showStoredTicks();
  void listWebColumns();
  QList<marksheet::WebChange> webChanges() const;
  void LuuViewWeb();
  QString entryRefusal(int row, const QString& column);
  void Savediem(const QList<marksheet::EditedCell>& cells);
  void tellOfNewStudies(const QList<grades::MarkEdit>& entered, const QList<grades::MarkLine>& stored);
  void showLines(const QList<grades::MarkLine>& lines);

  // The sheet of the graduation exam
  void TaoBangDiemTotNghiep();
  void showGraduation(const QList<grades::GraduationLine>& lines);
  QSet<QString> notSitting(const QStringList& columns) const;
  void SavediemTotNghiepDong(const QList<marksheet::EditedCell>& cells);
  QString notice() const;  ///< over the sheet, while nothing keeps anybody from typing
  void countOutdated();

  // Tools
  void addTools();
  void requireUnit() const;
  void refresh();
  template <int coefficient>
  void addTests() {
    ThemCotKiemTra(coefficient);
  }
  void ThemCotKiemTra(int coefficient);
  void XoaCotKiemTra();
  void showAbsenceRules();
  void DanhSachThiLai();
  void filterByParts();
  void showFirstStudies();
  void InDanhSach();
  void placeByNumber();
  void placeByCode();
  void copyUnit();
  void pasteUnit();
  void TinhLaiBangDiem();
  void transferRetakes();
  void transferRestudies();
  void ChuyenThiLaiHocLai(bool restudy);
  void saveTicks();
  void showLockWindow();
  void showRestudies();
  void printByCondition();
  void ApMauInThanhPhan();
  void showLegend();

  static constexpr char kFirstStudy[] = "LAN1";  ///< key of the row under a student who studies again
  static const ToolOf<udeDiemNhap_QD22> kTools[];

  const QString owner_, tenLop_;
  const QStringList classes_;  ///< of the cohort that it was opened for
  grades::MarkEntry entry_;
  ui::ComboItem unit_;  ///< whose sheet is shown
  Rows rows_ = Rows::Owner;
  QList<ListedStudent> students_;
  Remarks left_;                            ///< of them, who may sit no exam
  grades::UnitSheet sheet_;                 ///< as it was read
  QHash<QString, grades::MarkLine> lines_;  ///< as they stand, by student
  QHash<QString, grades::GraduationLine> graduation_;
  std::optional<grades::EntryGate> gate_;
  QList<marksheet::StoredEntry> entries_;  ///< that Ctrl+Z takes back
  QSet<QString> onWeb_;
  QString groupDates_, maHPSaoChep_;
  QString toldOf_;           ///< whose exam mark counts for a new study
  QStringList partsFilter_;  ///< the two columns of which one must be failed

  ui::ComboList *cboHK_, *cboHocPhan_, *cboKythi_, *cboPhong_, *cboDkien_, *cboLoai_, *cboKetqua_, *cboWeb_;
  QCheckBox *blank_, *firstStudies_, *sharedLayout_;
  QPushButton *roomButton_, *restudyButton_;
  QLabel *notice_, *outdated_;
  LockStrip* strip_;
  RestudyPanel* restudies_;
  udeDiemNhap_KhoaCot* lockWindow_ = nullptr;
};
