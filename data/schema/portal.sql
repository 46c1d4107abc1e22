-- The school's web portal.

create table KS_CauHoi (
  ID       int identity(1,1) not null constraint PK_KS_CauHoi primary key,  -- row number
  maCauHoi int,            -- question number, equal to ID
  CauHoi   nvarchar(250),  -- question text
  Loai     int,            -- 1 one answer, 2 several answers, 3 free text
  NoiDung  nvarchar(250),  -- details
  Nhom     nvarchar(7)     -- bank group, category KS
)
GO

create table KS_TraLoi (
  ID        int identity(1,1) not null constraint PK_KS_TraLoi primary key,  -- row number
  MaTraLoi  int,            -- answer number, equal to ID
  maCauHoi  int,            -- question number
  CauTraLoi nvarchar(250),  -- answer text
  IsDung    bit,            -- 1 = right answer
  Khac      bit constraint DF_KS_TraLoi_Khac default 0  -- 1 = "other" answer with typed text; default 0
)
GO

create table KS_DotKhaoSat (
  ID         int identity(1,1) not null constraint PK_KS_DotKhaoSat primary key,  -- survey round
  DotKhaoSat nvarchar(250),  -- name
  NoiDung    nvarchar(250),  -- details
  NgayBD     smalldatetime,  -- first day
  NgayKt     smalldatetime,  -- last day
  Mo         bit,            -- open flag; unused
  listCauHoi nvarchar(250),  -- question numbers in order, joined with ","
  Nam        int,            -- year, four digits
  KiemTraHS  bit constraint DF_KS_DotKhaoSat_KiemTraHS default 0,  -- 1 = portal checks the respondent's record; default 0
  XemKetQua  bit             -- 1 = portal shows the results
)
GO

create table KS_KhaoSat (
  ID            int identity(1,1) not null constraint PK_KS_KhaoSatCT primary key,  -- one answer given; rows are written by the portal
  mahs          nvarchar(50),    -- respondent, student code
  ID_DotKhaoSat int,             -- round, KS_DotKhaoSat.ID
  maCauHoi      int,             -- question number
  MaTraLoi      int,             -- answer number
  Traloi        nvarchar(1000),  -- text "1" = chosen, else the typed text
  NgayKhaoSat   smalldatetime,   -- when answered
  IPLan         nvarchar(50),    -- network address of the respondent
  MaGV          nvarchar(7),     -- teacher that the answer concerns
  malopHP       nvarchar(14)     -- course-unit group that the answer concerns
)
GO

create table KS_KhaoSat_pp (
  ID            int identity(1,1) not null constraint PK_KS_KhaoSat primary key,  -- one survey taken by a student; written by the portal
  mahs          nvarchar(12),   -- student code
  NgayKhaoSat   smalldatetime,  -- when taken
  ID_DotKhaoSat int             -- round, KS_DotKhaoSat.ID
)
GO

create table LopHocPhan (
  malopHP    nvarchar(14) not null,  -- course-unit group; the portal's copy of the groups
  MaGV       nvarchar(7),            -- teacher
  DotKhaoSat int,                    -- survey round assigned; 0 or null none
  constraint PK_LopHocPhan primary key (malopHP)
)
GO

create table udeYeucau (
  ID          int identity(1,1) not null primary key,  -- web request of a student; rows are added by the portal
  mahs        nvarchar(12),    -- student code
  MaCV        nvarchar(7),     -- kind, category N5
  maPhong     nvarchar(7),     -- handler's staff code
  NoiDung     nvarchar(4000),  -- request as written by the student
  Ghichu      nvarchar(1000),  -- student's note
  ngayGUI     datetime,        -- when sent
  tinhtrangTC nvarchar(7),     -- financial status, category N7
  tinhtrang   nvarchar(7),     -- processing status, category N7: N701 new, N702 in work, N703 done, N704 informed
  NoiDungXULY nvarchar(4000),  -- answer
  GhichuXULY  nvarchar(1000),  -- note of the handling
  ngayxuly    datetime,        -- server time of the last handling
  nguoixuly   nvarchar(7)      -- last handler, staff code
)
GO

create table QuaTrinhXyLy (
  ID          int identity(1,1) not null primary key,  -- row number
  IDYeucau    int,             -- request, udeYeucau.ID
  MaGV        nvarchar(7),     -- handler, staff code
  ngayxuly    datetime,        -- server time
  tinhtrangTC nvarchar(7),     -- financial status as saved
  tinhtrang   nvarchar(7),     -- processing status as saved
  NoiDungXULY nvarchar(4000),  -- answer as saved
  GhichuXULY  nvarchar(1000)   -- note as saved
)
GO

create table NoiDungMail (
  ID       int identity(1,1) not null primary key,  -- row number
  TieuDe   nvarchar(250),  -- title, the key that templates are found by
  NoiDungB ntext,          -- first part of the body
  NoiDung  ntext           -- second part of the body
)
GO
