#pragma once
#include <QPointer>

#include "rules/common/persons/listedstudents.h"
#include "rules/records/internships.h"
#include "windows/base/childwindow.h"

class QCheckBox;
class QStackedWidget;
class TT_DoiTac;
namespace ui {
class DateBox;
class TabStrip;
}  // namespace ui

/// "Quản lý thực tập": the internships of the students under a node of the tree, to register, by company, and
/// counted.
class TT_ThucTap : public ChildWindow {
  Q_OBJECT
 public:
  explicit TT_ThucTap(const TreeChoice& node);
  void choose(const TreeChoice& node) override;

 private:
  enum Tab : int { Registration, Companies, Counts };
  Tab tab() const;
  void makeBoxes();
  void allowPeriod();
  void guardedLoad();
  void refresh();
  void load();
  void readPartners();
  QList<ListedStudent> students() const;
  void showStudent(grid::Grid& grid, int row, const ListedStudent& student,
                   const records::Internship& internship);
  void showInternship(grid::Grid& grid, int row, const records::Internship& internship);
  void showPartner(grid::Grid& grid, int row, const QString& code);

  void LoadHoso();
  bool isInPeriod(const records::Internship& internship) const;
  bool save() override;
  void SaveHoso() { save(); }

  void loadCongty();
  bool touchesPeriod(const records::Internship& internship) const;
  void LoadHosoCty();
  void showCounts();

  void openPartners();
  void print();
  void PrintCompanyList();

  static const ToolOf<TT_ThucTap> kTools[];
  ui::TabStrip* tabs_;
  QStackedWidget* pages_;
  QWidget *registrationBoxes_, *companyBoxes_, *periodBoxes_;
  ui::ComboList *attempts_, *groups_;
  QCheckBox *placed_, *unplaced_, *withoutCompany_, *withoutDays_, *inPeriod_;
  ui::DateBox *from_, *to_;
  grid::Grid *registered_, *interns_, *counts_, *companies_;
  QPointer<TT_DoiTac> partnerList_;

  TreeChoice node_;
  sql::Recordset partners_;
  int attempt_ = 1;                           ///< of the rows of the registration
  QHash<QString, records::Internship> seen_;  ///< as these were read
  QSet<QString> shown_;                       ///< who has just got a company stays for his days
  QList<std::pair<ListedStudent, records::Internship>> ofCompanies_;
};
