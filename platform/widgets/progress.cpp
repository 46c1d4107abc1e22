#include "widgets/progress.h"

#include <QGuiApplication>
#include <QPointer>
#include <QProgressBar>
#include <QTimer>

namespace ui {
namespace {

constexpr qint64 kQuiet = 150;     ///< milliseconds that an action may last before a bar appears
constexpr qint64 kPause = 40;      ///< milliseconds between two pictures
constexpr double kHalfWay = 1500;  ///< milliseconds after which the bar of uncounted work is half full

QPointer<QWidget> host;
QPointer<QProgressBar> bar;
QElapsedTimer started, drawn;
bool cursorIsOurs = false;
Progress* innermost = nullptr;

void hideBar() {
  drawn.invalidate();
  if (bar) bar->hide();
}

/// Work lasts until the next turn of an event loop, also that of a box that asks something on the way.
void beginWork() {
  if (started.isValid()) return;
  started.start();
  QTimer::singleShot(0, [] {
    started.invalidate();
    hideBar();
    if (std::exchange(cursorIsOurs, false)) QGuiApplication::restoreOverrideCursor();
  });
}

void draw(double done, const QString& text) {
  if (!bar) bar = new QProgressBar(host);
  bar->setGeometry(host->rect());
  bar->setRange(0, 1000);
  bar->setValue(int(done * 1000));
  bar->setFormat(text);
  bar->show();
  // Drawn at once without an event loop: nothing else of the program may happen within an action.
  bar->repaint();
}

}  // namespace

void showWaiting() {
  beginWork();
  if (QGuiApplication::overrideCursor()) return;
  QGuiApplication::setOverrideCursor(Qt::WaitCursor);
  cursorIsOurs = true;
}

void stillWorking() {
  if (!host) return;
  beginWork();
  if (started.elapsed() < kQuiet || (drawn.isValid() && drawn.elapsed() < kPause)) return;
  drawn.start();
  showWaiting();
  if (!innermost) {
    const double lasted = double(started.elapsed());
    return draw(lasted / (lasted + kHalfWay), "Đang xử lý...");
  }

  // An action within another fills its share of one step, so the bar never runs backwards.
  double done = 0;
  QString caption;
  for (const Progress* action = innermost; action; action = action->outer_) {
    done = std::min(1.0, (double(action->value_) + done) / double(action->maximum_));
    if (caption.isEmpty()) caption = action->caption_;
  }
  draw(done, caption.isEmpty() ? "%p%" : caption + "  %p%");
}

Progress::Progress(qint64 maximum, const QString& caption)
    : maximum_(std::max<qint64>(maximum, 1)), caption_(caption), outer_(std::exchange(innermost, this)) {
  if (host) beginWork();
}

Progress::~Progress() {
  innermost = outer_;
  if (!outer_) hideBar();
}

void Progress::step(const QString& caption) {
  if (!caption.isEmpty()) caption_ = caption;
  step(1);
}

void Progress::step(qint64 count) {
  value_ += count;
  stillWorking();
}

void Progress::setHost(QWidget* widget) {
  delete bar;
  host = widget;
}

}  // namespace ui
