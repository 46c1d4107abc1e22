#pragma once
#include "rules/exams/register/eligibility.h"
#include "windows/shared/students/studentlistwindow.h"
#include "windows/shared/students/unitchoice.h"

/// "Xét điều kiện dự thi học phần": the marks and absences of a class beside what follows from them, for one
/// course unit or under a heading for each unit of a term.
class ude_DKDT : public StudentListWindow {
  Q_OBJECT
 public:
  explicit ude_DKDT(const TreeChoice& theClass);

 private:
  void LoadDanhSachDKDT();
  void layOutList(bool bySum);
  void addHeading(const exams::StudiedUnit& unit);
  void addJudged(const exams::StudiedUnit& unit, const exams::JudgedStudent& one, bool bySum);
  bool passesFilters(int row) const;
  void filter();
  void DanhSachThiLai();
  void renumber() override;

  void showAbsenceRules();
  void numberCandidates() { makeExamList("ql_lap"); }
  void anonymise() { makeExamList("ql_taophach"); }
  void makeExamList(const QString& rightsKey);
  void toRetake() { registerShown(grades::Repetition::Retake); }
  void toRestudy() { registerShown(grades::Repetition::Restudy); }
  void registerShown(grades::Repetition repetition);
  void printExamList();
  void printMarks();
  void help();

  static const ToolOf<ude_DKDT> kTools[];
  const QString class_;
  UnitChoice choice_;
  QCheckBox* countAbsences_;
  ui::ComboList *standings_, *conditions_, *outcomes_;
  QString unit_;  ///< of the list; empty when it has headings
  exams::Eligibility list_;
};
