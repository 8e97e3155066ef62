#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/interaction/gizmos/LitGizmoFactory.h"

#include <list>

/// Where the gizmo of some objects was left.
struct CLitSelPivot {
    void SetObjectsFromList(const std::vector<CLitKAssyGroup*>& objects);

    CLitModifiableSet m_objects;
    CLitFrame m_frame;
};

enum class LitGizmoKind : std::int32_t { LIT_TRANSLATION = 0, LIT_ROTATION = 1 };

/// Which gizmos a factory makes. After a change the selection manager must refresh its selection.
struct LitGizmoOptions {
    LitGizmoKind m_eKind = LitGizmoKind::LIT_TRANSLATION;
    /// Drags move the pivot, not the objects.
    bool m_bPivotEdit = false;
    /// Each object is turned or moved about its own axes.
    bool m_bLocalAxes = false;
    /// One gizmo for each object instead of one for all.
    bool m_bPerObject = false;
    /// The gizmo of one object takes the orientation of its parent.
    bool m_bParentAxes = false;
    std::uint32_t m_nMaxPivots = 30;
};

/// Makes gizmos that move or turn the selection, and remembers the pivots of the last sets of
/// objects that were dragged together. Documents don't keep these, and neither do copies.
class CLitGizFactTransform : public CLitGizmoFactory, public LitGizmoOptions {
public:
    using Groups = std::vector<CLitKAssyGroup*>;
    using CLitGizmoFactory::CLitGizmoFactory;

    std::size_t GetObjectSize() const override { return sizeof(CLitGizFactTransform); }
    CLitGizFactTransform* Clone() const override;
    void CopyFrom(const CLitGizmoFactory& other) override;
    CLitKSelectionManager* GetSelectionManager() const { return m_pSelectionManager; }

    std::vector<LitRef<CLitGizmo>> CreateForSelection(const Groups& selected) override;
    LitRef<CLitGizmo> CreateForAxis(const CLitAxis& axis) override;
    LitRef<CLitGizmo> CreateForCurve(CLitKAssyGroup& object, const CLitCurve& curve) override;

    /// The pivot of a single object, else the remembered one, else the middle of their box.
    CLitFrame GetPivotFrame(const CLitModifiableSet& objects) const;
    /// That of a single object isn't remembered.
    void StorePivot(const CLitSelPivot& pivot);

private:
    LitRef<CLitGizmo> CreateGizmo(const CLitFrame& frame, bool feature);

    /// The latest first.
    std::list<CLitSelPivot> m_lstPivots;
};

/// Changes the pivot that the selection manager's factory remembers for some objects.
class CLitCmdChangeSelPivot : public CLitCommand {
public:
    /// The manager isn't owned and may be null.
    explicit CLitCmdChangeSelPivot(CLitKSelectionManager* manager) : m_pSelectionManager(manager) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeSelPivot); }

    void SetPivot(const std::vector<CLitKAssyGroup*>& objects, const CLitFrame& frame);

    /// False without a factory of transform gizmos.
    bool Apply() override;
    bool Swap() override;
    void Capture() override;

private:
    CLitGizFactTransform* GetFactory() const;

    CLitKSelectionManager* const m_pSelectionManager;
    CLitSelPivot m_old, m_new;
};
