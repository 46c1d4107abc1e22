#pragma once
#include <QAbstractTableModel>
#include <QBitArray>

#include "widgets/combolist.h"

namespace ui {

/// The lines of a `ComboList`: what its views show, what is ticked, and which lines fit what was typed.
class ComboModel : public QAbstractTableModel {
 public:
  using QAbstractTableModel::QAbstractTableModel;

  void setItems(const ComboItems& items);
  void append(const ComboItem& item);
  const ComboItems& items() const { return items_; }

  QStringList header;
  bool ticking = false;

  /// The last line that belongs to a heading or to an item with others under it; the line itself when none
  /// does.
  int lastMember(int row) const;
  bool hasMembers(int row) const { return row + 1 < items_.size() && rank(row + 1) > rank(row); }
  int depth(int row) const;  ///< steps that a line is drawn to the right

  bool isTicked(int row) const { return ticks_.testBit(row); }
  void setTicked(int row, bool ticked);
  void clearTicks();

  /// Lines that fit, with the headings over them; all for an empty text.
  QBitArray fitting(const QString& typed) const;
  /// The line that fits best, or -1. `alone` tells whether no other one fits as well.
  int best(const QString& typed, bool* alone = nullptr) const;
  int named(const QString& typed) const;  ///< the line with exactly this name, or -1

  int rowCount(const QModelIndex& parent = {}) const override;
  int columnCount(const QModelIndex& parent = {}) const override;
  QVariant data(const QModelIndex& index, int role) const override;
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
  Qt::ItemFlags flags(const QModelIndex& index) const override;

  /// The text of a column that needs the most room.
  QString widestText(int column) const;
  QString text(int row, int column) const;

 private:
  void take(int row);
  int rank(int row) const { return 2 * items_[row].level + !items_[row].heading; }
  const QStringList& searchForms() const;

  ComboItems items_;
  QBitArray ticks_;
  int columns_ = 1;
  int firstHeading_ = -1;
  mutable QStringList searchForms_;
};

}  // namespace ui
