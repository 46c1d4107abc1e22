#pragma once
#include <array>

#include "rules/attendance/conductmarks.h"
#include "rules/attendance/disciplinerecords.h"
#include "windows/attendance/conduct/conductwindow.h"

/// "Phiếu đánh giá rèn luyện": one student's sheet of a term, ready to print, with the student's rewards and
/// discipline under it. The scores come from the class's list; here the reasons are entered.
class RL_NhapDiemCT : public ConductWindow {
  Q_OBJECT
 public:
  explicit RL_NhapDiemCT(const TreeChoice& node);
  /// A class or a major, with the first of `students` and the term of `plan` where these are given.
  void choose(const TreeChoice& node) override;
  grid::Grid& sheet() { return *sheet_; }

 private:
  /// The rewards or the discipline. An empty line at the end takes a new record, and a line that is emptied
  /// deletes its own.
  struct Records {
    const char* table;
    grid::Grid* grid = nullptr;
    attendance::RecordList stored;

    bool isChanged() const;
    attendance::RecordList edited() const;
  };

  void addRecords(Records& records, const char* name, const QString& title);
  void takeNodeFromTree();
  void LoadDanhSachLop();
  void studentChosen(int row);
  void showStudent(const QString& student);
  bool mayAssess(int term) const;
  void BuildPhieuDanhGia();
  int addLine(const QString& number, const QString& text);
  void addPointsLine(const char* code, const QString& caption, const QString& reason, const char* sign,
                     std::optional<double> points);
  void addSums(const attendance::TermConduct& conduct, double maximum);
  void saveReason(int row);
  void LoadChiTiet(Records& records);
  void saveLists() { save(); }
  bool save() override;
  void printSheet();

  static const ToolOf<RL_NhapDiemCT> kTools[];
  QString node_, student_;
  QStringList classes_;              ///< of the cohort that is listed
  int term_ = 0;                     ///< that the sheet shows
  QHash<QString, QString> reasons_;  ///< there, by criterion
  grid::Grid* sheet_;
  std::array<Records, 2> lists_{Records{attendance::kDisciplineTable}, Records{attendance::kRewardTable}};
  QCheckBox* blank_;
  QLabel *teacherLabel_, *studentLabel_;
};
