#pragma once

#include "platform/ReaderInterface.h"

/// Adds a step to the reader's undo list that can bring the annotation back, with its document.
void RecordDeletion(platform::pdf::PageView* view, platform::pdf::Annotation annotation);
