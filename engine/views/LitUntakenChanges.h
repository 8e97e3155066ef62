#pragma once

#include "Fennix/object/LitRef.h"

class CLitModifiable;
class CLitProperty;
class CLitPropertySet;
class CLitView;
class CLitVornic;

/// Everything that an edit changes is told here. What people change in a shown view is lost unless
/// the view is updated; pages may change what they show all the time, and say themselves what is
/// kept. The values are those that the object has got, if any.
void LitNoteUserChange(const CLitVornic& core, CLitModifiable& object,
                       const CLitPropertySet* values = nullptr);

/// Who keeps what a person changes while the document is shown as it is now.
enum class LitKeeper {
    /// The document: at rest, at all times and in all views that had the same.
    DOCUMENT,
    /// The shown view alone, at once.
    VIEW,
    /// The shown view alone, once it is updated.
    UPDATED_VIEW,
    ANIMATION,
    ANIMATION_AND_VIEW
};
/// `value` is what the object has got; null when it was shown or hidden.
LitKeeper LitFindKeeper(const CLitVornic& core, CLitModifiable& object, const CLitProperty* value);
/// Of annotations that are made.
LitKeeper LitFindKeeperOfNew(const CLitVornic& core);

/// It says how everything is shown: background, lights, effects, ground. Each view has its own.
bool LitIsSetting(const CLitModifiable& object);

/// The document is shown over its animation as it was opened: in a view that nobody has chosen.
/// That one takes at once all that the animation does. What it had otherwise than the animation
/// when it was opened stays its own, however it is changed there.
bool LitIsInStartView(const CLitVornic& core);
/// What the shown view is about stays out of the animation. In animation mode, this isn't so right
/// after opening, when nobody has chosen the view, nor for pages.
bool LitIsViewApart(const CLitVornic& core);
/// In animation mode, the animation takes where the object is moved: no view over it says that.
bool LitAnimatesPlace(const CLitVornic& core, CLitModifiable& object);

/// The user has changed something since the present view was shown that only an update of the view
/// keeps (LitKeeper::UPDATED_VIEW). Returns the view with this and nothing else changed, to take
/// the place of the present one; null when nothing would be lost but what he has left out before.
/// What he has left out comes again with something new of its kind: what was only shown or hidden,
/// which is missing without `withLook`, or other changes.
LitRef<CLitView> LitFindUntakenChanges(const CLitVornic& core, bool withLook = true);
/// The same where nobody can ask: without what he has left out before, and what was only shown or
/// hidden, as people do so for a look. `withLook` adds that.
LitRef<CLitView> LitFindUntakenWork(const CLitVornic& core, bool withLook = false);
/// The same with all that he has left out, as the picture has it. Null when there is nothing.
LitRef<CLitView> LitFindSeenChanges(const CLitVornic& core);
/// The user prefers to save the shown view without them.
void LitLeaveOutChanges(const CLitVornic& core);
