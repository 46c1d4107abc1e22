#pragma once
#include <QPointer>

#include "grid/picturecolumn.h"
#include "rules/graduation/diplomaregister.h"
#include "windows/graduation/cohortwindow.h"

/// "Danh sách cấp bằng tốt nghiệp": the register's lines of a cohort, to be numbered, dated and signed for.
class TN_udeVanBang : public CohortWindow {
  Q_OBJECT
 public:
  explicit TN_udeVanBang(const TreeChoice& node = {});
  void choose(const TreeChoice& node) override;

 private:
  void makeNumbering();
  void LoadVanBang();
  void read();
  void addLine(const graduation::RegisterLine& line);
  void showPerson(int row, const graduation::RegisterLine& line);
  void showPersons(const QStringList& students);
  void showFacts(int row, const graduation::Facts& facts);
  void Loc();

  graduation::Facts factsAt(int row) const;
  QList<graduation::DiplomaEdit> edits() const;
  bool save() override;
  void saveChanges() { save(); }
  void removeLines();

  QSet<QString> leftOut(const QStringList& columns) const override;
  int columnToFill() const;
  void copyDown();
  void showNumbering();
  void PhatSinhTang();

  void ChenCotAnh(int beside);
  void photosBefore() { ChenCotAnh(0); }
  void photosAfter() { ChenCotAnh(1); }
  void removePhotos();

  ui::ComboList* outcomes_;
  QCheckBox* inClassOrder_;
  QLineEdit *search_, *prefix_, *start_, *suffix_;
  QWidget* numbering_;
  QPointer<grid::PictureColumn> photos_;
  QHash<QString, graduation::Facts> seen_;  ///< by student, as read or last saved
};
