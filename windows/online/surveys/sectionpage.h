#pragma once
#include "rules/online/portal/rounds.h"
#include "windows/online/sitewindow.h"

/// "Khảo sát Lớp học phần": the round and the teacher of each class section, and its results.
class SectionPage : public SitePage {
  Q_OBJECT
 public:
  SectionPage();
  void start() override { sections_->clear(); }
  void enter() override;

 private:
  static const ToolOf<SectionPage> kTools[];
  void load();
  void showSection(int row, const surveys::Section& section);
  void saveSections() { save(); }
  bool save() override;
  void copyDown();
  void showResults(int row);

  grid::Grid *sections_, *results_;  ///< the key of a section's row is its code
  QHash<QString, surveys::Section> read_;
};
