#pragma once

#include "Fennix/LitProp.h"

#include <QDateTime>

/// A date with its time of day. It may be null, or invalid, as when a file holds an impossible day.
extern template class CLitProp<QDateTime>;
