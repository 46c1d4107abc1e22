#pragma once
#include "rules/grades/standing/classification.h"

// Regulation 22 (`RegulationNumber::Decision22`): a course unit counts with the best unit of its substitution
// group, exam and continuous assessment have pass marks of their own, and retakes lower the classification.

namespace grades {

/// The course unit that counts for a planned one.
struct CountingUnit {
  QString code;
  double credits = 0;
  bool aside = false;      ///< its set-aside first attempt is the best
  bool restudied = false;  ///< a set-aside first attempt exists beside it
};
/// Gives the unit, though its name speaks of the mark.
CountingUnit GetDiemMon22(const StudentMarks& student, const Course& planned);

/// Results of a period. What has no other unit is a number of credits.
struct TongHop22 {
  double SoTC = 0;             ///< all that count
  double SoNoThi = 0;          ///< first sitting below 5, or re-studied
  bool TruotDieuKien = false;  ///< a conditional unit is not passed
  double ThiLai = 0;           ///< to retake
  int HocLai = 0;              ///< number of re-studied units
  QString DSThiLai;            ///< the units to retake
  double NoTL = 0;             ///< not accumulated
  double TCTichLuy = 0;        ///< accumulated
  double DiemTichLuy = 0;      ///< sum of credits x final mark over the accumulated
  int SoTBHS = 0;              ///< number of units whose continuous assessment is below its pass mark
  double SoNo1 = 0;            ///< first average below 5
  double DiemLan1 = 0;         ///< sum of credits x first average
  double SoNo = 0;             ///< not passed
  double DiemCuoi = 0;         ///< sum of credits x final mark

  // Averages to one decimal, 0 without credits.
  double firstAverage() const { return average(DiemLan1, SoTC); }
  double finalAverage() const { return average(DiemCuoi, SoTC); }
  double accumulatedAverage() const { return average(DiemTichLuy, TCTichLuy); }
  double retakeRatio() const { return SoTC > 0 ? ThiLai / SoTC : 0; }

 private:
  static double average(double sum, double credits);
};

TongHop22 TinhDiemTBToanKhoa22(const StudentMarks& student, Period period = Period::all());
/// What was accumulated from the first term on: refills that part of a period's summary.
void TinhDiemTBHocKy22(const StudentMarks& student, TongHop22& summary, Period upTo);

/// The classification of an average, though its name speaks of retakes. For graduation nothing may be left to
/// accumulate, and repeated graduation exams cap the rank.
Classification KiemTraThiLaiTN(const StudentMarks& student, double average, double retakeRatio,
                               int disciplineLevel, bool graduation = false, double notAccumulated = 0);

/// Whether a student goes on studying, in words.
QString XetHocTiep22(const GradeOptions& options, double average, double accumulatedAverage,
                     double notAccumulated, int disciplineLevel);

}  // namespace grades
