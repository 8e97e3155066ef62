#pragma once

/// For a catch block: logs the exception that ended a copy and offers to abort with a crash report.
/// Returns only if the user declines.
void ReportCopyFailure();
