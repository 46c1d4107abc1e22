#pragma once
#include <QWidget>

#include "rules/administration/studentmail.h"

class QComboBox;
class QLabel;
class QLineEdit;
class QPlainTextEdit;
namespace grid {
class Grid;
}

/// "Gửi Email": one text to each of the chosen students.
class GuiEmail : public QWidget {
  Q_OBJECT
 public:
  explicit GuiEmail(const QStringList& students);
  grid::Grid& recipients() { return *grid_; }
  void write(const administration::MailTemplate& mail);
  void send();

 private:
  QWidget* buildAccount();
  QWidget* buildText();
  QWidget* buildRecipients();
  void run(void (GuiEmail::*action)());
  void LoadRecipients(const QStringList& students);
  void loadTitles();
  void chooseTemplate();
  void saveTemplate();
  void deleteTemplate();
  void dropSelected();
  void countRecipients();
  void sendAll(const administration::MailAccount& account);
  administration::MailAccount account() const;
  administration::MailTemplate written() const;

  QList<administration::Recipient> people_;
  /// Templates that were read or saved here.
  QList<administration::MailTemplate> known_;
  administration::MailTemplate kept_;  ///< what was sent, or stands in a template
  QString ownTitle_;                   ///< of what is written, while another one is chosen
  QSet<QString> reached_;              ///< students who have the mail that is written
  QString sent_;                       ///< its text
  QLineEdit* sender_;
  QLineEdit* address_;
  QLineEdit* password_;
  QLineEdit* server_;
  QLineEdit* port_;
  QComboBox* title_;
  QPlainTextEdit* opening_;
  QPlainTextEdit* text_;
  QLabel* account_;  ///< how many there are, and how many got their mail
  grid::Grid* grid_;
};
