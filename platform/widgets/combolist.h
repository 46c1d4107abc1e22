#pragma once
#include <QComboBox>
#include <QList>
#include <QStringList>

namespace ui {

/// One line of a drop-down list: what is shown, the key and the number behind it, more columns when it has
/// them.
struct ComboItem {
  QString text;
  QString key;
  int number = 0;
  QStringList more;      ///< texts of the further columns
  bool heading = false;  ///< names a group; cannot be chosen
};
using ComboItems = QList<ComboItem>;

/// A drop-down list with several columns, headings and type-ahead; in tick mode several items at once.
class ComboList : public QComboBox {
  Q_OBJECT
 public:
  explicit ComboList(QWidget* parent = nullptr);

  void setItems(const ComboItems& items);
  void addItem(const ComboItem& item);
  const ComboItems& items() const { return items_; }
  void setHeader(const QStringList& captions);

  /// The chosen item, or an empty one.
  ComboItem current() const;
  QString currentKey() const { return current().key; }
  int currentNumber() const { return current().number; }
  /// False, with nothing chosen, when no item fits.
  bool selectKey(const QString& key);
  bool selectNumber(int number);
  bool selectText(const QString& text, bool wholeText = true);

  void setTickMode(bool on);
  QStringList tickedKeys() const;
  void setTickedKeys(const QStringList& keys);

 signals:
  void chosen(const ui::ComboItem& item);  ///< by the user
  void ticksChanged();

 private:
  ComboItems items_;
};

}  // namespace ui
