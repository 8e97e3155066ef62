#pragma once

#include <QString>

namespace platform {

/// The login name of the person who runs the program, also where the environment doesn't hold it.
QString userName();

} // namespace platform
