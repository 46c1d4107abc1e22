#pragma once
#include "system/secrets.h"

/// Seals what only this workstation may read; its key lies in `sys::appFolder`.
const sys::Sealer& machineSealer();
