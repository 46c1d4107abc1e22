#include "windows/shell/tools/helpwindow.h"

#include <QAbstractTextDocumentLayout>
#include <QFile>
#include <QHBoxLayout>
#include <QListWidget>
#include <QPushButton>
#include <QScrollBar>
#include <QTextBlock>
#include <QTextBrowser>
#include <QTextTable>

#include "rules/common/messages.h"
#include "system/machine.h"

HelpWindow::HelpWindow() {
  setWindowTitle("Trợ giúp");
  QFile file(":/help.md");
  file.open(QIODevice::ReadOnly);
  auto* text = new QTextBrowser;
  text->setMarkdown(QString::fromUtf8(file.readAll()));
  text->document()->setDocumentMargin(fontMetrics().height());
  for (QTextFrame* frame : text->document()->rootFrame()->childFrames())
    if (auto* table = qobject_cast<QTextTable*>(frame)) {
      QTextTableFormat format = table->format();
      format.setCellPadding(3);
      format.setBorder(0);
      format.setBottomMargin(fontMetrics().height());
      table->setFormat(format);
    }

  auto* chapters = new QListWidget;
  QList<QTextBlock> headings;
  for (QTextBlock block = text->document()->begin(); block.isValid(); block = block.next())
    if (block.blockFormat().headingLevel() > 0) {
      if (!headings.isEmpty()) {
        QTextBlockFormat format = block.blockFormat();
        format.setTopMargin(1.5 * fontMetrics().height());
        QTextCursor(block).setBlockFormat(format);
      }
      headings.append(block);
      chapters->addItem(block.text());
    }
  chapters->setFixedWidth(chapters->sizeHintForColumn(0) + 4 * fontMetrics().averageCharWidth());
  const auto show = [chapters, text, headings] {
    const QRectF place =
        text->document()->documentLayout()->blockBoundingRect(headings[chapters->currentRow()]);
    text->verticalScrollBar()->setValue(int(place.top()) - text->fontMetrics().height() / 2);
  };
  connect(chapters, &QListWidget::currentRowChanged, text, show);
  connect(chapters, &QListWidget::itemClicked, text, show);  // also back to the chapter that was left

  auto* left = new QVBoxLayout;
  left->addWidget(chapters);
  if (const QString own = sys::appFolder() + "VELMORAN.chm"; QFile::exists(own)) {
    auto* open = new QPushButton("Tài liệu hướng dẫn");
    left->addWidget(open);
    connect(open, &QPushButton::clicked, this, [own] {
      if (!sys::openExternally(own)) ShowErrorMsg("Không mở được tệp trợ giúp " + own);
    });
  }
  auto* layout = new QHBoxLayout(this);
  layout->addLayout(left);
  layout->addWidget(text, 1);
  resize(fontMetrics().averageCharWidth() * 120, fontMetrics().height() * 36);
}
