#pragma once

namespace platform {

/// Whether the job that this thread has just ended to paint is in the printer's queue. The toolkit
/// doesn't say when the server has refused it, or can't be reached.
bool hasServerTakenJob();

} // namespace platform
