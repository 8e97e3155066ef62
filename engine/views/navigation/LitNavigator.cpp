/*
 * Answers which navigation is under way in a viewport, and which directions count as vertical, up
 * and front there. GetMode combines the chosen mode, that of a drag and the keys, and the cursor
 * and the questions about pivot and flight build on it. The axes come from a table, from the
 * active coordinate system or from own axes, which go first. SetVerticalMode remembers a world
 * axis to fall back to when the system is gone. After DetachViewport the viewport is null, so its
 * users have to check it.
 */
#include "engine/views/navigation/LitNavigator.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/navigation/LitPropVertical.h"
#include "engine/views/navigation/LitVerticalFrame.h"
#include "Fennix/object/LitNavigationMap.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>

// Works without a viewport, too. The camera then gets a null document.
CLitNavigator::CLitNavigator(CLitViewport* viewport)
    : m_pViewport(viewport),
      m_camera(LitMake<CLitCamera>(viewport ? viewport->GetVornic() : nullptr)),
      m_nVerticalMode(std::int32_t(CLitVornicPreferences::GetInstance().GetVertical())) {}

CLitNavigator::~CLitNavigator() = default;

// A drag ends with the viewport: with no button down, IsDragged and IsFlying become false.
void CLitNavigator::DetachViewport() {
    m_bCoasting = false;
    m_buttons = Qt::NoButton;
    m_start.reset();
    m_pViewport = nullptr;
}

// Modes

std::int32_t CLitNavigator::GetMode() const {
    // A drag can have a mode of its own, which goes before the chosen one; 0 means none.
    const std::int32_t mode = m_nDragMode ? m_nDragMode : m_nMode;
    // The left button has to be down alone. With a second one the mode is returned as it is.
    if (m_buttons != Qt::LeftButton || mode != LIT_NAVIGATION_ROTATE) return mode;
    // Keys choose among the rotations, also in the middle of one.
    CLitNavigationMap rotations;
    rotations.SetRotatePreset();
    return rotations.GetCurrentAction();
}

void CLitNavigator::SetMode(std::int32_t mode, bool spread) {
    CLitViewportManager* const manager = m_pViewport ? m_pViewport->GetManager() : nullptr;
    // On this path the mode isn't set here. A call back from the manager has to pass false for
    // spread, or the two would call each other without end.
    if (spread && manager && CLitPreferences::GetInstance().GetSpreadViewportMode())
        return manager->SetNavigationModeAll(mode);
    m_nMode = mode;
    UpdateCursor();
}

void CLitNavigator::UpdateCursor() {
    const CLitVornic* const core = m_pViewport ? m_pViewport->GetVornic() : nullptr;
    const CLitQueryManager* const queries = core ? core->GetQueryManager() : nullptr;
    if (!m_pViewport || (queries && queries->m_bKeepCursor)) return;
    constexpr int THIN_CROSS = 11001, FIRST = 11001, ROTATE = 11008, FLY = 11239;
    const std::int32_t mode = m_bWheel ? std::int32_t(LIT_NAVIGATION_WHEEL) : GetMode();
    int cursor = THIN_CROSS;
    if (mode >= LIT_NAVIGATION_PAN && mode <= LIT_NAVIGATION_AREA_OUT)
        cursor = FIRST + mode;
    else if (mode >= LIT_NAVIGATION_ROTATE && mode <= LIT_NAVIGATION_ROTATE_FREE)
        cursor = ROTATE;
    else if (IsFlyMode(mode))
        cursor = FLY;
    else if (mode == LIT_NAVIGATION_PAN_PAPER)
        cursor = FIRST + LIT_NAVIGATION_PAN;
    m_pViewport->SetCursor(cursor);
}

bool CLitNavigator::IsBusy() const { return m_buttons != Qt::NoButton || m_bWheel; }

bool CLitNavigator::IsDragged() const { return m_buttons != Qt::NoButton; }

bool CLitNavigator::ShowsPivot() const {
    const std::int32_t mode = GetMode();
    return IsDragged() && m_bMoved && m_bPivotPicked &&
           (mode == LIT_NAVIGATION_ROTATE || mode == LIT_NAVIGATION_ROLL ||
            mode == LIT_NAVIGATION_ROTATE_FREE);
}

bool CLitNavigator::IsFlying() const { return m_buttons != Qt::NoButton && IsFlyMode(GetMode()); }

// A flight counts as long as a button is down, even if the mouse rests.
bool CLitNavigator::IsTimedMove() const { return m_bCoasting || m_bGliding || IsFlying(); }

// Axes

namespace {

/// What "Vertical" and "Navigator.Camera.Vertical" choose among.
enum VerticalMode : std::int32_t { X_UP, Y_UP, Z_UP, X_DOWN, Y_DOWN, Z_DOWN, SYSTEM_UP };

constexpr sglVec3f X{1, 0, 0}, Y{0, 1, 0}, Z{0, 0, 1};

// up x front = vertical holds for each entry, as X x Y = Z does for Z up. Frames are built from up
// and front and so have the vertical as their z axis, which a new entry must keep to. m_up is at
// right angles to the vertical, not the same.
struct Axes {
    sglVec3f m_vertical, m_up, m_front;
};

Axes GetAxes(std::int32_t mode, const CLitViewport* viewport) {
    switch (mode) {
    case X_UP:
        return {X, Y, Z};
    case Y_UP:
        return {Y, Z, X};
    case X_DOWN:
        return {-X, Z, Y};
    case Y_DOWN:
        return {-Y, X, Z};
    case Z_DOWN:
        return {-Z, Y, X};
    case SYSTEM_UP: {
        const CLitVornic* const core = viewport ? viewport->GetVornic() : nullptr;
        const CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
        if (scene && scene->GetActiveCS()) {
            // Without the scale, so that the axes have length 1 like those of the table.
            const CLitFrame frame = scene->GetCurrentCSFrame().CopyWithoutScale();
            return {frame.GetZAxis(), frame.GetXAxis(), frame.GetYAxis()};
        }
        break;
    }
    }
    // Z up also serves unknown modes, and the system's mode without an active system.
    return {Z, X, Y};
}

Axes GetAxes(const CLitNavigator& navigator) {
    if (const auto& own = navigator.GetOwnAxes())
        return {own->GetZAxis(), own->GetXAxis(), own->GetYAxis()};
    return GetAxes(navigator.GetVerticalMode(), navigator.GetViewport());
}

} // namespace

// SYSTEM_UP stays stored while there is no active system and counts again once there is one.
// Callers compare the result with CLitPropVertical::OF_SYSTEM, so the two have to be the same
// number.
std::int32_t CLitNavigator::GetVerticalMode() const {
    const CLitVornic* const core = m_pViewport ? m_pViewport->GetVornic() : nullptr;
    const CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    return m_nVerticalMode == SYSTEM_UP && !(scene && scene->GetActiveCS()) ? m_nWorldVerticalMode
                                                                            : m_nVerticalMode;
}

void CLitNavigator::SetVerticalMode(std::int32_t mode, const std::optional<CLitFrame>& ownAxes) {
    const CLitVornic* const core = m_pViewport ? m_pViewport->GetVornic() : nullptr;
    // A view may have another axis than the document.
    const bool isOfView = core && (core->IsChangingView() || LitIsVerticalOfView(*m_pViewport));
    // Has to run before the new mode is stored. The later world axis wins: Y_UP to SYSTEM_UP
    // remembers Y_UP, Y_UP to X_UP remembers X_UP.
    if (!isOfView)
        for (const std::int32_t axis : {m_nVerticalMode, mode})
            if (axis != SYSTEM_UP) m_nWorldVerticalMode = axis;
    m_nVerticalMode = mode;
    // An empty value drops the former own axes, which would otherwise go before the new mode.
    m_ownAxes = ownAxes;
}

bool LitIsVerticalOfView(CLitViewport& viewport) {
    const CLitVornic* const core = viewport.GetVornic();
    const auto vertical = LitMake<CLitPropVertical>(u"Navigator.Camera.Vertical");
    const LitKeeper keeper =
        core ? LitFindKeeper(*core, viewport, vertical.get()) : LitKeeper::DOCUMENT;
    return keeper == LitKeeper::VIEW || keeper == LitKeeper::UPDATED_VIEW;
}

CLitFrame GetVerticalFrameAtRest(CLitViewport& viewport) {
    static const std::int32_t s_nVertical =
        CLitPropIDServer::Instance().GetID(u"Navigator.Camera.Vertical");
    const CLitNavigator& navigator = *viewport.GetNavigator();
    const CLitVornic* const core = viewport.GetVornic();
    const auto* const axis =
        LitIsVerticalOfView(viewport)
            ? dynamic_cast<const CLitPropEnum*>(viewport.GetNeutralProperty(s_nVertical))
            : nullptr;
    // Without an axis of the view, the picture shows the document's own.
    if (!axis) return GetVerticalFrame(navigator);
    // core isn't null here: without one, LitIsVerticalOfView is false and axis is null.
    const bool isOfSystem = axis->GetValue() == SYSTEM_UP && core->GetSceneManager()->GetActiveCS();
    // The remembered world axis is that of the document, while GetVerticalMode would answer for
    // the view.
    const Axes axes = GetAxes(isOfSystem ? SYSTEM_UP : navigator.GetWorldVerticalMode(), &viewport);
    return {{}, axes.m_up, axes.m_front};
}

CLitFrame LitGetWorldAxes(std::int32_t mode) {
    const Axes axes = GetAxes(mode, nullptr);
    return {{}, axes.m_up, axes.m_front};
}

// The largest dot product wins, and on a tie the first in the list: (0, 0.6, 0.8) gives Z_UP.
std::int32_t LitFindNearestAxis(const sglVec3f& vertical) {
    const auto getNearness = [&vertical](std::int32_t mode) {
        return GetAxes(mode, nullptr).m_vertical.dot(vertical);
    };
    return std::ranges::max({X_UP, Y_UP, Z_UP, X_DOWN, Y_DOWN, Z_DOWN}, {}, getNearness);
}

sglVec3f CLitNavigator::GetVerticalAxisVector() const { return GetAxes(*this).m_vertical; }

sglVec3f CLitNavigator::GetUpAxis() const { return GetAxes(*this).m_up; }

sglVec3f CLitNavigator::GetFrontAxis() const { return GetAxes(*this).m_front; }

// Codes other than 1 to 5 give the vertical. With Z up, 1 is -Z, 2 and 3 are -Y and Y, 4 and 5 are
// X and -X.
sglVec3f CLitNavigator::GetAxisDirection(int code) const {
    const Axes axes = GetAxes(*this);
    switch (code) {
    case 1:
        return -axes.m_vertical;
    case 2:
        return -axes.m_front;
    case 3:
        return axes.m_front;
    case 4:
        return axes.m_up;
    case 5:
        return -axes.m_up;
    default:
        return axes.m_vertical;
    }
}

void CLitNavigator::OnViewportSize(int width, int height) {
    if (!m_camera || !m_pViewport || height <= 0) return;
    // The division has to be in double: 1920 by 1080 would give 1 in whole numbers. A height of 0
    // has been refused above.
    m_camera->SetAspect(double(width) / height, m_pViewport->GetPaperAspect(),
                        m_pViewport->GetSeenZoom(), m_pViewport->GetPanFraction());
    m_bBoxesValid = false;
}
