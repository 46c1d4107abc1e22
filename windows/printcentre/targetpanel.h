#pragma once
#include <QWidget>

#include "rules/printcentre/target.h"

class QLabel;

namespace printcentre {

/// Says whom the papers are for: the class with its form teacher and monitor, or the student.
class TargetPanel : public QWidget {
 public:
  TargetPanel();
  void describe(const Target& target);

 private:
  struct Portrait {
    QLabel *photo, *role, *name;
    void show(const QString& role, const QString& code, const QString& name) const;
  };
  using Facts = QList<std::pair<QString, QString>>;
  Portrait addPortrait();
  Facts ShowLopInfo(const QString& classCode);
  Facts ShowSinhVienInfo(const QString& code);

  Portrait teacher_, student_;
  QLabel* facts_;
};

}  // namespace printcentre
