#pragma once
#include "rules/transcripts/overviewmarks.h"
#include "windows/transcripts/overviewframe.h"

/// "Chi tiết điểm": every mark of every course unit of a period, of the first study and of the re-study, and
/// the period's figures behind them.
class udeDiemtatCa : public transcripts::OverviewFrame {
  Q_OBJECT
 public:
  explicit udeDiemtatCa(const QString& classCode);

 protected:
  void Loaddiem() override;
  void periodChanged() override;
  void applySizes() override;
  void keepTexts() const override;
  SheetShape shape() const override;

 private:
  enum class Study : quint8 { First, Again, Both };
  struct MarkColumn {
    QString unit;
    transcripts::MarkComponent component;
    Study study;
  };

  grades::Period period() const;
  void SetupGrid();
  void AddMarkColumns(const transcripts::ComponentPlan& plan);
  void writeUnitHeadings();
  void offerComponents();
  void keepComponents(Study study);
  void ApplyColumnView();
  void showStatistics();

  QCheckBox* abbreviated_;
  std::array<ui::ComboList*, 2> shown_;          ///< the components of each study
  QList<std::pair<int, grades::Course>> units_;  ///< with their first columns
  QList<MarkColumn> columns_;
  QStringList students_;
};
