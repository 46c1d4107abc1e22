#include "rules/common/lostsecret.h"

#include "rules/common/settings.h"

bool isSecretLost(const QString& key) { return !GetConfig(key).isEmpty() && GetSecretConfig(key).isEmpty(); }

QString lostSecretText(const QString& what) {
  return what +
         " đã lưu không mở được, vì mật khẩu SQL đã đổi hoặc chương trình chạy từ thư mục khác.\n"
         "Hãy nhập lại mật khẩu này.";
}
