#pragma once
#include "rules/records/archivelists.h"
#include "windows/base/childwindow.h"

class QLabel;

/// "Danh sách lưu trữ": the students of a major who go on studying, beside those who stopped in a school
/// year.
class udeLuuTru : public ChildWindow {
  Q_OBJECT
 public:
  explicit udeLuuTru(const TreeChoice& choice);
  void choose(const TreeChoice& choice) override;
  grid::Grid& studying() { return *studying_; }
  grid::Grid& archived() { return *archived_; }

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  void loadMajor();
  void loadYear();
  void followBoxes();
  void showMajor();
  void showArchived();
  void fill(grid::Grid& grid, const QList<records::ArchiveClass>& classes);
  void filterByReason();
  bool save() override;
  void SaveKetQua() { save(); }
  void archiveSelected();
  void askForClass();
  void returnIntoCurrentClass();
  void printStudying() { print(*studying_); }
  void printArchived() { print(*archived_); }
  void print(const grid::Grid& grid);

  static const ToolOf<udeLuuTru> kTools[];
  ui::ComboList *majors_, *years_, *reasons_;
  QLabel* hint_;  ///< shown while the class for returning students is to be chosen
  grid::Grid *studying_, *archived_;
  ui::ComboItem major_;  ///< whose lists are shown
  QString year_;
  bool ofAllMajors_ = false;                    ///< the archived ones
  QHash<QString, records::ArchiveEntry> seen_;  ///< of these, by student
};
