#pragma once
#include "system/secrets.h"

/// Seals what only this workstation may read; its key lies beside the program.
const sys::Sealer& machineSealer();
