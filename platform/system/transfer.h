#pragma once
#include <curl/curl.h>

#include <QString>
#include <memory>

namespace sys {

/// One libcurl handle with what every transfer of the program shares: time limits, checked certificates, and
/// errors in the user's language.
class Transfer {
 public:
  Transfer();

  template <class Value>
  void set(CURLoption option, Value value) {
    curl_easy_setopt(curl_.get(), option, value);
  }
  CURLcode run() { return curl_easy_perform(curl_.get()); }
  CURL* handle() { return curl_.get(); }
  /// Throws what `result` means for a transfer with `host`.
  [[noreturn]] void fail(CURLcode result, const QString& host) const;

 private:
  std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl_;
  std::unique_ptr<char[]> reason_;
};

}  // namespace sys
