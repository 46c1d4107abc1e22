#pragma once
#include <QDate>
#include <QHash>

// The lesson log lays the planned lessons of a course unit for a class beside those of the timetable: the
// first beside the first, the second beside the second, whatever their dates and teachers. A class that is
// split has one at a time.

namespace timetable {

/// One planned lesson with its timetabled one, or one of them alone.
struct BaiGiangRec {
  // As planned.
  QString TieuDe, NoiDung;
  QDate NgayKeHoach;
  QString LoaiBaiGiang;  ///< category "TI"
  QString Thietbi;
  QString MaGVKeHoach;
  double SotietLT = 0, SotietTH = 0, SotietKT = 0;
  int SoTiet = 0;  ///< their sum, halves rounded to the even number

  // As timetabled.
  int ViTri = 0;  ///< the entry's number from 1; 0 when it has no timetabled lesson
  qint64 IDLich = 0;
  QDate NgayHoc;
  int SoGio = 0;
  int Ca = 0;  ///< 1 morning, 2 afternoon, 3 evening
  QString MaGV;
  bool IsLichThi = false;
  bool DiemDanh = false;  ///< attendance was taken
};
using LessonLog = QList<BaiGiangRec>;

/// As many entries as there are planned or timetabled lessons, whichever is more.
LessonLog LoadBaiGiang(const QString& unit, const QString& classCode);
/// The logs of all units of a class, by unit, for the price of one.
QHash<QString, LessonLog> lessonLogsOf(const QString& classCode);
/// Those of all classes whose codes begin so, by the class's code followed by the unit's.
QHash<QString, LessonLog> lessonLogsUnder(const QString& prefix);

/// The first entry that was timetabled on a day; an empty one (`ViTri` 0) when there is none.
BaiGiangRec FindBaiGiangNgay(QDate day, const LessonLog& log);

}  // namespace timetable
