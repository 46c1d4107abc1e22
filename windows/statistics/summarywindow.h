#pragma once
#include <span>

#include "rules/statistics/summaries.h"
#include "windows/statistics/statisticswindow.h"

namespace ui {
class SideSplitter;
}

/// A catalogue of ready-made statistics, and beside it the one that was run last.
class SummaryWindow : public StatisticsWindow {
  Q_OBJECT
 public:
  /// A line of the catalogue; headings have no key.
  struct Entry {
    const char* key;
    const char* caption;
  };

 protected:
  SummaryWindow(const QString& caption, const QString& command, std::span<const Entry> catalogue,
                statistics::Outline outline);

  ui::SideSplitter* splitter_;

 private:
  static const ToolOf<SummaryWindow> kTools[];

  QString chosenKind() const;
  void offerChoices();
  void run();

  const statistics::Outline outline_;
  grid::Grid *catalogue_, *figures_;
  ui::ComboList *year_, *term_;
  QWidget *yearLine_, *termLine_;
};

/// Majors under the faculties that manage them.
class udeTK_HosoTC : public SummaryWindow {
  Q_OBJECT
 public:
  udeTK_HosoTC();
};

/// Majors under modes and units, with study results and every kind of graduation.
class BC_BaoCaoChung : public SummaryWindow {
  Q_OBJECT
 public:
  BC_BaoCaoChung();
};
