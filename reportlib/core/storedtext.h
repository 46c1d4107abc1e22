#pragma once
#include <QString>

/// The words of a text that the database holds with its letters' styles (RTF or HTML); a plain text stays as
/// it is.
QString plainText(const QString& stored);
