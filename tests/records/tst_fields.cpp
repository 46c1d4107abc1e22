#include <QComboBox>
#include <QtTest>

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/persons/webpassword.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/texts.h"
#include "rules/records/archive.h"
#include "rules/records/corrections.h"
#include "rules/records/fieldedits.h"
#include "rules/records/staffrecords.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/grabs.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "windows/base/tablerows.h"
#include "windows/shared/fields/addresspicker.h"
#include "windows/shared/fields/fieldeditors.h"
#include "windows/shared/fields/schoolpicker.h"

/// What the lists of students, applicants and staff share.
class Fields : public QObject {
  Q_OBJECT
  static QString studying() {
    return one("select min(mahs) from udeHoSoSV where luu = 0 and mahs like '101%'");
  }

 private slots:
  void init() { useSmallSchool(); }

  void everyKindGoesFromItsCellIntoTheRecord() {
    SetConfig("nhapdiachicodinh", "1");
    db().exec("update udeSysFields set hidden = 0 where TenField = 'matkhau'");
    const sql::Recordset seen =
        db().query(records::selectRecords("udeHoSoSV") + " where mahs = ?", {studying()});
    grid::Grid list;
    list.setColumns(editableColumns(recordFields("udeHoSoSV")));
    list.setEditable(true);
    new FieldEditors(list, {.table = "udeHoSoSV"});
    showRecord(list, list.addRow(studying()), seen.first());
    sql::Recordset now = seen;
    const records::Edits edits{"udeHoSoSV", seen, now, {takeRecord(list, 1, now)}};
    QVERIFY(edits.changedRecords().isEmpty());

    const QString school = one("select max(madp) from udeDiaPhuong where Loai = 'TR'");
    const QString commune = one("select min(madp) from udeDiaPhuong where len(madp) = 6");
    const struct {
      const char* field;
      QString typed, stored;
    } cases[] = {{"Hoten", " ðỗ  văn   an", "Đỗ Văn An"},
                 {"ngaySinh", "5.5.04", "05/05/2004"},
                 {"NoiSinh", GetTenDiaPhuong(commune.left(2)), commune.left(2)},
                 {"TNPTTH", GetTenDiaPhuong(school), school},
                 {"TNPTTH", one("select TenDP from udeDiaPhuong where madp = ?", {school}), school},
                 {"Doituong", "Hộ nghèo", "DO03"},
                 {"NopHS", "x", "1"},
                 {"Diem1", "7,5", "7.5"},
                 {"TienVay", "8.000.000", "8000000"},
                 {"matkhau", "bí mật", ScramblePass("bí mật")},
                 {"diaChi", "Ấp 2, " + GetTenDiaPhuong(commune), "Ấp 2, " + GetTenDiaPhuong(commune)}};
    for (const auto& typed : cases) QVERIFY2(list.editCell(1, typed.field, typed.typed), typed.field);
    QVERIFY(!list.text(1, "matkhau").contains("bí") && !list.editCell(1, "TNPTTH", "không có trường này"));
    takeRecord(list, 1, now);
    records::checkFields(edits);
    records::completeRecords(edits);
    now.update();
    const sql::Recordset stored = db().query("select * from udeHoSoSV where mahs = ?", {studying()});
    for (const auto& typed : cases) QCOMPARE(stored.first().text(typed.field), typed.stored);
    QCOMPARE(stored.first().text("DiaChiMa"), commune);
    QCOMPARE(stored.first().date("ngaynopHS"), kSmallSchoolDay);
    QCOMPARE(stored.first().text("NGUOISUA"), gMaHs);
  }

  /// Old cards, foreign numbers and what people write in one cell have lost nothing.
  void numbersGetTheirZerosBack_data() {
    QTest::addColumn<QString>("field");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("taken");
    const auto add = [](const char* field, const char* typed, const char* taken) {
      QTest::addRow("%s %s", field, typed) << QString(field) << QString(typed) << QString(taken);
    };
    add("Mobile", "912345678", "0912345678");
    add("DienThoai", " 2838123456 ", "02838123456");
    add("LienLacMe", "912345678", "0912345678");
    for (const char* stays : {"0912345678", "091234567", "84912345678", "+84912345678", "912 345 678",
                              "912345678/987654321", "1900545415", "19001234", "113", "Ấp 2", ""})
      add("Mobile", stays, stays);
    add("CMND", "43056001234", "043056001234");
    add("CMND", "1205001234", "001205001234");
    for (const char* stays : {"043056001234", "04305600123", "225123456", "12345678", "B1234567", "chưa có"})
      add("CMND", stays, stays);
    for (const char* other : {"masv", "sobhxh", "Ghichu"}) add(other, "43056001234", "43056001234");
    // From columns that were too narrow
    for (const char* cut : {"4,3056E+10", "4.31e+10", "4E+10", "####"}) add("CMND", cut, "as it was");
    add("Mobile", "9,12E+08", "as it was");
    add("Ghichu", "9,12E+08", "9,12E+08");
  }
  void numbersGetTheirZerosBack() {
    QFETCH(QString, field);
    QFETCH(QString, typed);
    grid::Grid list;
    list.setColumns(editableColumns(recordFields("udeHoSoSV")));
    list.setEditable(true);
    new FieldEditors(list, {.table = "udeHoSoSV"});
    list.setText(list.addRow(studying()), field, "as it was");
    list.editCell(1, field, typed);
    QTEST(list.text(1, field), "taken");
  }

  void correctionsAreToldFromOtherPeople() {
    QRandomGenerator dice(1);
    const auto below = [&](qsizetype count) { return dice.bounded(int(count)); };
    const sql::Recordset people =
        db().query("select Hoten, ngaySinh from udeHoSoSV where Hoten like '% %' and len(ngaySinh) = 10");
    const auto corrected = [&](QString name) {
      const qsizetype place = 1 + below(name.size() - 1);
      const QString family = name.section(' ', 0, 0), given = name.section(' ', -1);
      switch (below(6)) {
        case 0:
          return StripAccents(name).toUpper();
        case 1:
          return name.replace(place, 1, QChar('a' + below(26)));
        case 2:
          return name.remove(place, 1);
        case 3:
          return name.replace(place - 1, 2, QString(name[place]) + name[place - 1]);
        case 4:
          return family + " Thị Kim " + given;
        default:
          return family + ' ' + given;
      }
    };
    constexpr int kTries = 10000;
    int strangers = 0, byName = 0, byBirth = 0;
    for (int i = 0; i < kTries; ++i) {
      const sql::Row one = people.row(below(people.rowCount())), other = people.row(below(people.rowCount()));
      const QString name = one.text(0), born = one.text(1), typed = corrected(name);
      QVERIFY2(records::isCorrectedName(name, typed), qPrintable(name + " → " + typed));
      QVERIFY2(records::isCorrectedName(name.section(' ', -1), name), qPrintable(name));
      QVERIFY2(!records::isCorrectedName(name, "0912345678"), qPrintable(name));
      QStringList parts = born.split('/');
      parts[below(2)] = QString("%1").arg(1 + below(12), 2, 10, QChar('0'));
      QVERIFY2(records::isCorrectedBirthDate(born, parts.join('/')),
               qPrintable(born + " → " + parts.join('/')));
      QVERIFY2(records::isCorrectedBirthDate(born.right(4 + 3 * below(2)), born), qPrintable(born));
      if (name == other.text(0)) continue;
      ++strangers;
      byName += !records::isCorrectedName(name, other.text(0));
      byBirth += !records::isCorrectedBirthDate(born, other.text(1));
    }
    qInfo("Of %d who get another one's, %d are named for the name and %d for the birth date", strangers,
          byName, byBirth);
    QVERIFY(100 * byName > 99 * strangers && 100 * byBirth > 95 * strangers);
    // A row too low
    for (int first = 0; first + 5 < people.rowCount(); ++first) {
      bool isAsked[2] = {};
      for (int row = first; row < first + 5; ++row) {
        isAsked[0] |= !records::isCorrectedName(people.row(row + 1).text(0), people.row(row).text(0));
        isAsked[1] |= !records::isCorrectedBirthDate(people.row(row + 1).text(1), people.row(row).text(1));
      }
      QVERIFY(isAsked[0] && isAsked[1]);
    }
  }

  void anAddressIsPickedAndAMissingCommuneAdded() {
    const QString district = one("select min(madp) from udeDiaPhuong where len(madp) = 4");
    AddressPicker picker("Số: 12, lê lợi, , " + GetTenDiaPhuong(district));
    QCOMPARE(picker.address().place, district);
    auto* commune = picker.findChild<QComboBox*>("place2");
    commune->setEditText("Xã Mới");
    Answers answers;
    answers.give(true);
    QTest::keyClick(commune, Qt::Key_Return);
    const QString added = one("select madp from udeDiaPhuong where TenDP = ?", {"Xã Mới"});
    QCOMPARE(added.left(4), district);
    picker.show();
    grab(picker, "records-address");
    const QString text = lookups::GhepDiaChi(picker.address());
    QVERIFY(text.startsWith("Số: 12, Lê Lợi, Xã Mới, "));
    QCOMPARE(lookups::TachDiaChi(text).place, added);
    QCOMPARE(lookups::TachDiaChi("Nhà 3, hẻm 5, xứ lạ").street, "Nhà 3 - hẻm 5 - xứ lạ");

    // Another name would be on the papers of whoever was born there.
    const auto rename = [&](const QString& name) {
      commune->setEditText(name);
      press(picker, "Cập nhật Phường/Xã");
      return commune->currentText() + '|' + one("select TenDP from udeDiaPhuong where madp = ?", {added});
    };
    QCOMPARE(rename("Xã Hai"), "Xã Hai|Xã Hai");
    db().exec("update udeHoSoSV set NoiSinh = ? where mahs = ?", {added, studying()});
    answers.give(false);
    QCOMPARE(rename("Xã Ba"), "Xã Hai|Xã Hai");
    picker.findChild<QComboBox*>("place1")->setEditText("Huyện Khác");
    answers.give(false);
    press(picker, "Cập nhật Quận/Huyện");
    QCOMPARE(picker.address().place, added);
    commune->setEditText(commune->itemText(0));  // another one, which he has only typed
    press(picker, "Cập nhật Quận/Huyện");
    QCOMPARE(picker.address().place, commune->itemData(0).toString());
  }

  void anAddressIsFoundAsPeopleWriteIt_data() {
    QTest::addColumn<QString>("address");
    QTest::addColumn<QString>("place");
    // clang-format off
    QTest::newRow("district")                     << "12 Lê Lợi, Phường 1, Quận Gò Vấp, TP. Hồ Chí Minh" << "0203";
    QTest::newRow("letter case and blanks")       << "quận gò vấp ,  tp. hồ chí minh "                   << "0203";
    QTest::newRow("kinds in short")               << "Q.Gò Vấp, TP Hồ Chí Minh"                          << "0203";
    QTest::newRow("kinds in full")                << "Quận Gò Vấp, Thành phố Hồ Chí Minh"                << "0203";
    QTest::newRow("no kinds")                     << "Gò Vấp, Hồ Chí Minh"                               << "0203";
    QTest::newRow("city in letters")              << "P11, Q5, TPHCM"                                    << "020202";
    QTest::newRow("letters with a kind")          << "P.11, Q.5, Tp. HCM"                                << "020202";
    QTest::newRow("other signs")                  << "Bà Rịa-Vũng Tàu."                                  << "52";
    QTest::newRow("a kind that the list lacks")   << "tỉnh Đồng Nai"                                     << "48";
    QTest::newRow("another kind of that name")    << "Huyện Gò Vấp, TP. Hồ Chí Minh"                     << "02";
    QTest::newRow("district of another province") << "Quận Gò Vấp, Đồng Nai"                             << "48";
    QTest::newRow("unknown province")             << "Quận Gò Vấp, Sài Gòn"                              << "";
    QTest::newRow("empty")                        << ""                                                  << "";
    // clang-format on
  }
  void anAddressIsFoundAsPeopleWriteIt() {
    QFETCH(QString, address);
    QTEST(lookups::TachDiaChi(address).place, "place");
  }

  void aSchoolIsFoundByAPartOfItsName() {
    const QString school = one("select max(madp) from udeDiaPhuong where Loai = 'TR'");
    SchoolPicker picker(school.left(2));
    picker.findChild<QLineEdit*>()->setText(GetTenDiaPhuong(school).toUpper());
    picker.show();
    grab(picker, "records-school");
    QCOMPARE(picker.school().key, school);
  }

  void archivingKeepsNotesAndHistory() {
    const QString student = studying();
    const auto lines = [&] { return one("select count(*) from udeQTHT where mahs = ?", {student}).toInt(); };
    const int before = lines();
    records::Archiving archiving{
        .reason = "LD03", .day = kSmallSchoolDay, .note = "đi bộ đội", .studyYear = 2};
    QCOMPARE(records::archiveStudents({student, "199999999999"}, archiving).unknown,
             QStringList{"199999999999"});
    for (int twice = 0; twice < 2; ++twice)
      records::archiveStudents(
          {student}, {.reason = "LD02", .day = kSmallSchoolDay, .note = "d'Arc", .anyway = {student}});
    QCOMPARE(one("select lydoluu + ' ' + namLB + ' ' + GhiChuluu from udeHoSoSV where mahs = ? and luu = 1",
                 {student}),
             QString("LD02 %1 đi bộ đội; d'Arc").arg(2002 + student.mid(5, 2).toInt()));
    for (const char* account : {"HIEUTRUONG", "GIAOVU2"}) {  // a reader, and another faculty
      logInAs(account);
      QVERIFY_THROWS_EXCEPTION(Refusal, records::returnStudents({student}));
    }
    logInAs("GIAOVU1");
    records::returnStudents({student});
    QCOMPARE(studying(), student);
    QCOMPARE(lines(), before + 3);
  }

  void moreStudentsThanAStatementTakesAreArchivedAndReturned() {
    logInAs("ADMIN");
    const auto archived = [] {
      return db().value("select count(*) from udeHoSoSV where luu = 1 and mahs like '1%'").integer();
    };
    QStringList students;
    QList<sql::Params> rows;
    for (int i = 0; i < 2500; ++i) {
      students += QString("1010124%1").arg(i, 5, 10, QChar('0'));
      rows += sql::Params{students.last()};
    }
    db().execMany("insert into udeHoSoSV (mahs, Hoten, luu) values (?, 'A', 0)", rows);
    const qint64 before = archived();
    QCOMPARE(records::archiveStudents(students, {.reason = "LD02", .day = QDate(2025, 11, 3)}).unknown,
             QStringList());
    QCOMPARE(archived(), before + 2500);
    QCOMPARE(records::returnStudents(students << "1010124X2199"), QStringList{"1010124X2199"});
    QCOMPARE(archived(), before);
  }

  void staffAreReadWithoutTheirPasswords() {
    const records::StaffRecords staff({gMaHs, "9999999"});
    QCOMPARE(staff.find(gMaHs)->text("account"), "ADMIN");
    QVERIFY(!staff.find(gMaHs)->has("matkhau") && !staff.find("9999999"));
  }
};

QTEST_MAIN(Fields)
#include "tst_fields.moc"
