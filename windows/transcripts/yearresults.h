#pragma once
#include "windows/transcripts/transcriptframe.h"

/// "Kết quả học tập (Năm, Khóa)" under the regulations 25 and 40: a school year term by term, or the course
/// year by year, without single marks.
class udeBangDiemToanKhoa_Nam : public transcripts::TranscriptFrame {
  Q_OBJECT
 public:
  explicit udeBangDiemToanKhoa_Nam(const QString& classCode);
  /// Whether there is such a window for a class at all.
  static bool serves(const QString& classCode);
  void choose(const TreeChoice& choice) override;
  /// Nothing is saved here: what is typed is meant for the paper.
  bool hasChanges() const override { return false; }

 protected:
  void LoaddiemTHCN() override;
  void printExamList() override;
  QString statistics() const override;

 private:
  void markLowAverages(int row);
};

class udeBangDiemToanKhoa_Nam22 : public udeBangDiemToanKhoa_Nam {
  Q_OBJECT
 public:
  using udeBangDiemToanKhoa_Nam::udeBangDiemToanKhoa_Nam;
};
