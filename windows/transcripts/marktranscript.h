#pragma once
#include "rules/grades/results/storedresults.h"
#include "rules/transcripts/debtlists.h"
#include "windows/transcripts/transcriptframe.h"

namespace transcripts {

/// A transcript with a column for each course unit of the period, and the figures behind them.
class MarkTranscript : public TranscriptFrame {
  Q_OBJECT
 public:
  bool hasChanges() const override;

 protected:
  MarkTranscript(Sheet sheet, const QString& classCode);

  void LoaddiemTHCN() override;
  void periodChanged() override;
  QString statistics() const override;
  QStringList colourHelp() const override;
  bool save() override;
  void renumber() override;

 private:
  /// What a command to read asks for.
  struct View {
    QString heading;
    int lan = grades::Lan::Final;
    bool admission = false;
    bool form3 = false;  ///< the ministry's form: full names of the units, and no figures
  };

  void addReadingTools();
  void addListTools();

  void LoadDiem(const View& view);
  QList<grid::Column> markColumns(bool fullNames) const;
  void addHeadingRows();
  void showReviewed(int row, const Figures& figures);
  void showDecided(int row, const Decided& decided);
  void showMarks();
  void XetKetQua(bool byDecision);

  bool showsMarks() const { return marks_.has_value() && grid_->rowCount() > 0; }
  int firstFigure() const;
  void LocNo(DebtList list);
  void showScholars();
  void hideUnusedRestudy();
  bool canSave() const;

  std::optional<MarkColumns> marks_;  ///< none while a review list stands in the transcript's place
  std::optional<grades::StoredResults> stored_;  ///< when the marks were read, or saved
  int lan_ = grades::Lan::Final;
  int awaitingScholars_ = 0;  ///< whose marks earn a scholarship, but who have no conduct score yet
  QHash<QString, QMap<QString, QString>> computed_;  ///< by student; see `grades::TranscriptResult`
};

}  // namespace transcripts

// The names by which captions, widths and print choices are kept for each of the four.

/// "Bảng điểm" under the older regulations.
class udeBangDiemToanKhoa : public transcripts::MarkTranscript {
  Q_OBJECT
 public:
  explicit udeBangDiemToanKhoa(const QString& classCode)
      : MarkTranscript(transcripts::Sheet::Transcript, classCode) {}
};

class udeBangDiemToanKhoa_22 : public udeBangDiemToanKhoa {
  Q_OBJECT
 public:
  using udeBangDiemToanKhoa::udeBangDiemToanKhoa;
};

/// The same with the first study and the re-study of each unit side by side.
class udeBangDiemToanKhoa_HL : public transcripts::MarkTranscript {
  Q_OBJECT
 public:
  explicit udeBangDiemToanKhoa_HL(const QString& classCode)
      : MarkTranscript(transcripts::Sheet::Restudy, classCode) {}
};

class udeBangDiemToanKhoa_HL22 : public udeBangDiemToanKhoa_HL {
  Q_OBJECT
 public:
  using udeBangDiemToanKhoa_HL::udeBangDiemToanKhoa_HL;
};
