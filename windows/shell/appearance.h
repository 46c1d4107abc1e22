#pragma once
#include <QColor>
#include <QString>

namespace shell {

inline constexpr int kColourStyles = 12;
/// The colour behind a style's number, from 1.
QColor styleColour(int style);

/// How the program looks for a user at this workstation.
struct Appearance {
  bool standard = true;  ///< the colours below don't count
  int windowStyle = 10;
  int menuStyle = 10;
  QString background;  ///< picture behind the windows
  QString header;      ///< picture of the header
};
Appearance readAppearance(const QString& account);
void writeAppearance(const QString& account, const Appearance& appearance);
/// Gives the open windows the colours.
void applyAppearance(const Appearance& appearance);

}  // namespace shell
