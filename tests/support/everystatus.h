#pragma once
#include <QMap>
#include <QString>

/// In the small school: one person of each status that a tool may meet on its list, by what has become of
/// him. Each is called so, behind "SV", so that a message which names him is found.
///
/// Students of the running class `kMixedClass`: "đang học", "buộc thôi học", "thôi học", "bảo lưu",
/// "tốt nghiệp" (with a diploma), "không đạt" (in the diploma register), "cấm thi" and "hoãn thi" (in a
/// course `unit`), and "chuyển ngành", of whom this is the old code. Applicants: "trúng tuyển", "trượt" and
/// "rút hồ sơ" (after he was admitted) of one group, and "chưa xét" of one in which nobody was ever ticked.
QMap<QString, QString> oneOfEachStatus(const QString& unit);

inline constexpr char kMixedClass[] = "1010123A21";
