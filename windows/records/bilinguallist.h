#pragma once
#include "rules/records/bilingual.h"
#include "windows/shared/students/studentlistwindow.h"

class QLineEdit;

/// "Danh sách song ngữ": under each student's personal data their English form, to be edited.
class udeListHoso_SongNgu : public StudentListWindow {
  Q_OBJECT
 public:
  explicit udeListHoso_SongNgu(const TreeChoice& choice);

 private:
  void LoadSongNgu();
  void convert();
  void keepDateFormat();
  bool save() override;
  void saveList() { save(); }
  void printList() { print(); }

  static const ToolOf<udeListHoso_SongNgu> kTools[];
  const QString BoPhanma_;
  QLineEdit* dateFormat_;
  QHash<QString, records::BilingualStudent> seen_;  ///< by their codes
};
