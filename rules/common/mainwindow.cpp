#include "rules/common/mainwindow.h"

ListChoice gListChoice;
std::function<void()> LoadClip = [] {};
std::function<void(const QString&)> FindTreeNode = [](const QString&) {};
std::function<void()> updateStudyGroups = [] {};
std::function<void(const QPixmap&, const QString&)> showPhoto = [](const QPixmap&, const QString&) {};
std::function<void()> restartCounters = [] {};
