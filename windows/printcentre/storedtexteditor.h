#pragma once
#include <QWidget>
#include <functional>

#include "rules/printcentre/storedtexts.h"

class QCheckBox;
class QLineEdit;
class QPlainTextEdit;
namespace ui {
class ComboList;
}

namespace printcentre {

/// Chooses one of the school's stored texts and, once unfolded, edits it.
class StoredTextEditor : public QWidget {
 public:
  /// Runs what a button does, by the button's caption, and shows a failure.
  using Runner = std::function<void(const QString& caption, const std::function<void()>& action)>;
  explicit StoredTextEditor(Runner run);

  /// Reads the list anew, and the chosen text unless it is being edited. At first it is the one that was
  /// chosen `before`.
  void load(qint64 before);
  qint64 chosen() const { return shown_.id; }
  /// Asks whether to save the chosen text's changes. False when they stay.
  bool mayLeave();
  /// Its number, after the same question; 0 while it is new.
  std::optional<qint64> textToPrint();

 private:
  QWidget* makeEditor();
  void showText(const StoredText& text);
  StoredText entered() const;
  void open(qint64 id);
  void save();

  const Runner run_;
  StoredText shown_;
  ui::ComboList* list_;
  QList<QLineEdit*> lines_;
  QPlainTextEdit* body_;
  QCheckBox* bold_;
};

}  // namespace printcentre
