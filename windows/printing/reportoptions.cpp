#include "windows/printing/reportoptions.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QFormLayout>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "widgets/combolist.h"
#include "widgets/decimalbox.h"
#include "widgets/dialogs.h"
#include "windows/base/closingquestion.h"
#include "windows/base/guarded.h"

namespace {

constexpr const char* kGivenName = "OptionsTen";
constexpr const char* kInfoScale = "Optionstylein";
constexpr double kMillimetre = 56.7;  // twips

QFont screenFont(const report::Font& font) {
  QFont shown(QString::fromUtf8(font.face));
  shown.setPointSizeF(font.size);
  shown.setBold(font.bold);
  shown.setItalic(font.italic);
  shown.setUnderline(font.underline);
  return shown;
}

report::Font paperFont(const QFont& font) {
  return {.face = report::faceNamed(font.family()),
          .size = font.pointSizeF() > 0 ? font.pointSizeF() : 10,
          .bold = font.bold(),
          .italic = font.italic(),
          .underline = font.underline()};
}

QString nameOf(const report::Font& font) {
  return QString("%1, %2").arg(QString::fromUtf8(font.face)).arg(font.size);
}

}  // namespace

udeRptOption::udeRptOption(const QString& templateFile, const QString& layoutName,
                           const ReportTemplate& usual)
    : file_(templateFile),
      layoutName_(layoutName),
      givenName_(GetConfig(kGivenName, "700", Scope::User).toDouble() / kMillimetre),
      infoScale_(GetConfig(kInfoScale, "7", Scope::User).toDouble()),
      tabs_(new QTabWidget) {
  setWindowTitle("Tuỳ chọn báo cáo");
  const LoadedTemplate loaded = LoadReportLayout(file_, layoutName_, usual);
  layout_ = loaded.layout;
  if (!loaded.remarks.isEmpty()) ShowInfoMsg(loaded.remarks.join('\n'));

  QFormLayout* texts = addTab("Tiêu đề");
  addText(texts, "Tên báo cáo", layout_.Rep_tenBC, true);
  addText(texts, "Dưới tên báo cáo", layout_.layRep_SautenBC, true);
  addText(texts, "Trên bảng", layout_.Rep_TruocBC, true);
  addText(texts, "Dưới bảng", layout_.Rep_SauBC, true);
  addText(texts, "Dòng thống kê", layout_.layRep_ThongKe);
  texts->addRow({}, new QLabel("[H]: số dòng in, [A]: số dòng ẩn, [H]+[A]: tất cả"));
  addSwitch(texts, "Không in tên trường và quốc hiệu", layout_.layRep_KoInCongHoc);
  addSwitch(texts, "In tên khoa thay cơ quan cấp trên", layout_.layRep_InTenKhoa);
  addSwitch(texts, "Không in ngành, lớp, hệ đào tạo", layout_.layRep_KoInNganhLopHe);

  QFormLayout* table = addTab("Bảng");
  addNumber(table, "Độ cao dòng", layout_.Rep_RowHight);
  addNumber(table, "Độ cao tiêu đề cột (0: tự động)", layout_.Rep_TDeHight);
  addNumber(table, "Số dòng đầu in lại ở mỗi trang", layout_.layRep_SoDong, {}, 20);
  addSwitch(table, "Chỉ in tiêu đề cột ở trang đầu", layout_.layRep_InlapTieuDe);
  addSwitch(table, "Tiêu đề cột nền trắng", layout_.layRep_mauTieuDe);
  addSwitch(table, "Nội dung nền trắng", layout_.layRep_maunoidung);
  addSwitch(table, "Thêm cột ghi chú", layout_.Rep_GhiChu);
  addText(table, "Tiêu đề cột ghi chú", layout_.Rep_GhiChuText);
  addNumber(table, "Độ rộng cột ghi chú", layout_.Rep_GhiChuRong, " điểm");
  addNumber(table, "Độ rộng phần tên (họ tên tách cột)", givenName_);
  addNumber(table, "Độ rộng nhãn của khối thông tin lớp", infoScale_, " điểm mỗi chữ", 30);

  addSignatures();
  addPaper();

  QFormLayout* fonts = addTab("Phông chữ");
  addFont(fonts, "Tên báo cáo", layout_.Font_tenBC);
  addFont(fonts, "Tiêu đề cột", layout_.Font_Tieude);
  addFont(fonts, "Dưới bảng", layout_.Font_CuoiBC);

  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Save | QDialogButtonBox::Cancel);
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(tabs_);
  layout->addWidget(buttons);
  findChild<QPlainTextEdit*>()->setFocus();  // not the tabs, where typing is lost
  askBeforeClosing(*this,
                   {.saveButton = buttons->button(QDialogButtonBox::Save),
                    .isChanged = [this, stored = enteredIn(*this)] { return enteredIn(*this) != stored; },
                    .save =
                        [this] {
                          save();
                          QDialog::accept();
                        }});
}

QFormLayout* udeRptOption::addTab(const QString& caption) {
  auto* page = new QWidget;
  tabs_->addTab(page, caption);
  return new QFormLayout(page);
}

void udeRptOption::addText(QFormLayout* form, const QString& caption, QString& value, bool lines) {
  if (!lines) {
    auto* box = new QLineEdit(value);
    form->addRow(caption, box);
    takes_ << [box, &value] { value = box->text(); };
    return;
  }
  // The template keeps lines apart with "|".
  auto* box = new QPlainTextEdit(QString(value).replace('|', '\n'));
  box->setTabChangesFocus(true);
  box->setFixedHeight(fontMetrics().lineSpacing() * 3 + 14);
  box->setMinimumWidth(fontMetrics().averageCharWidth() * 70);
  form->addRow(caption, box);
  takes_ << [box, &value] { value = box->toPlainText().trimmed().replace('\n', '|'); };
}

QCheckBox* udeRptOption::addSwitch(QFormLayout* form, const QString& caption, bool& value) {
  auto* box = new QCheckBox(caption);
  box->setChecked(value);
  form->addRow({}, box);
  takes_ << [box, &value] { value = box->isChecked(); };
  return box;
}

QDoubleSpinBox* udeRptOption::addNumber(QFormLayout* form, const QString& caption, double& value,
                                        const QString& unit, double most) {
  auto* box = new ui::DecimalBox;
  box->setRange(0, most);
  box->setDecimals(unit == kLength ? 1 : 0);
  box->setSuffix(unit);
  box->setValue(value);
  form->addRow(caption, box);
  takes_ << [box, &value] { value = box->value(); };
  return box;
}

void udeRptOption::addFont(QFormLayout* form, const QString& caption, report::Font& value) {
  auto* button = new QPushButton(nameOf(value));
  button->setFont(screenFont(value));
  button->setAutoDefault(false);
  form->addRow(caption, button);
  connect(button, &QPushButton::clicked, this, [button, &value] {
    const auto font = ui::dialogs().chooseFont(screenFont(value));
    if (!font) return;
    value = paperFont(*font);
    button->setFont(*font);
    button->setText(nameOf(value));
  });
}

void udeRptOption::addSignatures() {
  auto* page = new QWidget;
  tabs_->addTab(page, "Chữ ký");
  auto* grid = new QGridLayout(page);
  const char* const captions[] = {"Khối chữ ký", "Chức danh", "Họ tên", "Chỗ ký", "Nâng lên"};
  for (int column = 0; column < int(std::size(captions)); ++column)
    grid->addWidget(new QLabel(captions[column]), 0, column);
  int line = 1;
  const auto add = [&](const QString& caption, SignatureBlock& block) {
    auto* shown = new QCheckBox(caption);
    auto* title = new QLineEdit(block.title);
    auto* name = new QLineEdit(block.name);
    for (QLineEdit* box : {title, name}) box->setMinimumWidth(fontMetrics().averageCharWidth() * 26);
    auto* gap = new ui::DecimalBox;
    auto* raised = new ui::DecimalBox;
    shown->setChecked(block.shown);
    for (QDoubleSpinBox* box : {gap, raised}) {
      box->setSuffix(kLength);
      box->setDecimals(1);
    }
    gap->setValue(block.gap);
    raised->setValue(block.raised);
    int column = 0;
    for (QWidget* box : std::initializer_list<QWidget*>{shown, title, name, gap, raised})
      grid->addWidget(box, line, column++);
    ++line;
    takes_ << [=, &block] {
      block = {shown->isChecked(), title->text(), name->text(), gap->value(), raised->value()};
    };
  };
  add("Người lập", layout_.Rep_NguoiLap);
  add("Trưởng phòng", layout_.Rep_TruongPhong);
  add("Trưởng khoa", layout_.Rep_TruongKhoa);
  add("Hiệu trưởng", layout_.Rep_Giamdoc);
  auto* more = new QFormLayout;
  grid->addLayout(more, line, 0, 1, -1);
  addText(more, "Ký thay hiệu trưởng", layout_.Rep_Kythay);
  addSwitch(more, "In dòng (Ký, ghi rõ họ tên)", layout_.layRep_KyHoTen);
  addSwitch(more, "In địa danh, ngày tháng", layout_.Rep_InngayThang);
  more->addRow({}, new QLabel("Dấu | ngắt dòng trong chức danh và họ tên."));
  grid->setRowStretch(line + 1, 1);
}

void udeRptOption::addPaper() {
  QFormLayout* form = addTab("Trang giấy");
  auto* paper = new ui::ComboList;
  paper->setItems({{.text = "A4 đứng", .key = "90"},
                   {.text = "A4 ngang", .key = "91"},
                   {.text = "A3 đứng", .key = "80"},
                   {.text = "A3 ngang", .key = "81"}});
  paper->selectKey(layout_.Giay_loai);
  form->addRow("Khổ giấy", paper);
  takes_ << [this, paper] { layout_.Giay_loai = paper->currentKey().isEmpty() ? "90" : paper->currentKey(); };
  addNumber(form, "Lề trái", layout_.Giay_Trai);
  addNumber(form, "Lề phải", layout_.Giay_Phai);
  addNumber(form, "Lề trên", layout_.Giay_Tren);
  addNumber(form, "Lề dưới", layout_.Giay_Duoi);
  addSwitch(form, "In số trang", layout_.Rep_InSoTrang);
  addSwitch(form, "In ngày giờ in ở chân trang", layout_.layRep_InGio);
  addWidth(form);
}

/// What happens to a table that is wider than its paper.
void udeRptOption::addWidth(QFormLayout* form) {
  enum { FitTable, FitPaper, MorePages };
  auto* choice = new ui::ComboList;
  choice->setItems({{.text = "Bảng vừa khổ giấy", .number = FitTable},
                    {.text = "Giấy rộng bằng bảng", .number = FitPaper},
                    {.text = "Giữ cỡ bảng, cột thừa in sang trang sau", .number = MorePages}});
  choice->selectNumber(layout_.layRep_NhieuTrang ? MorePages : layout_.layRep_VuaTrang ? FitTable : FitPaper);
  form->addRow("Độ rộng bảng", choice);
  takes_ << [this, choice] {
    layout_.layRep_NhieuTrang = choice->currentNumber() == MorePages;
    layout_.layRep_VuaTrang = choice->currentNumber() != FitPaper;
  };
  QDoubleSpinBox* scale = addNumber(form, "Cỡ bảng", layout_.layRep_TyLe, " %", 400);
  scale->setMinimum(10);
  QDoubleSpinBox* columns = addNumber(form, "Số cột đầu in lại ở mỗi trang", layout_.layRep_SoCot, {}, 20);
  QCheckBox* middle = addSwitch(form, "Bảng ở giữa trang", layout_.Rep_InGiua);
  const auto allow = [=] {
    for (QWidget* box : std::initializer_list<QWidget*>{scale, columns, middle})
      box->setEnabled(choice->currentNumber() == MorePages);
  };
  connect(choice, &ui::ComboList::chosen, this, allow);
  allow();
}

void udeRptOption::save() {
  for (const Take& take : takes_) take();
  SaveReportLayout(layout_, file_, layoutName_);
  SetConfig(kGivenName, QString::number(report::millimetres(givenName_)), {}, Scope::User);
  SetConfig(kInfoScale, QString::number(infoScale_), {}, Scope::User);
}

void udeRptOption::accept() {
  if (guarded("udeRptOption-save", [this] { save(); })) QDialog::accept();
}

udeRptOption_mst::udeRptOption_mst(const QString& maBaocao, const ReportTemplate& usual)
    : udeRptOption(maBaocao, QFileInfo(maBaocao).completeBaseName(), usual) {
  setWindowTitle("Tuỳ chọn in");
}

ReportTemplate LoadPrintSetup(const QString& maBaocao, const ReportTemplate& usual) {
  const LoadedTemplate loaded = LoadReportLayout(maBaocao, QFileInfo(maBaocao).completeBaseName(), usual);
  if (!loaded.remarks.isEmpty()) ShowInfoMsg(loaded.remarks.join('\n'));
  return loaded.layout;
}
