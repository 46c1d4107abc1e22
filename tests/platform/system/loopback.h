#pragma once
#include <QSslSocket>
#include <QTcpServer>
#include <atomic>
#include <functional>
#include <thread>

/// A server on this machine that talks to one client after the other in a thread of its own.
class Loopback {
 public:
  explicit Loopback(std::function<void(QSslSocket&)> serve)
      : thread_([this, serve = std::move(serve)] {
          Listener listener(serve);
          listener.listen(QHostAddress::LocalHost);
          port_ = listener.serverPort();
          while (!stop_) listener.waitForNewConnection(20);
        }) {
    while (port_ == 0) std::this_thread::yield();
  }
  ~Loopback() {
    stop_ = true;
    thread_.join();
  }
  int port() const { return port_; }

  static QByteArray readLine(QSslSocket& socket) {
    while (!socket.canReadLine())
      if (!socket.waitForReadyRead(5000)) return {};
    return socket.readLine().trimmed();
  }
  static void write(QSslSocket& socket, const QByteArray& bytes) {
    socket.write(bytes);
    while (socket.bytesToWrite() > 0 && socket.waitForBytesWritten(5000)) {
    }
  }

 private:
  struct Listener : QTcpServer {
    explicit Listener(const std::function<void(QSslSocket&)>& serve) : serve(serve) {}
    void incomingConnection(qintptr handle) override {
      QSslSocket socket;
      socket.setSocketDescriptor(handle);
      serve(socket);
      socket.disconnectFromHost();
      if (socket.state() != QAbstractSocket::UnconnectedState) socket.waitForDisconnected(1000);
    }
    const std::function<void(QSslSocket&)>& serve;
  };
  std::atomic<int> port_ = 0;
  std::atomic<bool> stop_ = false;
  std::thread thread_;
};
