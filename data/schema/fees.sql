-- Fee levels, receipts and packages of application files.

-- Fee levels.
create table udeMucHP (
  ID      int identity(1,1) not null,  -- row number
  manganh nvarchar(10),                -- class code (own level) or major code
  mahedt  nvarchar(2),                 -- study-mode digit
  Nam     int,                         -- cohort year, four digits
  mahocky int,                         -- term of the student
  Loai    nvarchar(6),                 -- 0 tuition, classification of category HA, or reduction group of category DO
  sotien  float,                       -- amount
  Ngaythu smalldatetime                -- collected from
)
GO
create clustered index idclu on udeMucHP (manganh, mahedt)
GO
create unique index idid on udeMucHP (ID)
GO

-- Receipts.
create table udeHocPhi (
  ID       int identity(1,1) not null constraint PK_udeHocPhi primary key,  -- receipt number in the database
  mahs     nvarchar(12),   -- student code
  soCT     nvarchar(50),   -- receipt text number
  ngayct   datetime,       -- receipt date
  HocKy    int,            -- term of the student
  Thu      bit,            -- 1 = money received
  quyen    nvarchar(50),   -- receipt book, udeQuyenThu.ma
  So       int,            -- number within the receipt book
  dot      int,            -- collection batch
  Nam      int,            -- year
  HinhThuc nvarchar(6),    -- payment method, category H1
  NhanVien nvarchar(50),   -- collector
  CTuKem   nvarchar(250),  -- attached papers
  Ghichu   nvarchar(250)   -- note
)
GO
create index ix_mahs on udeHocPhi (mahs)
GO

-- Lines of the receipts.
create table udeChiTietHP (
  ID       int identity(1,1) not null,  -- row number
  mahs     nvarchar(12),                -- student code
  soCT     nvarchar(50),                -- receipt text number
  ngayct   datetime,                    -- receipt date
  Khoan    nvarchar(20),                -- 0 or null tuition; unit + 1 retake, unit + 2 re-study; course-unit group; fee item
  Thu      bit,                         -- 1 = money received
  IDPhieu  int,                         -- receipt, udeHocPhi.ID
  HocKy    int,                         -- term of the student
  sotien   float,                       -- amount
  miengiam float,                       -- reduction granted on the line
  DinhMuc  float,                       -- fee norm when the line was paid
  quyen    nvarchar(50),                -- receipt book, udeQuyenThu.ma
  So       int,                         -- number within the receipt book
  dot      int,                         -- collection batch
  Nam      int,                         -- year
  HinhThuc nvarchar(6),                 -- payment method, category H1
  LoaiTK   nvarchar(20),                -- account kind
  BenhVien nvarchar(6),                 -- hospital, category BV
  NhanVien nvarchar(50),                -- collector
  Ghichu   nvarchar(250)                -- note
)
GO
create clustered index idclu on udeChiTietHP (mahs, soCT, ngayct, Khoan, Thu)
GO
create unique index idid on udeChiTietHP (ID)
GO
create index ix_Khoan on udeChiTietHP (Khoan, mahs)
GO

-- Receipt books.
create table udeQuyenThu (
  ID       int identity(1,1) not null constraint PK_udeQuyenThu primary key,  -- row number
  ma       nvarchar(50),   -- code
  ten      nvarchar(250),  -- name
  Nam      int,            -- year
  Loai     nvarchar(10),   -- kind
  sobatdau float,          -- first number
  Sophieu  int,            -- number of receipts
  IsDay    bit,            -- 1 = full
  Ghichu   nvarchar(250)   -- note
)
GO

-- Packages of application files.
create table udeGoiHS (
  ID       int identity(1,1) not null constraint PK_udeGoiHS primary key,  -- row number
  Nam      int,             -- intake year, four digits
  Tuso     float,           -- first file number
  Denso    float,           -- last file number, included
  Thongtin nvarchar(1000),  -- text shown beside the package's applicants
  truong   nvarchar(10),    -- school that got the package, place code of kind TR
  NgayBD   smalldatetime,   -- first day of handing out
  NgayKt   smalldatetime,   -- last day of handing out
  Ngayxuat smalldatetime,   -- issue date; unused
  Ghichu   nvarchar(150)    -- note
)
GO
