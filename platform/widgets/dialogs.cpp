#include "widgets/dialogs.h"

#include <QColorDialog>
#include <QFileDialog>
#include <QFontDialog>
#include <QHeaderView>
#include <QInputDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QScreen>
#include <QScrollArea>
#include <QStandardPaths>
#include <QStyle>
#include <QTreeView>

#include "widgets/progress.h"

namespace ui {
namespace {

QWidget* owner() { return QApplication::activeWindow(); }

/// "Danh sách (*.xlsx *.xls)" gives ".xlsx" and ".xls".
QStringList endingsOf(const QString& filters) {
  static const QRegularExpression pattern(R"(\*(\.\w+))");
  QStringList endings;
  for (const QRegularExpressionMatch& match : pattern.globalMatch(filters)) endings += match.captured(1);
  return endings;
}

/// The desktop's boxes tell "ANH.JPG" from "*.jpg", so what they look for stands behind what users see:
/// "Ảnh (*.jpg)" becomes "Ảnh (*.jpg) (*.jpg *.JPG)", of which they hide the last brackets.
QStringList withCapitals(const QString& filters) {
  QStringList result = filters.split(";;", Qt::SkipEmptyParts);
  for (QString& filter : result) {
    const QString pattern = filter.sliced(filter.lastIndexOf('(')).remove(')');
    filter += ' ' + pattern + ' ' + pattern.sliced(1).toUpper() + ')';
  }
  return result;
}

/// It offers no similar names, or its list would take the keys from the input method that composes one.
class FileBox : public QFileDialog {
 public:
  FileBox(const QString& title, const QString& folder, const QString& filters = {})
      : QFileDialog(owner(), title, folder) {
    setOption(HideNameFilterDetails);
    setNameFilters(withCapitals(filters));
    setSupportedSchemes({"file"});  // KDE offers places that only its own programs can reach
    for (QLineEdit* name : findChildren<QLineEdit*>()) name->setCompleter(nullptr);
    // The names have the room that is left beside sizes and dates.
    for (const auto* files : findChildren<QTreeView*>()) {
      files->header()->setStretchLastSection(false);
      files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
      files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    }
  }
};

/// The file that a closed box names; one typed without its ending gets that of the chosen kind.
QString fileToSave(const QFileDialog& box) {
  const QString path = box.selectedFiles().value(0);
  const auto isEnding = [&](const QString& ending) { return path.endsWith(ending, Qt::CaseInsensitive); };
  // The year in "Danh sách 20.11.2025" is none.
  const QStringList chosen = endingsOf(box.selectedNameFilter()),
                    all = endingsOf(box.nameFilters().join(' '));
  return chosen.isEmpty() || std::ranges::any_of(all, isEnding) ? path : path + chosen.first();
}

/// A box that opens under somebody's hands: it takes no key before he has looked up, and none that a text is
/// made of, nor the Enter or the blank behind it.
class MessageBox : public QMessageBox {
 public:
  using QMessageBox::QMessageBox;

  int exec() override {
    quiet_.start();
    qApp->installEventFilter(this);
    return QMessageBox::exec();
  }

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override {
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease ||
                       event->type() == QEvent::ShortcutOverride || event->type() == QEvent::Shortcut;
    if (!isKey || !watched->isWidgetType() || static_cast<QWidget*>(watched)->window() != this)
      return QMessageBox::eventFilter(watched, event);
    const bool early = !quiet_.hasExpired(kQuiet);
    if (event->type() != QEvent::KeyPress) return early;
    const auto& key = *static_cast<QKeyEvent*>(event);
    const bool ofText = isOfText(key), endsText = types_ && isAnswer(key);
    if (early || ofText || endsText) quiet_.start();
    if (ofText || endsText) types_ = ofText;
    return early || endsText;
  }

  /// A text that names hundreds of people scrolls, or the buttons would stand below the screen.
  void showEvent(QShowEvent* event) override {
    QMessageBox::showEvent(event);
    const int tooMuch =
        height() + style()->pixelMetric(QStyle::PM_TitleBarHeight) - screen()->availableSize().height();
    auto* text = findChild<QLabel*>("qt_msgbox_label");
    if (tooMuch <= 0 || !text) return;
    const QSize room(text->width() + style()->pixelMetric(QStyle::PM_ScrollBarExtent),
                     text->height() - tooMuch);
    auto* area = new QScrollArea;
    delete layout()->replaceWidget(text, area);
    area->setWidget(text);
    area->setWidgetResizable(true);
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);  // the buttons keep the keys
    area->setFixedSize(room);
    area->show();
    QEvent resized(QEvent::LayoutRequest);
    QMessageBox::event(&resized);
  }

  void keyPressEvent(QKeyEvent* event) override {
    // The base class presses the button whose letter this is, also without Alt.
    if (event->text().isEmpty() || !event->text().front().isLetter()) QMessageBox::keyPressEvent(event);
  }

 private:
  /// Others may be an answer, of which more is to come: Alt before its letter, a blank's release, and what
  /// the buttons leave to the box.
  static bool isOfText(const QKeyEvent& key) {
    return !key.text().isEmpty() && key.text().front().isPrint() && key.key() != Qt::Key_Space;
  }

  static bool isAnswer(const QKeyEvent& key) {
    return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || key.key() == Qt::Key_Space;
  }

  bool types_ = false;                ///< the last key was a letter or digit
  static constexpr int kQuiet = 700;  ///< milliseconds
  QElapsedTimer quiet_;               ///< since it opened, or since somebody last typed on
};

/// An answer needs the arrow; the work that asked for it goes on under the waiting cursor.
class Arrow {
 public:
  Arrow() {
    while (QApplication::overrideCursor()) QApplication::restoreOverrideCursor();
  }
  ~Arrow() {
    if (wasWaiting_) showWaiting();
  }

 private:
  const bool wasWaiting_ = QApplication::overrideCursor();
};

class RealDialogs : public Dialogs {
 public:
  void error(const QString& title, const QString& text) override { box(QMessageBox::Critical, title, text); }
  void information(const QString& title, const QString& text) override {
    box(QMessageBox::Information, title, text);
  }
  bool question(const QString& title, const QString& text) override {
    return box(QMessageBox::Question, title, text, kYesNo) == QMessageBox::Yes;
  }
  bool loss(const QString& title, const QString& text) override {
    return box(QMessageBox::Question, title, text, kYesNo, QMessageBox::No) == QMessageBox::Yes;
  }
  std::optional<bool> decision(const QString& title, const QString& text) override {
    return decided(box(QMessageBox::Question, title, text, kYesNo | QMessageBox::Cancel));
  }
  std::optional<bool> lossOrCancel(const QString& title, const QString& text) override {
    return decided(box(QMessageBox::Question, title, text, kYesNo | QMessageBox::Cancel, QMessageBox::No));
  }

  std::optional<QString> input(const QString& title, const QString& prompt, const QString& preset) override {
    QInputDialog dialog(owner());
    dialog.setWindowTitle(title);
    dialog.setLabelText(prompt);
    dialog.setTextValue(preset);
    dialog.resize(50 * dialog.fontMetrics().averageCharWidth(), dialog.sizeHint().height());
    if (!run(dialog)) return {};
    return dialog.textValue();
  }

  QString openFile(const QString& title, const QString& filter, const QString& folder) override {
    FileBox box(title, folder.isEmpty() ? folder_ : folder, filter);
    box.setFileMode(QFileDialog::ExistingFile);
    return choose(box) ? remembered(box.selectedFiles().value(0)) : QString();
  }

  QString saveFile(const QString& title, const QString& filter, const QString& preset) override {
    const bool isName = !preset.contains('/') && !preset.contains('\\');
    FileBox dialog(title, isName ? folder_ : QFileInfo(preset).path(), filter);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);  // it would ask about the name without its ending
    dialog.selectFile(QFileInfo(preset).fileName());
    while (choose(dialog)) {
      const QFileInfo file(fileToSave(dialog));
      if (!file.exists() || loss(title, file.fileName() + " đã có. Có lưu đè lên không ?"))
        return remembered(file.filePath());
      // The desktop's boxes would begin in the first folder again, with the first kind.
      dialog.selectNameFilter(dialog.selectedNameFilter());
      dialog.setDirectory(file.path());
      dialog.selectFile(file.fileName());
    }
    return {};
  }

  QString chooseFolder(const QString& title, const QString& folder) override {
    FileBox box(title, folder.isEmpty() ? folder_ : folder);
    box.setFileMode(QFileDialog::Directory);
    box.setOption(QFileDialog::ShowDirsOnly);
    while (choose(box)) {
      const QUrl chosen = box.selectedUrls().value(0);
      if (chosen.isLocalFile()) return chosen.toLocalFile();
      // KDE's box for folders offers such places all the same.
      error(title, "Không ghi được vào " + chosen.toString() + "\nHãy chọn một thư mục trên máy này.");
    }
    return {};
  }

  std::optional<QFont> chooseFont(const QFont& preset) override {
    // The box knows installed fonts with their own styles only, and whole sizes.
    const QFontInfo standIn(preset);
    QFont shown = preset;
    shown.setFamily(standIn.family());
    shown.setStyleName(standIn.styleName());
    QFontDialog box(shown, owner());
    box.setWindowTitle("Chọn phông chữ");
    if (!choose(box)) return {};
    QFont font = box.selectedFont();
    if (font.family() == shown.family()) font.setFamilies(preset.families());
    if (font.styleName() == shown.styleName()) {
      font.setStyleName({});
      font.setWeight(preset.weight());
      font.setStyle(preset.style());
    }
    if (font.pointSize() == shown.pointSize()) font.setPointSizeF(preset.pointSizeF());
    return font;
  }

  std::optional<QColor> chooseColour(const QColor& preset) override {
    QColorDialog box(preset, owner());
    box.setWindowTitle("Chọn màu");
    return choose(box) ? std::optional(box.selectedColor()) : std::nullopt;
  }

  bool run(QDialog& dialog) override {
    const Arrow arrow;
    fitToScreen(dialog);
    return dialog.exec() == QDialog::Accepted;
  }

 private:
  /// As `run`, for boxes that are the desktop's where it has some. exec() would wait in a loop of theirs,
  /// which deletes what is still at work, such as the menu that the command was chosen from.
  static bool choose(QDialog& box) {
    const Arrow arrow;
    fitToScreen(box);
    QEventLoop answer;
    QObject::connect(&box, &QDialog::finished, &answer, &QEventLoop::exit);
    box.setWindowModality(Qt::ApplicationModal);
    box.show();
    return answer.exec(QEventLoop::DialogExec) == QDialog::Accepted;
  }

  QString remembered(const QString& path) {
    if (!path.isEmpty()) folder_ = QFileInfo(path).path();
    return path;
  }

  static constexpr QMessageBox::StandardButtons kYesNo = QMessageBox::Yes | QMessageBox::No;

  static int box(QMessageBox::Icon icon, const QString& title, const QString& text,
                 QMessageBox::StandardButtons buttons = QMessageBox::Ok,
                 QMessageBox::StandardButton preset = QMessageBox::NoButton) {
    const Arrow arrow;
    MessageBox box(icon, title, text, buttons, owner());
    box.setDefaultButton(preset);
    box.setTextFormat(Qt::PlainText);  // a message may quote what somebody typed
    box.setTextInteractionFlags(Qt::TextSelectableByMouse);
    return box.exec();
  }

  static std::optional<bool> decided(int answer) {
    return answer == QMessageBox::Cancel ? std::nullopt : std::optional(answer == QMessageBox::Yes);
  }

  /// Where the next file is looked for: the user's papers, then beside the last one.
  QString folder_ = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
};

Dialogs* others = nullptr;

}  // namespace

void fitToScreen(QWidget& window) {
  if (!window.testAttribute(Qt::WA_Resized)) window.adjustSize();
  const QSize frame(0, window.style()->pixelMetric(QStyle::PM_TitleBarHeight));
  window.resize(window.size().boundedTo(window.screen()->availableSize() - frame));
}

Dialogs& dialogs() {
  static RealDialogs real;
  return others ? *others : real;
}

void setDialogs(Dialogs* other) { others = other; }

}  // namespace ui
