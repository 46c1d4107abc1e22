#include "widgets/vietnamese.h"

#include <QTranslator>

namespace ui {
namespace {

struct Text {
  const char* english;
  const char* vietnamese;
};

// No translation of the toolkit into Vietnamese exists. These are the texts that our users can meet.
constexpr Text kTexts[] = {
    // buttons of boxes
    {"OK", "Đồng ý"},
    {"&OK", "Đồng ý"},
    {"&Yes", "&Có"},
    {"Yes to &All", "Có với &tất cả"},
    {"&No", "&Không"},
    {"N&o to All", "K&hông với tất cả"},
    {"Save", "Lưu"},
    {"Save All", "Lưu tất cả"},
    {"Open", "Mở"},
    {"Abort", "Dừng"},
    {"Retry", "Thử lại"},
    {"Ignore", "Bỏ qua"},
    {"Close", "Đóng"},
    {"Cancel", "Hủy"},
    {"Discard", "Không lưu"},
    {"Help", "Trợ giúp"},
    {"Apply", "Áp dụng"},
    {"Reset", "Đặt lại"},
    {"Restore Defaults", "Về mặc định"},
    {"Show Details...", "Xem chi tiết..."},
    {"Hide Details...", "Ẩn chi tiết..."},
    // menus of text boxes, number boxes and scroll bars
    {"&Undo", "&Hoàn tác"},
    {"&Redo", "&Làm lại"},
    {"Cu&t", "&Cắt"},
    {"&Copy", "&Sao chép"},
    {"&Paste", "&Dán"},
    {"Delete", "Xóa"},
    {"Select All", "Chọn tất cả"},
    {"&Select All", "Chọn &tất cả"},
    {"&Step up", "Tăng"},
    {"Step &down", "Giảm"},
    {"Scroll here", "Cuộn đến đây"},
    {"Top", "Đầu trang"},
    {"Bottom", "Cuối trang"},
    {"Left edge", "Mép trái"},
    {"Right edge", "Mép phải"},
    {"Page up", "Lên một trang"},
    {"Page down", "Xuống một trang"},
    {"Page left", "Sang trái một trang"},
    {"Page right", "Sang phải một trang"},
    {"Scroll up", "Cuộn lên"},
    {"Scroll down", "Cuộn xuống"},
    {"Scroll left", "Cuộn sang trái"},
    {"Scroll right", "Cuộn sang phải"},
    {"Scroll Left", "Cuộn sang trái"},
    {"Scroll Right", "Cuộn sang phải"},
    // files
    {"Look in:", "Thư mục:"},
    {"Directory:", "Thư mục:"},
    {"File &name:", "&Tên tệp:"},
    {"Files of type:", "Loại tệp:"},
    {"All Files (*)", "Mọi tệp (*)"},
    {"Directories", "Thư mục"},
    {"&Open", "&Mở"},
    {"&Save", "&Lưu"},
    {"&Choose", "&Chọn"},
    {"Save As", "Lưu thành"},
    {"Find Directory", "Tìm thư mục"},
    {"Back", "Quay lại"},
    {"Go back", "Quay lại thư mục trước"},
    {"Forward", "Tiến tới"},
    {"Go forward", "Đến thư mục sau"},
    {"Parent Directory", "Thư mục cha"},
    {"Go to the parent directory", "Lên thư mục cha"},
    {"Create New Folder", "Tạo thư mục"},
    {"Create a New Folder", "Tạo thư mục mới"},
    {"&New Folder", "Thư mục &mới"},
    {"New Folder", "Thư mục mới"},
    {"List View", "Danh sách"},
    {"Change to list view mode", "Xem dạng danh sách"},
    {"Detail View", "Chi tiết"},
    {"Change to detail view mode", "Xem dạng chi tiết"},
    {"Sidebar", "Thanh bên"},
    {"List of places and bookmarks", "Các nơi thường dùng"},
    {"Files", "Các tệp"},
    {"Computer", "Máy tính"},
    {"Drive", "Ổ đĩa"},
    {"Folder", "Thư mục"},
    {"File", "Tệp"},
    {"%1 File", "Tệp %1"},
    {"Name", "Tên"},
    {"Size", "Kích thước"},
    {"Type", "Loại"},
    {"Date Modified", "Ngày sửa"},
    {"Show ", "Hiện "},
    {"&Rename", "Đổi &tên"},
    {"&Delete", "&Xóa"},
    {"Show &hidden files", "Hiện tệp ẩ&n"},
    {"Recent Places", "Nơi mở gần đây"},
    {"Remove", "Bỏ"},
    {"%1 already exists.\nDo you want to replace it?", "%1 đã có.\nGhi đè lên tệp này?"},
    {"%1\nFile not found.\nPlease verify the correct file name was given.",
     "%1\nKhông tìm thấy tệp. Hãy kiểm tra lại tên."},
    {"%1\nDirectory not found.\nPlease verify the correct directory name was given.",
     "%1\nKhông tìm thấy thư mục. Hãy kiểm tra lại tên."},
    {"Are you sure you want to delete '%1'?", "Chắc chắn xóa '%1'?"},
    {"'%1' is write protected.\nDo you want to delete it anyway?", "'%1' được bảo vệ chống ghi.\nVẫn xóa?"},
    {"Could not delete directory.", "Không xóa được thư mục."},
    // why a file could not be read or written
    {"Permission denied", "Không có quyền truy cập"},
    {"Too many open files", "Quá nhiều tệp đang mở"},
    {"No such file or directory", "Không có tệp hoặc thư mục này"},
    {"No space left on device", "Ổ đĩa đã đầy"},
    {"Unknown error", "Lỗi không rõ nguyên nhân"},
    // fonts and colours
    {"Select Font", "Chọn phông chữ"},
    {"&Font", "&Phông chữ"},
    {"Font st&yle", "&Kiểu chữ"},
    {"Effects", "Hiệu ứng"},
    {"Stri&keout", "Gạch &ngang"},
    {"&Underline", "Gạch &chân"},
    {"Sample", "Mẫu"},
    {"Wr&iting System", "&Hệ chữ viết"},
    {"&Size", "&Cỡ chữ"},
    {"Any", "Bất kỳ"},
    {"Latin", "La-tinh"},
    {"Vietnamese", "Tiếng Việt"},
    {"Bold", "Đậm"},
    {"Italic", "Nghiêng"},
    {"Bold Italic", "Đậm nghiêng"},
    {"Regular", "Thường"},
    {"Normal", "Thường"},
    {"Select Color", "Chọn màu"},
    {"Hu&e:", "&Sắc:"},
    {"&Sat:", "Độ đậ&m:"},
    {"&Val:", "Độ s&áng:"},
    {"&Red:", "Đ&ỏ:"},
    {"&Green:", "&Lục:"},
    {"Bl&ue:", "La&m:"},
    {"A&lpha channel:", "Độ đục:"},
    {"&Basic colors", "Màu &cơ bản"},
    {"&Custom colors", "Màu &riêng"},
    {"&Add to Custom Colors", "&Thêm vào màu riêng"},
    {"&Pick Screen Color", "Lấ&y màu trên màn hình"},
    // printing
    {"Print", "In"},
    {"&Print", "&In"},
    {"Printer", "Máy in"},
    {"&Name:", "&Tên:"},
    {"P&roperties", "Th&uộc tính"},
    {"Location:", "Nơi đặt:"},
    {"Preview", "Xem trước"},
    {"Type:", "Loại:"},
    {"Output &file:", "Ghi ra &tệp:"},
    {"Print range", "Phạm vi in"},
    {"Print all", "In tất cả"},
    {"Pages from", "Từ trang"},
    {"to", "đến"},
    {"Pages", "Các trang"},
    {"Specify pages or ranges separated by commas. Ranges are specified by two numbers separated by a "
     "hyphen. E.g: "
     "3,5-7,9 prints pages 3, 5, 6, 7 and 9.",
     "Ghi các trang hoặc khoảng trang, cách nhau bằng dấu phẩy. Ví dụ: 3,5-7,9 in các trang 3, 5, 6, 7 và "
     "9."},
    {"Current Page", "Trang đang xem"},
    {"Selection", "Phần được chọn"},
    {"Page Set:", "Bộ trang:"},
    {"Output Settings", "Thiết lập in"},
    {"Copies:", "Số bản:"},
    {"Copies", "Số bản"},
    {"Collate", "In lần lượt từng bộ"},
    {"Reverse", "In từ trang cuối"},
    {"Color Mode", "Màu"},
    {"Color", "In màu"},
    {"Grayscale", "Đen trắng"},
    {"Double Sided Printing", "In hai mặt"},
    {"Off", "Không"},
    {"Long side binding", "Lật theo cạnh dài"},
    {"Short side binding", "Lật theo cạnh ngắn"},
    {"Options", "Tùy chọn"},
    {"&Options >>", "&Tùy chọn >>"},
    {"&Options <<", "&Tùy chọn <<"},
    {"All Pages", "Mọi trang"},
    {"Odd Pages", "Trang lẻ"},
    {"Even Pages", "Trang chẵn"},
    {"Print to File (PDF)", "In ra tệp PDF"},
    {"Local file", "Tệp trên máy"},
    {"Write PDF file", "Ghi tệp PDF"},
    {"Page Setup", "Thiết lập trang"},
    {"Paper", "Giấy"},
    {"Page size:", "Khổ giấy:"},
    {"Width:", "Rộng:"},
    {"Height:", "Cao:"},
    {"Paper source:", "Khay giấy:"},
    {"Orientation", "Hướng giấy"},
    {"Portrait", "Dọc"},
    {"Landscape", "Ngang"},
    {"Reverse landscape", "Ngang, ngược"},
    {"Reverse portrait", "Dọc, ngược"},
    {"Margins", "Lề"},
    {"top margin", "lề trên"},
    {"left margin", "lề trái"},
    {"right margin", "lề phải"},
    {"bottom margin", "lề dưới"},
    {"Page Layout", "Bố cục trang"},
    {"Page order:", "Thứ tự trang:"},
    {"Pages per sheet:", "Số trang mỗi tờ:"},
    {"Millimeters (mm)", "Mi-li-mét (mm)"},
    {"Custom", "Tự chọn"},
};

class Vietnamese : public QTranslator {
 public:
  explicit Vietnamese(QObject* parent) : QTranslator(parent) {
    for (const Text& text : kTexts) texts_.insert(text.english, QString::fromUtf8(text.vietnamese));
  }
  QString translate(const char*, const char* source, const char*, int) const override {
    return texts_.value(source);
  }
  bool isEmpty() const override { return false; }

 private:
  QHash<QByteArray, QString> texts_;
};

}  // namespace

void speakVietnamese() {
  static const bool once = QCoreApplication::installTranslator(new Vietnamese(qApp));
  Q_UNUSED(once)
}

}  // namespace ui
