#pragma once

#include "Fennix/property/LitProp.h"

#include <QDateTime>

/// A date with its time of day. It may be null, or invalid, as when a file holds an impossible day.
extern template class CLitProp<QDateTime>;
