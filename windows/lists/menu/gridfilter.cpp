#include "windows/lists/menu/gridfilter.h"

#include <QDialogButtonBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

#include "rules/common/texts/texts.h"
#include "windows/lists/menu/gridactions.h"

GridFilter::GridFilter(const grid::Grid& grid, int column) : values_(new QListWidget) {
  setWindowTitle("Lọc theo cột: " + QString(grid.columnAt(column).caption).replace('\n', ' '));
  for (const lists::ValueCount& value : lists::countValues(grid, column)) {
    const QString shown = value.text.isEmpty() ? QString("(trống)") : value.text;
    auto* item = new QListWidgetItem(QString("%1   (%2)").arg(shown).arg(value.rows), values_);
    item->setData(Qt::UserRole, value.text);
    item->setCheckState(Qt::Checked);
  }

  auto* search = new QLineEdit;
  search->setObjectName("search");
  search->setPlaceholderText("Tìm giá trị");
  search->setClearButtonEnabled(true);
  connect(search, &QLineEdit::textChanged, this, &GridFilter::showMatches);

  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  const auto add = [&](const QString& caption, bool tick) {
    QPushButton* button = buttons->addButton(caption, QDialogButtonBox::ResetRole);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, [this, tick] { tickShown(tick); });
  };
  add("Chọn hết", true);
  add("Bỏ chọn", false);
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

  auto* layout = new QVBoxLayout(this);
  layout->addWidget(search);
  layout->addWidget(values_);
  layout->addWidget(buttons);
  resize(fontMetrics().averageCharWidth() * 60, fontMetrics().height() * 26);
}

QSet<QString> GridFilter::kept() const {
  QSet<QString> texts;
  for (int i = 0; i < values_->count(); ++i)
    if (const QListWidgetItem* item = values_->item(i);
        !item->isHidden() && item->checkState() == Qt::Checked)
      texts << item->data(Qt::UserRole).toString();
  return texts;
}

/// What doesn't fit the typed text is left out of the result, too: typing a name and Enter is enough.
void GridFilter::showMatches(const QString& typed) {
  const QString wanted = StripAccents(typed).toLower();
  for (int i = 0; i < values_->count(); ++i) {
    QListWidgetItem* item = values_->item(i);
    item->setHidden(!StripAccents(item->data(Qt::UserRole).toString()).toLower().contains(wanted));
  }
}

void GridFilter::tickShown(bool on) {
  for (int i = 0; i < values_->count(); ++i)
    if (QListWidgetItem* item = values_->item(i); !item->isHidden())
      item->setCheckState(on ? Qt::Checked : Qt::Unchecked);
}
