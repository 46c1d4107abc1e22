#pragma once
#include <QList>
#include <QString>

/// Takes applications of the admissions site over into an applicant group, with its questions.
void ChuyenHoSoWeb(QList<qint64> applications, const QString& group);
