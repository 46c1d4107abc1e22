#include "windows/base/memo.h"

#include <QDate>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>

#include "rules/common/session.h"
#include "system/clock.h"
#include "widgets/dialogs.h"
#include "windows/base/closingquestion.h"

udeMemo::udeMemo(const QString& text, QWidget* parent) : QDialog(parent), editor_(new QPlainTextEdit(text)) {
  setWindowTitle("Cập nhật thông tin");
  editor_->setTabChangesFocus(true);
  editor_->moveCursor(QTextCursor::End);

  auto* addLine = new QPushButton("&Chèn ngày");
  auto* accept = new QPushButton("&Xong");
  auto* cancel = new QPushButton("&Bỏ qua");
  addLine->setToolTip("Chèn ngày hiện tại vào dòng cuối");
  accept->setDefault(true);
  for (QPushButton* button : {addLine, cancel}) button->setAutoDefault(false);

  auto* buttons = new QHBoxLayout;
  buttons->addWidget(addLine);
  buttons->addStretch();
  buttons->addWidget(accept);
  buttons->addWidget(cancel);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(editor_);
  layout->addLayout(buttons);
  resize(fontMetrics().averageCharWidth() * 80, fontMetrics().height() * 22);

  connect(addLine, &QPushButton::clicked, this, &udeMemo::addSignedLine);
  connect(accept, &QPushButton::clicked, this, &QDialog::accept);
  connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
  askBeforeClosing(*this, {.saveButton = accept,
                           .isChanged = [this] { return editor_->document()->isModified(); },
                           .save = [this] { this->accept(); }});
  editor_->setFocus();
}

QString udeMemo::text() const {
  QString text = editor_->toPlainText();
  while (!text.isEmpty() && text.back().isSpace()) text.chop(1);
  return text;
}

void udeMemo::addSignedLine() {
  const QString before = text();
  editor_->moveCursor(QTextCursor::End);
  editor_->insertPlainText((before.isEmpty() ? QString() : "\n" + QString(59, '_') + "\n") +
                           sys::today().toString("dd/MM/yyyy") + " - " + gHoTen + "\n\n");
  editor_->setFocus();
}

std::optional<QString> editMemo(const QString& text, QWidget* parent) {
  udeMemo memo(text, parent);
  if (!ui::dialogs().run(memo)) return {};
  return memo.text();
}
