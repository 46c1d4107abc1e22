#include <QCheckBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSpinBox>
#include <QTemporaryDir>
#include <QtTest>

#include "reportlib/core/chosenterm.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/kit/blocks.h"
#include "rules/catalog/unitlist.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/session.h"
#include "rules/printcentre/itemoptions.h"
#include "system/clock.h"
#include "system/machine.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/pages.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/printcentre/printcentre.h"
#include "windows/printcentre/printswitch.h"
#include "windows/printing/reportpreview.h"

using namespace printcentre;

namespace {

void select(udeListReport& window, const QString& key) {
  // Certificates of a completed course leave out everybody else, and the one that comes next those who have
  // completed it.
  if (key.startsWith("CNTN") || key == "CNSongNgu")
    db().exec(
        "insert into udeVanBang (mahs, xeploai, DiemTN) select mahs, N'Khá', 7 from udeHoSoSV "
        "where mahs like '1%' and mahs not in (select mahs from udeVanBang where xeploai not like "
        "N'Không%')");
  else if (key == "CNDangHoc")
    db().exec("delete from udeVanBang");
  const int row = window.catalogue().findRow(key);
  QVERIFY2(row > 0, qPrintable(key));
  window.catalogue().setCurrentCell(row, "rpt");
}

void type(QWidget& window, const QString& box, const QString& text) {
  auto* line = window.findChild<QLineEdit*>(box);
  QVERIFY2(line, qPrintable(box));
  line->setText(text);
}

/// The fullest class whose code ends with this level and mode, from the second year on.
QString classOf(const QString& levelAndMode) {
  return db()
      .value(
          "select top 1 left(mahs, 10) from udeHoSoSV where mahs like ? and substring(mahs, 6, 2) < '25' "
          "group by left(mahs, 10) order by count(*) desc, left(mahs, 10)",
          {"1_______" + levelAndMode + "__"})
      .text();
}

/// Some transcripts are for one level and mode only.
QString classFor(const QString& item) {
  const QHash<QString, QString> kinds{
      {"dsToanKhoaM3", "31"}, {"dsToanKhoaM8", "31"}, {"dsToanKhoaM5", "33"}, {"dsToanKhoaM9", "38"}};
  return classOf(kinds.value(item, "21"));
}

/// What some items ask for before they print.
void chooseUnitAndTerm(udeListReport& window, const QString& item, const QString& classCode) {
  chooseIn(window, kUnitBox, LoadHocPhanLop(classCode).first().key);
  if (window.findChild<QWidget*>(offered::kPeriod) && !item.startsWith("dsToanKhoa"))
    chooseIn(window, offered::kPeriod, "= 1");
}

/// Gives a box another value than it has, as the user does.
void change(QWidget& window, const Option& option, Answers& answers, const QString& picture) {
  QWidget* box = window.findChild<QWidget*>(option.name);
  switch (option.box) {
    case Box::Tick:
      return qobject_cast<QCheckBox*>(box)->click();
    case Box::Number:
      return qobject_cast<QSpinBox*>(box)->setValue(option.name == "KhoanCachTenTruong" ? 100
                                                                                        : option.most / 2);
    case Box::Text:
      return qobject_cast<QLineEdit*>(box)->setText("8");
    case Box::ThreeTexts:
      return box->findChild<QLineEdit*>()->setText("8");
    case Box::Picture:
      answers.give(picture);
      return press(*box, "Chọn");
    case Box::List: {
      auto* list = qobject_cast<ui::ComboList*>(box);
      list->setCurrentIndex(list->currentIndex() > 0 ? list->currentIndex() - 1 : 1);
      emit list->chosen(list->current());
    }
  }
}

/// Pages that could be printed on one sheet though they name different students, or on two though they follow
/// each other in one student's book.
QStringList wrongSheets(const report::Document& document, const QStringList& students) {
  const auto ownerOf = [&](int page) {
    const QString words = pages::texts(document, page).join(' ').simplified();
    QStringList named = students;
    named.removeIf([&](const QString& name) { return !words.contains(name, Qt::CaseInsensitive); });
    return named.size() == 1 ? named.first() : QString();
  };
  QStringList wrong;
  for (int page = 1; page < document.pageCount(); ++page) {
    const QString before = ownerOf(page - 1), own = ownerOf(page);
    if (!before.isEmpty() && !own.isEmpty() && document.page(page).ownSheet != (own != before))
      wrong << QString("%1: %2 after %3").arg(page + 1).arg(own, before);
  }
  return wrong;
}

TreeChoice forClass(const QString& code) { return {.kind = udeListReport::kClassToPrint, .code = code}; }

}  // namespace

class PrintCentre : public QObject {
  Q_OBJECT
  QTemporaryDir folder_;
  std::optional<report::Document> shown_;

  /// The words of the paper that the button opens; empty when none opens.
  QString print(udeListReport& window) {
    shown_.reset();
    press(window, "Xem trang &in");
    return shown_ ? pages::texts(*shown_).join(' ').simplified() : QString();
  }

 private slots:
  void initTestCase() {
    sys::setAppFolder(folder_.path());
    ui::applyStyle();
    gReport().DonVi("TRƯỜNG CAO ĐẲNG SÔNG XANH");
    ShowChildForm = [this](QWidget* window) {
      shown_ = static_cast<udeRptPrev*>(window)->document();
      delete window;
    };
  }
  void init() { useSmallSchool(); }

  void everyItemPrints_data() {
    QTest::addColumn<QString>("key");
    for (const ItemGroup& group : BuildPrintMenu())
      for (const Item& item : group.items)
        if (QString(item.key) != "linkNhapdiem") QTest::newRow(item.key) << item.key;
  }

  void everyItemPrints() {
    QFETCH(QString, key);
    // Blank forms, inner pages about teachers and lessons, and a sheet that must hide the names.
    const QStringList nameless{"sllTKB",  "sllBaiGiang",   "dsphachdiem",   "sllGV",
                               "sllGVA4", "sllBaiGiangCo", "sotaybaigiang", "sotaynhanxet"};
    const QString candidate = db().value("select min(mahs) from udeKhoaThiCT where mahs like '1%'").text();
    const QString cls = key == "theduthi" ? candidate.left(10) : classFor(key);
    QStringList students = Target::ofClass(cls).students();
    if (key == "theduthi") students.prepend(candidate);

    const QString gone = cls + "ZZ";  // since the list was read
    const std::pair<Kind, TreeChoice> targets[] = {
        {OneClass, forClass(cls)},
        {OneStudent, {.students = {students[0]}}},
        {StudentList, {.students = {students[2], gone, students[0]}}}};
    for (const auto& [kind, choice] : targets) {
      Answers answers;
      udeListReport window(choice);
      QCOMPARE(window.catalogue().findRow(key) > 0, bool(findItem(key)->kinds & kind));
      if (!(findItem(key)->kinds & kind)) continue;
      select(window, key);
      chooseUnitAndTerm(window, key, cls);
      if (kind == OneClass && QStringList{"dsthi", "dsthi2", "dsthiTH", "diemth"}.contains(key))
        answers.give("1-99");

      const QString words = print(window);
      QVERIFY2(!words.isEmpty(), qPrintable(answers.shown.join('|')));
      const auto names = [&](const QString& name) { return words.contains(name, Qt::CaseInsensitive); };
      const QString student = GetHoSoSV(students[0]).name;
      QVERIFY2(names(student) || (names(student.section(' ', 0, -2)) && names(student.section(' ', -1))) ||
                   (kind == OneClass && names(GetThongTinLop(cls).name)) || nameless.contains(key),
               qPrintable(words.left(400)));
      QCOMPARE(answers.shown.join(' ').contains(gone), kind == StudentList);
      if (kind != OneClass)
        QCOMPARE(wrongSheets(*shown_, {student, GetHoSoSV(students[2]).name}), QStringList());
    }
  }

  /// General education is only for who left school without it. Other papers name the unit, whatever is
  /// chosen.
  void papersOfAUnitNameThoseWhoTakeIt() {
    const QString cls = classOf("21");
    const ui::ComboItems units = LoadHocPhanLop(cls);
    db().exec("update udeHocPhan set btvh = 1, TenHP = N'Toán bổ túc' where mahp = ?",
              {unitInKey(units[0].key)});
    db().exec("update udeHoSoSV set btvh = 0, Hoten = N'Lê Ngườikhác' where mahs like ?", {cls + '%'});
    db().exec("update udeHoSoSV set btvh = 1, Hoten = N'Lê Ngườihọc' where mahs = ?", {cls + "03"});
    QStringList naming, wrong;
    for (const ItemGroup& group : BuildPrintMenu())
      for (const Item& item : group.items) {
        const QString key = item.key;
        if (!(item.kinds & OneClass) || key == "linkNhapdiem" || key == "theduthi" ||
            key.startsWith("dsToanKhoa"))
          continue;
        Answers answers;
        udeListReport window(forClass(cls));
        select(window, key);
        chooseUnitAndTerm(window, key, cls);
        const bool isAsked = QStringList{"dsthi", "dsthi2", "dsthiTH", "diemth"}.contains(key);
        if (isAsked) answers.give("1-1");
        const auto names = [](const QString& words, const char* name) {
          return words.contains(name, Qt::CaseInsensitive);
        };
        const QString words = print(window);
        if (!names(words, "Toán bổ túc")) continue;
        if (names(words, "Ngườihọc")) naming += key;
        if (!names(words, "Ngườikhác")) continue;
        chooseIn(window, kUnitBox, units[1].key);
        if (isAsked) answers.give("1-1");
        if (!names(print(window), "Toán bổ túc")) wrong += key;
      }
    QCOMPARE(wrong.join(' '), "");
    QVERIFY2(naming.size() >= 14, qPrintable(naming.join(' ')));

    Answers answers;
    udeListReport window({.students = {cls + "01", cls + "03"}, .print = "dsthi"});
    chooseUnitAndTerm(window, "dsthi", cls);
    QVERIFY(print(window).contains("Ngườihọc") && answers.shown.value(0).contains("không học Toán bổ túc"));
    // When he has left, nobody of the two is on it.
    db().exec("delete from udeVanBang");
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LDCN' where mahs = ?", {cls + "03"});
    QVERIFY(!print(window).contains("Ngườihọc"));

    db().exec("update udeHoSoSV set btvh = 0");
    udeListReport nobodys(forClass(cls));
    select(nobodys, "dsthi");
    chooseUnitAndTerm(nobodys, "dsthi", cls);
    answers.expectError("không học Toán bổ túc");
    print(nobodys);
  }

  /// Every text that an item lets the user type stands on its paper, and in its box the next time.
  void typedOptionsReachThePaper_data() { everyItemPrints_data(); }
  void typedOptionsReachThePaper() {
    QFETCH(QString, key);
    const Item& item = *findItem(key);
    if (!item.options) return;
    // But for those that depend on a tick or on a card's model.
    OptionList typed = item.options(key);
    typed.removeIf([](const Option& option) {
      return option.box != Box::Text || option.kept == Kept::InWindow || !option.dependsOn.isEmpty();
    });
    if (typed.isEmpty()) return;
    const QString cls = classFor(key);
    const TreeChoice choice{.students = Target::ofClass(cls).students().mid(0, 1), .print = key};
    Answers answers;
    udeListReport window(choice);
    chooseUnitAndTerm(window, key, cls);
    for (const Option& option : typed) type(window, option.name, '[' + option.name + ']');
    const QString words = print(window);
    udeListReport next(choice);
    QStringList lost;
    for (const Option& option : typed) {
      if (!words.contains('[' + option.name + ']', Qt::CaseInsensitive)) lost += option.name;
      QCOMPARE(next.findChild<QLineEdit*>(option.name)->text(), '[' + option.name + ']');
    }
    QCOMPARE(lost.join(' '), QString());
  }

  /// The other kinds of boxes, and those that count only after another one: each changes a paper, and is
  /// kept.
  void everyOtherOptionReachesAPaper() {
    const QString picture = folder_.filePath("nen.png");
    QImage red(20, 20, QImage::Format_RGB32);
    red.fill(Qt::red);
    red.save(picture);
    const auto changesPaper = [&](const Item& item, const OptionList& all, const Option& option) {
      useSmallSchool();
      // Something for each option to show: a trade class, debts, a ban, a footnote.
      const bool ofTrades = option.name == "thaykhoahinhthuc" || option.name == "Incaclanthitn";
      const QString cls = ofTrades ? classOf("33") : classFor(item.key);
      db().exec("delete from udeChiTietHP");
      db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 2)",
                {cls + "01", unitInKey(LoadHocPhanLop(cls).first().key)});
      SetConfig("TieuDeTN", "Có giá trị sáu tháng");
      SetConfig("OptionsGhiChuHP", "1");
      const TreeChoice choice = item.kinds & StudentList
                                    ? TreeChoice{.students = Target::ofClass(cls).students().mid(0, 4)}
                                    : forClass(cls);
      Answers answers;
      udeListReport window(choice);
      select(window, item.key);
      if (option.name != offered::kTerm && option.name != offered::kSchoolYear)
        chooseUnitAndTerm(window, item.key, cls);
      if (const auto other = std::ranges::find(all, option.dependsOn, &Option::name); other != all.end()) {
        if (other->box == Box::List)
          chooseIn(window, qPrintable(other->name), option.dependsOnValues.first());
        else
          window.findChild<QCheckBox*>(other->name)->setChecked(option.dependsOnValues.contains("1"));
      }
      if (option.name.startsWith("ThesvHieuTruong"))
        window.findChild<QCheckBox*>(offered::kBackSide)->click();
      const auto paper = [&] {
        const QString words = print(window);
        return std::pair(words, shown_ ? shown_->image(0) : QImage());
      };
      const auto stored = [&] {
        PrintOptions next;
        next.loadIn({option}, {});
        return next.value(option.name);
      };
      const auto before = paper();
      const QString was = option.kept == Kept::InWindow ? QString() : stored();
      change(window, option, answers, picture);
      return paper() != before && (option.kept == Kept::InWindow || stored() != was);
    };

    // These only name a model for other windows, need an exam, or tell only one choice from all others.
    QSet<QString> reached{"defCN", "defBangDiem", "defdsthi", offered::kSitting, offered::kGraduation},
        missed;
    for (const ItemGroup& group : BuildPrintMenu())
      for (const Item& item : group.items) {
        if (!item.options || item.options == offered::examCard) continue;
        const OptionList all = item.options(item.key) + offered::always();
        for (const Option& option : all) {
          const bool isTyped =
              option.box == Box::Text && option.kept != Kept::InWindow && option.dependsOn.isEmpty();
          if (isTyped || reached.contains(option.name)) continue;
          (changesPaper(item, all, option) ? reached : missed) += option.name;
        }
      }
    QCOMPARE((missed - reached).values().join(' '), QString());
  }

  /// Also for somebody who may not store it, in a school that has stored none or an empty one.
  void aPaperHasTheTitleThatItsBoxShows() {
    db().exec("update udeConfig set VarValue = '' where VarName like 'tenBC%' or VarName like 'TieuDeRL%'");
    for (const char* key : {"tenBCdsToanKhoa", "tenBCCNTNM1"}) SetConfig(key, "");
    db().exec("delete from udeConfig where VarName in ('tenBCCNdanghocA5', 'tenBCdenghi')");
    logInAs("HIEUTRUONG");
    for (const ItemGroup& group : BuildPrintMenu())
      for (const Item& item : group.items)
        for (const Option& option : item.options ? item.options(item.key) : OptionList()) {
          if (!option.neverEmpty) continue;
          const QString cls = classFor(item.key);
          Answers answers;
          udeListReport window({.students = {cls + "01"}, .print = item.key});
          chooseUnitAndTerm(window, item.key, cls);
          print(window);
          QVERIFY2(shown_ && pages::texts(*shown_).contains(option.preset), item.key);
        }
  }

  void onlyWhatTheUserChangedIsWritten() {
    Answers answers;  // it is told that the student hasn't graduated
    SetConfig("tenBCCNTNM2", "");
    udeListReport window({.students = {classOf("21") + "01"}, .print = "CNTNM2"});
    SetConfig("NguoiKy1", "Người ký mới");  // at another workstation
    window.findChild<QCheckBox*>("InghichuTN")->setChecked(true);
    type(window, "TieuDeTN", "Có giá trị sáu tháng");
    const QString words = print(window);
    QVERIFY(words.contains("Người ký mới") && words.contains("Có giá trị sáu tháng"));
    QVERIFY(words.contains("GIẤY CHỨNG NHẬN TỐT NGHIỆP"));
  }

  void theNumberOfOneCertificateIsntTheNextOnes() {
    const QString cls = classOf("21");
    Answers answers;
    udeListReport window({.students = {cls + "01"}, .print = "CNTNM2"});
    type(window, "CNTNM2", "Số 77");
    QVERIFY(print(window).contains("Số 77") && print(window).contains("Số 77"));
    window.choose({.students = {cls + "02"}, .print = "CNTNM2"});
    QVERIFY(!print(window).contains("Số 77"));
  }

  /// The half year that was chosen stays, whoever is printed next; each counts it from his own first term.
  void aChosenTermIsEverybodysOwn() {
    const QString older = "1010123A21", younger = "1010124A21", newest = "1010125A21";
    const auto year = [](const QString& words) { return words.section("năm thứ:", 1).trimmed().left(1); };
    Answers answers;
    udeListReport window({.students = {older + "01"}, .print = "denghi"});
    chooseIn(window, offered::kPeriod, "= 5");
    QCOMPARE(year(print(window)), "3");
    window.choose({.students = {younger + "01"}, .print = "denghi"});
    QCOMPARE(year(print(window)), "2");
    const QString gone = "1010122A21ZZ";  // since the list was made, and the only one of his year
    window.choose({.students = {older + "01", gone, newest + "01", younger + "01"}, .print = "denghi"});
    print(window);
    QStringList years;
    for (int page = 0; page < shown_->pageCount(); ++page)
      years += year(pages::texts(*shown_, page).join(' '));
    QCOMPARE(years.join(' '), "3 1 2");
    chooseIn(window, offered::kPeriod, "= 4");
    print(window);
    QCOMPARE(shown_->pageCount(), 2);
    QVERIFY(answers.shown.last().contains(newest + "01"));
    for (const char* sheet : {"renluyenHK", "renluyenHK2"}) {
      window.choose({.students = {older + "01", newest + "01", younger + "01"}, .print = sheet});
      chooseIn(window, offered::kSchoolYear, "24");
      const QString words = print(window);
      QVERIFY(words.contains(older + "01") && words.contains(younger + "01") &&
              !words.contains(newest + "01"));
      QVERIFY(answers.shown.last().contains(newest + "01"));
    }
    window.choose({.students = {older + "01", gone, newest + "01", younger + "01"}, .print = "denghi"});
    chooseIn(window, offered::kPeriod, "= 4");
    // The first one is through by then.
    chooseIn(window, offered::kPeriod, "= 8");
    const auto* periods = window.findChild<ui::ComboList*>(offered::kPeriod);
    QCOMPARE(periods->current().text, "= 8: HK 2 (2026-2027)");
    print(window);
    QCOMPARE(shown_->pageCount(), 2);
    QVERIFY(answers.shown.last().contains(older + "01"));
    chooseIn(window, offered::kPeriod, "= 4");
    // Who has left gets none, though he is the only one of his year.
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs = ?", {younger + "01"});
    print(window);
    QCOMPARE(shown_->pageCount(), 1);
    db().exec("update udeHoSoSV set luu = 0 where mahs = ?", {younger + "01"});
    db().exec("insert into udeVanBang (mahs, xeploai) values (?, N'Khá')", {younger + "01"});
    print(window);
    QCOMPARE(shown_->pageCount(), 1);

    QCOMPARE(offered::recounted("< 5", older, younger), "< 3");
    QCOMPARE(offered::recounted("< 7", newest, older), "< 7");  // his course has no more terms
    QCOMPARE(offered::recounted("Năm 3", older, newest), "Năm 1");
    QCOMPARE(offered::recounted("= 4", older, newest), "");
  }

  void whoFailedGetsNoCertificateThoughHeIsTheOnlyOneOfHisLevel() {
    const QString graduate = classOf("21") + "01", other = classOf("33") + "01";
    db().exec("delete from udeVanBang where mahs in (?, ?)", {graduate, other});
    db().exec("insert into udeVanBang (mahs, xeploai) values (?, N'Khá'), (?, N'Không đạt')",
              {graduate, other});
    Answers answers;
    udeListReport window({.students = {other, graduate}, .print = "CNTNM1"});
    QVERIFY(print(window).contains(GetHoSoSV(graduate).name, Qt::CaseInsensitive));
    QCOMPARE(shown_->pageCount(), 1);
    QVERIFY2(answers.shown.last().contains("Không in vì chưa tốt nghiệp"), qPrintable(answers.shown.last()));
  }

  void aReaderChangesOnlyHisOwnOptions() {
    logInAs("HIEUTRUONG");
    udeListReport window({.students = {classOf("21") + "01"}, .print = "dsToanKhoa"});
    QVERIFY(!window.findChild<QWidget*>("NguoiKy")->isEnabled());
    QVERIFY(print(window).contains("KHEN THƯỞNG"));
    window.findChild<QCheckBox*>("InKT")->setChecked(true);
    QVERIFY(!print(window).contains("KHEN THƯỞNG"));

    PrintOptions options;
    options.loadIn(offered::signers({}), {});
    options.set("NguoiKy", "Tôi");
    QVERIFY_THROWS_EXCEPTION(Refusal, options.luuIn());
  }

  /// Who works with a part of the school has the school's signers until he types his own.
  void whoTypesASignerForHisFacultySignsNobodyElsesPapers() {
    const TreeChoice choice{.students = {classOf("21") + "01"}, .print = "CNQS"};
    grantItems(GetMaHsByAccount("GIAOVU1"), {"CNQS"});
    Answers answers;
    const auto signer = [&](const char* account, const QString& typed = {}) {
      logInAs(account);
      udeListReport window(choice);
      if (!typed.isEmpty()) type(window, "NguoiKy1", typed);
      const QString words = print(window), name = kit::Signers().NguoiKy1;
      return words.contains(name) ? name : "another than " + name;
    };
    QCOMPARE(signer("DAOTAO", "Lê Một"), "Lê Một");
    QCOMPARE(signer("GIAOVU1"), "Lê Một");
    QCOMPARE(signer("GIAOVU1", "Cô Chủ Nhiệm"), "Cô Chủ Nhiệm");
    QCOMPARE(signer("DAOTAO"), "Lê Một");
    QCOMPARE(signer("DAOTAO", "Lê Hai"), "Lê Hai");
    QCOMPARE(signer("GIAOVU1"), "Cô Chủ Nhiệm");
    // What is the school's, too, isn't his own: whoever follows there signs his papers.
    QCOMPARE(signer("GIAOVU1", "Lê Hai"), "Lê Hai");
    QCOMPARE(signer("DAOTAO", "Lê Ba"), "Lê Ba");
    QCOMPARE(signer("GIAOVU1"), "Lê Ba");
    QCOMPARE(signer("GIAOVU1", "Lê Bốn"), "Lê Bốn");
    for (const char* name : {"Lê Bốn", "Lê Năm"}) QCOMPARE(signer("DAOTAO", name), name);
    QCOMPARE(signer("GIAOVU1"), "Lê Năm");
  }

  void everybodyPreparesHisOwnPapers() {
    Answers answers;
    const auto preparer = [&](const char* account, const QString& typed = {}) {
      logInAs(account);
      udeListReport window({.students = {classOf("21") + "01"}, .print = "CNVV"});
      if (!typed.isEmpty()) {
        type(window, "NguoiLap1", typed);
        print(window);
      }
      return kit::Signers().NguoiLap1;
    };
    QCOMPARE(preparer("DAOTAO", "Lê Một"), "Lê Một");
    QCOMPARE(preparer("ADMIN"), "");
    QCOMPARE(preparer("ADMIN", "Lê Hai"), "Lê Hai");
    QCOMPARE(preparer("DAOTAO"), "Lê Một");
  }

  void aLetterSaysWhatItsBoxesSay() {
    Answers answers;  // some letters tell that the student has left, or hasn't graduated
    const TreeChoice choice{.students = {classOf("21") + "01"}, .print = "gioithieu"};
    {
      udeListReport window(choice);
      type(window, "noidungCNEgioithieu", "Đi thực tập");
      print(window);
      SetConfig("noidungCNEgioithieu", "Của người khác");  // at another workstation
      SetConfig("NguoiKy1", "Người ký mới");
      const QString words = print(window);
      QVERIFY(words.contains("Đi thực tập") && words.contains("Người ký mới"));
      QCOMPARE(window.findChild<QLineEdit*>("NguoiKy1")->text(), "Người ký mới");

      select(window, "CNVV");
      window.findChild<QCheckBox*>("xacnhanhocphiThang")->setChecked(true);
      type(window, "hocphiThang", "1.250.000");
      type(window, "NguoiLap1", "Lê Của Tôi");
      print(window);
      SetConfig("hocphiThang", "2.000.000");
      SetConfig("NguoiLap1" + gMaHs, "Người khác");
      const QString loan = print(window);
      QVERIFY2(loan.contains("theo tháng: 1 250 000") && loan.contains("Lê Của Tôi"), qPrintable(loan));
      SetConfig("xacnhanhocphiThang", "0");
      QVERIFY(print(window).contains("theo tháng: 1 250 000"));
    }
    logInAs("HIEUTRUONG");
    const std::pair<const char*, const char*> letters[] = {{"gioithieu", "noidungCNEgioithieu"},
                                                           {"gioithieu", "gioithieu"},
                                                           {"CNdanghocA5", "CNdanghocA5"},
                                                           {"CNQS", "CNQS"},
                                                           {"denghi", "denghi"},
                                                           {"CNTNM2", "CNTNM2"},
                                                           {"CNTNM3", "CNTNM3"}};
    db().exec("delete from udevanbang where mahs = ?", {choice.students[0]});
    for (const auto& [letter, box] : letters) {
      udeListReport window({.students = choice.students, .print = letter});
      if (QString(letter) == "denghi") chooseIn(window, offered::kPeriod, "= 1");
      const QString stored = GetConfig(box);
      type(window, box, "Riêng tôi");
      QVERIFY2(window.findChild<QLineEdit*>(box)->isEnabled(), box);
      QVERIFY(!window.findChild<QLineEdit*>("NguoiKy")->isEnabled());
      QVERIFY2(print(window).contains("Riêng tôi", Qt::CaseInsensitive), box);
      QCOMPARE(GetConfig(box), stored);
    }
    udeListReport card({.students = choice.students, .print = "thesv"});
    const auto page = [&] { return print(card), shown_->image(0); };
    const QImage before = page();
    chooseIn(card, offered::kCardModel, "5");
    QVERIFY(page() != before);
    QVERIFY(!card.findChild<QLineEdit*>("tenThe")->isEnabled());
    QVERIFY(GetConfig(offered::kCardModel) != "5");
  }

  void aTextOfOnePersonIsOnNobodyElsesPapers() {
    const QString cls = classOf("21");
    const std::tuple<const char*, const char*, const char*> texts[] = {
        {"CNVV", "hocphiThang", "2.000.000"},
        {"dsthi", "slbaithi", "Số bài của trường"},
        {"dsToanKhoa", "noidungkhenky", "Khen thưởng của trường"}};
    SetConfig("xacnhanhocphiThang", "1");
    for (const auto& [item, box, text] : texts) SetConfig(box, text);
    for (const char* account : {"DAOTAO", "HIEUTRUONG"})
      for (const auto& [item, box, text] : texts) {
        logInAs(account);
        Answers answers;
        const auto prints = [&](udeListReport& window, const QString& words) {
          if (QString(item) == "dsthi") answers.give("1-99");
          const QString paper = print(window);
          return paper.contains(QString(words).replace('.', ' ')) || paper.contains(words);
        };
        udeListReport window(forClass(cls));
        select(window, item);
        chooseUnitAndTerm(window, item, cls);
        QVERIFY2(prints(window, text), box);
        type(window, box, "3.000.000");
        QVERIFY2(prints(window, "3.000.000"), box);
        SetConfig(box, "4.000.000", {}, Scope::User);  // of himself, at another workstation
        QVERIFY2(prints(window, "3.000.000"), box);
        udeListReport next(forClass(cls));
        select(next, item);
        QCOMPARE(next.findChild<QLineEdit*>(box)->text(), "4.000.000");
        QCOMPARE(GetConfig(box), text);
      }
  }

  void optionsAreSavedThoughNoPaperIsChosen() {
    Answers answers;
    udeListReport window(forClass(classOf("21")));
    grid::Grid& items = window.catalogue();
    int heading = 1;
    while (!items.rowKey(heading).isEmpty()) ++heading;
    items.setCurrentCell(heading, "rpt");
    auto* box = window.findChild<QCheckBox*>("inmau");
    box->click();
    answers.expectError("Cần chọn mẫu in");
    print(window);
    QCOMPARE(GetSettingDbIni("Options", "inmau", "0", Scope::User), box->isChecked() ? "1" : "0");
  }

  void whatIsOfferedPrints_data() {
    QTest::addColumn<QString>("account");
    for (const char* account : {"GIAOVU1", "GV10103", "HIEUTRUONG"}) QTest::newRow(account) << account;
  }
  void whatIsOfferedPrints() {
    QFETCH(QString, account);
    const QString teacher = GetMaHsByAccount("GV10103");
    const QString taught =
        db().value("select min(Malop) from udeTKB where MaGV = ? and len(Malop) = 10 and hoanthanh = 0",
                   {teacher})
            .text();
    const QString sitting = db().value("select min(mahs) from udeKhoaThiCT where mahs like '1%'").text();
    int printed = 0;
    for (const ItemGroup& group : BuildPrintMenu())
      for (const Item& item : group.items) {
        const QString key = item.key;
        logInAs(account);
        const QString cls = gMaHs == teacher        ? taught
                            : key == "theduthi"     ? sitting.left(10)
                            : key == "dsToanKhoaM5" ? "1010324Z33"  // of the clerk's faculty
                                                    : classFor(key);
        Answers answers;
        udeListReport window(forClass(cls));
        if (window.catalogue().findRow(key) == 0 || key == "linkNhapdiem") continue;
        select(window, key);
        chooseUnitAndTerm(window, key, cls);
        if (QStringList{"dsthi", "dsthi2", "dsthiTH", "diemth"}.contains(key)) answers.give("1-99");
        QVERIFY2(!print(window).isEmpty(), qPrintable(key + ": " + answers.shown.join('|')));
        QCOMPARE(answers.shown.filter("Không in"), QStringList());
        ++printed;
      }
    QVERIFY(printed > 10);
  }

  void itemsAreGrantedOneByOne() {
    const QString cls = classOf("21");
    grantItems(GetMaHsByAccount("DAOTAO"), {"CNQS", "luubang", "CNVV"});
    {
      udeListReport window(forClass(cls));
      QVERIFY(window.catalogue().editCell(window.catalogue().findRow("CNVV"), "an", "1"));
    }
    logInAs("DAOTAO");
    udeListReport window(forClass(cls));
    QStringList keys;
    for (int row = 1; row <= window.catalogue().rowCount(); ++row) keys += window.catalogue().rowKey(row);
    QCOMPARE(keys, (QStringList{"", "CNQS", "luubang"}));
    for (const char* key : {"CNVV", "sokq1"})
      QVERIFY_THROWS_EXCEPTION(Refusal, printItem({*findItem(key), Target::ofClass(cls)}));
    QVERIFY_THROWS_EXCEPTION(Refusal, grantItems(gMaHs, {"sokq1"}));

    logInAs("GIAOVU2");
    const QString foreign = db().value("select min(mahs) from udeHoSoSV where mahs like '101%'").text();
    QVERIFY_THROWS_EXCEPTION(Refusal, Target::ofStudents({foreign}));
    QVERIFY_THROWS_EXCEPTION(Refusal, Target::ofClass(foreign.left(10)));
  }

  void eachItemHasItsOwnLength() {
    udeListReport window({.students = {classOf("21") + "01"}, .print = "gioithieu"});
    const auto topOf = [&](const char* key) {
      select(window, key);
      print(window);
      return shown_->page(0).texts().front()->top;
    };
    const int before = topOf("gioithieu"), other = topOf("CNdanghocA5");
    const int row = window.catalogue().findRow("gioithieu");
    QCOMPARE(window.catalogue().number(row, "DoCao"), 250);
    QVERIFY(window.catalogue().editCell(row, "DoCao", "350"));
    QCOMPARE(topOf("gioithieu"), before + 100);
    QCOMPARE(topOf("CNdanghocA5"), other);
  }

  void whatIsMissingIsAskedFor_data() {
    QTest::addColumn<QString>("key");
    QTest::addColumn<QString>("message");
    QTest::newRow("unit") << "sllDiemHP"
                          << "Cần chọn học phần để in điểm";
    QTest::newRow("period") << "HSSV_diem"
                            << "Chọn Học kỳ hoặc Năm học";
    QTest::newRow("term") << "denghi"
                          << "Phải chọn học kỳ cần in";
    QTest::newRow("level") << "dsToanKhoaM3"
                           << "Chỉ dành cho hệ trung cấp";
    QTest::newRow("mode") << "dsToanKhoaM9"
                          << "QD22";
  }
  void whatIsMissingIsAskedFor() {
    QFETCH(QString, key);
    QFETCH(QString, message);
    Answers answers;
    udeListReport window(forClass(classOf("21")));
    select(window, key);
    answers.expectError(message);
    QCOMPARE(print(window), QString());
  }

  void aClassWithoutStudentsIsSaidToHaveNone() {
    const QString cls = classOf("21");
    db().exec("delete from udeHoSoSV where mahs like ?", {cls + '%'});
    Answers answers;
    udeListReport window(forClass(cls));
    for (const char* key : {"HSSV_diem", "renluyenHK"}) {
      select(window, key);
      chooseUnitAndTerm(window, key, cls);
      answers.expectError("Không có sinh viên nào để in.");
      QCOMPARE(print(window), QString());
    }
  }

  void examListsTakeARangeOfTheClass() {
    const QString cls = classOf("21");
    const QStringList students = Target::ofClass(cls).students();
    Answers answers;
    udeListReport window(forClass(cls));
    select(window, "dsthi2");
    answers.give("2-3");
    const QString words = print(window);
    for (int i = 0; i < 4; ++i) QCOMPARE(words.contains(GetMaSV(students[i])), i == 1 || i == 2);
    QVERIFY(words.contains("Cán bộ coi thi 1"));  // which nobody had stored
    answers.give({});
    QCOMPARE(print(window), QString());
  }

  void eachCohortGetsItsOwnTerm() {
    const auto studentOf = [](const char* cohort) {
      return db()
          .value("select min(mahs) from udeHoSoSV where mahs like ?", {QString("1____%1%").arg(cohort)})
          .text();
    };
    udeListReport window({.students = {studentOf("24"), studentOf("23")}, .print = "renluyenHK"});
    chooseIn(window, offered::kSchoolYear, "24");
    print(window);
    QVERIFY(shown_->pageText(0).contains("2024 - 2025"));
    QVERIFY(shown_->pageText(shown_->pageCount() / 2).contains("2024 - 2025"));
    QCOMPARE(offered::periodTexts(4),
             (QStringList{"= 1", "= 2", "Năm 1", "= 3", "< 4", "= 4", "Năm 2", "< 5"}));
  }

  void theTermIsStoredOnlyWhenItWasChosen() {
    const auto stored = [] {
      return db()
          .value(
              "select count(*) from udeConfig where VarName like '%OptionsInhocky' or VarName like "
              "'%OptionsInnam'")
          .integer();
    };
    const qint64 before = stored();
    udeListReport window({.students = {classOf("21") + "01"}, .print = "renluyenHK"});
    print(window);
    QCOMPARE(stored(), before);
    chooseIn(window, offered::kSchoolYear, "24");
    print(window);
    QCOMPARE(stored(), before + 1);

    const auto back = qScopeGuard([] { sys::setToday(kSmallSchoolDay); });
    const auto yearOn = [](QDate day) {
      sys::setToday(day);
      const udeListReport later(forClass(classOf("21")));
      return later.findChild<ui::ComboList*>(offered::kSchoolYear)->currentKey() + ' ' + chosenYearAndTerm();
    };
    QCOMPARE(yearOn({2026, 1, 31}), "24 2024");
    QCOMPARE(yearOn({2026, 2, 1}), "25 2025");
    QCOMPARE(yearOn({2026, 8, 1}), "26 2026");
    sys::setToday(kSmallSchoolDay);
    SetConfig("OptionsInnam", "19", {}, Scope::User);  // by an earlier version
    QCOMPARE(yearOn(kSmallSchoolDay), "25 2025");
  }

  void theClassBookHasTheClasssOwnYear() {
    Answers answers;
    const TreeChoice older{.kind = udeListReport::kClassToPrint, .code = "1010123A21", .print = "sllBia"};
    TreeChoice younger = older, over = older;
    younger.code = "1010124A21";
    over.code = "1010121A21";
    auto window = std::make_unique<udeListReport>(younger);
    const auto yearFor = [&](const TreeChoice& choice, const char* chosen = nullptr) {
      window->choose(choice);
      if (chosen) chooseIn(*window, offered::kYearOfCourse, chosen);
      return print(*window).section("Năm học: ", 1).left(9);
    };
    QCOMPARE(yearFor(younger), "2025-2026");
    QCOMPARE(yearFor(older), "2025-2026");
    QCOMPARE(yearFor(over), "2023-2024");
    QCOMPARE(yearFor(older, "2"), "2024-2025");
    QCOMPARE(yearFor(younger), "2024-2025");
    QCOMPARE(yearFor(older, "10"), "2023-2026");
    QCOMPARE(yearFor(younger), "2024-2027");
    window = std::make_unique<udeListReport>(younger);
    QCOMPARE(yearFor(younger), "2025-2026");
  }

  void whoOwesTuitionIsOnTheNextWindowsLists() {
    db().exec("delete from udeChiTietHP");
    const QString student = classOf("21") + "01";
    Answers answers;
    const auto listsHim = [&](bool checked) {
      udeListReport window({.students = {student}, .print = "dsthi"});
      if (checked) window.findChild<QCheckBox*>("KTHP")->click();
      return print(window).contains(GetHoSoSV(student).name.section(' ', 0, -2));
    };
    QVERIFY(!listsHim(true) && listsHim(false));
  }

  /// Whoever prints them each summer has chosen it once.
  void recordBooksKeepTheirGraduation() {
    Answers answers;
    const TreeChoice graduate{.students = {"1010121A2101"}, .print = "inso"};
    const auto hasIt = [&](const char* chosen = nullptr) {
      udeListReport window(graduate);
      if (chosen) chooseIn(window, offered::kGraduation, chosen);
      return print(window).contains("Xếp loại tốt nghiệp: Khá");
    };
    QVERIFY(!hasIt() && hasIt("10"));
    const auto back = qScopeGuard([] { sys::setToday(kSmallSchoolDay); });
    sys::setToday(kSmallSchoolDay.addYears(1));
    QVERIFY(hasIt());
  }

  void itStaysWithItsTargetAndOpensTheMarkSheet() {
    const QString cls = classOf("21"), unit = unitInKey(LoadHocPhanLop(cls).first().key);
    udeListReport(forClass(cls)).close();
    udeListReport window({.kind = "lo", .code = classOf("31")});
    QCOMPARE(window.windowTitle(), "In theo lớp: " + GetThongTinLop(cls).name);

    QString given;
    const QScopedValueRollback commands(runCommand);
    runCommand = [&](const QString& key, const TreeChoice& choice) {
      given = key + choice.code + choice.courseUnit;
    };
    window.choose({.kind = "lo", .code = cls, .courseUnit = unit, .print = "linkNhapdiem"});
    const auto year = [&] { return window.findChild<ui::ComboList*>(offered::kSchoolYear)->currentKey(); };
    QCOMPARE(year(), cls.mid(5, 2));
    window.choose({.kind = "lo", .code = cls});  // the unit stays chosen, and so does its year
    QCOMPARE(year(), cls.mid(5, 2));
    print(window);
    QCOMPARE(given, "ql_ndiem" + cls + unit);

    window.show();
    grab(window, "printcentre-folded");
    for (const char* key : {"dsToanKhoa", "dsthiTH", "thesv"}) {
      window.choose({.kind = "lo", .code = cls, .print = key});
      grab(window, QString("printcentre-") + key);
    }
  }

  void tabGoesThroughTheBoxesBeforeTheButtons() {
    udeListReport window(forClass(classOf("21")));
    window.show();
    window.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    for (const char* paper : {"dsthiTH", "thesv"}) select(window, paper);  // the second one brings new boxes
    QStringList names;
    window.findChild<QWidget*>(kUnitBox)->setFocus();
    while (!qobject_cast<QPushButton*>(QApplication::focusWidget())) {
      names << QApplication::focusWidget()->objectName();
      QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    }
    names.removeAll(QString());
    QCOMPARE(names.join(' '), "cboMon Inhocky Innam KhoanCachTenTruong inmau mauThe tenThe");
  }

  void storedTextsAreWrittenAndPrinted() {
    Answers answers;
    const QString student = classOf("21") + "01";
    udeListReport window({.students = {student}, .print = "baocao"});
    window.show();
    press(window, "Cấu hình");
    grab(window, "printcentre-baocao");
    const auto count = [] { return db().value("select count(*) from udeBaoCao where Loai = 0").number(); };
    const double before = count();
    press(window, "Tạo mới");
    window.findChild<QPlainTextEdit*>("ND")->insertPlainText("Mời lớp <<LOP>> dự lễ.");
    press(window, "Lưu");
    press(window, "Lưu");
    QCOMPARE(count(), before + 1);
    QVERIFY(print(window).contains("Mời lớp " + GetThongTinLop(student).name + " dự lễ."));

    db().exec("delete from udeBaoCao where Loai = 0");
    answers.give(true);
    press(window, "Lưu");
    QCOMPARE(count(), 1);
  }

  /// Also when the window was closed between one class and the next.
  void theChosenLetterAndListStay() {
    db().exec(
        "insert into udeBaoCao (Loai, TieuDe, NoiDung) values (0, 'Thu', 'first'), (0, 'Thu', 'second')");
    db().exec("insert into udemauIn (tenthe, Loai) values ('DS 1', '10'), ('DS 2', '10')");
    const QString letter = db().value("select max(ID) from udeBaoCao where Loai = 0").text();
    const auto open = [](const QString& cls) { return std::make_unique<udeListReport>(forClass(cls)); };
    const auto chosen = [](udeListReport& window) {
      return window.catalogue().text(window.catalogue().currentRow(), "rpt");
    };
    Answers answers;
    auto window = open(classOf("21"));
    select(*window, "baocao");
    auto* letters = window->findChild<ui::ComboList*>(kStoredTextBox);
    QVERIFY(letters->selectNumber(letter.toInt()));
    emit letters->chosen(letters->current());
    window->close();
    window = open(classOf("33"));
    QVERIFY2(print(*window).contains("second"), qPrintable(answers.shown.join('|')));

    grid::Grid& catalogue = window->catalogue();
    catalogue.setCurrentCell(catalogue.findRow(kDesignedList) + 1, "rpt");
    const QString list = chosen(*window);
    QVERIFY(catalogue.rowKey(catalogue.currentRow()) == kDesignedList);
    window->close();
    window = open(classOf("21"));
    QCOMPARE(chosen(*window), list);
  }
};

QTEST_MAIN(PrintCentre)
#include "tst_printcentre.moc"
