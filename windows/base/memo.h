#pragma once
#include <QDialog>
#include <optional>

class QPlainTextEdit;

/// Edits a longer note, such as a cell of a list.
class udeMemo : public QDialog {
  Q_OBJECT
 public:
  explicit udeMemo(const QString& text, QWidget* parent = nullptr);
  /// The edited text, without blank lines at its end.
  QString text() const;
  /// Opens a line at the end for a remark of today by the current user.
  void addSignedLine();

 private:
  QPlainTextEdit* editor_;
};

/// The edited text, which may be empty; nothing when the user cancelled.
std::optional<QString> editMemo(const QString& text, QWidget* parent = nullptr);
