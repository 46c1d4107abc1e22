#pragma once
#include <QStringList>

#include "system/mail.h"

// Mails to students: whom they reach, what they say, and from whom they come.

namespace administration {

struct Recipient {
  QString student;  ///< code
  QString shownCode;
  QString name;
  QString className;
  QString major;
  QString email;
  bool archived = false;
};
/// In the order of the codes; those without a record are left out.
QList<Recipient> recipientsOf(const QStringList& students);

/// What the school's mails are sent with. The password is kept sealed; only programs that hold the password
/// of the school's database can open it.
struct MailAccount {
  QString senderName;  ///< each user's own
  QString address;     ///< also the login at the mail server
  QString password;
  QString server;
  int port = 465;
};
MailAccount loadMailAccount();
/// A password is stored, but can't be opened here.
bool isMailPasswordLost();
/// Whether the user may store the school's account and templates; anybody may send.
bool mayEditMail();
/// Fills an empty password with the stored one. That one is never sent to another server than it was given
/// for: a change of the server or the address without a password is refused.
MailAccount withStoredPassword(MailAccount typed);
/// An empty password leaves the stored one as it is, under the same condition.
void saveMailAccount(const MailAccount& account);
void saveSenderName(const QString& name);

/// A text that is sent again and again, kept in the web portal's database under its title.
struct MailTemplate {
  QString title;
  QString opening;  ///< in bold; "|" starts a new line, here and in the text
  QString text;

  bool operator==(const MailTemplate&) const = default;
};
QStringList mailTemplates();
MailTemplate loadMailTemplate(const QString& title);
/// Refuses to take the place of a text that isn't among the `known` ones: its user has never seen it.
void saveMailTemplate(const MailTemplate& mail, const QList<MailTemplate>& known);
void deleteMailTemplate(const QString& title);

/// The mail for one student, which begins with who he is.
sys::Mail mailTo(const Recipient& recipient, const MailTemplate& mail, const MailAccount& account);

}  // namespace administration
