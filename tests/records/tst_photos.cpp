#include <QTemporaryDir>
#include <QtTest>

#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/records/photos.h"
#include "rules/records/students.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"

namespace {

const QString kClass = "1010123A21", kOther = "1010124A21";

/// Faces are told apart by their widths.
QImage face(int width) {
  QImage picture(width, 40, QImage::Format_RGB32);
  picture.fill(Qt::gray);
  return picture;
}

int faceOf(const QString& code) { return records::photoOf(code).width(); }

}  // namespace

/// Whose face belongs to whom, whatever becomes of codes and numbers.
class TestPhotos : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    useSmallSchool();
    folder_ = std::make_unique<QTemporaryDir>();
    SetConfig("pathanh", folder_->path());
    SetConfig("ma58", "0");
    LoadOptions();
  }

  void whoHasNoNumberHasAPhotoOfHisOwn() {
    SetConfig("ma58", "1");
    LoadOptions();
    db().exec("update udeHoSoSV set masv = '', sohs = 0 where mahs like ?", {kClass + '%'});
    records::storePhoto(kClass + "01", face(30));
    QCOMPARE(faceOf(kClass + "01"), 30);
    QCOMPARE(faceOf(kClass + "02"), 0);
  }

  void applicantsOfTwoYearsHaveTheSameNumbers() {
    QStringList applicants;
    for (const char* year : {"25", "26"})
      applicants +=
          db().value("select min(mahs) from udeHoSoSV where mahs like '2%' and substring(mahs, 6, 2) = ?",
                     {year})
              .text();
    db().exec("update udeHoSoSV set sohs = 7 where mahs in (?, ?)", {applicants[0], applicants[1]});
    records::storePhoto(applicants[0], face(30));
    records::storePhoto(applicants[1], face(31));
    QCOMPARE(faceOf(applicants[0]), 30);

    const MoveResult admitted = records::moveStudents({applicants[0]}, kClass, "xt_hs");
    QCOMPARE(admitted.failed, QStringList());
    QCOMPARE(faceOf(admitted.newCodes[applicants[0]]), 30);
    QCOMPARE(faceOf(applicants[0]), 0);
    QCOMPARE(faceOf(applicants[1]), 31);
  }

  /// A file number is given once a year, and leads to the photo.
  void whoComesToANumberThatIsTakenTakesNobodysPhoto() {
    const auto applicantOf = [](const char* year) {
      return db()
          .value("select min(mahs) from udeHoSoSV where mahs like '2%' and substring(mahs, 6, 2) = ?", {year})
          .text();
    };
    const QString comer = applicantOf("25"), holder = applicantOf("26");
    db().exec("update udeHoSoSV set sohs = case when mahs in (?, ?) then 7 else 0 end", {comer, holder});
    records::storePhoto(comer, face(30));
    records::storePhoto(holder, face(31));
    const MoveResult moved = records::moveStudents({comer}, holder.left(10), "xt_hs");
    QCOMPARE(moved.moved, 1);
    QVERIFY2(moved.failed.join(' ').contains("Số hồ sơ 7"), qPrintable(moved.failed.join(' ')));
    QCOMPARE(faceOf(moved.newCodes[comer]), 30);
    QCOMPARE(faceOf(holder), 31);

    // As two records were left by earlier versions.
    db().exec("update udeHoSoSV set sohs = 7, anh = null where mahs = ?", {moved.newCodes[comer]});
    QVERIFY_THROWS_EXCEPTION(Refusal, records::storePhoto(moved.newCodes[comer], face(32)));
    QCOMPARE(faceOf(holder), 31);
  }

  /// A column of numbers that stood one line too low.
  void facesFollowNumbersThatMoveOn() {
    SetConfig("ma58", "1");
    LoadOptions();
    const sql::Recordset seen = records::loadStudents({"mahs like ?", {kClass + '%'}});
    for (int i = 0; i < 3; ++i) records::storePhoto(seen.row(i).text("mahs"), face(30 + i));
    sql::Recordset now = seen;
    now.set(0, "masv", seen.row(1)["masv"]);
    now.set(1, "masv", seen.row(2)["masv"]);
    now.set(2, "masv", "");
    now.set(2, "sohs", 0);
    records::saveStudents(kClass, {records::kStudentTable, seen, now, {0, 1, 2}}, records::Order::Leave);
    for (int i = 0; i < 3; ++i) QCOMPARE(faceOf(seen.row(i).text("mahs")), 30 + i);
  }

  void nobodyGetsAFaceWithACode() {
    const QString gone = kClass + "01", moved = kClass + "02", folder = folder_->path();
    for (const QString& code : {gone, moved}) QVERIFY(face(30).save(folder + '/' + code + ".jpg"));
    SetConfig("1010003pathanh", "/an/old/choice");  // of when each user had a folder of his own
    db().exec("delete from udeChiTietHP");          // whoever has paid stays
    Answers answers;
    QCOMPARE(DeleteHoSoSV({gone}), QStringList());
    const MoveResult result = records::moveStudents({moved}, kOther, records::kStudentList);
    QCOMPARE(result.failed, QStringList());
    QVERIFY(GetHinhPath(gone).isEmpty() && GetHinhPath(moved).isEmpty());
    QVERIFY(!GetHinhPath(result.newCodes[moved]).isEmpty());
    QCOMPARE(answers.shown, QStringList());

    SetConfig("pathanh", "/nowhere/photos");  // as this workstation sees it
    QCOMPARE(DeleteHoSoSV({kClass + "03"}), QStringList());
    QVERIFY2(answers.shown.value(0).contains("/nowhere/photos"), qPrintable(answers.shown.join('|')));
  }

  void whoBeginsAnewLeavesAPhotoBehind() {
    SetConfig("ma58", "1");
    LoadOptions();
    const QString student = kClass + "01", number = GetHoSoSV(student).number;
    db().exec("delete from udeChiTietHP");
    records::storePhoto(student, face(30));
    const QString now =
        records::moveStudents({student}, "1010223A23", records::kStudentList).newCodes[student];
    for (const QString& code : {student, now}) QCOMPARE(faceOf(code), 30);
    QCOMPARE(DeleteHoSoSV({now}), QStringList());  // it was a mistake
    QCOMPARE(faceOf(student), 30);
    QCOMPARE(GetHoSoSV(student).number, number);
  }

  void everyPhotoThatWasReplacedIsKept() {
    for (int width : {30, 31, 32}) records::storePhoto(kClass + "01", face(width));
    QCOMPARE(faceOf(kClass + "01"), 32);
    QCOMPARE(QDir(folder_->path()).entryList({"*.bak"}).size(), 2);
  }

  void aPhotoWithoutBackgroundStandsOnWhite() {
    QImage cut(30, 40, QImage::Format_ARGB32);
    cut.fill(Qt::transparent);
    records::storePhoto(kClass + "01", cut);
    QCOMPARE(records::photoOf(kClass + "01").pixelColor(5, 5), QColor(Qt::white));
  }

  void largePhotosAreReadSmaller() {
    const QString path = folder_->filePath("phone.jpg");
    QImage photo(7200, 5400, QImage::Format_RGB32);
    photo.fill(Qt::gray);
    QVERIFY(photo.save(path, "JPG", 10));
    QCOMPARE(records::readPhoto(path).size(), QSize(800, 600));
  }

 private:
  std::unique_ptr<QTemporaryDir> folder_;
};

QTEST_MAIN(TestPhotos)
#include "tst_photos.moc"
