#include "widgets/progress.h"

#include <QPointer>
#include <QProgressBar>

namespace ui {
namespace {

constexpr qint64 kQuiet = 150;  ///< milliseconds that an action may last before a bar appears
constexpr qint64 kPause = 40;   ///< milliseconds between two pictures

QPointer<QWidget> host;
QPointer<QProgressBar> bar;
QElapsedTimer started, drawn;
Progress* innermost = nullptr;

}  // namespace

Progress::Progress(qint64 maximum, const QString& caption)
    : maximum_(std::max<qint64>(maximum, 1)), caption_(caption), outer_(std::exchange(innermost, this)) {
  if (!outer_) started.start();
}

Progress::~Progress() {
  innermost = outer_;
  if (outer_) return;
  drawn.invalidate();
  if (bar) bar->hide();
}

void Progress::step(const QString& caption) {
  if (!caption.isEmpty()) caption_ = caption;
  step(1);
}

void Progress::step(qint64 count) {
  value_ += count;
  if (!host || started.elapsed() < kQuiet || (drawn.isValid() && drawn.elapsed() < kPause)) return;
  drawn.start();

  // An action within another fills its share of one step, so the bar never runs backwards.
  double done = 0;
  QString caption;
  for (const Progress* action = innermost; action; action = action->outer_) {
    done = std::min(1.0, (double(action->value_) + done) / double(action->maximum_));
    if (caption.isEmpty()) caption = action->caption_;
  }
  if (!bar) bar = new QProgressBar(host);
  bar->setGeometry(host->rect());
  bar->setRange(0, 1000);
  bar->setValue(int(done * 1000));
  bar->setFormat(caption.isEmpty() ? "%p%" : caption + "  %p%");
  bar->show();
  // Drawn at once without an event loop: nothing else of the program may happen within an action.
  bar->repaint();
}

void Progress::setHost(QWidget* widget) {
  delete bar;
  host = widget;
}

}  // namespace ui
