#pragma once
#include <QRect>
#include <array>
#include <optional>

#include "rules/common/joining.h"

// The wording of the notices that the school writes for itself, and of its one admission letter. A template
// is a row of `udemauIn`; its lines and page settings lie in the school's settings. Papers print what is
// stored.
namespace admissions {

/// Whose rights hold for everything that is written here; without them it throws `Refusal`.
inline constexpr char kNoticeCommand[] = "ql_tbao";

struct LineFormat {
  enum class Align : quint8 { Left = 0, Centre = 1, Right = 2, Unset = 6 };

  QString font = "Times New Roman";  ///< kept, but papers are set in their own
  double size = 12;
  bool bold = false, italic = false;
  Align align = Align::Unset;
  bool operator==(const LineFormat&) const = default;
};

struct NoticeLine {
  QString text;                      ///< with tags, "<<LOP>>"; "|" begins a new line
  std::optional<LineFormat> format;  ///< without one it looks as its place on the paper does
  bool operator==(const NoticeLine&) const = default;
};

/// The numbers of a notice's lines.
namespace NoticePlace {
enum : int {
  Number = 1,
  Title,
  Subject1,
  Subject2,
  Addressee,
  FirstBody,
  LastBody = 36,
  SignerTitle,
  SignerDeputy,
  SignerName,
  Note,
  FirstExtra,
  LastExtra = 50,
};
}

/// As they are stored. Any other code prints on A5 without a new page for each notice.
enum class NoticePaper : int { None = 0, A4Landscape = 41, A4 = 42, TwoOnA4 = 43, A5Landscape = 51 };
/// What is told of the person: code, major and class, or sex, date and place of birth.
enum class NoticeModel : int { Training = 1, Admissions = 2 };

struct NoticeTemplate {
  int id = 0;  ///< 0: the lines that were written while no template was chosen
  QString name;
  NoticePaper paper = NoticePaper::None;
  NoticeModel model = NoticeModel::Admissions;
  bool operator==(const NoticeTemplate&) const = default;
};

/// Twips, from the corner of the margins.
struct NoticePage {
  QRect logo{1000, 1000, 1000, 1000}, frame{1000, 1000, 1000, 1000};
  int lineSpacing = 20;
  int topMargin = 600;
  bool withLogo = false, withFrame = false;
  bool withoutSchool = false;  ///< no school name, number line and date
  bool operator==(const NoticePage&) const = default;
};

struct NoticeLayout : NoticeTemplate {
  NoticePage page;
  std::array<NoticeLine, NoticePlace::LastExtra> lines;

  NoticeLine& line(int number) { return lines.at(size_t(number - 1)); }
  const NoticeLine& line(int number) const { return lines.at(size_t(number - 1)); }
  bool operator==(const NoticeLayout&) const = default;
};

/// By name.
QList<NoticeTemplate> noticeTemplates();
/// "thongbao7", by which papers are told a template.
QString noticeKey(int id);
/// Of such a key; an empty one is "giaybao", the notice without a template. Where no template has the id,
/// `paper` is `None`. Refuses what is no key.
NoticeLayout loadNoticeLayout(const QString& key);

/// Whether any group of applicants has chosen the template for its letters of admission.
bool isLetterOfAdmission(int id);

/// Stores it as a new template and gives its id.
int addNoticeTemplate(const NoticeLayout& layout);
/// All or nothing. Refuses a template that was deleted meanwhile, and texts that are too long.
void saveNoticeLayout(Edited<NoticeLayout>& layout);
/// With its lines and page settings.
void deleteNoticeTemplate(int id);

struct LetterPlace {
  const char* key;
  const char* label;
};
inline constexpr LetterPlace kLetterPlaces[] = {
    {"tieude", "Tiêu đề"},
    {"cancu1", "Căn cứ 1"},
    {"cancu2", "Căn cứ 2"},
    {"nd", "Nội dung"},
    {"tgiankg", "Ngày làm thủ tục nhập học"},
    {"ngaykg", "Ngày khai giảng"},
    {"tghoc", "Thời gian học"},
    {"diadiem", "Địa điểm"},
    {"thongbao", "Thông báo"},
    {"loiket", "Lời kết"},
    {"chucvu", "Chức vụ người ký"},
    {"nguoiky", "Tên người ký"},
    {"ghichu", "Ghi chú"},
};

struct LetterLayout {
  std::array<NoticeLine, std::size(kLetterPlaces)> lines;  ///< in the order of `kLetterPlaces`

  const NoticeLine& line(const QString& key) const;
  bool operator==(const LetterLayout&) const = default;
};
LetterLayout loadLetterLayout();
void saveLetterLayout(Edited<LetterLayout>& layout);

}  // namespace admissions
