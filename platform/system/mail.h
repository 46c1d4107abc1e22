#pragma once
#include <QString>
#include <QStringList>
#include <memory>

namespace sys {

struct MailServer {
  QString host;
  int port = 587;  ///< 465 speaks TLS from the first byte, all others begin in the clear and change over
  QString user;    ///< empty: no login
  QString password;
  bool tls = true;       ///< without it nothing is hidden, the password included
  QString certificates;  ///< file of the certificates to trust; empty: those of the system
};

struct Mail {
  QString from;
  QString fromName;
  QStringList to;  ///< each sees the others
  QString toName;  ///< of the receiver, where there is one
  QString subject;
  QString text;
  QString html;             ///< shown in place of the text by programs that can
  QStringList attachments;  ///< paths
};

/// Sends mails one after the other over the same connection. Throws std::runtime_error with a message that a
/// user understands; the next mail may then be tried all the same.
class MailSender {
 public:
  explicit MailSender(MailServer server);
  ~MailSender();
  void send(const Mail& mail);

 private:
  struct Private;
  std::unique_ptr<Private> d;
};

}  // namespace sys
