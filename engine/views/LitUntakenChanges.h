#pragma once

#include "Fennix/object/LitRef.h"

class CLitView;
class CLitVornic;

/// In view mode, the user has moved parts, given them another look, or shown and hidden some since
/// the view was shown, and a save loses that unless the view is updated. Returns the view with this
/// and nothing else changed, to take the place of the present one; null when nothing would be lost
/// but what the user has left out of the view before (CLitViewManager::m_leftOut).
LitRef<CLitView> LitFindUntakenChanges(const CLitVornic& core);
