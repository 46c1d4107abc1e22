#pragma once
#include "rules/upgrade/steps/steps.h"

// Upgrade steps that rewrite data by rules of their own.

namespace upgrade {

/// The settings with students' first web passwords, which are the school's to choose.
void addWebPasswords(Run& run);
/// The web password of students without one, and the part of day of lessons without one.
void UpdateCSDL_ThuongXuyen(Run& run);
/// The partner companies of internships. Makes their table and removes internships of students who are gone;
/// does nothing once the table is there.
void CreateDoiTacSchema(sql::Connection& connection);

/// Copies the class's conduct scores ("D1") to the student's own ("D11") and sums both, for all students of a
/// mark table or for one.
void CopyDiemRenLuyen(sql::Connection& connection, const QString& markTable, const QString& student = {});
void convertConductMarks(Run& run);

void fillFeeNorms(Run& run);
void fillWebAccounts(Run& run);
/// Earlier releases made the keys that order names otherwise, and no list may mix both kinds.
void renewNameKeys(Run& run);
void addConductCriteria2017(Run& run);
void addConductCriteria2015(Run& run);
void addDisciplineKinds(Run& run);
void convertExamDates(Run& run);
void copyFirstClassifications(Run& run);
void dropEmptyLeftovers(Run& run);
void setTimetableScratchAside(Run& run);
void makeCurriculumSubstitutesText(Run& run);
/// Leaves one dictionary row of a field of the student records.
Action keepOneField(const char* field);
void fillTeacherShares(Run& run);
/// Marks under the code of the continuous-assessment mean get its sitting number. The user has to agree
/// first, where the school has such a code at all.
void agreeToConvertMeans(Run& run);
void markContinuousAssessmentMeans(Run& run);

}  // namespace upgrade
