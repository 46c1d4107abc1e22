// Gives the precompiled header a target that every other one reuses.
