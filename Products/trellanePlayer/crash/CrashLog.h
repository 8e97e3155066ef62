#pragma once

#include "Products/trellanePlayer/crash/CrashFacts.h"

class CrashedProcess;

/// Writes the error log from within the handler of a signal: machine, fault, calls, stack, modules.
/// False when the file can't be written.
bool WriteCrashLog(const CrashFacts& facts, const CrashEvent& event, const CrashedProcess& process);
