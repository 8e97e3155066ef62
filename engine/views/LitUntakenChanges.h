#pragma once

#include "Fennix/object/LitRef.h"

class CLitModifiable;
class CLitProperty;
class CLitView;
class CLitVornic;

/// Everything that an edit changes is told here. What people change in a shown view is lost unless
/// the view is updated; pages may change what they show all the time, and say themselves what is
/// kept.
void LitNoteUserChange(const CLitVornic& core, CLitModifiable& object);

/// The document is shown over its animation as it was opened: in a view that nobody has chosen.
/// That one takes at once all that the animation does.
bool LitIsInStartView(const CLitVornic& core);
/// The animation doesn't take what is changed on parts in the shown view: that view does, when it
/// is updated. In animation mode, this isn't so in the view of the start, nor for pages.
bool LitIsViewApart(const CLitVornic& core);
/// In animation mode, the animation takes where the object is moved: no view over it says that.
bool LitAnimatesPlace(const CLitVornic& core, CLitModifiable& object);

/// The value of a viewport is its render mode, light or background, which views have of their own;
/// not how it lies in its window, what is locked, or which axes count.
bool LitIsLook(const CLitProperty& value);

/// The user has moved parts, given them another look, or shown and hidden some since the present
/// view was shown, or what cuts and lights them, or how the view is rendered. Returns the view with
/// this and nothing else changed, to take the place of the present one; null when nothing would be
/// lost but what the user has left out of the view before (CLitViewManager::m_leftOut).
LitRef<CLitView> LitFindUntakenChanges(const CLitVornic& core);
