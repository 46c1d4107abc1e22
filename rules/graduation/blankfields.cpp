#include "rules/graduation/blankfields.h"

namespace graduation {
namespace {

enum class Look : quint8 { Plain, Bold, Large, Spare };
constexpr double kLine = 7;

// clang-format off
constexpr struct {
  const char* text;
  double left, top, width;
  Look look = Look::Plain;
} kFields[kBlankFields] = {
    /*  0 */ {"yyyy",                     228, 104,  12},
    /*  1 */ {"Cấp đào tạo",                6, 154,  33, Look::Spare},
    /*  2 */ {"TÊN TRƯỜNG",               134,  20, 106, Look::Large},
    /*  3 */ {"Loại hình đào tạo",        170,  88,  70},
    /*  4 */ {"Ngành đào tạo",            170,  48,  70, Look::Large},
    /*  5 */ {"Hạng tốt nghiệp",          170,  80,  70},
    /*  6 */ {"Năm tốt nghiệp",            40, 154,  33, Look::Spare},
    /*  7 */ {"Họ Và Tên",                170,  64,  70, Look::Large},
    /*  8 */ {"Ngày sinh",                170,  72,  28},
    /*  9 */ {"Nơi sinh",                  74, 154,  33, Look::Spare},
    /* 10 */ {"dd",                       190, 104,   8},
    /* 11 */ {"Nơi cấp",                  134, 104,  45},
    /* 12 */ {"Số hiệu bằng",             156, 136,  30},
    /* 13 */ {"Số vào sổ",                156, 144,  30},
    /* 14 */ {"NGƯỜI CẤP (E)",             68, 132,  52, Look::Large},
    /* 15 */ {"NGƯỜI CẤP",                190, 132,  50, Look::Bold},
    /* 16 */ {"mm",                       210, 104,   9},
    /* 17 */ {"Giới tính",                220,  72,  20},
    /* 18 */ {"Dân tộc",                  108, 154,  33, Look::Spare},
    /* 19 */ {"Danh hiệu",                142, 154,  33, Look::Spare},
    /* 20 */ {"Lần cấp",                  176, 154,  33, Look::Spare},
    /* 21 */ {"Quốc tịch",                210, 154,  33, Look::Spare},
    /* 22 */ {"TÊN TRƯỜNG (E)",            14,  20, 106, Look::Large},
    /* 23 */ {"Tên ngành (E)",             50,  48,  70, Look::Large},
    /* 24 */ {"Họ và tên (E)",             50,  64,  70, Look::Large},
    /* 25 */ {"Ngày sinh (E)",             50,  72,  70},
    /* 26 */ {"Nơi sinh (E)",               6, 162,  33, Look::Spare},
    /* 27 */ {"Giới tính (E)",             40, 162,  33, Look::Spare},
    /* 28 */ {"Dân tộc (E)",               74, 162,  33, Look::Spare},
    /* 29 */ {"Quốc tịch (E)",            108, 162,  33, Look::Spare},
    /* 30 */ {"Năm tốt nghiệp(E)",        142, 162,  38, Look::Spare},
    /* 31 */ {"Hình thức đào tạo(E)",      50,  88,  70},
    /* 32 */ {"Số Quyết định",            181, 162,  33, Look::Spare},
    /* 33 */ {"Xếp hạng (E)",              50,  80,  70},
    /* 34 */ {"HIỆU TRƯỞNG",               68, 112,  52, Look::Large},
    /* 35 */ {"Số vào sổ (E)",             34, 144,  32},
    /* 36 */ {"Chức vụ người ký",         190, 112,  50},
    /* 37 */ {"Ngày cấp (Anh)",            80, 104,  40},
    /* 38 */ {"dd BD",                    144,  96, 12.5},
    /* 39 */ {"mm BD",                    157,  96, 14.5},
    /* 40 */ {"yyyy BD",                  172,  96,  17},
    /* 41 */ {"dd KT",                    196,  96, 12.5},
    /* 42 */ {"mm KT",                    209,  96, 14.5},
    /* 43 */ {"yyyy KT",                  224,  96,  17},
    /* 44 */ {"dd VS",                    196, 144, 12.5},
    /* 45 */ {"mm VS",                    209, 144, 14.5},
    /* 46 */ {"yyyy VS",                  224, 144,  17},
    /* 47 */ {"Chuyên ngành đào tạo",     170,  56,  70, Look::Large},
    /* 48 */ {"Chuyên ngành đào tạo (E)",  50,  56,  70, Look::Large},
    /* 49 */ {"Nơi cấp  (E)",              38, 104,  40},
};
// clang-format on

}  // namespace

QString designerText(int index) { return kFields[index].text; }

BlankFields standardFields() {
  BlankFields fields;
  for (size_t i = 0; const auto& one : kFields)
    fields[i++] = {.place = {one.left, one.top, one.width, kLine},
                   .size = one.look == Look::Large ? 13.5 : 12,
                   .bold = one.look == Look::Large || one.look == Look::Bold,
                   .printed = one.look != Look::Spare};
  return fields;
}

}  // namespace graduation
