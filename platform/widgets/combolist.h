#pragma once
#include <QComboBox>
#include <QList>
#include <QPointer>
#include <QStringList>

#include "widgets/comboitem.h"

namespace ui {

class ComboModel;
class ComboPopup;

/// A drop-down list with several columns, headings and type-ahead; in tick mode several items at once.
///
/// Typing opens the list and finds an item by any of its columns, with or without accents; Enter, Tab and the
/// mouse choose it. An open list leaves the keyboard to the box. After `setItems` nothing is chosen. Keys
/// compare as codes of the database do: without regard to letter case and trailing blanks.
class ComboList : public QComboBox {
  Q_OBJECT
 public:
  explicit ComboList(QWidget* parent = nullptr);
  ~ComboList() override;

  void setItems(const ComboItems& items);
  void addItem(const ComboItem& item);
  const ComboItems& items() const;
  void setHeader(const QStringList& captions);

  /// The chosen item, or an empty one.
  ComboItem current() const;
  QString currentKey() const { return current().key; }
  int currentNumber() const { return current().number; }
  /// False, with nothing chosen, when no item fits.
  bool selectKey(const QString& key);
  bool selectNumber(int number);
  bool selectText(const QString& text, bool wholeText = true);

  /// In tick mode a tick on a heading, or on an item with others under it, goes to all of these. The closed
  /// list shows the ticked items, or the placeholder text.
  void setTickMode(bool on);
  QStringList tickedKeys() const;
  /// Also those without a key, such as the years over the cohorts.
  ComboItems tickedItems() const;
  void setTickedKeys(const QStringList& keys);

  void showPopup() override;
  void hidePopup() override;
  bool isOpen() const;
  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;
  using QComboBox::inputMethodQuery;
  QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

 signals:
  void chosen(const ui::ComboItem& item);  ///< by the user
  /// After `chosen`, from the open list, or Enter on the closed one: the user has done with the box, and not
  /// only passed over an item. The key is the one that he did it with, or 0.
  void picked(int key);
  void ticksChanged();
  void closed();  ///< the open list, with or without a choice

 protected:
  bool event(QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void inputMethodEvent(QInputMethodEvent* event) override;

 private:
  bool select(int row);
  void choose(int row);
  void openWith(QEvent& typed);
  QString shownText() const;

  QPointer<ComboPopup> popup_;  ///< asked for when the model becomes a child
  ComboModel* model_;
};

}  // namespace ui
