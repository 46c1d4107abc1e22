#pragma once
#include "report/page.h"

namespace report {

/// Throws std::runtime_error when the text cannot be written in such a code.
Code barCode(const QString& text);
Code qrCode(const QString& text);

}  // namespace report
