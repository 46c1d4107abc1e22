#include "system/transfer.h"

#include <stdexcept>

namespace sys {
namespace {

constexpr long kConnectSeconds = 15;
constexpr long kSilentSeconds = 30;  ///< nothing moves any more

const char* meaning(CURLcode result) {
  switch (result) {
    case CURLE_COULDNT_RESOLVE_HOST:
      return "không tìm thấy máy chủ";
    case CURLE_COULDNT_CONNECT:
      return "máy chủ không trả lời";
    case CURLE_OPERATION_TIMEDOUT:
      return "máy chủ trả lời quá chậm";
    case CURLE_SEND_ERROR:
    case CURLE_RECV_ERROR:
    case CURLE_GOT_NOTHING:
      return "máy chủ ngắt kết nối";
    case CURLE_LOGIN_DENIED:
      return "máy chủ từ chối tên đăng nhập hoặc mật khẩu";
    case CURLE_PEER_FAILED_VERIFICATION:
      return "chứng chỉ của máy chủ không đáng tin cậy";
    case CURLE_USE_SSL_FAILED:
      return "máy chủ không nhận kết nối mã hóa";
    case CURLE_SSL_CONNECT_ERROR:
      return "không lập được kết nối mã hóa";
    case CURLE_TOO_MANY_REDIRECTS:
      return "địa chỉ chuyển hướng quá nhiều lần";
    case CURLE_URL_MALFORMAT:
    case CURLE_UNSUPPORTED_PROTOCOL:
      return "chỉ tải được từ địa chỉ http và https";
    default:
      return nullptr;
  }
}

}  // namespace

Transfer::Transfer() : curl_(nullptr, &curl_easy_cleanup), reason_(new char[CURL_ERROR_SIZE]) {
  static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
  if (started == CURLE_OK) curl_.reset(curl_easy_init());
  if (!curl_) throw std::runtime_error("Không khởi động được thư viện mạng");
  reason_[0] = 0;
  set(CURLOPT_ERRORBUFFER, reason_.get());
  set(CURLOPT_NOSIGNAL, 1L);
  set(CURLOPT_CONNECTTIMEOUT, kConnectSeconds);
  set(CURLOPT_LOW_SPEED_LIMIT, 1L);
  set(CURLOPT_LOW_SPEED_TIME, kSilentSeconds);
}

void Transfer::fail(CURLcode result, const QString& host) const {
  long answer = 0;
  curl_easy_getinfo(curl_.get(), CURLINFO_RESPONSE_CODE, &answer);
  // A mail server's refusal of an address ends the sending, too.
  const bool isRefused = result == CURLE_SEND_ERROR && answer >= 400;
  QString reason = isRefused ? nullptr : meaning(result);
  if (reason.isEmpty() && answer >= 400) reason = "máy chủ từ chối, mã " + QString::number(answer);
  if (reason.isEmpty())
    reason = QString::fromUtf8(*reason_.get() ? reason_.get() : curl_easy_strerror(result));
  throw std::runtime_error((host + ": " + reason).toStdString());
}

}  // namespace sys
