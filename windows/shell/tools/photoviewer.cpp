#include "windows/shell/tools/photoviewer.h"

#include <QLabel>
#include <QVBoxLayout>

#include "rules/common/codes.h"
#include "rules/common/lookups/people.h"

ViewHinh::ViewHinh(const QString& code, const QPixmap& photo, QWidget* parent) : QDialog(parent) {
  setWindowTitle(kindOf(code) == CodeKind::Student ? GetHoSoSV(code).name : GetHoTenGV(code));
  auto* picture = new QLabel;
  picture->setPixmap(photo);
  picture->setAlignment(Qt::AlignCenter);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(picture);
}
