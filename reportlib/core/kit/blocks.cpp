#include "reportlib/core/kit/blocks.h"

#include "report/growth.h"
#include "report/report.h"
#include "report/textfit.h"
#include "reportlib/core/lines.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"

using namespace report;

namespace kit {
namespace {

constexpr int kLine = 315;
constexpr int kColon = 180;  // room of a colon and the blanks after it

QString withoutColon(const QString& caption) {
  const QString text = caption.trimmed();
  return text.endsWith(u':') ? text.chopped(1) : text;
}

/// Texts that begin on one line of a block, which gets as high as the highest of them.
class TextLine {
 public:
  explicit TextLine(Block& block) : block_(block), top_(block.height) { block.height += kLine; }

  void add(const QString& text, int left, int right, const Font& font) {
    if (text.isEmpty()) return;
    Control control{
        .left = left, .top = top_, .width = right - left, .height = kLine - 30, .text = text, .font = font};
    block_.height = std::max(block_.height, top_ + makeRoom(control) + 30);
    block_.add(std::move(control));
  }

 private:
  Block& block_;
  const int top_;
};

}  // namespace

Stationery::Stationery()
    : settings(LoadReportSettings()), letterhead(settings), onWhite(printOption("inmau") == "1") {
  const QString path = GetSettingDbIni("Option", "NenTruong", {}, Scope::User);
  hasBackground = !path.isEmpty();
  background = loadPicture(path);
  if (!settings.LogoTruong.isEmpty()) colourHead();
}

int printLength(const QString& key, int preset) {
  constexpr double kLongest = 8000;  // half a sheet
  bool isNumber = false;
  const double twips = GetSettingDbIni("IN", key, QString::number(preset), Scope::User).toDouble(&isNumber);
  return isNumber ? int(std::clamp(twips, 0.0, kLongest)) : preset;
}

QString printOption(const QString& key, const QString& preset) {
  return GetSettingDbIni("Options", key, preset, Scope::User).trimmed();
}

void addText(Block& block, const QString& text, Control look, int gap) {
  if (text.trimmed().isEmpty()) return;
  look.text = text;
  look.top = block.height;
  look.height = neededHeight(look);
  block.height += look.height + gap;
  block.add(std::move(look));
}

void addHeading(Block& block, const Stationery& stationery, const QString& title, int width, int titleTop,
                double titleSize) {
  block.height = std::max(addLetterhead(block, stationery.letterhead, width) + 90, titleTop);
  addText(block, onLines(title),
          {.width = width,
           .font = {.size = titleSize, .bold = true},
           .align = Align::Centre,
           .colour = stationery.titleColour()},
          30);
}

void addParticulars(Block& block, const Particulars& lines, const QList<Tabs>& columns, Colon colon,
                    int width, double size) {
  const Font plain{.size = size};
  const auto captionOf = [&](const Particular& one) {
    return colon == Colon::AfterCaption ? one.caption + u':' : one.caption;
  };
  const auto valueAfter = [&](const Particular& one, Tabs tabs) {
    return std::max(tabs.value, tabs.caption + int(Typeface::of(plain).width(captionOf(one))) + 90);
  };
  // A caption that is a little too long moves the values of its whole column, a much longer one only its own.
  constexpr int kLittle = 250;
  QList<Tabs> tabs = columns;
  for (const QList<Particular>& particulars : lines)
    for (qsizetype i = 0; i < std::min(particulars.size(), columns.size()); ++i)
      if (const int value = valueAfter(particulars[i], tabs[i]); value <= columns[i].value + kLittle)
        tabs[i].value = value;

  for (const QList<Particular>& particulars : lines) {
    TextLine line(block);
    int right = width;
    for (qsizetype i = std::min(particulars.size(), tabs.size()) - 1; i >= 0; --i) {
      const Particular& one = particulars[i];
      if (one.caption.isEmpty()) continue;
      const int left = tabs[i].caption;
      int value = valueAfter(one, tabs[i]);
      line.add(captionOf(one), left, value, plain);
      if (colon == Colon::BeforeValue) {
        line.add(":", value, value + kColon, plain);
        value += kColon;
      }
      line.add(one.value, value, right, {.size = one.size > 0 ? one.size : size, .bold = one.bold});
      right = left - 60;
    }
  }
}

void addSummary(Block& block, const Summary& lines, Tabs first, Tabs second, int width) {
  constexpr Font kPlain{}, kBold{.bold = true}, kHeading{.size = 11.5, .bold = true},
      kNote{.size = 10, .italic = true};
  constexpr int kIndent = 200;
  for (const SummaryLine& one : lines) {
    if (one.caption.isEmpty() && one.secondCaption.isEmpty()) continue;
    if (one.look >= SummaryLine::Title) {
      Control look{.left = first.caption, .width = width - first.caption};
      if (one.look == SummaryLine::Title) look = {.width = width, .font = kHeading, .align = Align::Centre};
      if (one.look == SummaryLine::Note) look = {.left = kIndent, .width = width - kIndent, .font = kNote};
      addText(block, one.caption, look, 60);
      continue;
    }
    TextLine line(block);
    if (one.look == SummaryLine::Heading) {
      const int end = std::min(width, kIndent + int(Typeface::of(kHeading).width(one.caption)) + kColon);
      line.add(one.caption, kIndent, end, kHeading);
      line.add(one.value, end, width, kPlain);
      continue;
    }
    const auto addFigure = [&](const QString& caption, const QString& value, Tabs tabs, int right) {
      if (caption.isEmpty()) return;
      line.add(withoutColon(caption), tabs.caption, tabs.value - kColon, kPlain);
      line.add(":", tabs.value - kColon, tabs.value, kPlain);
      line.add(value, tabs.value, right, kBold);
    };
    addFigure(one.caption, one.value,
              one.look == SummaryLine::Wide ? Tabs{first.caption, second.value} : first,
              one.secondCaption.isEmpty() ? width : second.caption - 60);
    addFigure(one.secondCaption, one.secondValue, second, width);
  }
}

Signers::Signers() {
  const QString preparer = "NguoiLap1" + gMaHs;  // who prints it, not who has printed before
  const StoredSettings stored({"NguoiLap", preparer, "NguoiKy", "NguoiKyThay", "NguoiKy1"});
  NguoiLap = stored.value("NguoiLap", "Người lập");
  NguoiLap1 = stored.value(preparer);
  NguoiKy = stored.value("NguoiKy", "HIỆU TRƯỞNG");
  NguoiKyThay = stored.value("NguoiKyThay", "KT.HIỆU TRƯỞNG");
  NguoiKy1 = stored.value("NguoiKy1");
}

void addSignatures(Block& block, const Signers& signers, int width, int namesAt) {
  constexpr int kLeastRoom = 700, kPictureWidth = 3465, kPictureHeight = 1300;
  const Control text{.font = {.size = 11.5, .bold = true}, .align = Align::Centre};
  const int half = width / 2, top = block.height;
  int names = top + namesAt;
  const auto addTitles = [&](int left, const QStringList& titles, const QImage& picture) {
    Lines lines(block, left, half, top);
    for (const QString& title : titles) lines.addAll(text, title, 30);
    if (!picture.isNull()) {
      const int room = std::min(half, kPictureWidth);
      block.add({.kind = Kind::Picture,
                 .left = left + (half - room) / 2,
                 .top = lines.top,
                 .width = room,
                 .height = kPictureHeight,
                 .picture = picture});
    }
    names = std::max(names, lines.top + (picture.isNull() ? kLeastRoom : kPictureHeight));
  };
  addTitles(0, {signers.NguoiLap}, signers.preparerPicture);
  addTitles(half, {signers.NguoiKy, signers.NguoiKyThay}, signers.signerPicture);
  block.height = names;
  Lines(block, 0, half, names).addAll(text, signers.NguoiLap1);
  Lines(block, half, half, names).addAll(text, signers.NguoiKy1);
}

}  // namespace kit
