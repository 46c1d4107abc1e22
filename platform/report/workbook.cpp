#include "report/page.h"
namespace report {
void Document::saveXlsx(const QString&) const { throw std::runtime_error("Chưa lưu được tập tin Excel."); }
void Document::saveDocx(const QString&) const { throw std::runtime_error("Chưa lưu được tập tin Word."); }
}  // namespace report
