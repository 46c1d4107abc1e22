#pragma once
#include "reportlib/transcripts/transcript.h"

// Captions and lines that several models share.

namespace results {

/// In capitals; a name of more than 25 letters is set smaller.
kit::Particular fullName(const kit::Student& student);
/// The same for papers that set it in 12, 11 or 9 points.
kit::Particular fullNameInThreeSizes(const kit::Student& student);
/// The speciality of those who have one, else the class.
kit::Particular specialityOrClass(const kit::Student& student);
/// Trade courses call their major a trade.
kit::Particular majorOrTrade(const kit::Student& student);

/// "TÊN HỌC PHẦN", or what trade courses call it.
QString unitCaption(const Case& one);
/// "ĐIỂM CÁC HỌC PHẦN"; that of the whole course is counted when rewards and discipline follow.
QString sectionTitle(const Case& one, const QString& number = "I. ", const QString& units = "HỌC PHẦN");
/// "Không" for an empty text.
QString orNone(const QString& text);
/// As the office decided it, else the title that a reviewed course has under decision 22, else the record's.
QString rewardOf(const Case& one);
/// As the office decided it, else what the records say that count for results.
QString disciplineOf(const Case& one);
/// "II. Khen thưởng: Giấy khen;  Kỷ luật: Không"
QString rewardsAndDiscipline(const Case& one);
/// The second section of a whole-course transcript: the school's line, unless that is the usual one and the
/// student has been rewarded or disciplined.
kit::SummaryLine rewardsLine(const Case& one);

inline const QString kCredits = QStringLiteral("ĐV\nHT");
inline const QString kConditionalLegend = QStringLiteral("ĐK: Học phần điều kiện.");
inline const QString kExamHeading = QStringLiteral("KẾT QUẢ THI TỐT NGHIỆP");
inline const QString kExamMean = QStringLiteral("ĐIỂM TRUNG BÌNH THI TỐT NGHIỆP");

/// Number, term, name and credits, which begin most tables, and a column for the mark.
QList<kit::Column> unitColumns(const Case& one, std::array<int, 5> widths,
                               const QString& name = "TÊN HỌC PHẦN", const QString& credits = kCredits);
/// The same with the mark's column split for the first attempt and the final mark.
QList<kit::Column> twoMarkColumns(const Case& one, std::array<int, 5> widths, const QString& name,
                                  const QString& credits, const QString& first = "TBC1",
                                  const QString& final = "TBC");

}  // namespace results
