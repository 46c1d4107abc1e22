#include "windows/online/surveys/surveywindow.h"

#include <QCheckBox>

#include "rules/online/portal/rounds.h"
#include "windows/online/connectionpanel.h"
#include "windows/online/surveys/bankpage.h"
#include "windows/online/surveys/roundpage.h"
#include "windows/online/surveys/sectionpage.h"
#include "windows/online/surveys/statisticspage.h"

namespace {

class SurveyOptionsPage : public SitePage {
 public:
  explicit SurveyOptionsPage(QWidget* connection)
      : SitePage(online::kSurveysCommand), required_(new QCheckBox("Yêu cầu khảo sát trước khi xem điểm")) {
    const ToolOf<SurveyOptionsPage> tools[] = {
        {"save", "Cập nhật", "save", Right::Edit, &SurveyOptionsPage::store}};
    setTools(tools);
    required_->setChecked(surveys::isSurveyRequired());
    required_->setEnabled(may(Right::Edit));
    setContent(stackPanels({connection, required_}));
  }

 private:
  void store() { surveys::setSurveyRequired(required_->isChecked()); }

  QCheckBox* required_;
};

}  // namespace

frmAdmin_KhaoSat::frmAdmin_KhaoSat() : SiteWindow(online::kSurveysCommand, online::Site::Portal) {
  auto* bank = new BankPage;
  addTab("bank", "Ngân hàng câu hỏi", "list", bank);
  addTab("rounds", "Đợt khảo sát", "calendar", new RoundPage(*bank));
  addTab("statistics", "Thống kê khảo sát", "chart", new SurveyStatisticsPage);
  addTab("sections", "Khảo sát Lớp học phần", "class", new SectionPage);
  addTab("options", "Tuỳ chọn khảo sát", "settings",
         new SurveyOptionsPage(makeConnectionPanel("options", "Kết nối data đăng ký")));
  open();
}

void frmAdmin_KhaoSat::prepare(bool) { surveys::UpdateKhaoSatSchema(); }
