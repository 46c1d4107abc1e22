#pragma once
#include <QString>

/// The first picture file at a path without extension: .gif, .jpg, .bmp or .png in small or capital letters;
/// empty when there is none.
QString TimFileAnh(const QString& path);
