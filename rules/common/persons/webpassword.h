#pragma once
#include <QStringList>

/// The form in which the school's web portal reads a student's or teacher's web password. It hides nothing
/// from anybody who knows it: never use it for another password.
QString ScramblePass(const QString& password);

/// The school's secret setting that windows propose as students' new web password.
inline constexpr char kWebPasswordSetting[] = "matkhauwebSV";
QString proposedWebPassword();
/// Gives students a web password.
void DatMatKhauWebSV(const QStringList& students, const QString& password);
