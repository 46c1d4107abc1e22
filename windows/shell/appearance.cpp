#include "windows/shell/appearance.h"

#include "rules/common/session.h"
#include "widgets/style.h"

namespace shell {
namespace {

constexpr QRgb kStyleColours[kColourStyles] = {0x24508f, 0x1f8a70, 0x5b8c2a, 0xb0781e, 0xc4572b, 0xb83a4b,
                                               0xa0408c, 0x7350b8, 0x4a5fc1, 0x2b74c4, 0x1d8fa8, 0x5a6b7b};

/// Colours lie in the file as blue, green, red.
QString fileNumber(const QColor& colour) {
  return QString::number(colour.blue() << 16 | colour.green() << 8 | colour.red());
}

int style(const QString& number) { return std::clamp(number.toInt(), 1, kColourStyles); }

}  // namespace

QColor styleColour(int style) { return QColor(kStyleColours[std::clamp(style, 1, kColourStyles) - 1]); }

Appearance readAppearance(const QString& account) {
  const auto read = [&](const char* key, const char* preset) {
    return iniFile().read("Options", account + key, preset);
  };
  return {.standard = read("matdinh", "0") == "0",
          .windowStyle = style(read("skinColorX", "10")),
          .menuStyle = style(read("menuX", "10")),
          .background = read("logoResX", ""),
          .header = read("header", "")};
}

void writeAppearance(const QString& account, const Appearance& appearance) {
  const auto write = [&](const char* key, const QString& value) {
    iniFile().write("Options", account + key, value);
  };
  const QColor colour = styleColour(appearance.windowStyle);
  write("matdinh", appearance.standard ? "0" : "1");
  write("skinColorX", QString::number(appearance.windowStyle));
  write("skinstartX", fileNumber(ui::blend(colour, Qt::white, 0.1)));
  write("skinendX", fileNumber(ui::blend(colour, Qt::white, 0.3)));
  write("menuX", QString::number(appearance.menuStyle));
  write("logoResX", appearance.background);
  write("header", appearance.header);
}

void applyAppearance(const Appearance& appearance) {
  ui::applyStyle(appearance.standard ? QColor() : styleColour(appearance.windowStyle));
}

}  // namespace shell
