#include "windows/base/storedrows.h"

#include "rules/common/persons/meantfor.h"

bool storeWhereMeant(QStringList people, const std::function<void(const QSet<QString>& leftOut)>& store) {
  Remarks notMeant;
  for (bool stored = false; !stored;) try {
      store({notMeant.keyBegin(), notMeant.keyEnd()});
      stored = true;
    } catch (const NotMeant& refused) {
      notMeant.insert(refused.people);
      const auto isRefused = [&](const QString& one) { return refused.people.contains(one); };
      const bool isLast = people.removeIf(isRefused) == 0 || people.isEmpty();
      if (isLast && notMeant.size() == refused.people.size()) throw;
      if (isLast) throw NotMeant(notMeant);
    }
  if (notMeant.isEmpty()) return true;
  ShowInfoMsg(leftOutText(notMeant) + "\nNhững gì đã nhập cho họ còn trong danh sách, chưa được lưu.");
  return false;
}
