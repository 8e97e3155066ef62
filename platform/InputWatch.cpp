#include "platform/InputWatch.h"

#include <QCursor>

namespace platform {
namespace {

QPoint s_pointer;

} // namespace

// The position is the window system's own, not that of the last event.
void watchInput() { s_pointer = QCursor::pos(); }

bool sawInput() { return QCursor::pos() != s_pointer; }

} // namespace platform
