#pragma once
#include "report/page.h"

namespace report {

/// Turns the controls of sections into what stands on the pages of one run.
class Drawing {
 public:
  using Page = Document::Page;

  Drawing() : palette_(std::make_shared<Palette>()) {}
  std::shared_ptr<const Palette> palette() const { return palette_; }

  /// The visible controls of a section, counted from its corner.
  Page draw(const Section& section);

 private:
  void drawText(Page& strip, const Control& control, const QRect& place);
  void drawRectangle(Page& strip, const Control& control, const QRect& place);
  void drawPicture(Page& strip, const Control& control, const QRect& place);
  void drawCode(Page& strip, const Control& control, const QRect& place);
  void drawLine(Page& strip, const Control& control, const QRect& place);
  quint32 style(const Control& control, const Font& font);

  std::shared_ptr<Palette> palette_;
  QHash<Style, quint32> styles_;
  QHash<QString, quint32> pictures_, codes_;
};

}  // namespace report
