#pragma once
#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <QtEndian>
#include <functional>
#include <mutex>
#include <thread>

/// As much of a server as a login and single answers take, without encryption: it listens on this machine and
/// does with each statement what the test says.
class TdsServer {
 public:
  struct Answer {
    enum Deed : quint8 { Number, Tenths, Fails, Hangs, Breaks } deed = Number;
    int number = 1;  ///< the one value of the answer, or how many tenths it has, or the error's number
  };
  using Answering = std::function<Answer(const QString& statement)>;

  /// At an address and port of this machine, or at any free port; where the port is taken, `port()` is 0.
  explicit TdsServer(Answering answering, const char* at = "127.0.0.1", quint16 port = 0)
      : answering_(std::move(answering)) {
    sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {inet_addr(at)}};
    socklen_t length = sizeof address;
    const int again = 1;  // an earlier run may have left lines that are just closing
    setsockopt(socket_, SOL_SOCKET, SO_REUSEADDR, &again, sizeof again);
    if (bind(socket_, reinterpret_cast<sockaddr*>(&address), length) != 0) return;
    listen(socket_, 8);
    getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &length);
    port_ = ntohs(address.sin_port);
    listener_ = std::thread([this] {
      for (int line = -1; (line = accept(socket_, nullptr, nullptr)) >= 0;)
        lines_.emplace_back([this, line] {
          talk(line);
          close(line);
        });
    });
  }
  ~TdsServer() {
    shutdown(socket_, SHUT_RDWR);
    if (listener_.joinable()) listener_.join();
    for (std::thread& line : lines_) line.join();
    close(socket_);
  }
  TdsServer(const TdsServer&) = delete;
  TdsServer& operator=(const TdsServer&) = delete;

  int port() const { return port_; }
  int logins() const { return logins_; }

 private:
  enum Kind : char { Batch = 1, Call = 3, Reply = 4, Cancel = 6, Login = 16, Greeting = 18 };

  /// One message of any number of packets, its kind before it; empty when the line is closed.
  static QByteArray read(int line) {
    QByteArray message(1, '\0');
    for (bool last = false; !last;) {
      char head[8];
      if (recv(line, head, sizeof head, MSG_WAITALL) != sizeof head) return {};
      QByteArray part(qFromBigEndian<quint16>(head + 2) - qsizetype(sizeof head), '\0');
      if (recv(line, part.data(), size_t(part.size()), MSG_WAITALL) != part.size()) return {};
      message[0] = head[0];
      message += part;
      last = head[1] & 1;
    }
    return message;
  }

  static void write(int line, const QByteArray& content) {
    QByteArray packet("\x04\x01\0\0\0\0\x01\0", 8);
    qToBigEndian(quint16(packet.size() + content.size()), packet.data() + 2);
    packet += content;
    send(line, packet.data(), size_t(packet.size()), MSG_NOSIGNAL);
  }

  template <typename Number>
  static QByteArray bytes(Number number) {
    QByteArray bytes(sizeof number, '\0');
    qToLittleEndian(number, bytes.data());
    return bytes;
  }
  static QByteArray letters(const char* text) {
    const QString wide(text);
    return {reinterpret_cast<const char*>(wide.utf16()), wide.size() * 2};
  }
  static QByteArray done(int state) {
    return '\xfd' + bytes(quint16(state)) + bytes(quint16(0)) + bytes(quint64(1));
  }

  static QByteArray contentOf(const Answer& answer) {
    if (answer.deed == Answer::Fails) {
      const QByteArray error = bytes(answer.number) + "\x01\x0d" + bytes(quint16(7)) + letters("refused") +
                               QByteArray(2, '\0') + bytes(1);
      return '\xaa' + bytes(quint16(error.size())) + error + done(2);
    }
    // An int, or a decimal(9, 1).
    const bool isWhole = answer.deed == Answer::Number;
    const QByteArray type = isWhole ? "\x38" : "\x6a\x05\x09\x01", before = isWhole ? "" : "\x05\x01";
    const QByteArray column = bytes(0) + bytes(quint16(0)) + type + '\x01' + letters("n");
    return '\x81' + bytes(quint16(1)) + column + '\xd1' + before + bytes(answer.number) + done(0x10);
  }

  void talk(int line) {
    for (QByteArray message; !(message = read(line)).isEmpty();) {
      if (message[0] == Greeting) {
        // A version, and that there is no encryption.
        write(line, QByteArray("\0\0\x0b\0\x06\x01\0\x11\0\x01\xff\x10\0\0\0\0\0\x02", 18));
      } else if (message[0] == Login) {
        ++logins_;
        const QByteArray greeting = QByteArray("\x01\x74\0\0\x04\x01", 6) + letters("t") + bytes(16);
        write(line, '\xad' + bytes(quint16(greeting.size())) + greeting + done(0));
      } else if (message[0] != Cancel) {
        const QByteArray text = message.sliced(1 + (message[0] == Batch ? 22 : 0));
        const Answer answer = answering_(
            QString::fromUtf16(reinterpret_cast<const char16_t*>(text.constData()), text.size() / 2));
        if (answer.deed == Answer::Breaks) {
          const linger atOnce{1, 0};  // without a farewell, as when a machine on the way restarts
          setsockopt(line, SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
          return;
        }
        if (answer.deed != Answer::Hangs) write(line, contentOf(answer));
      }
    }
  }

  const Answering answering_;
  const int socket_ = socket(AF_INET, SOCK_STREAM, 0);
  int port_ = 0;
  std::atomic<int> logins_ = 0;
  std::thread listener_;
  std::vector<std::thread> lines_;  ///< of the listener until it ends
};
