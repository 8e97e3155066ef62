#pragma once

#include "Fennix/object/LitRef.h"
#include "sgl/sglVec.h"

#include <QString>

#include <cstdint>
#include <vector>

class CLitActor;
class CLitCmdChangeVisibility;
class CLitKAssyGroup;
class CLitKSelectionManager;
class CLitModifiable;
class CLitView;
class CLitViewport;
class CLitVornic;
enum class LitImageExtent;
struct LitMouse;

/// What the commands of a 3D view window do: with its camera, with the look of the scene, with what
/// is shown of it. Each wish becomes one step that can be undone.
///
/// The object has no state of its own: whoever needs one of these makes one for the moment. The
/// viewport may be missing; what needs it then does nothing.
class CLitUICommands {
public:
    CLitUICommands() = default;
    CLitUICommands(CLitViewport* viewport, CLitVornic* core) { Init(viewport, core); }
    virtual ~CLitUICommands() = default;
    void Init(CLitViewport* viewport, CLitVornic* core) {
        m_pViewport = viewport;
        m_pCore = core;
    }

    /// History
    /// @{
    /// What is still being drawn, moved or measured is taken back first, and nothing else with it.
    void Undo();
    void Redo();
    /// @}

    /// Mouse modes
    /// @{
    void SelectMode();
    bool IsSelectMode() const;
    /// LitNavigation. The present one again: back to selecting.
    void SetNavigationMode(std::int32_t mode);
    bool IsNavigationMode(std::int32_t mode) const;
    void FlyThrough();
    void ToggleRedlining();
    bool IsRedlining() const;
    void ToggleGeometryFilter();
    void ToggleCollaborationFilter();
    /// @}

    /// Camera
    /// @{
    void ZoomFitAll();
    void ZoomSelection();
    enum StandardViewCode {
        LIT_FRONT_BACK,
        LIT_RIGHT_LEFT,
        LIT_TOP_BOTTOM,
        LIT_CORNER_X_Y_Z,
        LIT_CORNER_X_NOT_Y_Z,
        LIT_CORNER_NOT_X_NOT_Y_Z,
        LIT_CORNER_NOT_X_Y_Z
    };
    /// Seen so already, it is seen from the other side.
    void StandardView(StandardViewCode code);
    /// `preset` is a value of CLitViewportPropSet::GetViewUser.
    void UserView(const QString& preset);
    /// Name in menus.
    static QString GetUserViewName(const QString& preset);
    void TogglePerspective();
    bool IsPerspective() const;
    /// The document's camera takes over that of the viewport, as a key at the present time or for
    /// good.
    void StoreCameraInCameraActor(bool recordKeys);
    /// @}

    /// Look of the scene
    /// @{
    /// LitRenderMode, of all viewports.
    void SetRenderMode(std::int32_t mode);
    void ToggleGround();
    /// "Viewport.Render.GroundShadows" and the like. Switching one on switches the ground on, too.
    void SetGroundOption(const QString& key, bool on);
    void ToggleDigger();
    /// @}

    /// What is shown; LitVisibilityMode
    /// @{
    void ShowAll();
    void ShowAllGeometry();
    void InvertVisibility(bool ghost);
    void SetSelectionVisibility(std::int32_t mode);
    /// The selection alone, the others hidden or ghosted; the camera then sees all of it.
    void IsolateSelection(bool ghost);
    void Unghost();
    /// Hide annotations, or product information; either brings back what one of them has hidden.
    /// @{
    void ToggleCollaboration();
    void TogglePmi();
    /// @}
    /// The actors among the selected objects, and those in selected groups; none below an actor.
    std::vector<CLitActor*> GetSelectedActors() const;
    /// The selected objects, and what was missing in assemblies when their parts were selected.
    std::vector<CLitKAssyGroup*> GetSelectedWithMissing() const;
    bool HasSelection() const;
    /// Takes actors and assemblies out of the document. What has to stay there is only hidden.
    void DeleteActors(const std::vector<CLitKAssyGroup*>& objects);
    /// @}

    /// Views
    /// @{
    /// The document is driven by its views from then on. False when the user has pressed Escape on
    /// the way: then everything is as before.
    bool ApplyView(CLitView& view);
    /// The same, but layers and views from CAD data leave the document in its mode.
    void ActivateView(CLitView& view);
    /// False when there is no such view; CLitViewportManager::FindViewByReference.
    bool ActivateViewLink(const QString& reference);
    /// By its place in the document's list.
    void GoToView(int index);
    /// Takes the selected pictures of views again.
    /// @{
    bool HasCaptures() const;
    void RefreshCaptures();
    /// @}
    /// @}

    /// Writes an image as the image profile says; the user is told of a failure. Without an extent
    /// it shows what the viewport does, in the proportions of the paper. LitImageRequest::m_nScale
    /// @{
    bool SaveHighResolutionImage(const QString& path);
    bool SaveHighResolutionImage(const QString& path, LitImageExtent extent, int scale = 1);
    /// @}

    /// The left button was let go: tells the viewport, and after a double-click moves the camera to
    /// what lies there. The observers of the selection hear of either.
    void OnLButtonUp(bool doubleClick, const LitMouse& mouse);

protected:
    CLitViewport* m_pViewport = nullptr; // not owned
    CLitVornic* m_pCore = nullptr;       // not owned

private:
    void Look(const sglVec3f& direction);
    CLitKSelectionManager* GetSelectionManager() const;
    /// It fades; nothing is recorded when nothing changes.
    void PushVisibility(const LitRef<CLitCmdChangeVisibility>& command);
    void ToggleCategory(const std::vector<CLitActor*>& category);
    void OnDoubleClick(CLitActor* actor, const LitMouse& mouse);
    void FacePlaneOf(const CLitActor& actor, const LitMouse& mouse);
    void UseAxesOf(CLitActor& system, bool turns);
};
