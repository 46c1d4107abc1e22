#pragma once
#include <QWidget>

class QLabel;
class QPushButton;
class QToolButton;

/// The strip beside the command band: logo and name of the school, what waits for the user, and the photo of
/// the person whose record is in front.
class Banner : public QWidget {
  Q_OBJECT
 public:
  Banner();

  /// Takes name, address and logo from the settings.
  void showSchool();
  /// The user's own picture beside them.
  void showHeader(const QPixmap& picture);
  void showPhoto(const QPixmap& photo, const QString& code);
  void showRequests(int count);
  void showMarks(int count);

 protected:
  void resizeEvent(QResizeEvent* event) override;

 private:
  void chooseLogo();
  void showCounter(QPushButton* button, int count);

  QToolButton* logo_;
  QLabel *name_, *header_, *user_;
  QPushButton *butYeucau_, *butDiem_;
  QToolButton* photo_;
  QString photoOf_;
};
