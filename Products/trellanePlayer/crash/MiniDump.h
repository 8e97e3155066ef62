#pragma once

#include "Products/trellanePlayer/crash/CrashFacts.h"

class CrashedProcess;

/// Writes a minidump from within the handler of a signal: the crashing thread with its registers
/// and stack, the signal, the modules and the system. False when the file can't be written.
bool WriteMiniDump(const CrashFacts& facts, const CrashEvent& event, const CrashedProcess& process);
