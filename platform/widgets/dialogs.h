#pragma once
#include <QColor>
#include <QFont>
#include <QString>
#include <optional>

class QWidget;

namespace ui {

/// Everything the program asks the user in a box of its own. Windows reach it through `dialogs()`; tests put
/// one there that answers by itself, so no test ever waits for a click.
class Dialogs {
 public:
  virtual ~Dialogs() = default;
  virtual void error(const QString& title, const QString& text) = 0;
  virtual void information(const QString& title, const QString& text) = 0;
  virtual bool question(const QString& title, const QString& text) = 0;
  /// A question whose "yes" removes or replaces something, so that Return says no.
  virtual bool loss(const QString& title, const QString& text) { return question(title, text); }
  /// A question whose "no" loses something. Nothing when the user cancelled, as Escape does and the box's
  /// cross.
  virtual std::optional<bool> decision(const QString& title, const QString& text) {
    return question(title, text);
  }
  /// The same where Return has to say no.
  virtual std::optional<bool> lossOrCancel(const QString& title, const QString& text) {
    return decision(title, text);
  }
  /// Nothing when the user cancelled.
  virtual std::optional<QString> input(const QString& title, const QString& prompt,
                                       const QString& preset) = 0;
  /// Without a folder both begin where the last file was.
  virtual QString openFile(const QString& title, const QString& filter, const QString& folder) = 0;
  virtual QString saveFile(const QString& title, const QString& filter, const QString& preset) = 0;
  virtual QString chooseFolder(const QString& title, const QString& folder) = 0;
  virtual std::optional<QFont> chooseFont(const QFont& preset) = 0;
  virtual std::optional<QColor> chooseColour(const QColor& preset) = 0;
  /// Shows a modal window; true when it was accepted.
  virtual bool run(class QDialog& dialog) = 0;
};

/// Makes a window that is about to be shown no larger than the screen has room for, with its frame.
void fitToScreen(QWidget& window);

Dialogs& dialogs();
/// Puts others in place, or the real ones back with nullptr.
void setDialogs(Dialogs* other);

}  // namespace ui
