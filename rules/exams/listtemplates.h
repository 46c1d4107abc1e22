#pragma once
#include "rules/common/joining.h"

// The lists that a school designs for itself, as entries among its print templates. What they hold is the
// report library's (`ListTemplate`).
namespace exams {

int addListTemplate(const QString& name);
/// Refuses when it was deleted meanwhile.
void renameListTemplate(int id, Edited<QString>& name);
void deleteListTemplate(int id);

/// A few students to try a template with.
QStringList specimenStudents();

}  // namespace exams
