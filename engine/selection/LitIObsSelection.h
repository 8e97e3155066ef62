#pragma once

#include "Fennix/object/LitObject.h"

class CLitActor;
class CLitModifiable;
class CLitSelection;
template <class T>
class CLitFList;

/// Hears of selection, highlight and selection groups. A selection that a handler gets may be a
/// passing one: copy it to keep it.
class CLitIObsSelection : public virtual CLitObject {
public:
    /// Followed by what left and then by what entered, each only when there is something.
    virtual void OnSelectionChanged(CLitObject* /*sender*/, CLitSelection* /*selection*/) {}
    virtual void OnObjectsSelected(CLitObject* /*sender*/, CLitSelection* /*objects*/) {}
    virtual void OnObjectsDeselected(CLitObject* /*sender*/, CLitSelection* /*objects*/) {}
    /// Groups came or went, or one that somebody made changed.
    virtual void OnSelectionGroupsChanged(CLitObject* /*sender*/,
                                          CLitFList<CLitSelection>* /*groups*/) {}
    virtual void OnFamiliesChanged(CLitObject* /*sender*/, CLitFList<CLitSelection>* /*groups*/) {}
    /// The object under the mouse
    /// @{
    virtual void OnHighlightGained(CLitObject* /*sender*/, CLitModifiable* /*object*/) {}
    virtual void OnHighlightLost(CLitObject* /*sender*/, CLitModifiable* /*object*/) {}
    /// Just before its tool tip is shown.
    virtual void OnToolTip(CLitObject* /*sender*/, CLitActor* /*actor*/) {}
    /// The viewport itself when there was none.
    virtual void OnClick(CLitObject* /*sender*/, CLitModifiable* /*object*/) {}
    virtual void OnDoubleClick(CLitObject* /*sender*/, CLitModifiable* /*object*/) {}
    /// @}
    /// Selections look different from now on; both arguments are null.
    virtual void OnSelectionDisplayChanged(CLitObject* /*sender*/, CLitModifiable* /*object*/) {}
};
