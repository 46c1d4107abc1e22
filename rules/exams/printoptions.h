#pragma once
#include "rules/common/joining.h"

// How the papers of an exam are printed. Graduation exams have options of their own.
namespace exams {

enum class Paper : quint8 {
  List = 1,   ///< room, signature and door lists
  Codes = 2,  ///< candidates with their anonymisation codes
  Marks = 3,  ///< marks by anonymisation code
  Card = 4,   ///< admission cards and the photo sheet
};

struct PrintOptions {
  // Of one paper. In texts "|" breaks a line.
  QString title;                   ///< the name of an item of category "TD"; empty when none is chosen
  QString tnhocky;                 ///< a line about the term, which has one of its own
  QString QuanLyKyThi, tnNguoiKy;  ///< the council's head: title and name
  QString coi1, coi2, cham1, cham2, ktra;
  QString slbaithi;  ///< the line of counts under the list

  // Of all papers.
  int blankRows = 0;
  int rowHeight = 200;  ///< twips
  bool withClass = false;
  bool withGraduationNote = true;  ///< from the student's record
  bool withBans = false;           ///< exemptions, bans and the like as notes
  bool withoutBirth = false;       ///< date and place
  bool withoutSheets = false;      ///< the column "Số tờ"
  bool withoutQuestions = false;   ///< the column "Số đề"
};
/// The line about the term is that of an exam's `term` (`termOf`); without one there is none.
PrintOptions loadPrintOptions(bool graduation, Paper paper, const QString& term = {});
/// Stores what the user has changed. The title of lists, the rows and the notes are kept for him. The rest is
/// the school's, or his own where he works with a part of it (papertexts.h), and is left as it is unless he
/// edits exams somewhere (`maySetPapers`).
void savePrintOptions(bool graduation, Paper paper, const Edited<PrintOptions>& options,
                      const QString& term = {});
bool maySetPapers();

/// How anonymisation codes are given, in exams of every kind.
struct CodeOptions {
  bool random = false;
  int block = 5;  ///< papers that keep consecutive codes
};
CodeOptions loadCodeOptions();
/// The block is the user's, the way the school's.
void saveCodeOptions(const CodeOptions& options);

}  // namespace exams
