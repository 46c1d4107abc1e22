#pragma once
#include <functional>

#include "reportlib/core/member.h"

namespace certificates {

/// Letters that tell applicants of their admission: `print` gets the codes of those who are admitted, a
/// remark names the others.
Printout printForAdmitted(const QString& applicants,
                          const std::function<Printout(const QString& codes)>& print);

}  // namespace certificates
