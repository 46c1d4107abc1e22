-- Print templates, stored texts and layouts.

-- Stored letters, texts, searches and code lists.
create table udeBaoCao (
  ID      int identity(1,1) not null constraint PK_udeBaoCao primary key,  -- row number
  Loai    int,            -- 0 print-centre letter, 1 code list, 2 record search, 5 text found by its title
  TieuDe  nvarchar(255),  -- title; own texts of kind 5 begin with the staff code
  NoiDung ntext,          -- body with mark-up, codes each followed by ",", or search
  VeViec  nvarchar(250),  -- subject line
  VeViec2 nvarchar(250),  -- second subject line
  KinhGui nvarchar(250),  -- addressee line
  CuoiBC  nvarchar(250),  -- place-and-date line
  NguoiKy nvarchar(250),  -- signer's title
  KyThay  nvarchar(250),  -- deputy signer's title
  ten     nvarchar(250)   -- signer's name; "|" breaks lines
)
GO

-- Print templates.
create table udemauIn (
  ID     int identity(1,1) not null constraint PK_mauIn primary key,  -- print template
  tenThe nvarchar(250),  -- name; empty = never listed
  Loai   int,            -- null diploma or card, 2 invoice, 9 notice, 10 exam list
  Rong   float,          -- page width in mm; kind 9: paper code 41, 42, 43, 51
  dai    float,          -- page height in mm; kind 9: 1 training, 2 admissions
  InAnh  float,          -- 1 = print the photo
  AnhNen nvarchar(250)   -- background picture, path relative to the program folder
)
GO

-- Placed fields of a print template.
create table UdeChitietIn (
  ID      int identity(1,1) not null constraint PK_UdeChitietIn primary key,  -- row number
  mathe   float,          -- template, udemauIn.ID
  Indexs  float,          -- field index 0 to 49
  Trai    float,          -- left edge in mm
  Tren    float,          -- top edge in mm
  Rong    float,          -- width in mm
  cao     float,          -- height in mm
  fname   nvarchar(250),  -- font name
  fSize   float,          -- font size in points; null = 12
  fBold   float,          -- not 0 = bold
  fItalic float,          -- not 0 = italic
  InHoa   float,          -- not 0 = printed in capitals
  Canhle  int,            -- alignment of the field
  KoIn    bit             -- 1 = placed but not printed
)
GO

-- Values of user-defined list templates.
create table udeMauInDanhSach (
  ID       int identity(1,1) not null constraint PK_udeMauInDanhSach primary key,  -- row number
  IDmau    int,            -- template, udemauIn.ID
  Thongtin nvarchar(50),   -- value name, such as Tieude, Cot11, arrMa1 to arrCot30
  GiaTri   nvarchar(250),  -- value
  Ghichu   nvarchar(250)   -- note
)
GO

-- Saved grid layouts.
create table UdeMauLuoi (
  ID        int identity(1,1) not null constraint PK_UdeMauLuoi primary key,  -- row number
  ma        nvarchar(100),  -- layout code
  Tenmau    nvarchar(250),  -- name
  NhanVien  nvarchar(50),   -- owner
  chucnang  nvarchar(50),   -- window
  DungChung bit             -- 1 = shared
)
GO

-- Column widths of printed grids.
create table udeGridRong (
  ID     int identity(1,1) not null constraint PK_udeMauDiemTP_1 primary key,  -- row number
  Tenmau nvarchar(50),  -- print template, such as InbangdiemThanhPhan
  MaCot  nvarchar(20),  -- column key
  TenCot nvarchar(50),  -- caption
  Rong   float,         -- width
  Ghichu nvarchar(50)   -- note
)
GO

-- Options of printed grids.
create table udeGridOpt (
  ID      int identity(1,1) not null constraint PK_udeGird primary key,  -- row number
  TenGrid nvarchar(150),  -- grid
  ma      nvarchar(50),   -- option
  GiaTri  nvarchar(250)   -- value
)
GO

-- Web hit counter: one row.
create table countHit (
  SoTruyCap bigint  -- web hit counter, one row
)
GO
