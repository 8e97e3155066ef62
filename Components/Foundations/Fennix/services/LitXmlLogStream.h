#pragma once

#include <ostream>

/// A stream for code that reports in the standard way: what was written becomes one message of the
/// XML log at each flush. What other threads than the user interface's write is dropped.
std::ostream& GetXmlLogStream();
