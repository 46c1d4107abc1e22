#pragma once
#include "rules/grades/book/openunits.h"

// The results that are stored: of a term, a school year or the whole course, for the statistics and the web
// portal, and as a transcript shows them.

namespace grades {

enum class ResultKind : quint8 { Term = 1, Year = 2, Course = 3 };

/// Called after each student, with how many are done. What it throws ends the computation and leaves all as
/// it was.
using ResultProgress = std::function<void(const QString& classCode, int done)>;

struct ComputedResults {
  int changed = 0;
  OpenClasses open;  ///< have no results
};
/// Computes the results of the students anew ("KQHK", "KQNH" and "KQTK" in the mark tables) and stores those
/// that differ, in one transaction. Those of a period of which the class has no plan any more stay.
ComputedResults TinhKetQuaHocKy(const QStringList& students, ResultKind kind, int number,
                                const ResultProgress& progress = {});

/// The same for what is stored of the students' periods that are over. What can't be computed any more stays
/// as it is, as when a class's plan is gone. Each major is one transaction.
void renewStoredResults(const QStringList& students);

class StoredResults;

/// The columns of a transcript that are kept in `udeKetQua`. Columns that the transcript lacks stay unset.
struct TranscriptResult {
  QString student;
  std::optional<QString> xeploai1;
  std::optional<int> xepLoaiso;
  std::optional<QString> xepLoai;
  std::optional<QString> DiemTB;
  std::optional<QString> ketqua;
  std::optional<QString> khenthuong;
  std::optional<QString> khenthuongxet;
  std::optional<QString> kyLuatxet;
  std::optional<QString> Ghichu;
  /// What marks and record give for the words that the office may decide otherwise, by their columns in
  /// `udeKetQua`. It is stored which of them differ.
  QMap<QString, QString> computed = {};
};
/// Stores what a transcript shows as the students' results of the period, in one transaction. Columns that it
/// lacks keep what they have. So does what colleagues have settled since the results were `seen`: where the
/// transcript says otherwise, `results` gets their words, and `Overtaken` is thrown. Who has left the school
/// is left out, also of `results`, and named.
void FillXepLoaiColumns(QList<TranscriptResult>& results, ResultKind kind, int number,
                        const StoredResults& seen);

/// Deletes rows of the mark tables that belong to nobody, and final marks without a component, without asking
/// for a right. Nothing in the program calls it: its clean-up is `upgrade::cleanMarkTables`.
void PurgeEmptyResults();

}  // namespace grades
