#pragma once
#include <QString>
#include <optional>

/// The first picture file at a path without extension: .gif, .jpg, .bmp or .png in small or capital letters;
/// empty when there is none.
QString TimFileAnh(const QString& path);

/// Gives a picture another ending, by which nobody finds it; what was set aside before stays too. Its new path,
/// or none when that failed.
std::optional<QString> setPictureAside(const QString& file);
