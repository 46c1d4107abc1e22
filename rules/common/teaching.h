#pragma once

/// Who teaches what, as a table `taught` for statements: a teacher `MaGV` the course unit `mahp` to the class
/// or study group `Malop`, by the plan `idcode`. The plans' shares say so and, while a study group runs, who
/// manages it.
inline constexpr char kTaught[] =
    "(select w.Malop, w.mahp, w.idcode, s.MaGV from udeTKB w join udeTKB_GV s on s.makh = w.ID union all "
    "select malopHP, left(malopHP, 7), idcode, MaGV from udeLopHocPhan where isnull(ketthuc, 0) = 0) taught";
