#include "system/download.h"

#include <QSaveFile>
#include <QUrl>
#include <stdexcept>

#include "system/savefile.h"
#include "system/transfer.h"

namespace sys {
namespace {

using Progress = std::function<bool(qint64, qint64)>;

size_t writePart(char* bytes, size_t, size_t count, void* file) {
  return size_t(static_cast<QSaveFile*>(file)->write(bytes, qint64(count)));
}

int report(void* progress, curl_off_t total, curl_off_t done, curl_off_t, curl_off_t) {
  return (*static_cast<const Progress*>(progress))(done, total) ? 0 : 1;
}

}  // namespace

bool download(const QString& address, const QString& file, const Progress& progress) {
  const QUrl url(address.trimmed());
  QSaveFile target(file);
  const auto failFile = [&](const QString& why) {
    throw std::runtime_error(("Không ghi được tệp " + file + ": " + why).toStdString());
  };
  if (!target.open(QIODevice::WriteOnly)) failFile(target.errorString());

  Transfer transfer;
  const QByteArray encoded = url.toEncoded();
  transfer.set(CURLOPT_URL, encoded.constData());
  transfer.set(CURLOPT_PROTOCOLS_STR, "http,https");
  // What began encrypted stays so.
  transfer.set(CURLOPT_REDIR_PROTOCOLS_STR, url.scheme() == u"https" ? "https" : "http,https");
  transfer.set(CURLOPT_FOLLOWLOCATION, 1L);
  transfer.set(CURLOPT_MAXREDIRS, 10L);
  transfer.set(CURLOPT_FAILONERROR, 1L);
  transfer.set(CURLOPT_WRITEFUNCTION, &writePart);
  transfer.set(CURLOPT_WRITEDATA, static_cast<void*>(&target));
  if (progress) {
    transfer.set(CURLOPT_NOPROGRESS, 0L);
    transfer.set(CURLOPT_XFERINFOFUNCTION, &report);
    transfer.set(CURLOPT_XFERINFODATA, const_cast<Progress*>(&progress));
  }
  const CURLcode result = transfer.run();
  if (result == CURLE_ABORTED_BY_CALLBACK) return false;
  if (result == CURLE_WRITE_ERROR) failFile(target.errorString());
  if (result != CURLE_OK) transfer.fail(result, url.host().isEmpty() ? address : url.host());
  if (const QString lost = syncFile(target); !lost.isEmpty()) failFile(lost);
  if (!target.commit()) failFile(target.errorString());
  return true;
}

}  // namespace sys
