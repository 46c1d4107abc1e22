#pragma once
#include "rules/grades/standing/conduct.h"
#include "windows/shared/students/studentlistwindow.h"

class QLabel;

/// What the lists of conduct share: the choice of a term, the filter by rank, and the print with the count of
/// the ranks.
class ConductWindow : public StudentListWindow {
  Q_OBJECT
 protected:
  using StudentListWindow::StudentListWindow;

  /// Makes `years_`, `digits_` and `termLabel_`.
  void makeTermLists(const std::function<void()>& chosen);
  /// Offers the school years of a class, or those around this one for a major, and opens a term in which the
  /// class studies: the last one that was `wanted`, "20251", or that the user has chosen in this window.
  /// Without any it is the running one, and in its first two months the last one; who can type in the list
  /// chooses between these, and also where no plan tells the term.
  void listYears(const QString& code, const QString& wanted = {});
  /// The list in which the user has yet to choose.
  QWidget* unchosen() const;
  /// The number of the chosen term for a class or a student; 0 before and after the course.
  int termOf(const QString& code) const;
  /// "Học kỳ: 1 - Năm học: 2025 - 2026", or "Chọn học kỳ" until there is a choice.
  QString termText() const;
  /// Opens the assessment sheet of the current student in the chosen term.
  void openSheet();

  /// Makes `ranks_`, which filters by the rank in this column.
  void makeRankList(const char* column);
  void listRanks(const QString& classCode);
  void showRank(int row, grid::Grid::Col column, const grades::ConductRank& rank);
  /// As a whole number; nothing leaves the cell empty.
  void showPoints(int row, grid::Grid::Col column, std::optional<double> points);
  void CboLoai_Click();
  void printWithRanks();

  ui::ComboList *years_ = nullptr, *digits_ = nullptr, *ranks_ = nullptr;
  QLabel* termLabel_ = nullptr;

 private:
  void showTermState();

  QString code_, chosen_;
  QString running_;  ///< the plan, while the user chooses between its term and the last one
  const char* rankColumn_ = "";
  QObject alive_;  ///< closing the window moves the focus once more
};
