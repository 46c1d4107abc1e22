#include "reportlib/cards/studentmodels.h"

#include "reportlib/cards/commonparts.h"

namespace cards {
namespace {

const QColor kNavy(0, 0, 128), kMaroon(128, 0, 0), kCrimson(192, 0, 0), kRust(192, 64, 0);
const std::vector<SizeStep> kFinerSteps{{16, 13}, {18, 12}, {20, 11}};

// clang-format off

/// Models 1, 4 and 6.
Design plainCard(int variant) {
  const Look upper = inLines({8.5, Centred | Bottom}, 255), lower = inLines({9, Bold | Centred, kNavy}, 265);
  const Look title = heading(14, kCrimson), caption{9}, value{9, Bold}, code{8, Centred | OneLine};
  const Look name = variant == 2 ? nameLook(11, {{22, 10}}) : nameLook(12);
  return {.page = {.left = variant == 0 ? 450 : 850, .top = 450, .right = 400, .bottom = 400},
          .rowHeight = 3150, .step = variant == 0 ? 5595 : 5565, .variant = variant, .boxes = {
      {Rectangle, "",           {},      {{0, 115, 4814, 2938},    {30, 120, 4695, 2910},   {30, 120, 4695, 2910}}},
      {Label,     "{upper}",    upper,   {{90, 148, 4683, 255},    {60, 165, 4590, 255},    {60, 165, 4590, 255}}},
      {Label,     "{lower}",    lower,   {{82, 433, 4691, 171},    {60, 424, 4650, 171},    {60, 424, 4650, 171}}},
      {Label,     "{title}",    title,   {{1620, 720, 3153, 432},  {90, 660, 4560, 360},    {90, 660, 4560, 360}}},
      {Picture,   "photo",      {},      {{90, 720, 1410, 1755},   {90, 1440, 1170, 1230},  {90, 1080, 1305, 1935}}},
      {Label,     "{name}",     name,    {{1605, 1267, 3168, 403}, {90, 1020, 4560, 360},   {1440, 1080, 3240, 360}}},
      {Label,     "Ngày sinh:", caption, {{1613, 1670, 921, 346},  {1320, 1590, 900, 330},  {1440, 1590, 900, 330}}},
      {Label,     "{born}",     value,   {{2534, 1670, 2239, 346}, {2190, 1590, 2460, 330}, {2190, 1590, 2460, 330}}},
      {Label,     "Lớp:",       caption, {{1605, 2016, 946, 346},  {1320, 1920, 930, 360},  {1440, 1920, 930, 360}}},
      {Label,     "{class}",    value,   {{2551, 2016, 2222, 346}, {2220, 1920, 2430, 360}, {2220, 1920, 2430, 360}}},
      {Label,     "Ngành:",     caption, {{1605, 2362, 576, 345},  {1320, 2280, 570, 330},  {1440, 2280, 570, 330}}},
      {Label,     "{major}",    value,   {{2181, 2362, 2592, 345}, {1860, 2280, 2790, 330}, {1860, 2280, 2790, 330}}},
      {Label,     "Khóa:",      caption, {{1605, 2707, 946, 288},  {1320, 2610, 930, 300},  {1440, 2610, 930, 300}}},
      {Label,     "{years}",    value,   {{2551, 2707, 2222, 288}, {2220, 2610, 2430, 300}, {2220, 2610, 2430, 300}}},
      // The bars stand on the photo's foot, where they need white ground.
      {Label,     "",  filled(Qt::white), {{},                     {},                      {80, 2670, 1325, 350}}},
      {BarCode,   "{code}",     {},      {{90, 2550, 1380, 210},   {90, 2700, 1170, 120},   {90, 2700, 1290, 120}}},
      {Label,     "{code}",     code,    {{90, 2760, 1380, 210},   {90, 2820, 1170, 180},   {90, 2820, 1290, 180}}},
  }};
}

/// Models 2, 3 and 5.
Design addressCard(int variant) {
  const bool large = variant == 1;
  const double headSize = variant == 0 ? 6.5 : 8, size = large ? 11 : 9;
  const Look head{headSize, Centred | OneLine}, bold{headSize, Bold | Centred | OneLine};
  const Look upper = inLines(head, 280), lower = inLines(bold, 420);
  const Look title = heading(large ? 18 : 15, kCrimson), text{size}, value{size, Bold};
  const Look name = nameLook(size + 1, {}, Plain), code{8, Centred | OneLine};
  const Look date{size - 1, Italic | Centred | OneLine}, noteCaption{7.5, Bold | Italic}, note{7.5, Top};
  const QString rule(18, u'_');
  const auto of = [variant](auto... each) { return std::array{each...}[size_t(variant)]; };
  return {.page = {.landscape = large, .left = large ? 250 : 150, .top = 250, .right = 100, .bottom = 100},
          .rowHeight = of(3960, 5580, 3150), .step = of(6075, 8190, 5760), .variant = variant,
          .bodyTop = of(600, 0, 0), .boxes = {
      {Rectangle, "",                               {},    {{225, 90, 5085, 3690},   {180, 90, 7830, 5310},   {420, 150, 4920, 2820}}},
      {Label,     large ? "{upper}" : "{parent}",   upper, {{270, 135, 2340, 180},   {270, 180, 4050, 180},   {420, 180, 4920, 240}}},
      {Label,     large ? "{lower}" : "{school}",   lower, {{270, 315, 2340, 180},   {270, 360, 4050, 180},   {420, 420, 4920, 240}}},
      {Label,     rule,                             head,  {{270, 405, 2340, 180},   {270, 450, 4050, 180},   {}}},
      {Label,     kNation,                          bold,  {{2610, 135, 2700, 180},  {4320, 180, 3600, 180},  {}}},
      {Label,     kMotto,                           bold,  {{2610, 315, 2700, 180},  {4320, 360, 3600, 180},  {}}},
      {Label,     rule,                             head,  {{2610, 405, 2700, 180},  {4320, 450, 3600, 180},  {}}},
      {Picture,   "photo",                          {},    {{270, 630, 1260, 1620},  {360, 1080, 1350, 1620}, {480, 720, 1260, 1930}}},
      {Label,     "{title}",                        title, {{1620, 720, 3645, 495},  {1890, 1080, 5940, 450}, {1800, 720, 3510, 450}}},
      {Label,     large ? "Lớp" : "Ngành(Nghề):",   text,  {{1620, 1260, 1170, 270}, {1890, 1710, 1080, 270}, {1770, 1500, 1170, 270}}},
      {Label,     "{major}",                        value, {{2700, 1260, 2565, 270}, {2970, 1710, 4860, 270}, {2880, 1500, 2430, 270}}},
      {Label,     "{cohort} - Niên khóa: {years}",  text,  {{1620, 1530, 3645, 270}, {},                      {}}},
      {Label,     "{cohort}",                       value, {{},                      {2970, 1980, 4860, 270}, {}}},
      {Label,     "Niên khóa:",                     text,  {{},                      {},                      {1770, 1770, 990, 270}}},
      {Label,     "{years}",                        value, {{},                      {},                      {2760, 1770, 2550, 270}}},
      {Label,     "Họ và tên:",                     text,  {{1620, 1800, 990, 270},  {1890, 2790, 990, 270},  {1800, 1230, 990, 270}}},
      {Label,     "{name}",                         name,  {{2520, 1800, 2745, 270}, {2880, 2790, 4950, 270}, {2700, 1230, 2610, 270}}},
      {Label,     "Ngày sinh:",                     text,  {{1620, 2070, 990, 270},  {1890, 3150, 990, 270},  {1800, 2040, 990, 270}}},
      {Label,     "{born}",                         value, {{2520, 2070, 2745, 270}, {2880, 3150, 4950, 270}, {2700, 2040, 2610, 270}}},
      {Label,     "Địa chỉ: {address}",             text,  {{1620, 2340, 3645, 270}, {1890, 3510, 5940, 270}, {1800, 2310, 3510, 270}}},
      {Label,     "Đơn vị công tác: {workplace}",   text,  {{},                      {1890, 3870, 5940, 270}, {}}},
      {Label,     "Lớp: {class}",                   text,  {{1620, 2610, 3645, 270}, {},                      {}}},
      {Label,     "Lớp:",                           text,  {{},                      {},                      {1800, 2580, 990, 270}}},
      {Label,     "{class}",                        value, {{},                      {},                      {2760, 2580, 2550, 270}}},
      // The bars stand on the photo's foot, where they need white ground.
      {Label,     "",                   filled(Qt::white), {{},                      {},                      {470, 2445, 1290, 215}}},
      {BarCode,   "{code}",                         {},    {{270, 2340, 1260, 270},  {360, 2790, 1350, 360},  {495, 2475, 1260, 180}}},
      {Label,     "{code}",                         code,  {{270, 2610, 1260, 210},  {},                      {480, 2670, 1260, 210}}},
      {Label,     "{today}",                        date,  {{2430, 2880, 2835, 270}, {3510, 4140, 4230, 270}, {}}},
      {Label,     "Ghi chú:",                 noteCaption, {{270, 2970, 1170, 180},  {},                      {}}},
      {Label,     "{note}",                         note,  {{270, 3150, 4995, 630},  {},                      {}}},
  }};
}

/// Models 7 and 8.
Design bandedCard(int variant, bool hasLogo) {
  const bool is7 = variant == 0, wide = is7 && !hasLogo;
  const Look band = filled(is7 ? QColor(0, 0, 255) : QColor(128, 255, 255));
  const Look upper = inLines(heading(9, is7 ? Qt::white : Qt::red), 315), lower = is7 ? upper : heading(10, kMaroon);
  const Look title = heading(16, kCrimson), caption{8.5}, value{8.5, Bold};
  const Look name = nameLook(12, {{20, 11}}, Centred | OneLine);  // a second line would touch the title
  const Look major{.size = 9, .style = Bold, .steps = {{20, 8}}}, code{9, is7 ? Centred : Bold};
  const Look logo{.style = Unstretched}, divider{.colour = is7 ? Qt::white : Qt::black};
  const auto school = [wide](int top) { return wide ? Place{50, top, 4725, 315, 5725, 4725} : Place{990, top, 3870, 315}; };
  const Place beside = wide ? Place{} : Place{990, 90, 0, 765};
  return {.page = {.left = 450, .top = 250, .right = 400, .bottom = 200},
          .rowHeight = is7 ? 3156 : 3240, .step = is7 ? 5490 : 5535, .variant = variant, .boxes = {
      {Rectangle, "",                  {},      {{90, 45, 4815, 3015},                    {45, 45, 4815, 3015}}},
      {Label,     "",                  band,    {{135, 90, 4725, 765},                    {90, 90, 4725, 765}}},
      {Picture,   "logo",              logo,    {{135, 45, 855, 765, 5625, 855, 90, 765}, {90, 90, 855, 765, 5580, 900}}},
      {Line,      "",                  divider, {beside,                                  {945, 90, 0, 765}}},
      {Label,     is7 ? "{upper}" : "{school}",          upper, {school(135),             {945, 135, 3870, 315}}},
      {Label,     is7 ? "{lower}" : "____{website}____", lower, {school(495),             {945, 495, 3870, 315}}},
      {Label,     "{title}",           title,   {{1665, 945, 3195, 450},                  {1575, 945, 3240, 450, 7155, 3195}}},
      {Picture,   "photo",             {},      {{270, 900, 1305, 1620},                  {90, 945, 1395, 1800, 5670, 1395}}},
      {Label,     "{name}",            name,    {{1665, 1305, 3195, 405},                 {1575, 1305, 3240, 405, 7155, 3195}}},
      {Label,     "Ngày sinh:",        caption, {{1665, 1755, 900, 315},                  {1575, 1710, 900, 360, 7155, 900}}},
      {Label,     "{born}",            value,   {{2610, 1755, 2250, 315, 8055, 2295},     {2475, 1710, 2295, 360, 8055, 2295}}},
      {Label,     "Lớp:",              caption, {{1665, 2070, 945, 315},                  {1575, 2070, 945, 315, 7155, 900}}},
      {Label,     "{class}",           value,   {{2610, 2070, 2250, 315, 8055, 2295},     {2520, 2070, 2250, 315, 8055, 2295}}},
      {Label,     "Ngành:",            caption, {{1665, 2385, 900, 315},                  {1575, 2385, 540, 360, 7155, 585}}},
      {Label,     "{major}",           major,   {{2610, 2340, 2250, 450, 8055, 2295},     {2115, 2385, 2655, 360, 7740, 2610}}},
      {Label,     "Khóa:",             caption, {{1665, 2700, 945, 315},                  {}}},
      {Label,     "{years}",           value,   {{2610, 2700, 2250, 315, 8055, 2295},     {}}},
      {Label,     "Mã số SV:",   {8.5, Bottom}, {{},                                      {1575, 2700, 945, 315, 7155, 900}}},
      {BarCode,   "{code}",            {},      {{270, 2565, 1305, 270},                  {90, 2835, 1395, 180, 5715, 1350}}},
      {Label,     "{code}",            code,    {{270, 2835, 1305, 180},                  {2565, 2790, 1935, 225, 8055, 1935}}},
  }};
}

/// Model 9.
Design noteCard() {
  const QColor purple(128, 0, 128);
  const Look school = inLines(heading(9, kNavy), 315), caption{8.5}, value{9, Bold};
  return {.page = {.left = 650, .top = 170, .right = 400, .bottom = 0}, .rowHeight = 3264, .step = 5535, .boxes = {
      {Rectangle, "",               {},                              {{45, 45, 4950, 3150, 5580, 4905}}},
      {Label,     "",               filled(Qt::yellow),              {{55, 90, 4895, 810, 5590, 4885}}},
      {Picture,   "logo",           {.style = Unstretched},          {{90, 90, 855, 810}}},
      {Label,     "{parent}",       school,                          {{855, 135, 4095, 315}}},
      {Label,     "{school}",       school,                          {{855, 495, 4095, 315}}},
      {Label,     "{title}",        heading(14.5, purple),           {{1620, 1080, 3240, 450}}},
      {Picture,   "photo",          {},                              {{135, 990, 1395, 1755}}},
      {Label,     "{name}",         nameLook(12, {{20, 11}}),        {{1575, 1530, 3375, 315, 7155, 3285}}},
      {Label,     "Ngày sinh:",     caption,                         {{1575, 1845, 900, 315, 7155, 900}}},
      {Label,     "{born}",         {8.5, Bold},                     {{2250, 1845, 2700, 315, 7740, 2745}}},
      {Label,     "Lớp:",           caption,                         {{1575, 2160, 675, 315, 7155, 585}}},
      {Label,     "{class}",        value,                           {{2250, 2160, 2700, 315, 7740, 2745}}},
      {Label,     "{majorCaption}", caption,                         {{1575, 2475, 720, 315, 7155, 630}}},
      {Label,     "{major}",        value,                           {{2250, 2475, 2700, 315, 7740, 2745}}},
      {Label,     "{note}",         {9, Italic | Centred, Qt::blue}, {{1575, 2835, 3375, 315, 7155, 3285}}},
      {BarCode,   "{code}",         {},                              {{135, 2790, 1350, 135, 5715, 1350}}},
      {Label,     "{code}",         {10, Centred | OneLine, purple}, {{135, 2925, 1395, 225, 5670, 1350}}},
  }};
}

/// Models 10 and 11.
Design badgeCard(int variant, bool withBadge) {
  const bool is10 = variant == 0;
  const Look school = inLines(heading(9, is10 ? Qt::white : kNavy), 315), text{9.5};
  const Look badge{.size = 9, .style = Bold | Centred | OneLine, .colour = withBadge ? Qt::white : Qt::black,
                   .back = withBadge ? kRust : QColor()};
  return twoSided({
      {Label,   "",           filled(is10 ? kRust : QColor(159, 219, 218)), {{90, 90, 4815, 810}}},
      {Picture, "background", {},                     {{90, 855, 4815, 2025, 5805, 4815, 900, 1980}, {90, 945, 4815, 1935}}},
      {Picture, "logo",       {.style = Unstretched}, {{96, 96, 852, 804, 5805, 855, 90, 810}, {90, 90, 765, 765, 5808, 756, 96, 756}}},
      {Label,   "{parent}",                           school,                    {{945, 180, 3960, 315}}},
      {Label,   "{commonName}",                       school,                    {{945, 495, 3960, 270}}},
      {Label,   "{title}",                            heading(12.5, is10 ? kMaroon : Qt::red), {{1485, 945, 3420, 450}}},
      {Picture, "photo",                              {},                        {{135, 945, 1305, 1485}}},
      {Label,   "{name}",                             nameLook(14, kFinerSteps), {{1485, 1485, 3420, 315, 7245, 3375}}},
      {Label,   "Ngày sinh:",                         text,                      {{1575, 1890, 990, 315}}},
      {Label,   "{born}",                             text,                      {{2565, 1890, 2205, 315, 8280, 2250}}},
      {Label,   "Lớp: {class} - Khoa: {faculty}",     text,                      {{1572, 2208, 3336, 312, 7290, 3330, 2205, 315}}},
      {Label,   "Hạn sử dụng: hết tháng: {lastMonth}", text,                     {{1575, 2520, 3285, 315}}},
      {Label,   "Mã số HSSV",                         badge,                     {{90, 2430, 1395, 225}}},
      {Label,   "{code}",                             badge,                     {{90, 2655, 1395, 225}}},
  }, variant);
}

/// Models 12 and 13.
Design bilingualCard(int variant) {
  const bool is12 = variant == 0;
  const QColor ink = is12 ? QColor(0, 64, 0) : QColor(0, 0, 192);
  const Look title = heading(14.5, is12 ? ink : kMaroon), caption{10, Plain, ink}, value{9.5, Bold | Centred};
  const Look slogan{5.5, Centred | OneLine, ink, kArial};
  Design design{.page = adjustablePage(750), .rowHeight = 3225, .step = 5400, .variant = variant, .boxes = {
      {Rectangle, "",                       {},                        {{45, 0, 4905, 3015},    {45, 45, 4905, 3015}}},
      {Picture,   "emblem",                 {.style = Unstretched},    {{135, 0, 1440, 765},    {225, 0, 1035, 855}}},
      {Picture,   "photo",                  {},                        {{135, 855, 1215, 1575}, {135, 855, 1215, 1620}}},
      // Within its square of 630 twips, the rest being the white that a scanner needs around it.
      {QrCode,    "{code}",                 {},                        {{125, 2485, 475, 475},  {}}},
      {BarCode,   "{code}",                 {},                        {{},                     {135, 2520, 1215, 315}}},
      {Label,     "Học để lập nghiệp",      slogan,                    {{},                     {135, 2835, 1305, 180}}},
      {Label,     "{title}",                title,                     {{1395, 45, 3555, 450}}},
      {Label,     "STUDENT CARD",           heading(10, title.colour), {{2160, 450, 1980, 360}}},
      {Label,     "Họ tên/Full name:",      caption,                   {{1530, 855, 1755, 315}}},
      {Label,     "{name}",                 nameLook(14, kFinerSteps), {{1440, 1170, 3510, 405}}},
      {Label,     "Ngày sinh/DOB:",         caption,                   {{1530, 1575, 1530, 360}}},
      {Label,     "{born}",                 value,                     {{3195, 1575, 1755, 360}}},
      {Label,     "Lớp/Class:",             caption,                   {{1530, 1935, 1530, 360}}},
      {Label,     "{class}",                value,                     {{3195, 1935, 1755, 360}}},
      {Label,     "MSSV/Student ID No:",    caption,                   {{1530, 2295, 1980, 360}}},
      {Label,     "{code}",                 value,                     {{3195, 2295, 1755, 360}}},
      {Label,     "Niên khóa/School year:", caption,                   {{1530, 2655, 2070, 360}}},
      {Label,     "{years}",                value,                     {{3195, 2655, 1755, 360}}},
  }};
  for (const int top : {945, 1665, 2025, 2385, 2745})
    design.boxes.push_back({Label, "", filled(ink), {{1420, top + 40, 65, 65}}});  // a dot before each caption
  return design;
}

}  // namespace

Design studentBack() {
  const Look signer{9.5, Bold | Centred | Top}, rule{8, Top};
  Design design = twoSided({
      // A second line of the address has to end above the date.
      {Label, "Địa chỉ thường trú: {address}", {9.5, Top},                               {{90, 90, 4770, 315}}},
      {Label, "{signedAt}",                    {9, Italic | Centred | OneLine | Bottom}, {{1485, 360, 3375, 270}}},
      {Label, "{signerTitle}",                 signer,                                   {{1485, 630, 3375, 495}}},
      {Label, "{signer}",                      signer,                                   {{1485, 1935, 3330, 315, 7200, 3375}}},
      {Label, "1. Thẻ HSSV chỉ có giá trị trong thời gian học tại trường", rule,         {{132, 2208, 4680, 276, 5895, 4680, 2205, 270}}},
      {Label, "2. Thẻ HSSV đồng thời là thẻ dự thi, thẻ thư viện, thẻ ra vào trường và khu vực nội trú "
              "(đối với HSSV trong quá trình học tập tại trường)", rule,                 {{132, 2436, 4632, 456, 5895, 4635, 2430, 450}}},
  });
  design.isBack = true;
  return design;
}

Design studentDesign(const ModelChoice& choice) {
  switch (choice.model) {
    case 1:  return plainCard(0);
    case 4:  return plainCard(1);
    case 6:  return plainCard(2);
    case 2:  return addressCard(0);
    case 3:  return addressCard(1);
    case 5:  return addressCard(2);
    case 7:
    case 8:  return bandedCard(choice.model - 7, choice.hasLogo);
    case 9:  return noteCard();
    case 10:
    case 11: return badgeCard(choice.model - 10, choice.withBadge);
    default: return bilingualCard(choice.model - 12);
  }
}
// clang-format on

}  // namespace cards
