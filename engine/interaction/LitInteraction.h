#pragma once

#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/interaction/clipboard/LitCopyPasteManager.h"
#include "engine/interaction/editing/LitRedlineStroke.h"
#include "engine/interaction/gizmos/LitGizmoFactory.h"
#include "engine/interaction/LitAnchorDrag.h"
#include "engine/interaction/LitGhosts.h"
#include "engine/interaction/LitObjectDrag.h"
#include "engine/interaction/LitRubberBand.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"

class LitTextEdit;
class LitTypedOn;

/// What lies under the pointer.
struct LitHover {
    /// The first is the active sensor.
    std::vector<LitRef<CLitSensor>> m_sensors;
    std::int32_t m_nPart = -1;
    LitRef<CLitAnchor> m_anchor;
    LitRef<CLitCurve> m_feature;
    std::optional<CLitAxis> m_axis;
    /// The selected cutting plane that lies over the active sensor: a drag moves it, a click goes
    /// through it.
    LitRef<CLitActor> m_plane;
};

/// False for what has been hidden or made transparent since it was selected, as by another view:
/// nobody who works in the picture means it.
bool LitIsSeen(CLitModifiable& object);

/// The state of a selection manager's work with the mouse. It is kept out of the manager's header,
/// which much of the engine includes.
struct LitInteraction {
    CLitCopyPasteManager& GetClipboard(CLitVornic* core) {
        m_clipboard.SetVornic(core);
        return m_clipboard;
    }

    CLitCopyPasteManager m_clipboard;
    /// Null while no text is edited.
    std::shared_ptr<LitTextEdit> m_textEdit;
    /// Of the former text; null where Return hasn't ended it.
    std::shared_ptr<LitTypedOn> m_typedOn;

    LitHover m_hover;
    std::vector<LitRef<CLitKAssyGroup>> m_bomRowObjects;
    LitGhosts m_ghosts;
    bool m_bToolTipShown = false;

    LitRef<CLitGizmoFactory> m_constraintServer;
    std::vector<LitRef<CLitGizmo>> m_gizmos;

    /// What follows the pointer: at most one of these. Drags are shared, so that one that is
    /// cancelled from inside its own handler lives to return.
    /// @{
    LitRef<CLitGizmo> m_manipulator;
    std::shared_ptr<LitObjectDrag> m_objectDrag;
    std::shared_ptr<LitAnchorDrag> m_anchorDrag;
    std::optional<LitRubberBand> m_rubberBand;
    std::shared_ptr<LitRedlineStroke> m_stroke;
    /// @}

    /// The left button went down here, and its release hasn't come.
    bool m_bPressed = false;
    /// That press began no drag: moving on pulls a rubber band.
    bool m_bRubberBandArmed = false;
    QPoint m_pressPoint;
    std::uint32_t m_nPressTime = 0;
    QPoint m_lastPoint;
    /// What is selected again when the press on a 2D area is over.
    CLitModifiableSet m_pendingSelection;

    /// How many input handlers are running.
    int m_nHandlers = 0;
    /// Of the mouse event that is being handled.
    std::optional<Qt::KeyboardModifiers> m_mouseKeys;
};

/// Around each input handler. It keeps the document alive, which a followed link may close.
class CLitKSelectionManager::InputScope {
public:
    explicit InputScope(CLitKSelectionManager& manager,
                        std::optional<Qt::KeyboardModifiers> mouseKeys = {});
    ~InputScope();
    InputScope(const InputScope&) = delete;
    InputScope& operator=(const InputScope&) = delete;

private:
    const LitForwardRef<CLitVornic> m_core;
    LitInteraction& m_state;
    const std::optional<Qt::KeyboardModifiers> m_formerKeys;
};

/// Highlights the row of the BOM table at the pixel, and its parts; without a pixel, none.
void UpdateBomRowHover(CLitKSelectionManager& selections, CLitViewport& viewport,
                       const std::optional<QPoint>& pixel);
