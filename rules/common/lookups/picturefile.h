#pragma once
#include <QString>

/// The first picture file at a path without extension: .gif, .jpg, .bmp or .png in small or capital letters;
/// empty when there is none.
QString TimFileAnh(const QString& path);

/// Gives a picture another ending, by which nobody finds it; what was set aside before stays too.
bool setPictureAside(const QString& file);
