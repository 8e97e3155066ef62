#pragma once

#include "platform/ReaderInterface.h"

/// Adds a step to the reader's undo list that can bring an annotation like this one back, with a
/// document that the user chooses.
void RecordDeletion(platform::pdf::PageView* view, platform::pdf::Annotation annotation);
