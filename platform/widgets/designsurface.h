#pragma once
#include <QAbstractScrollArea>
#include <functional>

namespace ui {

/// A sheet at its true size between two rulers, with fields that the user lays out on it. All measures are
/// millimetres from the sheet's corner.
///
/// A field is dragged by its inside and sized by the handles of its frame. The arrow keys move it by half a
/// millimetre, with Ctrl by a tenth; with Shift they size it.
class DesignSurface : public QAbstractScrollArea {
  Q_OBJECT
 public:
  struct Field {
    QRectF place;
    QString text;
    QFont font;
    QColor fore = Qt::black, back;
    Qt::Alignment align = Qt::AlignLeft;
    bool hidden = false;
  };

  explicit DesignSurface(QWidget* parent = nullptr);

  void setSheet(QSizeF size);
  /// What lies under the fields; one unit of its painter is a millimetre.
  void setBackdrop(std::function<void(QPainter&)> paint);
  /// Adds the fields up to this one where they are missing.
  void setField(int index, const Field& field);
  const Field& field(int index) const { return fields_[index]; }
  /// A locked surface still lets fields be selected.
  void setLocked(bool locked) { locked_ = locked; }

  int selected() const { return selected_; }  ///< -1 for none
  void select(int index);
  QPointF toView(QPointF onSheet) const;  ///< in the viewport

 signals:
  void selectionChanged();
  void placed(int index, QRectF place);  ///< by the user

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  double scale() const;  ///< pixels to the millimetre
  int rulerWidth() const;
  QPointF toSheet(QPointF inView) const;
  QRectF viewOf(const QRectF& place) const;
  int fieldAt(QPointF inView) const;
  Qt::Edges handleAt(QPointF inView) const;
  void place(const QRectF& from, Qt::Edges edges, QPointF by);
  void fitScrollBars();
  void paintField(QPainter& painter, const Field& field) const;
  void paintRuler(QPainter& painter, Qt::Orientation orientation) const;

  QSizeF sheet_;
  std::function<void(QPainter&)> backdrop_;
  QList<Field> fields_;
  int selected_ = -1;
  bool locked_ = false;
  QPointF pointer_;
  struct {
    QPointF from;  ///< where the mouse went down
    QRectF place;
    Qt::Edges edges;  ///< none: the whole field moves
    bool begun = false;
  } drag_;
};

}  // namespace ui
