#pragma once

class QLineEdit;
class QPlainTextEdit;

namespace ui {

/// Cuts what is typed or pasted beyond the end of what can be kept, and says so.
void limitLength(QLineEdit& box, int longest);
void limitLength(QPlainTextEdit& box, int longest);

}  // namespace ui
