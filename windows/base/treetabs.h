#pragma once
#include <functional>

/// Brings the admissions tree or the organisation tree to the front, whose node is the chosen one from then
/// on. Set by the shell.
inline std::function<void(bool admissions)> showTree = [](bool) {};
