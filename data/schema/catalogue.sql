-- The catalogues: categories, units, places, rooms, majors, course units, classes and their plans.

-- The category dictionary: every short list of the system.
create table udeTieuthuc (
  ID      int identity(1,1) not null,  -- row number
  ma      nvarchar(7),                 -- category group (2 characters) or item (group + 1 to 3 characters)
  Defa    bit,                         -- 1 = default item of its group
  ten     nvarchar(255),               -- name; in group HS the year's weight as a number
  tenE    nvarchar(255),               -- English name; "1" marks fee items; group T8: training-major code
  trongso real,                        -- weight, meaning per group (KD: lan code, also 0.1 to 2.2); bind as single precision
  an      bit,                         -- 1 = hidden
  stt     int,                         -- order within the group
  madn    nvarchar(250)                -- regulation text of group HT
)
GO
create clustered index idclu on udeTieuthuc (ma, Defa)
GO
create unique index idid on udeTieuthuc (ID)
GO

-- Faculties, offices and their departments.
create table udeDonvi (
  madv       nvarchar(6) not null,  -- unit code: 3 characters, departments longer
  tendv      nvarchar(255),         -- name
  IsDaotao   int,                   -- 0 office, 1 training faculty, 2 teaching faculty
  Quydinhmoi bit,                   -- 1 = new grading regulation for everything below the unit
  an         bit,                   -- 1 = hidden
  vweb       bit constraint DF_udeDonVi_vWeb default 0,  -- 1 = shown on the web portal; default 0
  diaChi     nvarchar(255),         -- address
  DienThoai  nvarchar(50),          -- telephone
  fax        nvarchar(50),          -- fax
  Email      nvarchar(255),         -- e-mail
  stt        int,                   -- order
  constraint PK_udeDonvi primary key nonclustered (madv)
)
GO
create clustered index idclu on udeDonvi (madv)
GO

-- Provinces, districts, communes, schools and military units.
create table udeDiaPhuong (
  ID      int identity(1,1) not null constraint PK_udeDiaPhuong primary key,  -- row number
  madp    nvarchar(7),    -- 2 characters province, 4 district, 6 commune, 5 school or military unit
  TenDP   nvarchar(250),  -- name
  Loai    nvarchar(5),    -- DP place, TR school, DQ military unit; null = DP
  maHuyen nvarchar(2),    -- district number of a school
  Ghichu  nvarchar(250)   -- note
)
GO

-- Rooms.
create table udePhongHoc (
  ID        int identity(1,1) not null constraint PK_udePhongHoc primary key,  -- row number; used by plan rows and planned lessons
  maPhong   nvarchar(20),   -- room name; lessons and exams store this text
  sochohoc  int,            -- seats for lessons
  sochothi  int,            -- seats for exams
  loaiPhong nvarchar(6),    -- room kind, category LP
  Tang      int,            -- floor
  ViTri     nvarchar(6),    -- building or site, category VT
  XepLich   bit,            -- 1 = used by timetabling
  sua       bit,            -- 1 = under repair
  chucnang  nvarchar(250),  -- purpose
  Ghichu    nvarchar(255),  -- note
  stt       int             -- order
)
GO

-- Salary scales of the staff.
create table bangluong (
  mabl nvarchar(10) not null,                 -- salary scale: 3 characters; longer codes are steps of it
  ten  nvarchar(250),                         -- name
  constraint PK_bangluong primary key (mabl)
)
GO

-- Majors.
create table udeNganh (
  manganh    nvarchar(7) not null,  -- major code, 5 characters; a specialisation has 7
  ketthuc    bit,                   -- 1 = major no longer trains; null = 0
  MaNganhDT  nvarchar(50),          -- official management code; compared with the major code of online applications
  tennganh   nvarchar(200),         -- name
  tennganhE  nvarchar(255),         -- English name
  Mota       nvarchar(255),         -- description, shown in brackets after the name
  ThoiGian   nvarchar(50),          -- training duration as text
  sohk       int,                   -- number of terms
  KhoaQuanly nvarchar(250),         -- managing faculty, category KO
  vweb       bit constraint DF_udeNganh_vWeb default 0,  -- 1 = shown on the web portal; default 0
  stt        int,                   -- order
  constraint PK_udeNganh primary key nonclustered (manganh)
)
GO
create clustered index idclu on udeNganh (manganh, ketthuc)
GO

-- The curriculum of a major.
create table udeNganh_HocPhan (
  ID           int identity(1,1) not null,  -- row number
  manganh      nvarchar(7),                 -- major whose curriculum the row belongs to
  mahp         nvarchar(7),                 -- course unit
  HocKy        int,                         -- term of the curriculum, from 1
  stt          int,                         -- order
  tuChon       nvarchar(250),               -- comma list of units that may replace this one; empty = compulsory
  listdieukien nvarchar(250),               -- units required before this one
  Note         nvarchar(250),               -- note
  ChuyenNganh  nvarchar(7)                  -- specialisation
)
GO
create clustered index idclu on udeNganh_HocPhan (manganh, mahp)
GO
create unique index idid on udeNganh_HocPhan (ID)
GO

-- Graduation components of a major.
create table udeNganhdiem (
  ID         int identity(1,1) not null,  -- row number
  manganh    nvarchar(7),                 -- major code
  MaDiem     nvarchar(5),                 -- graduation component number 1 to 9; in marks and register "TN" + number
  heso       float,                       -- weight or credits; 0 = outside the means but must be passed
  tendiem    nvarchar(100),               -- name
  VietTat    nvarchar(255),               -- short name, column caption
  macongthuc nvarchar(6),                 -- mark formula, category KC; empty = plain mark per attempt
  thuchanh   float,                       -- practice hours
  chuyende   bit,                         -- 1 = graduation topic that replaces the exam subjects; 0 or null exam subject
  stt        int                          -- order
)
GO
create clustered index idclu on udeNganhdiem (manganh, MaDiem, heso)
GO
create unique index idid on udeNganhdiem (ID)
GO

-- Course units.
create table udeHocPhan (
  ID          int identity(1,1) not null constraint PK_udeHocPhan primary key,  -- row number
  mahp        nvarchar(7),    -- course-unit code: owning faculty 3 + serial; unique
  MaMonHoc    nvarchar(50),   -- official management code
  TenHP       nvarchar(250),  -- name
  TenHPE      nvarchar(255),  -- English name
  VietTat     nvarchar(20),   -- short name, column caption
  macongthuc  nvarchar(6),    -- mark formula, category KC; empty = no mark columns; weight 1 = not recomputed
  heso        float,          -- credits
  sogio       float,          -- total hours
  lythuyet    float,          -- theory hours
  thuchanh    float,          -- practice hours
  tietkiemtra float,          -- test hours
  DoAn        float,          -- project hours
  tietTuan    int,            -- periods a week
  tietLTTuan  int,            -- theory periods a week
  tietTHTuan  int,            -- practice periods a week
  BaiTL       bit,            -- 1 = has an essay
  maThi       nvarchar(6),    -- exam form, category TI
  ThucTap     bit,            -- 1 = internship
  maTT        nvarchar(6),    -- internship form, category TU
  btvh        bit,            -- 1 = supplementary general-education unit
  TNbtvh      bit,            -- 1 = graduation unit of general education
  hpdieukien  bit,            -- 1 = conditional unit: must be passed, in no average or credit sum
  monkt       bit,            -- 1 = test-only unit
  KiemTra     bit,            -- read with the plan, without effect
  tuChon      bit,            -- 1 = elective unit
  loaiPhong   nvarchar(6),    -- room kind, category LP
  listPhong   nvarchar(250),  -- preferred rooms, items of category PH
  Ghichu      nvarchar(255),  -- note
  stt         int             -- order within the faculty
)
GO
create index ix_mahp on udeHocPhan (mahp)
GO

-- Course units that teachers register to teach.
create table UdeHocPhan_GV (
  ID   int identity(1,1) not null constraint PK_UdeHocPhan_GV primary key,  -- row number
  mahs nvarchar(7),  -- staff code
  mahp nvarchar(7),  -- course unit
  stt  int           -- order
)
GO

-- Mark formulas: one row for each component of a formula set.
create table udeCongThuc (
  ID           int identity(1,1) not null,  -- row number
  mact         nvarchar(6),                 -- formula set, category KC
  MaDiem       nvarchar(6),                 -- mark component, category KD
  CongThuc     nvarchar(500),               -- formula over [KD..] references; empty = mark typed by hand
  fMat         nvarchar(50),                -- number pattern, "0.0" unless changed
  konhaponline bit,                         -- 1 = not entered online
  stt          int                          -- order of the mark columns
)
GO
create clustered index idclu on udeCongThuc (mact, MaDiem)
GO
create unique index idid on udeCongThuc (ID)
GO

-- Classes, and applicant groups (codes that begin with 2).
create table udeLop (
  Malop      nvarchar(10) not null,  -- class code: major 5, year 2, letter, level, mode; first character 2 = applicant group
  ketthuc    bit,                    -- 1 = class has ended; null = 0
  tenLop     nvarchar(50),           -- class name
  Mota       nvarchar(255),          -- note
  khoa       nvarchar(50),           -- organisational cohort, copied to the students
  Namhoc     nvarchar(50),           -- school years of the course, such as 2015-2018
  NgayBD     datetime,               -- start date
  NgayKt     datetime,               -- end date
  ngaythi    nvarchar(50),           -- graduation-exam date as free text
  NgayThiTN  datetime,               -- graduation-exam date of old databases; unused, ngaythi counts
  DiaDiemTN  nvarchar(250),          -- graduation-exam place
  LichHoc    nvarchar(250),          -- schedule pattern: "10,2,4", "20,2,4", "30,2,4", "11,3,5", "21,3,5", "31,3,5" or empty
  diadiemhoc nvarchar(6),            -- place of teaching, category VT
  phong      nvarchar(20),           -- room name
  idPhong    int,                    -- older room reference, udePhongHoc.ID; read when phong is empty
  MaGV       nvarchar(7),            -- form teacher, staff code
  loptruong  nvarchar(12),           -- class monitor, student code
  KhoaHoso   bit constraint DF_udeLop_KhoaHoSo default 0,  -- 1 = student records locked; default 0
  KhoaTN     bit,                    -- 1 = graduation marks locked
  lock       bit,                    -- 1 = hidden class, left out of lists on demand
  vweb       bit constraint DF_udeLop_vWeb default 0,  -- 1 = shown on the web portal; default 0
  MauGiayBao nvarchar(20),           -- admission-notice template: udemauIn.ID of kind 9 as text
  NhomSoGB   nvarchar(7),            -- admission-notice book, category N9
  constraint PK_udeLop primary key nonclustered (Malop)
)
GO
create clustered index idclu on udeLop (Malop, ketthuc)
GO

-- The actual study plan of each class. (The table has nothing to do with scholarships.)
create table udeHocBong (
  ID       int identity(1,1) not null constraint PK_udeHocBong primary key,  -- row number
  Malop    nvarchar(10),   -- class code
  mahp     nvarchar(7),    -- course unit
  lanhb    int,            -- term counted from the class's first term; 0 = counts nowhere
  stt      int,            -- order within the term
  Thichung nvarchar(1000)  -- comma list of classes with a common exam
)
GO
create index ix_Malop on udeHocBong (Malop, mahp)
GO

-- Planned lessons of a course unit.
create table udeHocPhanCT (
  ID           int identity(1,1) not null constraint PK_udeHocPhanCT primary key,  -- row number
  Malop        nvarchar(10),    -- class code, or 5-character major code for a template
  mahp         nvarchar(7),     -- course unit
  stt          int,             -- number of the lesson, from 1
  TieuDe       nvarchar(500),   -- lesson title
  NoiDung      nvarchar(1000),  -- content
  Sotiet       float,           -- periods in all, older column
  SotietLT     float,           -- theory periods
  SotietTH     float,           -- practice periods
  SotietKT     float,           -- test periods
  LoaiBaiGiang nvarchar(6),     -- lesson kind, category TI
  MaGV         nvarchar(7),     -- planned teacher
  NgayHoc      smalldatetime,   -- planned date; null = none
  Thietbi      nvarchar(250),   -- equipment
  Ghichu       nvarchar(250),   -- note
  Nhanxet      nvarchar(255),   -- remark
  NgayBD       datetime,        -- from; unused
  NgayKt       datetime         -- until; unused
)
GO
create index ix_Malop on udeHocPhanCT (Malop, mahp)
GO

-- Course-unit groups: re-study and internship classes.
create table udeLopHocPhan (
  ID         int identity(1,1) not null constraint PK_udeLopHocPhan primary key,  -- row number
  malopHP    nchar(13) not null,  -- group code: unit 7, year 2, serial 2 or more; padded with blanks; not null
  tenLop     nvarchar(50),       -- group name
  Nhom       nvarchar(6),        -- group kind, category N1: N101 re-study, N102 internship
  idcode     nvarchar(7),        -- plan code
  Mota       nvarchar(250),      -- description: class code - class name
  MaGV       nvarchar(7),        -- managing teacher
  MaLT       nvarchar(12),       -- group monitor, student code; unused
  MaLP       nvarchar(12),       -- deputy monitor, student code; unused
  NgayBD     smalldatetime,      -- start date
  NgayKt     smalldatetime,      -- end date
  diadiemhoc nvarchar(250),      -- place, category VT
  ketthuc    bit,                -- 1 = group has ended
  LePhi      float,              -- fee of the group
  NgayBDNop  smalldatetime,      -- first day for paying the fee
  NgayKTNop  smalldatetime,      -- last day for paying the fee
  Vang       int,                -- allowed absence in per cent; 0 or null counts as 70
  Ghichu     nvarchar(255)       -- note
)
GO
create index ix_malopHP on udeLopHocPhan (malopHP)
GO

-- Members of a course-unit group.
create table udeLopHocPhanCT (
  ID        int identity(1,1) not null constraint PK_udeLopHocPhanCT primary key,  -- row number
  malopHP   nvarchar(13),   -- group code
  mahs      nvarchar(12),   -- member's student code
  stt       int,            -- order
  quatrinh  nvarchar(250),  -- progress note
  Ghichu    nchar(10),      -- remark of at most 10 characters
  Huy       bit constraint DF_udeLopHocPhanCT_huy default 0,  -- 1 = registration cancelled; default 0
  loptruong bit,            -- 1 = monitor of the group
  hoclai    int,            -- 1 = studies the unit again here, 2 = and began to by joining; null = neither
  SoLanThi  int             -- how often who only sits its exam again had sat it before he joined
)
GO
create index ix_malopHP on udeLopHocPhanCT (malopHP)
GO
create index ix_mahs on udeLopHocPhanCT (mahs)
GO
