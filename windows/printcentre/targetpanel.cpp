#include "windows/printcentre/targetpanel.h"

#include <QBoxLayout>
#include <QLabel>

#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/records/archive.h"
#include "rules/records/photos.h"
#include "widgets/icons.h"

namespace printcentre {
namespace {

constexpr QSize kPhoto(54, 72);
constexpr int kPortraitWidth = 125;

}  // namespace

TargetPanel::TargetPanel() : facts_(new QLabel) {
  (new QHBoxLayout(this))->setContentsMargins({});
  teacher_ = addPortrait();
  student_ = addPortrait();
  facts_->setObjectName("facts");
  facts_->setTextFormat(Qt::RichText);
  facts_->setWordWrap(true);
  static_cast<QHBoxLayout*>(layout())->addWidget(facts_, 1);
}

TargetPanel::Portrait TargetPanel::addPortrait() {
  const Portrait portrait{new QLabel, new QLabel, new QLabel};
  auto* box = new QWidget;
  box->setFixedWidth(kPortraitWidth);
  auto* column = new QVBoxLayout(box);
  column->setContentsMargins({});
  column->setSpacing(0);
  for (QLabel* label : {portrait.photo, portrait.role, portrait.name}) {
    label->setAlignment(Qt::AlignCenter);
    label->setWordWrap(true);
    column->addWidget(label);
  }
  column->addStretch();
  portrait.photo->setFixedHeight(kPhoto.height());
  portrait.role->setEnabled(false);  // grey
  layout()->addWidget(box);
  return portrait;
}

void TargetPanel::Portrait::show(const QString& itsRole, const QString& code, const QString& itsName) const {
  photo->parentWidget()->setVisible(!itsName.isEmpty());
  if (itsName.isEmpty()) return;
  const QImage image = records::photoOf(code);
  photo->setPixmap(image.isNull() ? ui::icon("user").pixmap(kPhoto)
                                  : QPixmap::fromImage(
                                        image.scaled(kPhoto, Qt::KeepAspectRatio, Qt::SmoothTransformation)));
  role->setText(itsRole);
  name->setText(itsName);
}

void TargetPanel::describe(const Target& target) {
  const QString teacher =
      target.kind & (OneClass | OneStudent) ? GetThongTinLop(target.classCode()).teacher : "";
  teacher_.show("Giáo viên CN", teacher, GetHoTenGV(teacher));
  student_.show({}, {}, {});

  Facts facts;
  if (target.kind == OneClass)
    facts = ShowLopInfo(target.classCode());
  else if (target.kind == OneStudent)
    facts = ShowSinhVienInfo(target.codes.first());
  else if (target.kind == StudentList)
    facts = {{"In theo danh sách clipboard:", QString("%1 sinh viên").arg(target.codes.size())}};
  else if (target.kind == Nobody)
    facts = {{"Chọn một lớp trong cây, một sinh viên hoặc một danh sách để in.", {}}};
  else
    facts = {{"Chưa có mẫu biểu nào dành cho cán bộ.", {}}};

  QString rows;
  for (const auto& [caption, value] : facts)
    rows += "<tr><td style='white-space: nowrap'>" + caption.toHtmlEscaped() + "&nbsp;</td><td><b>" +
            value.toHtmlEscaped() + "</b></td></tr>";
  facts_->setText("<table>" + rows + "</table>");
}

TargetPanel::Facts TargetPanel::ShowLopInfo(const QString& classCode) {
  const Student monitor = GetCanBoLop(classCode);
  student_.show("Lớp trưởng", monitor.code, monitor.name);
  const SchoolClass found = GetThongTinLop(classCode);
  return {{"Tên lớp:", found.name},
          {"Năm học:", found.years},
          {"Khóa:", found.cohort},
          {"Ngày BĐ:", found.begins.toString("dd/MM/yyyy")},
          {"Ngày KT:", found.ends.toString("dd/MM/yyyy")}};
}

TargetPanel::Facts TargetPanel::ShowSinhVienInfo(const QString& code) {
  const Student student = GetHoSoSV(code);
  student_.show(GetTieuThuc(student.position), code, student.name);
  const QString state = GetTieuThuc(records::archiveReason(code));
  return {{"Họ và tên:", student.name},
          {"Ngày sinh:", student.birthDate},
          {"Nơi sinh:", GetTenDiaPhuong(student.birthplace)},
          {"Tên lớp:", GetThongTinLop(code).name},
          {"Tình trạng:", state.isEmpty() ? "Đang theo học" : state},
          {"Ngành/Nghề:", GetTenNganh(code)}};
}

}  // namespace printcentre
