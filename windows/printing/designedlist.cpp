#include "windows/printing/designedlist.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>

#include "reportlib/core/clsreport.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/persons/listedstudents.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/settings.h"
#include "rules/common/texts/celltexts.h"
#include "system/clock.h"
#include "widgets/combolist.h"
#include "windows/printing/showreport.h"

namespace {

constexpr const char* kListTemplates = "10";
constexpr const char* kExam[] = {"Giờ thi", "Ngày thi", "Phòng thi", "Thời gian (phút)", "Đợt thi"};

}  // namespace

InChung::InChung(ListPrint list, QWidget* owner)
    : QDialog(owner),
      list_(std::move(list)),
      templates_(new ui::ComboList),
      first_(new QSpinBox),
      last_(new QSpinBox) {
  setWindowTitle("In danh sách");
  setAttribute(Qt::WA_DeleteOnClose);
  const ui::ComboItems templates = LoadCboMauIn(kListTemplates);
  templates_->setItems(templates);
  if (!templates_->selectNumber(GetConfig("InChung" + list_.vKey, {}, Scope::User).toInt()) &&
      templates.size() == 1)
    templates_->selectNumber(templates[0].number);
  templates_->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
  const int rows = int(list_.VlistMaHs.size());
  for (QSpinBox* box : {first_, last_}) box->setRange(std::min(1, rows), rows);
  last_->setValue(rows);

  auto* form = new QFormLayout(this);
  form->addRow("Mẫu in", templates_);
  auto* range = new QHBoxLayout;
  range->addWidget(first_);
  range->addWidget(new QLabel("đến"));
  range->addWidget(last_);
  range->addStretch();
  form->addRow("Từ dòng", range);
  const QStringList exam = (list_.VThoiGianThi.isEmpty() ? typedToday() : list_.VThoiGianThi).split('|');
  for (size_t i = 0; i < exam_.size(); ++i) {
    exam_[i] = new QLineEdit(exam.value(qsizetype(i)));
    form->addRow(kExam[i], exam_[i]);
  }

  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
  form->addRow(buttons);  // a button outside the window could not become its default
  const auto add = [&](const QString& caption, bool preview) {
    QPushButton* button = buttons->addButton(caption, QDialogButtonBox::ActionRole);
    button->setDefault(preview);
    connect(button, &QPushButton::clicked, this, [this, preview] { print(preview); });
  };
  add("Xem trước", true);
  add("In ngay", false);
  connect(buttons, &QDialogButtonBox::rejected, this, &QWidget::close);
}

/// The lists of one exam are printed one after the other.
QString InChung::typedToday() const {
  QString day;
  const QString typed = GetConfig("InChungThi" + list_.vKey, {}, Scope::User, &day);
  return day == dateText(sys::today()) ? typed : QString();
}

QString InChung::typedExam() const {
  QStringList parts;
  for (const QLineEdit* box : exam_) parts << box->text().trimmed();
  return parts.join("").isEmpty() ? QString() : parts.join('|');
}

void InChung::keepChoices() const {
  SetConfig("InChung" + list_.vKey, QString::number(templates_->currentNumber()), {}, Scope::User);
  if (list_.VThoiGianThi.isEmpty())
    SetConfig("InChungThi" + list_.vKey, typedExam(), dateText(sys::today()), Scope::User);
}

void InChung::print(bool preview) {
  if (templates_->items().isEmpty()) return ShowInfoMsg("Trường chưa có mẫu danh sách nào để in.");
  if (templates_->currentNumber() == 0) return ShowInfoMsg("Phải chọn mẫu in.");
  const int from = first_->value() - 1, count = last_->value() - from;
  if (from < 0 || count <= 0) return ShowInfoMsg("Không có dòng nào để in.");
  try {
    keepChoices();
    const QString typed = typedExam(), exam = typed.isEmpty() ? list_.VThongTinThem : typed;
    const auto part = [&](const QStringList& all) { return all.mid(from, count).join(','); };
    Printout printout =
        gReport().GetDanhSachTuTao(part(list_.VlistMaHs), templates_->currentNumber(), list_.vmaHP, exam,
                                   part(list_.VstrSBD), part(list_.VstrPhach), preview, list_.Malop);
    // Of an exam everybody is handed over, and the list itself names whom it lacks.
    if (isGroup(list_.Malop) && list_.VThoiGianThi.isEmpty())
      if (const QString part = withScope({}, listedIn(list_.Malop)); !part.isEmpty())
        printout.remarks += part;
    if (preview) {
      ShowPrintout(printout, "In danh sách");
      close();  // it would lie over the pages
    } else if (!printout.remarks.isEmpty()) {
      ShowInfoMsg(printout.remarks.join('\n'));
    }
  } catch (const std::exception& failure) {
    ShowError(failure, "InChung-print");
  }
}
