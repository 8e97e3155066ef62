#pragma once

#include "Fennix/object/LitRef.h"

class CLitCommand;
class CLitProperty;
class CLitPropertyMap;
class CLitView;
class CLitVornic;

/// Stores what a person has changed where the document keeps it (LitKeeper), as a part of the step
/// that changed it:
/// - In the animation, values become keys at the present time if the keyframer records; in view
///   mode, what doesn't move changes at all times. What can't be animated changes at rest. Where
///   markers divide the animation into steps, what objects look like and where annotations are
///   stays as it is in the steps before.
/// - What a view has placed elsewhere than the animation is moved in that view alone.
/// - Annotations that don't change with the time rest as they were last made (LitRestAsLeft). The
///   animation begins with what rests: that of an annotation where it appears.
///
/// The map holds values that objects have just got.
void LitKeepEdit(CLitVornic& core, const CLitPropertyMap& changes);

/// An object with one value for many things, such as the names of all lines of a list. An edit
/// changes some of them, wherever the document keeps such a value; all others stay as they are
/// there.
class LitIChangesInPart {
public:
    /// Other values of the object are kept as those of all objects are.
    virtual bool IsChangedInPart(const CLitProperty& /*value*/) const { return true; }
    /// The kept value with what is different between the former and the new one.
    virtual LitRef<CLitProperty> MakeChanged(const CLitProperty& kept, const CLitProperty& former,
                                             const CLitProperty& value) const = 0;

protected:
    ~LitIChangesInPart() = default;
};

/// The command is of the kinds that follow from LitKeepEdit in a step.
bool LitStoresEdit(const CLitCommand& command);

/// While one lives, edits change settings of the document, not of what is shown of it: all are kept
/// as texts are.
class LitEditsSettings {
public:
    LitEditsSettings();
    ~LitEditsSettings();
    LitEditsSettings(const LitEditsSettings&) = delete;
    LitEditsSettings& operator=(const LitEditsSettings&) = delete;
    static bool IsOn();

private:
    const bool m_bFormer;
};

/// Values are being set because a person or a script wants them: they come neither from the
/// animation nor from a view or a file.
bool LitIsEditing(const CLitVornic& core);
