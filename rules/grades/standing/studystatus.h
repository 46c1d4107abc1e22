#pragma once
#include "rules/grades/standing/classification.h"
#include "rules/grades/standing/conduct.h"

// What a school year's results mean for a student: continue, stop or leave; a title; admission to an exam.
// A title is one of the ranks from `Good` on.

namespace grades {

/// Whether a student goes on studying after a school year, by his own regulation. Empty while the year isn't
/// over and where no unit of it counts for him, as are the rules that it chooses among. A year average of 0
/// is computed.
QString statusAfterYear(const StudentMarks& student, int year, double yearAverage = 0);
/// Of universities and colleges: by the year's and the cumulative average.
QString XetHocTiep(const StudentMarks& student, int year);
/// With conduct and discipline; under the vocational rules of 2017 discipline and failed credits don't count.
QString XetTinhTrangHocTap(const StudentMarks& student, int year, double yearAverage = 0);
/// The same from given figures. Without a conduct mark conduct doesn't count. Nothing in the program calls
/// it: windows and papers ask `statusAfterYear`.
QString GetTinhTrangHocTap(double average, double failedCredits, std::optional<double> conduct,
                           int disciplineLevel);

/// Title that a classification and a conduct mark earn, or `NoTitle`.
Rank titleFor(Rank classification, double conduct);
/// The same, but no title with an average below 7 or when any of the remarks (failures, discipline) isn't
/// empty.
Rank XetDanhHieu(double average, double conduct, const QStringList& remarks, Rank classification);
/// Title of a school year: nothing may have failed, not even in a first study, and no discipline count.
/// `Denied` for none. Nothing in the program calls it: titles are those of the transcripts.
Rank XetDanhHieuNam(const StudentMarks& student, int year, Rank classification);
/// Title of a term or a school year by its own classification, or `NoTitle`. Both averages of the period must
/// be good enough, `average` for a title and `further` for a pass; discipline and failures cost it. Nothing
/// in the program calls it: transcripts have their titles from `FillMucHocBong` (scholarship.h).
Rank XetDanhHieuKy(const StudentMarks& student, Period period, double average, double further, double conduct,
                   bool failed);

/// Whether a student may sit the graduation exam, in words.
QString TextDuDieuKienDuThi(double average, double failures);
/// "Đạt" or "Không đạt". Nothing in the program calls it: transcripts word their own results.
QString TextDat(double average, double failures);

// Nothing in the program calls these two: what transcripts stored is read with `StoredResults`.

/// Awards by student as the stored results tell them: "Giỏi (Năm: 2); Khá (HK: 5)", "Không" without any. A
/// year limits them to that school year's.
QHash<QString, QString> GetKhenThuong(const QStringList& students, int year = 0);
/// Those with an award registered in the two calendar years of a school year.
QSet<QString> CoKhenThuongNam(const QStringList& students, int year);

}  // namespace grades
