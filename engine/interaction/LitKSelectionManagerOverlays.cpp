#include "engine/selection/LitKSelectionManager.h"

// What is laid over the picture of the scene for the selection.

bool CLitKSelectionManager::HasOverlays() const { return false; }

void CLitKSelectionManager::DrawSelectionOverlays(CLitDC&) {}
