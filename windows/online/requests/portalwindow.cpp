#include "windows/online/requests/portalwindow.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QSpinBox>

#include "rules/common/lookups/choices.h"
#include "rules/online/portal/requests.h"
#include "windows/online/connectionpanel.h"
#include "windows/online/requests/requestpage.h"

namespace {

/// A tick and the minutes between two counts.
class AlertLine {
 public:
  AlertLine(QFormLayout& form, const QString& caption, const requests::Alert& alert)
      : on_(new QCheckBox(caption)), minutes_(new QSpinBox) {
    constexpr int kDay = 24 * 60, kUsual = 10;
    minutes_->setRange(0, kDay);
    minutes_->setPrefix("Trong ");
    minutes_->setSuffix(" Phút");
    minutes_->setEnabled(false);
    QObject::connect(on_, &QCheckBox::toggled, minutes_, [box = minutes_, stored = alert.minutes](bool on) {
      box->setEnabled(on);
      box->setValue(!on ? 0 : stored > 0 ? stored : kUsual);
    });
    on_->setChecked(alert.on);
    form.addRow(on_, minutes_);
  }

  requests::Alert alert() const { return {on_->isChecked() && minutes_->value() > 0, minutes_->value()}; }

 private:
  QCheckBox* on_;
  QSpinBox* minutes_;
};

class PortalOptionsPage : public SitePage {
 public:
  PortalOptionsPage(QWidget* connection, const requests::PortalOptions& options)
      : SitePage(online::kRequestsCommand),
        form_(new QFormLayout),
        requests_(*form_, "Cảnh báo khi có yêu cầu mới", options.requests),
        marks_(*form_, "Cảnh báo có nhập điểm online.", options.marks),
        plans_(new ui::ComboList),
        shown_(options) {
    const ToolOf<PortalOptionsPage> tools[] = {
        {"save", "Cập nhật", "save", Right::Edit, &PortalOptionsPage::store}};
    setTools(tools);
    plans_->setObjectName("cboKH");
    plans_->setItems(FillKeHoach());
    plans_->selectKey(options.plan);
    shown_.plan = plans_->currentKey();  // one that has ended stays until another is chosen
    form_->addRow("Học kỳ mặc định:", plans_);
    auto* panel = new QGroupBox("Quản trị yêu cầu");
    panel->setLayout(form_);
    panel->setEnabled(may(Right::Edit));
    countEntry(*panel);
    setContent(stackPanels({connection, panel}));
  }

 private:
  void store() { save(); }
  bool save() override {
    const requests::PortalOptions options{requests_.alert(), marks_.alert(), plans_->currentKey()};
    requests::saveOptions(options, shown_);
    shown_ = options;
    setChanged(false);
    return true;
  }

  QFormLayout* form_;
  AlertLine requests_, marks_;
  ui::ComboList* plans_;
  requests::PortalOptions shown_;
};

}  // namespace

frmadmin_web::frmadmin_web() : SiteWindow(online::kRequestsCommand, online::Site::Portal) {
  addTab(
      "options", "Thông tin chung", "settings",
      new PortalOptionsPage(makeConnectionPanel("options", "Kết nối data đăng ký"), requests::loadOptions()));
  addTab("requests", "Quản lý yêu cầu", "mail", new RequestPage);
  open();
}

void frmadmin_web::tabChosen(const QString&) { requests::markSeen(); }
