#include "report/growth.h"

#include "report/textfit.h"

namespace report {

namespace {

constexpr int kTextMargin = 40;  // at the sides; above and below it is half of that

bool isText(const Control& control) { return control.kind == Kind::Label || control.kind == Kind::Field; }

bool showsSomething(const Control& control) {
  return !isText(control) || !control.text.isEmpty() || control.back.isValid() ||
         !(control.borders == Borders{});
}

}  // namespace

int neededHeight(const Control& control) {
  const QString text = printable(control.text);
  if (text.trimmed().isEmpty()) return 0;
  const bool upright = control.rotation % 180 != 0;
  const int margins = 2 * textMargin(control);
  const FittedText fitted = breakLines(text, control.font, control.width - margins, control.wrap && !upright);
  if (!upright) return fitted.height() + margins / 2;
  double longest = 0;
  for (const FittedLine& line : fitted.lines) longest = std::max(longest, line.width);
  return int(longest) + margins + 1;
}

int textMargin(const Control& control) { return control.borders == Borders{} ? 0 : kTextMargin; }

Growth::Growth(Section& section) : section_(section), height_(section.height) {
  const auto& controls = section.controls();
  const bool grows = std::any_of(controls.begin(), controls.end(),
                                 [](const auto& control) { return control->canGrow && control->visible; });
  if (grows || section.canShrink) {
    const int lowest = growHeld({});
    section.height = section.canShrink ? lowest : std::max(section.height, lowest);
  }
  for (const auto& control : controls) {
    if (!control->fullHeight) continue;
    const Control* frame = section.find(control->frame);
    set(*control, control->top, (frame ? frame->height : section.height) - control->top);
  }
}

Growth::~Growth() {
  section_.height = height_;
  for (auto it = designed_.rbegin(); it != designed_.rend(); ++it) {
    it->control->top = it->top;
    it->control->height = it->height;
  }
}

void Growth::set(Control& control, int top, int height) {
  if (control.top == top && control.height == height) return;
  designed_.push_back({&control, control.top, control.height});
  control.top = top;
  control.height = height;
}

/// Returns the foot of the lowest control in the frame; full-height ones don't count, as they follow it.
int Growth::growHeld(const QString& frame) {
  std::vector<Control*> held;
  for (const auto& control : section_.controls())
    if (control->visible && control->frame.compare(frame, Qt::CaseInsensitive) == 0)
      held.push_back(control.get());
  std::stable_sort(held.begin(), held.end(), [](const auto* a, const auto* b) { return a->top < b->top; });

  struct Grown {
    int oldFoot, by;
  };
  std::vector<Grown> grown;
  int lowest = 0;
  for (Control* control : held) {
    const int oldFoot = control->top + control->height;
    int pushed = 0;
    for (const Grown& other : grown)
      if (other.oldFoot <= control->top) pushed = std::max(pushed, other.by);
    int height = control->height;
    if (control->kind == Kind::Frame && !control->name.isEmpty()) {
      const int needed = growHeld(control->name);
      if (control->canGrow) height = std::max(height, needed);
    } else if (control->canGrow && isText(*control)) {
      height = std::max(height, neededHeight(*control));
    }
    set(*control, control->top + pushed, height);
    const int foot = control->top + control->height;
    if (foot > oldFoot) grown.push_back({oldFoot, foot - oldFoot});
    if (showsSomething(*control))
      lowest = std::max(lowest, control->fullHeight && !control->canGrow ? control->top : foot);
  }
  return lowest;
}

}  // namespace report
