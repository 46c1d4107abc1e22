#pragma once
#include <QHash>
#include <QStringList>

// What the windows that enter marks need to know beside the marks.

namespace grades {

/// Mark components of the course units for a class: those of the unit's grading formula, then the test
/// columns that the class added. A unit without a formula has none. Nothing in the program calls it:
/// `UnitSheet::columns` tells them, and of training plans `plans::markColumnsOf`.
QHash<QString, QStringList> GetCongThucDiem(const QString& classCode, const QStringList& units);

/// Term in which a class takes a course unit; 0 when its plan has none.
int GetHocKyHocPhan(const QString& unit, const QString& classCode);

/// Two-digit cohort of the first class still studying at a level and mode ("31", "_" for any); empty when
/// there is none.
QString GetKhoaDauDangHoc(const QString& levelAndMode);

/// May the member of staff enter marks of a class whose graduation marks are locked? The administrator always
/// may.
bool CoQuyenNhapDiemTN(const QString& staff, const QString& classCode);

}  // namespace grades
