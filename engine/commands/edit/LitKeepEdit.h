#pragma once

#include "Fennix/object/LitRef.h"

class CLitCommand;
class CLitProperty;
class CLitPropertyMap;
class CLitView;
class CLitVornic;

/// Decides where the document keeps what a person has changed, and stores it there as a part of the
/// step that changed it:
/// - Texts, links and user properties belong to the object: they change at rest, wherever the
///   timeline stands and whichever view is shown.
/// - Place and look of annotations are kept by the shown view.
/// - Place and look of parts are kept by the shown view once it is updated.
/// - Without a view, place and look become keys at the present time if the keyframer records. In
///   view mode only what is animated does, and all else changes at rest. The same holds for what
///   the shown view isn't about.
/// - In a view that is shown in animation mode, the animation gets all of it, but for the places
///   that the view has given. If it is the one that the document begins with, it keeps all of it,
///   too.
///
/// The map holds values that objects have just got.
void LitKeepEdit(CLitVornic& core, const CLitPropertyMap& changes);

/// An object with one value for many things, such as the names of all lines of a list. An edit
/// changes some of them, wherever the document keeps such a value; all others stay as they are
/// there.
class LitIChangesInPart {
public:
    /// The kept value with what is different between the former and the new one.
    virtual LitRef<CLitProperty> MakeChanged(const CLitProperty& kept, const CLitProperty& former,
                                             const CLitProperty& value) const = 0;

protected:
    ~LitIChangesInPart() = default;
};

/// The command is of the kinds that LitKeepEdit adds to a step.
bool LitStoresEdit(const CLitCommand& command);

/// While one lives, edits change settings of the document, not of what is shown of it: all are kept
/// as texts are.
class LitEditsSettings {
public:
    LitEditsSettings();
    ~LitEditsSettings();
    LitEditsSettings(const LitEditsSettings&) = delete;
    LitEditsSettings& operator=(const LitEditsSettings&) = delete;

private:
    const bool m_bFormer;
};

/// While one lives, views show objects as before: where an edit changes a value at rest, those that
/// have none of their own get the former one.
class LitSparesViews {
public:
    LitSparesViews();
    ~LitSparesViews();
    LitSparesViews(const LitSparesViews&) = delete;
    LitSparesViews& operator=(const LitSparesViews&) = delete;

private:
    const bool m_bFormer;
};

/// Values are being set because a person or a script wants them: they come neither from the
/// animation nor from a view or a file.
bool LitIsEditing(const CLitVornic& core);
