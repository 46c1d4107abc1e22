#include "report/preview.h"

#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPrinter>
#include <QPrinterInfo>
#include <QShortcut>
#include <QSpinBox>
#include <QToolBar>
#include <QVBoxLayout>

#include "report/pageview.h"
#include "report/printdialog.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"

namespace report {

namespace {

constexpr struct {
  const char* caption;
  double factor;
} kZooms[] = {{"Vừa chiều rộng", PageView::kFitWidth},
              {"Cả trang", PageView::kFitPage},
              {"50%", 0.5},
              {"75%", 0.75},
              {"100%", 1},
              {"125%", 1.25},
              {"150%", 1.5},
              {"200%", 2},
              {"300%", 3}};

constexpr struct {
  const char* caption;
  const char* icon;
  const char* suffix;
  const char* filter;
  void (Document::*save)(const QString&) const;
} kFiles[] = {{"Lưu PDF", "pdf", ".pdf", "Tập tin PDF (*.pdf)", &Document::savePdf},
              {"Lưu Excel", "excel", ".xlsx", "Bảng tính Excel (*.xlsx)", &Document::saveXlsx},
              {"Lưu Word", "word", ".docx", "Văn bản Word (*.docx)", &Document::saveDocx}};

constexpr const char* kFailed = "Không thực hiện được";

class Waiting {
 public:
  Waiting() { QApplication::setOverrideCursor(Qt::WaitCursor); }
  ~Waiting() { QApplication::restoreOverrideCursor(); }
};

}  // namespace

struct Preview::Private {
  PageView* view;
  QToolBar* bar;
  QSpinBox* page;
  QLabel* pages;
  QComboBox* zoom;
  QLineEdit* search;
  QLabel* found;
  QList<QAction*> exports;

  QString searched;
  std::vector<Document::Place> places;
  int place = -1;

  void find(int step);
  void forgetSearch();
  void print(bool ask);
  void save(const QString& caption, const QString& suffix, const QString& filter,
            void (Document::*save)(const QString&) const);
  void showZoom();
};

void Preview::Private::forgetSearch() {
  searched.clear();
  places.clear();
  found->clear();
  view->clearMark();
}

void Preview::Private::find(int step) {
  const QString typed = search->text().trimmed();
  if (typed.isEmpty()) return forgetSearch();
  if (typed != searched) {
    const Waiting waiting;
    places = view->document().find(typed);
    searched = typed;
    // From the page that is seen on, as the eye expects.
    const auto first =
        std::find_if(places.begin(), places.end(), [&](const auto& p) { return p.page >= view->page(); });
    place = first == places.end() ? 0 : int(first - places.begin());
  } else if (!places.empty()) {
    place = int((place + step + int(places.size())) % int(places.size()));
  }
  if (places.empty()) {
    found->setText("Không tìm thấy");
    return view->clearMark();
  }
  found->setText(QStringLiteral("%1/%2").arg(place + 1).arg(places.size()));
  view->showPlace(places[place]);
}

void Preview::Private::print(bool ask) {
  try {
    QPrinter printer(QPrinter::HighResolution);
    if (ask) {
      PrintDialog dialog(printer, view->document().pageCount(), view);
      if (!ui::dialogs().run(dialog)) return;
    } else if (QPrinterInfo::defaultPrinter().isNull()) {
      throw std::runtime_error("Máy này chưa có máy in mặc định.");
    }
    const Waiting waiting;
    view->document().print(printer);
  } catch (const std::exception& error) {
    ui::dialogs().error(kFailed, QString::fromUtf8(error.what()));
  }
}

void Preview::Private::save(const QString& caption, const QString& suffix, const QString& filter,
                            void (Document::*save)(const QString&) const) {
  QString name = view->document().title().isEmpty() ? QStringLiteral("Báo cáo") : view->document().title();
  name.replace(QRegularExpression("[\\\\/:*?\"<>|\\s]+"), " ");
  const QString path = ui::dialogs().saveFile(caption, filter, name.trimmed() + suffix);
  if (path.isEmpty()) return;
  try {
    const Waiting waiting;
    (view->document().*save)(path);
  } catch (const std::exception& error) {
    ui::dialogs().error(kFailed, QString::fromUtf8(error.what()));
  }
}

void Preview::Private::showZoom() {
  const QSignalBlocker quiet(zoom);
  const auto known = std::find_if(std::begin(kZooms), std::end(kZooms),
                                  [&](const auto& z) { return z.factor == view->zoom(); });
  if (known != std::end(kZooms))
    zoom->setCurrentIndex(int(known - kZooms));
  else
    zoom->setEditText(QStringLiteral("%1%").arg(std::lround(view->scale() * 100)));
}

Preview::Preview(QWidget* parent) : QWidget(parent), d(std::make_unique<Private>()) {
  d->view = new PageView(this);
  d->bar = new QToolBar(this);
  d->page = new QSpinBox(this);
  d->pages = new QLabel(this);
  d->zoom = new QComboBox(this);
  d->search = new QLineEdit(this);
  d->found = new QLabel(this);

  d->page->setObjectName("page");
  d->search->setObjectName("search");
  d->found->setObjectName("found");

  d->bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
  const auto action = [this](const char* icon, const QString& caption, const QString& hint,
                             const QKeySequence& key, auto call) {
    QAction* result = d->bar->addAction(ui::icon(icon), caption, this, call);
    result->setShortcut(key);
    result->setShortcutContext(Qt::WidgetWithChildrenShortcut);
    result->setToolTip(key.isEmpty() ? hint : QStringLiteral("%1 (%2)").arg(hint, key.toString()));
    return result;
  };
  const auto arrow = [&](const char* icon, const QString& hint, auto call) {
    action(icon, {}, hint, {}, call);
  };

  action("print", "In...", "Chọn máy in và trang", QKeySequence::Print, [this] { d->print(true); });
  action("", "In ngay", "In ra máy in mặc định", {}, [this] { d->print(false); });
  d->bar->addSeparator();
  for (const auto& file : kFiles) {
    d->exports << action(file.icon, file.caption, QStringLiteral("%1 (*%2)").arg(file.caption, file.suffix),
                         {}, [this, &file] { d->save(file.caption, file.suffix, file.filter, file.save); });
  }
  d->exports << d->bar->addSeparator();

  arrow("up", "Trang trước", [this] { showPage(d->view->page() - 1); });
  d->page->setButtonSymbols(QSpinBox::NoButtons);
  d->page->setAlignment(Qt::AlignCenter);
  d->page->setKeyboardTracking(false);
  d->bar->addWidget(d->page);
  d->bar->addWidget(d->pages);
  arrow("down", "Trang sau", [this] { showPage(d->view->page() + 1); });
  d->bar->addSeparator();

  d->zoom->setEditable(true);
  d->zoom->setInsertPolicy(QComboBox::NoInsert);
  d->zoom->setMinimumContentsLength(14);
  for (const auto& zoom : kZooms) d->zoom->addItem(zoom.caption);
  d->bar->addWidget(d->zoom);
  d->bar->addSeparator();

  d->search->setPlaceholderText("Tìm trong báo cáo");
  d->search->setClearButtonEnabled(true);
  d->search->setMaximumWidth(fontMetrics().averageCharWidth() * 34);
  d->bar->addWidget(d->search);
  arrow("left", "Tìm ngược lên", [this] { d->find(-1); });
  arrow("right", "Tìm tiếp", [this] { d->find(1); });
  d->bar->addWidget(d->found);

  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins({});
  layout->setSpacing(0);
  layout->addWidget(d->bar);
  layout->addWidget(d->view);
  setFocusProxy(d->view);

  connect(d->page, &QSpinBox::valueChanged, this, [this](int page) { showPage(page - 1); });
  connect(d->view, &PageView::pageChanged, this, [this](int page) {
    const QSignalBlocker quiet(d->page);
    d->page->setValue(page + 1);
  });
  connect(d->view, &PageView::zoomChanged, this, [this] { d->showZoom(); });
  connect(d->zoom, &QComboBox::activated, this,
          [this](int index) { d->view->setZoom(kZooms[index].factor); });
  connect(d->zoom->lineEdit(), &QLineEdit::editingFinished, this, [this] {
    bool isNumber = false;
    const double percent = d->zoom->currentText().remove(u'%').trimmed().toDouble(&isNumber);
    if (isNumber && percent > 0 && std::lround(percent) != std::lround(d->view->scale() * 100))
      d->view->setZoom(percent / 100);
    d->showZoom();
  });
  connect(d->search, &QLineEdit::returnPressed, this, [this] { d->find(1); });
  connect(d->search, &QLineEdit::textChanged, this, [this](const QString& text) {
    if (text.isEmpty()) d->forgetSearch();
  });
  auto* toSearch = new QShortcut(QKeySequence::Find, this, [this] { d->search->setFocus(); });
  toSearch->setContext(Qt::WidgetWithChildrenShortcut);
  setDocument({});
}

Preview::~Preview() = default;

void Preview::setDocument(const Document& document) {
  d->forgetSearch();
  d->view->setDocument(document);
  const int count = document.pageCount();
  {
    const QSignalBlocker quiet(d->page);
    d->page->setRange(std::min(1, count), count);
    d->page->setValue(1);
  }
  d->pages->setText(QStringLiteral(" / %1 ").arg(count));
  for (QAction* action : d->bar->actions()) action->setEnabled(count > 0);
  setWindowTitle(document.title());
}

const Document& Preview::document() const { return d->view->document(); }
void Preview::showPage(int page) { d->view->showPage(page); }
void Preview::setExportAllowed(bool allowed) {
  for (QAction* action : d->exports) action->setVisible(allowed);
}

}  // namespace report
