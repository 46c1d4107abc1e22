-- Training plans and the timetable.

-- Plan heads, and the course-unit rows of registration lists.
create table udeKehoach (
  ID        int identity(1,1) not null,  -- row number
  idcode    nvarchar(7),                 -- plan code: first year 4, term, training form, kind of class
  NgayBD    datetime,                    -- first day of the term; the plan's weeks start here
  NgayKt    datetime,                    -- last day of the term
  Ghichu    nvarchar(250),               -- note shown after the plan's name
  MaHocPhan nvarchar(7),                 -- course unit; empty in plan heads
  khoahoc   int,                         -- cohort of a unit row
  BoSung    bit,                         -- unit row: 0 main, 1 supplementary
  SLDukien  int,                         -- expected number of students
  SLDangky  int,                         -- registered number of students
  ChuThich  nvarchar(250)                -- remark on a unit row
)
GO
create clustered index idclu on udeKehoach (idcode)
GO
create unique index idid on udeKehoach (ID)
GO

-- Notes on plans.
create table udeKeHoach_Ghichu (
  ID     int identity(1,1) not null constraint PK_KeHoach_GhiChu primary key,  -- row number
  idcode nvarchar(7),   -- plan code, or year + "___" for a whole school year
  MaTree nvarchar(10),  -- unit, major or class code of the tree node
  Ghichu ntext          -- note
)
GO

-- Teachers' planned lessons by day and period.
create table udeKeHoach_TKB (
  ID      int identity(1,1) not null,  -- row number
  idcode  nvarchar(7),                 -- plan code
  MaGV    nvarchar(7),                 -- teacher
  mahp    nvarchar(7),                 -- course unit
  Malop   nvarchar(10),                -- class code
  ngay    datetime,                    -- day
  tiet    int,                         -- period 1 to 12
  idPhong int                          -- room, udePhongHoc.ID
)
GO
create clustered index idclu on udeKeHoach_TKB (idcode, MaGV, mahp)
GO
create unique index idid on udeKeHoach_TKB (ID)
GO

-- Students registered for course units.
create table udeKeHoachDKy (
  ID      int identity(1,1) not null constraint PK_udeKeHoachDKy primary key,  -- row number
  mahs    nvarchar(12),  -- student code
  mahp    nvarchar(7),   -- course unit
  idcode  nvarchar(7),   -- plan code
  malopHP nvarchar(13)   -- course-unit group assigned; empty = none
)
GO
create index ix_mahs on udeKeHoachDKy (mahs)
GO

-- Plan rows (without a week) and weekly timetable rows.
create table udeTKB (
  ID           int identity(1,1) not null,  -- plan row (Tuan null) or weekly timetable row; key of shares and lessons
  idcode       nvarchar(7),                 -- plan code; weekly rows hold its first 5 characters
  mahp         nvarchar(7),                 -- course unit
  MaGV         nvarchar(7),                 -- main teacher
  hoanthanh    bit,                         -- 1 = unit completed for the class; null = 0
  Malop        nvarchar(13),                -- class (10), major (5) or course-unit group (13)
  Tuan         int,                         -- week 1 to 60; null on plan rows
  NgayBD       datetime,                    -- first day on which the class studies the unit
  NgayKt       datetime,                    -- last day
  Phonghoc     nvarchar(20),                -- room, udePhongHoc.ID written as text
  MaHocPhan    nvarchar(20),                -- assignment key shared by a unit's class rows
  DaHoc        bit,                         -- 1 = class has finished studying the unit
  Giaodiem     bit,                         -- 1 = marks handed over
  KhoaDiem     bit,                         -- 1 = online mark entry locked
  Tuyensinh    bit,                         -- 1 = row of an admission-intake plan; never written
  BoSung       bit,                         -- 1 = supplementary row, left out of teachers' plans
  lock         bit,                         -- 1 = locked
  ngayKiemTra  datetime,                    -- date of the test
  TGKiemTra    nvarchar(100),               -- time of the test, free text
  PhongKiemTra nvarchar(20),                -- room of the test
  ngaythi      datetime,                    -- date of the exam
  tgThi        nvarchar(100),               -- time of the exam, free text
  LichThi      nvarchar(250),               -- exam rooms, free text
  Ghichu       nvarchar(255),               -- note
  soluong      int,                         -- number of students
  LopTachGhep  nvarchar(150),               -- names of split or merged classes
  Nhom         nvarchar(15),                -- group of a weekly row
  TenGV        nvarchar(50),                -- teacher's name on a weekly row
  MaTruong     nvarchar(1),                 -- school digit of a weekly row
  khoahoc      int,                         -- cohort of a weekly row
  KoDK         bit,                         -- weekly row: 1 = no registration
  Chinh        bit,                         -- weekly row: 1 = main row
  NgayHoc      datetime,                    -- weekly row: first lesson
  RB_Ca        int,                         -- timetabling constraint: part of day
  RB_Tiet      int,                         -- timetabling constraint: period
  RB_KieuPhong nvarchar(6),                 -- timetabling constraint: room kind, category LP
  Sotiet       int,                         -- periods to be timetabled
  XepLich      bit,                         -- 1 = to be timetabled
  ViTri        nvarchar(6)                  -- site, category VT
)
GO
create clustered index idclu on udeTKB (idcode, mahp, MaGV, hoanthanh)
GO
create unique index idid on udeTKB (ID)
GO
create index ix_Malop on udeTKB (Malop, mahp)
GO
create index ix_Malop_idcode on udeTKB (Malop, idcode)
GO
create index ix_idcode_Tuan on udeTKB (idcode, Tuan)
GO
create index ix_MaGV on udeTKB (MaGV)
GO

-- Lessons of the weekly timetable rows.
create table udeTKBCT (
  ID        int identity(1,1) not null constraint PK_udeTKBCT primary key,  -- row number
  TkbID     int,            -- weekly row, udeTKB.ID
  Thu       int,            -- weekday: 2 Monday to 7 Saturday, 8 Sunday
  Tiet1     int,            -- first period, counted through the day from 1
  Tiet2     int,            -- last period
  Ca        int,            -- part of day: 1 morning, 2 afternoon, 3 evening
  Sophong   nvarchar(20),   -- room name, udePhongHoc.maPhong
  NgayHoc   datetime,       -- date of the lesson
  MaGV      nvarchar(7),    -- teacher of this lesson; empty = teacher of the weekly row
  DonGia    float,          -- pay rate; not null = lesson paid, cannot be deleted
  IsLichThi bit,            -- 1 = exam, not a class
  DiemDanh  bit,            -- 1 = attendance taken
  Ghichu    nvarchar(255),  -- note shown in the lesson cell
  Nguoidung nvarchar(7),    -- staff code that saved the lesson
  ngayluu   datetime,       -- time of the save
  Nhom      nvarchar(13),   -- group; the weekly row's class counts
  mahp      nvarchar(7),    -- course unit; the weekly row's counts
  idcode    nvarchar(7)     -- plan code; the weekly row's counts
)
GO
create index ix_TkbID on udeTKBCT (TkbID)
GO
create index ix_NgayHoc on udeTKBCT (NgayHoc)
GO

-- Teachers' shares of a plan row.
create table udeTKB_GV (
  ID           int identity(1,1) not null,  -- row number
  makh         int,                         -- plan row, udeTKB.ID
  MaGV         nvarchar(7),                 -- teacher
  LT           float,                       -- theory hours
  TH           float,                       -- practice hours
  sogio        float,                       -- total hours
  ChamThi      float,                       -- hours for marking exams
  coithi       float,                       -- hours for invigilating
  rade         float,                       -- hours for setting exam papers
  Khac         float,                       -- hours for other work
  soSV         float,                       -- students of the class when the share was made
  Cotdiem      nvarchar(250),               -- comma list of the mark columns that the teacher enters; a locked one as "-D01"
  Them         bit,                         -- 1 = teacher may add test columns
  NgayNhapDiem nvarchar(20),                -- time of online mark entry as text dd/MM/yyyy HH:mm:ss
  malopHP      nvarchar(20),                -- course-unit group, when the share is for a group
  Ghichu       nvarchar(250)                -- note
)
GO
create clustered index idclu on udeTKB_GV (makh, MaGV)
GO
create unique index idid on udeTKB_GV (ID)
GO
create index ix_MaGV on udeTKB_GV (MaGV)
GO
create index ix_malopHP on udeTKB_GV (malopHP)
GO

-- Lessons registered for a course-unit group.
create table udeTKBDK (
  ID      int identity(1,1) not null constraint PK_udeTKBDK primary key,  -- row number
  malopHP nvarchar(20),  -- course-unit group
  ngay    nvarchar(10),  -- date as text
  Thu     int,           -- weekday
  Tiet1   int,           -- first period
  Tiet2   int,           -- last period
  Tuan    int,           -- week
  Sophong nvarchar(10),  -- room name
  MaGV    nvarchar(7),   -- teacher
  idcode  nvarchar(7),   -- plan code
  isHuy   bit,           -- 1 = cancelled
  Ghichu  nvarchar(255)  -- note
)
GO

-- Locked timetable weeks.
create table udeKhoaLich (
  ID        int identity(1,1) not null constraint PK_udeKhoaLich primary key,  -- row number
  idcode    nvarchar(7),   -- plan code
  Tuan      int,           -- week
  khoa      bit,           -- 1 = locked
  NgayKhoa  datetime,      -- time of the lock
  Nguoidung nvarchar(50),  -- account that locked
  viewWeb   bit            -- 1 = shown on the web portal
)
GO

-- Scratch timetable of the outside timetable program.
create table TKB_TKB (
  ID      int identity(1,1) not null constraint PK_TKB_TKB primary key,  -- row number
  Malop   nvarchar(20),  -- class code, blank, course unit
  MaGV    nvarchar(7),   -- teacher
  phong   nvarchar(20),  -- room
  idcode  nvarchar(7),   -- plan code
  Tuan    int,           -- week
  Ca      int,           -- part of day
  Thu     int,           -- weekday, 0 = Monday
  TietDau int,           -- first period within the part of day, from 0
  Sotiet  int,           -- number of periods
  Ghichu  nvarchar(255)  -- note
)
GO

-- Days off for timetabling.
create table TKB_NgayNghi (
  ID     int identity(1,1) not null constraint PK_udeNgayNghi22 primary key,  -- row number
  ngay   datetime,      -- day off
  Sang   bit,           -- 1 = morning
  MaGV   nvarchar(7),   -- teacher
  Loai   int,           -- kind
  Ghichu nvarchar(250)  -- note
)
GO

-- Teachers' wishes for timetabling.
create table TKB_RBuoc_GV (
  ID     int identity(1,1) not null constraint PK_TKB_RBuoc_GV primary key,  -- row number
  MaGV   nvarchar(7),    -- teacher
  idcode nvarchar(7),    -- plan code
  Loai   int,            -- kind
  UuTien nvarchar(6),    -- priority
  T2     nvarchar(50),   -- wishes for Monday
  T3     nvarchar(50),   -- wishes for Tuesday
  T4     nvarchar(50),   -- wishes for Wednesday
  T5     nvarchar(50),   -- wishes for Thursday
  T6     nvarchar(50),   -- wishes for Friday
  T7     nvarchar(50),   -- wishes for Saturday
  T8     nvarchar(50),   -- wishes for Sunday
  ViTri  nvarchar(250),  -- sites
  Tang   nvarchar(200)   -- floors
)
GO

-- Course units that teachers take, for timetabling.
create table TKB_HP_GV (
  ID      int identity(1,1) not null constraint PK_TKB_HP_GV primary key,  -- row number
  mahp    nvarchar(7),  -- course unit
  MaGV    nvarchar(7),  -- teacher
  idcode  nvarchar(7),  -- plan code
  SoLop   int,          -- number of classes
  GVChinh bit           -- 1 = main teacher
)
GO

-- Joined classes, for timetabling.
create table TKB_LopGhep (
  ID        int identity(1,1) not null constraint PK_TKB_LopGhep primary key,  -- row number
  mahp      nvarchar(7),   -- course unit
  ListLopHP nvarchar(250)  -- list of joined classes
)
GO

-- Timetabling constraints of a course-unit group.
create table TKB_RBuoc (
  ID           int identity(1,1) not null constraint PK_TKB_RBuoc_MonHoc primary key,  -- row number
  malopHP      nvarchar(20),   -- course-unit group
  KeHoach      nvarchar(7),    -- plan code
  RB_Phong     nvarchar(6),    -- constraint: room
  RB_Ca        int,            -- constraint: part of day
  RB_GV        nvarchar(6),    -- constraint: teacher
  RB_Tiet      int,            -- constraint: period
  RB_Thu       nvarchar(20),   -- constraint: weekdays
  RB_KieuPhong nvarchar(6),    -- constraint: room kind, category LP
  RB_TKB       nvarchar(250),  -- constraint: timetable
  RB_SoLuong   int,            -- constraint: number
  XepLich      bit,            -- 1 = to be timetabled
  ViTri        nvarchar(6),    -- site, category VT
  Sotiet       int,            -- periods
  NhomTKB      nvarchar(11),   -- timetable group
  LopTachGhep  nvarchar(150),  -- split or joined classes
  Ghichu       nvarchar(250)   -- note
)
GO
