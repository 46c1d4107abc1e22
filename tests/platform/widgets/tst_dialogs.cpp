#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QToolTip>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <QtTest>

#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "widgets/combolist.h"
#include "widgets/progress.h"
#include "widgets/style.h"

/// Here, as on XFCE and GNOME, Enter presses whatever a blank does. Qt asks this for the keys.
class Q_DECL_EXPORT QPlatformTheme {
 public:
  enum ThemeHint {};
  QVariant themeHint(ThemeHint hint) const;
  static QVariant defaultThemeHint(ThemeHint hint);
};

QVariant QPlatformTheme::themeHint(ThemeHint hint) const {
  using Keys = QList<Qt::Key>;
  const QVariant usual = defaultThemeHint(hint);
  if (usual.metaType() != QMetaType::fromType<Keys>()) return usual;
  return QVariant::fromValue(usual.value<Keys>() + Keys{Qt::Key_Return, Qt::Key_Enter});
}

class TestDialogs : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { ui::applyStyle(); }

  /// The real boxes, answered from within their own event loop.
  void realBoxes() {
    const auto answer = [](const std::function<void(QMessageBox&)>& act) {
      QTimer::singleShot(0, [act] {
        auto& box = *qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        act(box);
        const bool answered = QTest::qWaitFor([&] { return !box.isVisible(); }, 1000);
        box.close();
        QVERIFY(answered);
      });
    };
    QApplication::setOverrideCursor(Qt::WaitCursor);
    QString caption;
    answer([&](QMessageBox& box) {
      QVERIFY(!QApplication::overrideCursor());
      caption = box.button(QMessageBox::Yes)->text();
      box.button(QMessageBox::Yes)->click();
    });
    QVERIFY(ui::dialogs().question("Velmoran", "Có lưu lại hay không ?"));
    QCOMPARE(caption, QString("&Có"));
    QVERIFY(QApplication::overrideCursor());  // for the work that asked
    QTRY_VERIFY(!QApplication::overrideCursor());
    const auto press = [](QMessageBox& box, Qt::Key key) {
      QTest::qWait(750);
      QTest::keyClick(box.focusWidget(), key);
    };
    answer([&](QMessageBox& box) { press(box, Qt::Key_Escape); });
    QVERIFY(!ui::dialogs().question("Velmoran", "Xóa ?"));
    answer([&](QMessageBox& box) { press(box, Qt::Key_Return); });
    QVERIFY(!ui::dialogs().loss("Velmoran", "Xóa ?"));
    answer([&](QMessageBox& box) {
      press(box, Qt::Key_Alt);
      QTest::keyClick(box.focusWidget(), Qt::Key_C, Qt::AltModifier);
    });
    QVERIFY(ui::dialogs().loss("Velmoran", "Xóa ?"));
    answer([&](QMessageBox& box) {
      press(box, Qt::Key_Left);
      QTest::keyClick(box.focusWidget(), Qt::Key_Space);
    });
    QVERIFY(ui::dialogs().loss("Velmoran", "Xóa ?"));

    // What somebody goes on typing answers nothing.
    answer([&](QMessageBox& box) {
      for (const char* words : {"8\r", "Chau\r"}) {
        for (const char* key = words; *key; ++key) QTest::keyClick(&box, *key);
        QVERIFY(box.isVisible());
        QTest::qWait(750);
      }
      for (const Qt::Key key : {Qt::Key_C, Qt::Key_Space, Qt::Key_8, Qt::Key_Return}) {  // slowly
        press(box, key);
        QVERIFY(box.isVisible());
      }
      box.button(QMessageBox::No)->click();
    });
    QVERIFY(!ui::dialogs().question("Velmoran", "Xóa ?"));

    // However many people a message names, its buttons are in sight.
    for (const char* between : {"\n", ", "}) {
      answer([&](QMessageBox& box) {
        grab(box, "names");
        const auto* area = box.findChild<QScrollArea*>();
        QVERIFY(area && area->verticalScrollBar()->maximum() > 0 &&
                area->horizontalScrollBar()->maximum() == 0);
        QVERIFY(box.frameGeometry().height() <= box.screen()->availableSize().height());
        box.button(QMessageBox::Yes)->click();
      });
      QVERIFY(ui::dialogs().question("Velmoran", QStringList(2000, "Nguyễn Thị Ánh").join(between)));
    }

    using Answer = std::optional<bool>;
    const std::tuple<std::function<void(QMessageBox&)>, Answer> decisions[] = {
        {[&](QMessageBox& box) { press(box, Qt::Key_Return); }, true},
        {[](QMessageBox& box) { box.button(QMessageBox::No)->click(); }, false},
        {[](QMessageBox& box) { box.button(QMessageBox::Cancel)->click(); }, {}},
        {[&](QMessageBox& box) { press(box, Qt::Key_Escape); }, {}},
        {[](QMessageBox& box) { box.close(); }, {}},
    };
    for (const auto& [act, decided] : decisions) {
      answer([&](QMessageBox& box) {
        QCOMPARE(box.button(QMessageBox::Cancel)->text(), "Hủy");
        grab(box, "decision");
        act(box);
      });
      QVERIFY(ui::dialogs().decision("Velmoran", "Có lưu lại hay không ?") == decided);
    }
    answer([&](QMessageBox& box) { press(box, Qt::Key_Return); });
    QVERIFY(ui::dialogs().lossOrCancel("Velmoran", "Vẫn chuyển?") == Answer(false));
  }

  /// It would take the tick away, or open the list.
  void enterPressesTheDialogsOwnButton() {
    QDialog dialog;
    auto* frame = new QGroupBox("In");
    auto* tick = new QCheckBox("Hai mặt");
    auto* choice = new QRadioButton("Một trang");
    auto* printers = new QComboBox;
    auto* classes = new ui::ComboList;
    auto* typedInto = new QComboBox;
    auto* print = new QPushButton("In");
    auto* layout = new QVBoxLayout(&dialog);
    layout->addWidget(frame);
    layout->addWidget(print);
    const QList<QWidget*> boxes{tick, choice, printers, classes, new QLineEdit, frame};
    auto* inside = new QVBoxLayout(frame);
    for (QWidget* box : boxes.first(5)) inside->addWidget(box);
    inside->addWidget(typedInto);
    frame->setCheckable(true);
    tick->setChecked(true);
    printers->addItems({"Canon", "HP"});
    classes->setItems({{.text = "1010123A"}});
    typedInto->setEditable(true);
    print->setDefault(true);
    dialog.show();

    QSignalSpy printed(print, &QPushButton::clicked), picked(classes, &ui::ComboList::picked);
    for (QWidget* box : boxes) {
      printed.clear();
      QTest::keyClick(box, Qt::Key_Return);
      QVERIFY2(printed.size() == 1 && !QApplication::activePopupWidget() && !classes->isOpen(),
               box->metaObject()->className());
    }
    QVERIFY(frame->isChecked() && tick->isChecked() && !choice->isChecked());
    QCOMPARE(picked.size(), 1);
    QTest::keyClicks(typedInto, "A4\r");
    QCOMPARE(typedInto->itemText(0), "A4");  // its own Enter takes what was typed
  }

  /// A printer's options are such cells.
  void enterKeepsWhatIsChosenInACell() {
    QTreeWidget options;
    auto* duplex = new QTreeWidgetItem(&options);
    duplex->setFlags(duplex->flags() | Qt::ItemIsEditable);
    duplex->setData(0, Qt::EditRole, false);
    options.show();
    options.editItem(duplex);
    auto* list = options.viewport()->findChild<QComboBox*>();
    QTest::keyClick(list, Qt::Key_Down);
    QTest::keyClick(list, Qt::Key_Return);
    QTRY_VERIFY(duplex->data(0, Qt::EditRole).toBool());
  }

  /// A desktop may have put its own words there.
  void buttonsAreInVietnamese() {
    QDialogButtonBox buttons;
    const auto* yes = buttons.addButton("&Yes", QDialogButtonBox::YesRole);
    const auto* print = buttons.addButton("In danh sách", QDialogButtonBox::ActionRole);
    buttons.show();
    QCOMPARE(yes->text(), "&Có");
    QCOMPARE(print->text(), "In danh sách");
  }

  /// An applicant's address can hold a picture that never ends.
  void textsAreNoHtmlUnlessTheirLabelSaysSo() {
    QLabel name("<img src='x.png'> An"), link("<a href='x'>An</a>");
    link.setTextFormat(Qt::RichText);
    for (QLabel* label : {&name, &link}) label->show();
    QCOMPARE(name.textFormat(), Qt::PlainText);
    QCOMPARE(link.textFormat(), Qt::RichText);
    QToolTip::showText({}, name.text(), &name);
    for (QWidget* window : QApplication::topLevelWidgets())
      if (window->inherits("QTipLabel")) QCOMPARE(qobject_cast<QLabel*>(window)->textFormat(), Qt::PlainText);
    QCOMPARE(QToolTip::text(), name.text());
  }

  /// Typed as usual, without an ending, and taken with Enter. The year of a date is no ending, and a file
  /// that would be replaced is asked about by its whole name; who keeps it may type another name.
  void savedFilesGetTheirEndings() {
    const QTemporaryDir folder;
    QFile old(folder.filePath("Danh sách 20.11.2025.xlsx"));
    QVERIFY(old.open(QFile::WriteOnly));
    const auto save = [&](QStringList names, QMessageBox::StandardButton answer = QMessageBox::Yes) {
      QStringList asked;
      QTimer user;
      connect(&user, &QTimer::timeout, &user, [&] {
        if (auto* question = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
          asked += question->text();
          question->button(answer)->click();
        } else if (auto* name = qobject_cast<QLineEdit*>(QApplication::focusWidget());
                   name && !names.isEmpty()) {
          name->selectAll();
          name->insert(names.takeFirst());
          QTest::keyClick(name, Qt::Key_Return);
        }
      });
      user.start(20);
      const QString path = ui::dialogs().saveFile("Lưu", "Bảng tính (*.xlsx);;Tệp CSV (*.csv)",
                                                  folder.filePath("Danh sách.xlsx"));
      return QFileInfo(path).fileName() + (asked.isEmpty() ? "" : " ?");
    };
    QCOMPARE(save({"Danh sách 21.11.2025"}), "Danh sách 21.11.2025.xlsx");
    QCOMPARE(save({"Danh sách 20.11.2025"}), "Danh sách 20.11.2025.xlsx ?");
    QCOMPARE(save({"Danh sách 20.11.2025", "Lớp A"}, QMessageBox::No), "Lớp A.xlsx ?");
    QCOMPARE(save({"Danh sách.CSV"}), "Danh sách.CSV");
  }

  /// The desktop's boxes look for a pattern letter by letter; users see the plain one.
  void picturesWithCapitalsAreListed() {
    QString shown, wanted;
    QTimer::singleShot(0, [&] {
      auto* box = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
      shown = box->findChild<QComboBox*>("fileTypeCombo")->currentText();
      wanted = box->nameFilters().first();
      box->close();
    });
    ui::dialogs().openFile("Chọn ảnh", "Ảnh (*.bmp *.jpg);;Mọi tệp (*)", {});
    QCOMPARE(shown, "Ảnh (*.bmp *.jpg)");
    QVERIFY2(wanted.endsWith("(*.bmp *.jpg *.BMP *.JPG)"), qPrintable(wanted));
  }

  /// An input method composes in the box, where a list of similar names would take the keys from it.
  void typedNamesAreNotCompleted() {
    const QTemporaryDir folder;
    QVERIFY(QDir(folder.path()).mkdir("Ba thang"));
    QVERIFY(QFile(folder.filePath("Ba lop.xlsx")).open(QFile::WriteOnly));
    const QString preset = folder.filePath("Danh sách.xlsx");
    const std::function<void()> boxes[] = {
        [&] { ui::dialogs().saveFile("Lưu", "Bảng tính (*.xlsx)", preset); },
        [&] { ui::dialogs().openFile("Mở", "Bảng tính (*.xlsx)", folder.path()); },
        [&] { ui::dialogs().chooseFolder("Chọn", folder.path()); },
    };
    for (const auto& open : boxes) {
      bool typed = false, offered = false;
      QTimer::singleShot(0, [&] {
        QWidget* box = QApplication::activeModalWidget();
        auto* name = box->findChild<QLineEdit*>();
        name->setFocus();
        name->clear();
        for (const char* letters : {"B", "a"}) {  // the folder is read after the first
          QTest::keyClicks(name, letters);
          offered |= QTest::qWaitFor([] { return QApplication::activePopupWidget(); }, 200);
        }
        typed = name->text() == "Ba";
        box->close();
      });
      open();
      QVERIFY(typed && !offered);
    }
  }

  /// Whoever changes only the size keeps the rest, also of a font that isn't installed here.
  void theFontBoxKeepsWhatNobodyChanged_data() {
    QTest::addColumn<QFont>("font");
    QTest::newRow("of another system") << QFont("Times New Roman", 13, QFont::Bold);
    QTest::newRow("unknown") << QFont("VNI-Times", 12);
    QTest::newRow("unknown, italic") << QFont("VNI-Times", 12, QFont::Normal, true);
    QTest::newRow("installed") << QFont("Arimo", 9);
    QFont half("Times New Roman");
    half.setPointSizeF(13.5);
    QTest::newRow("half a point") << half;
  }
  void theFontBoxKeepsWhatNobodyChanged() {
    QFETCH(QFont, font);
    const auto choose = [&](const QString& size) {
      QTimer::singleShot(0, [size] {
        auto* box = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        for (auto* edit : box->findChildren<QLineEdit*>())
          if (!size.isEmpty() && edit->validator()) edit->setText(size);
        box->accept();
      });
      const QFont chosen = *ui::dialogs().chooseFont(font);
      return std::tuple(chosen.family(), chosen.pointSizeF(), chosen.bold(), chosen.italic());
    };
    QCOMPARE(choose({}), std::tuple(font.family(), font.pointSizeF(), font.bold(), font.italic()));
    QCOMPARE(choose("16"), std::tuple(font.family(), 16.0, font.bold(), font.italic()));
  }

  void testsAnswerThem() {
    Answers answers;
    answers.give(true);
    answers.give("Thẻ");
    answers.give({});
    answers.expectError("đầy");
    QVERIFY(ui::dialogs().question("Velmoran", "Xóa ?"));
    QCOMPARE(ui::dialogs().input("", "Tên", ""), std::optional(QString("Thẻ")));
    QVERIFY(!ui::dialogs().input("", "Tên", ""));
    ui::dialogs().error("Velmoran", "Ổ đĩa đã đầy");
    QCOMPARE(answers.shown, QStringList({"Xóa ?", "Tên", "Tên", "Ổ đĩa đã đầy"}));
  }

  void unexpectedQuestionFails() {
    QEXPECT_FAIL("", "nobody prepared an answer", Continue);
    Answers answers;
    ui::dialogs().question("Velmoran", "Xóa ?");
  }

  void progressShowsOnlyLongActions() {
    QWidget host;
    host.resize(300, 20);
    host.show();
    {
      ui::Progress nowhere(10);
      nowhere.step();
    }
    ui::Progress::setHost(&host);
    const auto bar = [&] { return host.findChild<QProgressBar*>(); };
    {
      ui::Progress quick(2);
      quick.step("x");
      QVERIFY(!bar());
    }
    {
      ui::Progress outer(4, "Đọc danh sách phòng");
      outer.step();
      QTest::qSleep(200);
      ui::Progress inner(2);
      inner.step();
      QVERIFY(bar()->isVisible());
      QCOMPARE(bar()->value(), 375);  // one step of four, and half of the next
      QVERIFY(bar()->text().startsWith("Đọc danh sách phòng"));
    }
    QVERIFY(!bar()->isVisible());
    ui::Progress::setHost(nullptr);
  }

  void uncountedWorkShowsUntilTheProgramListens() {
    QWidget host;
    host.show();
    QTRY_VERIFY(!QApplication::overrideCursor());
    ui::Progress::setHost(&host);
    const auto shown = [&] {
      const auto* bar = host.findChild<QProgressBar*>();
      return std::pair(bar && bar->isVisible(), bool(QApplication::overrideCursor()));
    };
    for (int action = 0; action < 2; ++action) {
      ui::stillWorking();
      QCOMPARE(shown(), std::pair(false, false));
      QTest::qSleep(200);
      ui::stillWorking();
      QCOMPARE(shown(), std::pair(true, true));
      QTRY_COMPARE(shown(), std::pair(false, false));
    }
    ui::showWaiting();
    QCOMPARE(shown(), std::pair(false, true));
    QTRY_COMPARE(shown(), std::pair(false, false));
    ui::Progress::setHost(nullptr);
  }
};

QTEST_MAIN(TestDialogs)
#include "tst_dialogs.moc"
