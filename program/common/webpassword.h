#pragma once
#include <QString>

/// The form in which the school's web portal reads a student's or teacher's web password. It hides nothing
/// from anybody who knows it: never use it for another password.
QString ScramblePass(const QString& password);
