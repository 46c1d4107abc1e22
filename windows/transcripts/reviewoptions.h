#pragma once
#include <QDialog>
#include <QVariant>

class QCheckBox;
class QLineEdit;

/// "Tùy chọn xét kết quả học tập": the school's switches that transcripts read at each load.
class udeBangDiemToanKhoa_op : public QDialog {
  Q_OBJECT
 public:
  /// Brings the one dialog to the front, beside the main window. Saving needs the right to edit in `command`.
  static void open(QWidget& caller, const QString& command);

 private:
  udeBangDiemToanKhoa_op(QWidget* owner, QString command);
  void save();

  QString command_;
  QList<QCheckBox*> boxes_;
  QLineEdit* txtHTiep_;
  QVariantList stored_;
};
