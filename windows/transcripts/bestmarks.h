#pragma once
#include "rules/transcripts/overviewmarks.h"
#include "windows/transcripts/overviewframe.h"

namespace ui {
class TabStrip;
}

/// "Bảng điểm tổng hợp chi tiết": a finished paper with conduct, average and three marks for each course
/// unit, of the best attempt or of the first; with the school's head above, and counts and signatures below.
class udeDiemtatCaMax : public transcripts::OverviewFrame {
  Q_OBJECT
 public:
  explicit udeDiemtatCaMax(const QString& classCode);

 protected:
  void Loaddiem() override;
  void periodChanged() override;
  void applySizes() override;
  SheetShape shape() const override;
  void keepTexts() const override;

 private:
  using Counts = QHash<grades::Rank, int>;  ///< of students

  QString textKey(const QLineEdit* box) const;
  void loadTexts();
  void TaoBangDiem(const QList<transcripts::SheetUnit>& units, int students);
  void writeLetterhead();
  void writeTitle();
  void ChenTieuDeCot(const QList<transcripts::SheetUnit>& units);
  void writeSummary(int row, const transcripts::Figures& figures, bool first);
  void writeUnit(int row, int column, const transcripts::UnitSummary& marks);
  void ChenCuoi(const Counts& counts, int students);

  ui::TabStrip* attempts_;
  QLineEdit* txtTGhiChu_;
  QString textsOf_;  ///< the period and tab whose texts are shown
  QCheckBox *repeatHeadings_, *repeatNames_, *numberUnits_, *withoutConduct_;

  // Of the sheet that is shown.
  QString periodLine_;
  int lastMark_ = 0;  ///< column
  int edge_ = 0;      ///< the last column of title block and foot
  int lastStudent_ = 0;
};
