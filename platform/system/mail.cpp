#include "system/mail.h"

#include <QDateTime>
#include <QFileInfo>
#include <QUrl>
#include <QUuid>
#include <stdexcept>

#include "system/transfer.h"

namespace sys {
namespace {

/// Header lines and addresses for libcurl.
class Lines {
 public:
  ~Lines() { curl_slist_free_all(first_); }
  void add(const QByteArray& line) { first_ = curl_slist_append(first_, line.constData()); }
  curl_slist* get() const { return first_; }
  /// For a receiver that frees them itself.
  curl_slist* release() { return std::exchange(first_, nullptr); }

 private:
  curl_slist* first_ = nullptr;
};

/// Header text that may hold any letter: as it is when it is short and all `plain`, else in pieces of at most
/// 45 bytes, each a line of its own.
QByteArray headerText(const QString& text, const QRegularExpression& plain) {
  const QString line = text.simplified();  // no line break of the text may begin another header
  if (line.size() < 60 && plain.match(line).hasMatch()) return line.toLatin1();
  QByteArray result, piece;
  const auto close = [&] {
    if (!result.isEmpty()) result += "\r\n ";
    result += "=?UTF-8?B?" + piece.toBase64() + "?=";
    piece.clear();
  };
  for (const uint letter : line.toUcs4()) {
    const QByteArray bytes = QString::fromUcs4(reinterpret_cast<const char32_t*>(&letter), 1).toUtf8();
    if (piece.size() + bytes.size() > 45) close();
    piece += bytes;
  }
  close();
  return result;
}

/// The bare address; it goes into a command of the server, so nothing else may be in it.
QByteArray addressOf(const QString& typed) {
  static const QRegularExpression pattern(R"(^[^\s<>,;:"()\[\]\\@]+@[^\s<>,;:"()\\@]+$)");
  const QString address = typed.trimmed();
  if (!pattern.match(address).hasMatch())
    throw std::runtime_error(("Địa chỉ thư không đúng: \"" + typed + '"').toStdString());
  return '<' + address.toUtf8() + '>';
}

/// An address with the name of its owner, in which a comma or bracket would mean something.
QByteArray named(const QString& name, const QByteArray& address) {
  static const QRegularExpression plain("^[A-Za-z0-9 ]*$");
  return name.isEmpty() ? address : headerText(name, plain) + ' ' + address;
}

void addText(curl_mime* parent, const QString& text, const char* type) {
  curl_mimepart* part = curl_mime_addpart(parent);
  const QByteArray bytes = text.toUtf8();
  curl_mime_data(part, bytes.constData(), size_t(bytes.size()));
  curl_mime_type(part, type);
  curl_mime_encoder(part, "base64");
}

void addFile(curl_mime* parent, const QString& path) {
  if (!QFileInfo(path).isReadable())
    throw std::runtime_error(("Không đọc được tệp đính kèm " + path).toStdString());
  curl_mimepart* part = curl_mime_addpart(parent);
  curl_mime_filedata(part, QFile::encodeName(path).constData());
  curl_mime_encoder(part, "base64");
  Lines headers;
  headers.add("Content-Disposition: attachment; filename*=UTF-8''" +
              QUrl::toPercentEncoding(QFileInfo(path).fileName()));
  curl_mime_headers(part, headers.release(), 1);
}

}  // namespace

struct MailSender::Private {
  MailServer server;
  Transfer transfer;
};

MailSender::MailSender(MailServer server) : d(new Private{std::move(server), {}}) {}

MailSender::~MailSender() = default;

void MailSender::send(const Mail& mail) {
  const MailServer& server = d->server;
  Transfer& transfer = d->transfer;

  QUrl url;
  url.setScheme(server.tls && server.port == 465 ? "smtps" : "smtp");
  url.setHost(server.host.trimmed());
  url.setPort(server.port);
  if (url.host().isEmpty()) throw std::runtime_error("Chưa có máy chủ gửi thư hoặc tên máy chủ không đúng");
  if (mail.to.isEmpty()) throw std::runtime_error("Chưa có người nhận thư");

  const QByteArray from = addressOf(mail.from);
  Lines receivers, headers;
  QByteArrayList to;
  for (const QString& address : mail.to) {
    to.append(addressOf(address));
    receivers.add(to.last());
  }
  headers.add("From: " + named(mail.fromName, from));
  headers.add("To: " + (to.size() == 1 ? named(mail.toName, to[0]) : to.join(",\r\n ")));
  static const QRegularExpression plain("^(?!.*=\\?)[ -~]*$");
  headers.add("Subject: " + headerText(mail.subject, plain));
  headers.add("Date: " + QDateTime::currentDateTime().toString(Qt::RFC2822Date).toLatin1());
  headers.add("Message-ID: <" + QUuid::createUuid().toByteArray(QUuid::WithoutBraces) +
              from.mid(from.indexOf('@')));

  std::unique_ptr<curl_mime, decltype(&curl_mime_free)> body(curl_mime_init(transfer.handle()),
                                                             &curl_mime_free);
  if (mail.html.isEmpty()) {
    addText(body.get(), mail.text, "text/plain; charset=utf-8");
  } else if (mail.text.isEmpty()) {
    addText(body.get(), mail.html, "text/html; charset=utf-8");
  } else {
    curl_mime* either = curl_mime_init(transfer.handle());
    addText(either, mail.text, "text/plain; charset=utf-8");
    addText(either, mail.html, "text/html; charset=utf-8");
    curl_mimepart* part = curl_mime_addpart(body.get());
    curl_mime_subparts(part, either);
    curl_mime_type(part, "multipart/alternative");
  }
  for (const QString& path : mail.attachments) addFile(body.get(), path);

  const QByteArray address = url.toEncoded(), user = server.user.toUtf8(),
                   password = server.password.toUtf8();
  const QByteArray certificates = QFile::encodeName(server.certificates);
  transfer.set(CURLOPT_URL, address.constData());
  transfer.set(CURLOPT_PROTOCOLS_STR, "smtp,smtps");
  transfer.set(CURLOPT_USE_SSL, long(server.tls ? CURLUSESSL_ALL : CURLUSESSL_NONE));
  if (!certificates.isEmpty()) transfer.set(CURLOPT_CAINFO, certificates.constData());
  if (!user.isEmpty()) {
    transfer.set(CURLOPT_USERNAME, user.constData());
    transfer.set(CURLOPT_PASSWORD, password.constData());
  }
  transfer.set(CURLOPT_MAIL_FROM, from.constData());
  transfer.set(CURLOPT_MAIL_RCPT, receivers.get());
  transfer.set(CURLOPT_HTTPHEADER, headers.get());
  transfer.set(CURLOPT_MIMEPOST, body.get());
  const CURLcode result = transfer.run();
  // The handle keeps its connection for the next mail, but nothing that ends here.
  transfer.set(CURLOPT_MIMEPOST, static_cast<curl_mime*>(nullptr));
  transfer.set(CURLOPT_HTTPHEADER, static_cast<curl_slist*>(nullptr));
  transfer.set(CURLOPT_MAIL_RCPT, static_cast<curl_slist*>(nullptr));
  if (result != CURLE_OK) transfer.fail(result, server.host);
}

}  // namespace sys
