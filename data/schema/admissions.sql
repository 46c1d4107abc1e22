-- The applications of the outside admissions site: a catalogue beside the school database.

create table rozedor_Registration (
  ID             int identity(1,1) not null primary key,  -- application number; table owned by the outside admissions site
  mahs           nvarchar(12),    -- applicant code given by the transfer; empty or null = new, "x..." = deleted since
  firstname      nvarchar(100),   -- family and middle names
  LastName       nvarchar(50),    -- given name
  BirthDate      datetime,        -- birth date
  Sex            int,             -- sex as the outside site's number, copied to GioiTinh
  Email          nvarchar(100),   -- e-mail
  Phone          nvarchar(50),    -- telephone
  DtPhuHuynh     nvarchar(50),    -- parents' telephone
  Address        nvarchar(250),   -- address
  facebook       nvarchar(250),   -- Facebook address
  zalo           nvarchar(250),   -- Zalo address
  GraduatedYear  int,             -- year of leaving school
  EducationLevel nvarchar(50),    -- level applied for
  MajorCode      nvarchar(50),    -- major applied for, compared with udeNganh.MaNganhDT
  Major          nvarchar(250),   -- name of the major
  Method         nvarchar(50),    -- admission method
  Score_1        float,           -- first subject score
  Score_2        float,           -- second subject score
  Score_3        float,           -- third subject score
  Score_Average  float,           -- total score
  Result         int,             -- selection result as the outside site's number, copied to TrungTuyen
  Openning       nvarchar(50),    -- admission intake
  CreatedDate    datetime,        -- when the application was made
  Note           nvarchar(1000),  -- note
  nguyenvong     nvarchar(250),   -- applicant's wish
  timhieuthem    nvarchar(250),   -- wants to know more about
  nghequantam1   nvarchar(250),   -- first trade of interest
  nghequantam2   nvarchar(250),   -- second trade of interest
  Nguoiphutrach  nvarchar(50),    -- staff member in charge
  Lienhe1        nvarchar(1000),  -- first contact note
  Lienhe2        nvarchar(1000),  -- second contact note
  Lienhe3        nvarchar(1000)   -- third contact note
)
GO
