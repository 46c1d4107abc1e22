#pragma once
#include <QPointer>

#include "rules/catalog/curriculum.h"
#include "windows/base/childwindow.h"

class udeNganhSel;

/// "Khung chương trình": what a major studies, term by term, and its graduation exam.
///
/// Terms, totals and the two parts of the exam are headings. A course unit stands under its term with its
/// code as row key, the units that may replace it stand under it with the same key, and the codes of these
/// are kept behind its running number. A component of the exam has its ID.
class udeNganh : public ChildWindow {
  Q_OBJECT
 public:
  explicit udeNganh(const TreeChoice& major);
  grid::Grid& grid() { return *grid_; }

  /// Adds a course unit to a term, as the picker does; nothing is stored yet.
  void addCourseUnit(const QString& code, int term);
  /// Adds a course unit that may replace the one in the current row.
  void addAlternative(const QString& code);

 protected:
  void closeEvent(QCloseEvent* event) override;
  QString auditSubject() const override;

 private:
  void LoadKhung();
  void refresh();
  void saveList() { save(); }
  bool save() override;
  void addHeading(const QString& key, const QString& caption, const QColor& colour, int term = 0);
  void showTerm(int term);
  void showCourse(int row, const sql::Row& course, int level);
  void showAlternatives(int row);
  void showComponents(bool topics);
  void dressComponent(int row, const QString& number, double credits);
  void TinhTongKhung();
  bool isTerm(int row) const;
  int endOf(int heading) const;
  void numberTerms();
  void RebuildTuChon(int row);
  bool isKnown(const QString& code) const;
  bool mayEdit(int row, int column) const;
  void deleteKeepingMarks() { deleteRow(catalog::Marks::Keep); }
  void deleteWithMarks() { deleteRow(catalog::Marks::Delete); }
  void deleteRow(catalog::Marks marks);
  void moveUp() { moveRow(-1); }
  void moveDown() { moveRow(1); }
  void moveRow(int direction);
  void chooseUnits();
  void chooseAlternatives();
  void addComponent();
  void copyCode();
  void paste();
  void tellOfMissingTerms();
  void findFaculty();

  static const ToolOf<udeNganh> kTools[];
  const QString major_, name_;
  const bool newRegulation_;
  catalog::Curriculum curriculum_;
  grid::Grid* grid_;
  QPointer<udeNganhSel> picker_;
};
