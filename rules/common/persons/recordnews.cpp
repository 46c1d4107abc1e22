#include "rules/common/persons/recordnews.h"

RecordNews& recordNews() {
  static RecordNews news;
  return news;
}
