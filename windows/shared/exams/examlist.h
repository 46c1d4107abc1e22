#pragma once
#include <QSet>
#include <QStringList>

class QWidget;
namespace grid {
class Grid;
}

// How any window with a list of students has the list of their exam made.

struct ExamListRequest {
  QStringList students;
  QString classCode;
  QString unit;       ///< course unit, or the study group that sits it
  QString column;     ///< mark column that the exam fills
  QString common;     ///< comma list of the other classes of a common exam
  QString rightsKey;  ///< "ql_lap" for numbers and rooms, "ql_taophach" for anonymisation codes, or empty
};
/// Opens "Lập danh sách thi" above the main window that `caller` stands in, in place of an open one. Throws a
/// `Refusal` without students.
void openExamList(const ExamListRequest& request, QWidget& caller);

/// The same for the students that a grid shows, but those `leftOut`, and the mark column that its cursor
/// stands in. A student's code is the one behind column 2, else the row's key.
void LapDanhSachThi(grid::Grid& grid, const QString& unit, const QString& classCode,
                    const QString& common = {}, const QString& rightsKey = {},
                    const QSet<QString>& leftOut = {});

/// Sorts by the column "hoten" as class lists are: by given name, then by the rest.
void SapXepHoTen(grid::Grid& grid);
