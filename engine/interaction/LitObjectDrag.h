#pragma once

#include "engine/scene/group/LitKAssyGroup.h"

#include <QPoint>

#include <unordered_set>
#include <vector>

/// Objects that follow the pointer. Each move starts from the values that they had at the press,
/// which their modifiers hold; only the end of the drag changes the document.
class LitObjectDrag {
public:
    /// Null modifiers are ignored.
    LitObjectDrag(CLitVornic& core, const CLitModifierList& modifiers, const QPoint& start);
    ~LitObjectDrag();

    /// The owners of the modifiers, each once. Without any there is nothing to drag.
    const std::vector<LitRef<CLitKAssyGroup>>& GetGroups() const { return m_groups; }

    void Move(CLitViewport& viewport, const QPoint& point);
    /// Records one step. False when nothing has changed, as after a mere click.
    bool Finish(CLitViewport& viewport, const QPoint& point);
    void Cancel(CLitViewport* viewport);

private:
    void ApplyDraggedModifiers();
    /// Where the pointer would be if it didn't drag any of several panels off the sheet: all stop
    /// together.
    QPoint KeepOnPaper(const CLitViewport& viewport, const QPoint& point) const;
    /// The anchor is attached to something else that is dragged, too.
    bool IsCarried(const CLitAnchor& anchor, const CLitKAssyGroup& group) const;
    /// A label goes along with what it is anchored to.
    bool IsCarriedLabel(const CLitKAssyGroup& group) const;
    /// Null unless mechanisms are dragged.
    CLitKinematicManager* GetDraggedMechanisms() const;

    CLitVornic& m_core;
    CLitModifierList m_modifiers;
    std::vector<LitRef<CLitKAssyGroup>> m_groups;
    /// The same, to be looked up.
    std::unordered_set<const CLitAssyNode*> m_dragged;
    QPoint m_start;
    bool m_bMoved = false;
};
