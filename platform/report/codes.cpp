#include "report/codes.h"

#include <zint.h>

namespace report {

namespace {

Code encode(const QString& text, int symbology) {
  const std::unique_ptr<zint_symbol, decltype(&ZBarcode_Delete)> symbol(ZBarcode_Create(), &ZBarcode_Delete);
  symbol->symbology = symbology;
  symbol->input_mode = UNICODE_MODE;
  symbol->show_hrt = 0;
  const QByteArray bytes = text.toUtf8();
  const int result = ZBarcode_Encode(symbol.get(), reinterpret_cast<const unsigned char*>(bytes.constData()),
                                     int(bytes.size()));
  if (result >= ZINT_ERROR)
    throw std::runtime_error(
        QStringLiteral("Không tạo được mã vạch của \"%1\": %2").arg(text, symbol->errtxt).toStdString());
  Code code{{symbol->width, symbol->rows}, {}};
  for (int y = 0; y < symbol->rows; ++y) {
    const auto dark = [&](int x) {
      return x < symbol->width && (symbol->encoded_data[y][x / 8] >> (x % 8) & 1);
    };
    for (int x = 0; x < symbol->width; ++x) {
      if (!dark(x)) continue;
      const int start = x;
      while (dark(x)) ++x;
      code.dark.addRect(start, y, x - start, 1);
    }
  }
  return code;
}

}  // namespace

Code barCode(const QString& text) { return encode(text, BARCODE_CODE128); }
Code qrCode(const QString& text) { return encode(text, BARCODE_QRCODE); }

}  // namespace report
