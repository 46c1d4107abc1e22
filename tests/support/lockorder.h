#pragma once

/// From now on the test program ends when a lock is taken in another order than before, or than lock.h tells:
/// two clerks who did both would wait for each other. The small school sees to it.
void watchLockOrder();
