#pragma once

/// Fills the command registry with the commands of every subsystem.
void addAllCommands();
