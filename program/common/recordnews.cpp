#include "program/common/recordnews.h"

RecordNews& recordNews() {
  static RecordNews news;
  return news;
}
