#include "data/school/sample.h"

namespace school {

void addLessons(Sample& sample) {
  struct Lesson {
    const char *title, *content;
    int share;  ///< of the unit's periods, in per cent
    bool isPractice;
  };
  static constexpr Lesson kLessons[] = {
      {"Bài 1. Giới thiệu học phần", "Mục tiêu, tài liệu, cách đánh giá; kiến thức cần ôn lại", 10, false},
      {"Bài 2. Khái niệm cơ bản", "Các định nghĩa, ký hiệu và ví dụ mở đầu", 25, false},
      {"Bài 3. Nội dung trọng tâm", "Phương pháp, quy trình và các trường hợp thường gặp", 25, false},
      {"Bài 4. Bài tập và thực hành", "Làm việc theo nhóm, trình bày và sửa bài", 30, true},
      {"Bài 5. Ôn tập", "Hệ thống kiến thức, giải đáp, hướng dẫn thi", 10, false},
  };
  constexpr int kPeriodsPerCredit = 15;

  Bulk lessons(sample.db, "udeHocPhanCT",
               "Malop, mahp, stt, TieuDe, NoiDung, SotietLT, SotietTH, SotietKT, LoaiBaiGiang, Thietbi");
  const auto add = [&](const QString& owner, const CourseUnit& unit) {
    int position = 0;
    for (const Lesson& lesson : kLessons) {
      const int periods = std::max(1, int(unit.credits * kPeriodsPerCredit * lesson.share / 100));
      lessons.add({owner, unit.code, ++position, lesson.title, lesson.content,
                   lesson.isPractice ? 0 : periods, lesson.isPractice ? periods : 0, 0,
                   lesson.isPractice ? "TI04" : "TI01", lesson.isPractice ? "" : "Máy chiếu"});
    }
  };
  for (const Major& major : sample.majors)
    for (const auto& term : major.terms)
      for (const CourseUnit& unit : term) add(major.code, unit);
  for (const Class& one : sample.classes)
    if (!one.hasEnded())
      for (const CourseUnit& unit : one.major->terms[one.termsBegun() - 1]) add(one.code, unit);
  lessons.finish();
}

}  // namespace school
