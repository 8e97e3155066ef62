#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/commands/history/LitIObsCommands.h"
#include "engine/document/core/LitForwardRef.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/scenemanager/LitIObsSceneManager.h"
#include "engine/selection/LitPulsingActors.h"
#include "engine/selection/LitSelectionManager.h"
#include "sgl/sglVec.h"

#include <QRect>

#include <bitset>
#include <optional>

class CLitAnchor;
class CLitAssyGroup;
class CLitAxis;
class CLitBBox;
class CLitCurve;
class CLitDC;
class CLitGizmo;
class CLitGizmoFactory;
class CLitIModifier;
class CLitITextEditing;
class CLitSensor;
class CLitViewport;
class CLitViewportManager;
struct LitInteraction;
struct LitMouse;

/// Effect of a press on a part.
enum class LitDragMode : std::int32_t {
    /// It selects; only annotations can be dragged.
    LIT_NORMAL = 0,
    /// "Kinematic Free Dragging"
    LIT_FREE = 1,
    LIT_MOVE_TEXTURE = 2,
    LIT_TURN_TEXTURE = 3
};

/// Hover zones of a light: what a drag would move.
enum LitLightZone : std::int32_t { LIT_ZONE_LIGHT = 1000, LIT_ZONE_TARGET, LIT_ZONE_CUT_OFF };

/// The selection manager of a document core: what the user points at, selects and drags in the
/// current viewport. Points are device pixels from the viewport's top left corner. An operation
/// that lacks the core, a viewport or its render context does nothing and finds nothing.
///
/// Queries, modes and families are implemented in this folder, everything that involves the mouse
/// in engine/interaction.
class CLitKSelectionManager : public CLitSelectionManager,
                              public CLitIObsSceneManager,
                              public CLitIObsKeyframer,
                              public CLitIObsCommands,
                              public CLitVornicHandler {
public:
    using Actors = std::vector<CLitActor*>;
    using Groups = std::vector<CLitKAssyGroup*>;
    using Sensors = std::vector<CLitSensor*>;

    CLitKSelectionManager();
    ~CLitKSelectionManager() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKSelectionManager); }

    /// Null without a core.
    CLitViewportManager* GetViewportManager() const;

    /// Changing the selection
    /// @{
    /// Without a command.
    bool SetSelection(const CLitSelection& selection) override;
    /// Selects as the user does: converted to the selection mode unless `exact`, filtered, and as a
    /// step to undo. False, and no step, when the selection stays the same.
    /// @{
    bool Select(const CLitSelection& selection, bool exact = false);
    bool Select(CLitModifiable* object, bool exact = false);
    /// @}
    void SelectAll();
    void FilterSelection(CLitSelection& selection) const override;
    void OnSelectionGroupAdded(CLitSelection* group) override;
    void OnSelectionGroupRemoved(CLitSelection* group) override;
    /// @}

    /// Modes, filters and locks
    /// @{
    /// Clicks select whole assemblies.
    bool GetAssemblyMode() const { return m_bAssemblyMode; }
    /// The same, inverted while Alt is held.
    bool IsAssemblyModeEffective() const;
    /// With `record` the selection follows: assemblies give way to their parts, parts to nothing.
    void SetSelectionMode(bool assemblies, bool record);
    /// The current selection consists of assemblies.
    bool IsAssemblyLevel() const { return m_bAssemblyLevel; }
    /// Parts can be selected.
    bool IsGeometryFilterOn() const { return m_bSelectGeometry; }
    void SetGeometryFilter(bool on) { m_bSelectGeometry = on; }
    /// Annotations and other special actors can be selected.
    bool IsCollaborationFilterOn() const { return m_bSelectCollaboration; }
    void SetCollaborationFilter(bool on) { m_bSelectCollaboration = on; }
    /// The mouse reaches what lies behind such an actor; only its link, if it has one, can be
    /// clicked.
    bool IsPassedOver(const CLitActor& actor) const;
    bool IsSelectionLocked() const { return m_bLockSelection; }
    void SetLockSelection(bool on) { m_bLockSelection = on; }
    /// The document's own setting, which its views record.
    bool IsHighlightLocked() const { return m_bLockHighlight; }
    void SetLockHighlight(bool on) { m_bLockHighlight = on; }
    /// What stops highlighting from outside, whatever the document says, and is never recorded.
    enum HighlightPause : std::uint8_t { LIT_PAUSED_BY_HOST, LIT_PAUSED_BY_MOTION };
    void PauseHighlight(HighlightPause reason, bool on) { m_highlightPauses.set(reason, on); }
    LitDragMode GetDragMode() const { return m_nDragMode; }
    void SetDragMode(LitDragMode mode) { m_nDragMode = mode; }
    /// Edges and surfaces are pointed at: always in feature mode, else while Alt is held.
    bool IsFeaturePicking() const;
    bool GetFeatureMode() const { return m_bFeatureMode; }
    void SetFeatureMode(bool on) { m_bFeatureMode = on; }
    /// The modifier keys that are held now.
    Qt::KeyboardModifiers GetKeys() const;
    /// @}

    /// Members of the current selection, in the order of their addresses
    /// @{
    Actors GetSelectedActors() const;
    /// Actors are groups too.
    Groups GetSelectedGroups() const;
    /// What is moved in the picture: without those that have been hidden since, unless all have.
    Groups GetSeenGroups() const;
    std::set<CLitKAssyGroup*> GetSelectedGroupSet() const;
    std::set<CLitAssyGroup*> GetSelectedAssyGroupSet() const;
    Actors GetSelectedActorsByVisibility(std::int32_t mode) const;
    /// Nor the compass.
    Actors GetSelectedActorsExceptCameras() const;
    /// Polyline curves and pipes.
    Actors GetSelectedCurves() const;
    Actors GetSelectedCuttingPlanes() const;
    bool HasSelectedActor() const;
    bool HasSelectedGroup() const;
    /// Of the seen groups, the actors that aren't inside another one.
    Actors GetTopLevelSelectedActors() const;
    /// The only member if it is a group or an actor, else null.
    CLitKAssyGroup* GetSingleSelectedGroup() const;
    /// The actor that was last selected alone or clicked; may be null.
    CLitActor* GetLastSelectedActor() const { return m_lastSelectedActor.get(); }
    void SetLastSelectedActor(CLitActor* actor);
    /// @}

    /// The selected actors and those below selected groups
    /// @{
    std::set<CLitActor*> CollectSelectedActors() const;
    /// Without special actors.
    std::set<CLitActor*> CollectSelectedParts() const;
    /// All other actors except cutting planes, the ground and the compass.
    Actors CollectUnselectedActors() const;
    /// All other visible actors except cutting planes and the ground.
    Actors CollectUnselectedSceneActors() const;
    CLitBBox GetSelectionBounds() const;
    /// Reduces the list to what is selected. It stays whole when no part or assembly is selected.
    void KeepSelectedIn(Actors& actors, const CLitActor* ignored = nullptr) const;
    /// @}

    /// Highest numbers in names like "Arrow 7"; new objects are numbered from there
    /// @{
    void NoteArrowName(const QString& name);
    void NoteCircleName(const QString& name);
    void NoteImageName(const QString& name);
    int GetLastArrowNumber() const { return m_nLastArrowNumber; }
    int GetLastCircleNumber() const { return m_nLastCircleNumber; }
    int GetLastImageNumber() const { return m_nLastImageNumber; }
    /// @}

    /// Picking
    /// @{
    /// The square of "MouseSensitivity" pixels around a point, and the four times larger one in
    /// which anchors are found.
    /// @{
    QRect GetPickArea(const QPoint& point) const;
    QRect GetAnchorPickArea(const QPoint& point) const;
    /// @}
    /// The nearest object in the area that isn't ghosted, or null. `linksOnly` leaves out parts
    /// that have no link.
    CLitSensor* PickAt(const QRect& area, bool linksOnly = false, bool meshesOnly = false);
    /// The nearest handle of the group in the area, or null.
    CLitAnchor* PickAnchor(CLitKAssyGroup& group, const QRect& area) const;
    /// The part that would be seen near the pixel without the given one; null for none.
    CLitActor* PickPartBehind(const CLitActor& cover, const QPoint& pixel) const;
    /// The recognised line or arc of the actor that is nearest to the middle of the area, or null.
    /// It is placed in the actor's coordinates. What isn't seen there can't be meant.
    LitForwardRef<CLitCurve> PickDrawable(CLitActor& actor, const QRect& area) const;
    /// Point and normal of the actor's surface under the pixel, in the world.
    std::optional<CLitAxis> GetSurfaceAxis(CLitActor& actor, const QPoint& pixel) const;
    /// The shown actors that are drawn in the rectangle, and those that are drawn nowhere else.
    /// @{
    Actors CollectInRectangle(const QRect& rectangle) const;
    Actors CollectInsideRectangle(const QRect& rectangle) const;
    /// @}
    /// The point of the scene under a pixel; empty when there is none.
    std::optional<sglVec3f> UnprojectScreenPoint(const QPoint& pixel) const;
    /// The point under the pixel on the plane through `reference` that faces the viewer;
    /// `reference` itself without a viewport.
    sglVec3f ProjectToViewPlane(const sglVec3f& reference, const QPoint& pixel) const;
    /// @}

    /// Hover
    /// @{
    /// Finds what lies under the point and returns the active sensor.
    CLitSensor* UpdateHover(const QPoint& point, bool redraw, bool linksOnly = false);
    /// The object under the pointer, or null.
    CLitSensor* GetActiveSensor() const;
    CLitActor* GetHighlightedActor() const;
    /// Null also while the preferences show no gizmos.
    CLitGizmo* GetActiveGizmo() const;
    /// The active sensor first, then product information that lies at the same depth.
    Sensors GetHoveredSensors() const;
    /// These neither redraw nor notify. The hover can't be emptied while an anchor is dragged or in
    /// redline mode.
    /// @{
    void SetHoveredSensors(const Sensors& sensors);
    void SetHoveredSensor(CLitSensor* sensor);
    /// @}
    /// Empties the hover, notifies and redraws.
    void DropHover();
    /// Hover zone of the active sensor; -1 for none.
    std::int32_t GetHoveredPart() const;
    /// Details of the active sensor under the pointer; each may be null.
    /// @{
    CLitAnchor* GetHoveredAnchor() const;
    CLitCurve* GetHoveredFeature() const;
    const CLitAxis* GetHoveredAxis() const;
    /// @}
    bool IsHighlightEnabled() const;
    bool AreToolTipsWanted() const;
    /// What the row of the bill of materials under the pointer stands for; highlighted with it.
    /// @{
    Groups GetBomRowObjects() const;
    void SetBomRowObjects(const Groups& objects);
    /// @}
    /// @}

    /// Ghosts: actors that are drawn grey and translucent for the moment, so that the pointer
    /// reaches what lies behind them
    /// @{
    void AddGhost(CLitSensor* sensor, bool redraw);
    void RemoveLastGhost(bool redraw);
    void ClearGhosts();
    bool HasGhosts() const;
    bool IsGhosted(const CLitSensor* sensor) const;
    /// @}

    /// Pulsing
    /// @{
    /// The pulse timer follows changes of the list.
    LitPulsingActors& GetPulsingActors() { return m_pulsingActors; }
    void RestartPulseTimer();
    /// Phase of the blink.
    void TogglePulse() { m_bPulseOn = !m_bPulseOn; }
    /// @}

    /// Gizmos
    /// @{
    /// Makes the gizmos of the selection. There are none until a host installs one.
    CLitGizmoFactory* GetConstraintServer() const;
    void SetConstraintServer(CLitGizmoFactory* factory);
    /// Makes the gizmos anew. True when that ended the drag of one.
    bool RefreshSelection();
    std::vector<CLitGizmo*> GetGizmos() const;
    void AppendGizmo(CLitGizmo* gizmo);
    void RemoveGizmo(CLitGizmo* gizmo);
    bool ClearGizmos();
    CLitBBox GetGizmosBound(CLitDC& dc) const;
    /// The gizmo that is being dragged, or null. The property pane shows it meanwhile.
    CLitGizmo* GetManipulator() const;
    /// True when it replaces another one.
    bool SetManipulator(CLitGizmo* gizmo);
    /// @}

    /// Dragging
    /// @{
    /// A gizmo, an anchor, objects or the rubber band follow the pointer.
    bool IsInteracting() const;
    bool HasDraggedObjects() const;
    Groups GetDraggedGroups() const;
    /// The sensor's own anchor, or null.
    CLitAnchor* GetDraggedAnchor() const;
    /// One of the group's anchors follows the pointer, which has been pressed at that point.
    void StartAnchorDrag(CLitKAssyGroup& group, CLitAnchor& anchor, const QPoint& point);
    /// Puts back whatever is being dragged and takes the rubber band away.
    void CancelInteraction();
    /// The point of the scene by which the user holds what is dragged.
    const sglVec3f& GetDragPoint() const { return m_dragPoint; }
    void SetDragPoint(const sglVec3f& point) { m_dragPoint = point; }
    sglVec3f UnprojectOnDragPlane(const QPoint& pixel) const {
        return ProjectToViewPlane(m_dragPoint, pixel);
    }
    /// @}

    /// Input of the current viewport in selection mode; keys are Qt::Key
    /// @{
    void OnLButtonDown(const LitMouse& mouse);
    void OnMouseMove(const LitMouse& mouse);
    void OnLButtonUp(const LitMouse& mouse);
    void OnKeyDown(int key);
    void OnKeyUp(int key);
    /// The number of the cursor that shows what a press would do; empty when the hovered or dragged
    /// object has a cursor of its own.
    std::optional<int> ChooseCursor() const;
    void UpdateCursor();
    /// @}

    /// Drawing, with the viewport's render context current
    /// @{
    /// False when DrawSelectionOverlays would draw nothing.
    bool HasOverlays() const;
    /// Selected objects, link symbols, gizmos, the assembly frame and the pulse. They are kept with
    /// the picture of the scene.
    void DrawSelectionOverlays(CLitDC& dc);
    /// What changes with each move of the pointer: rubber band, hovered feature, tool tip.
    void DrawPointerFeedback(CLitViewport& viewport);
    /// When the pointer has rested on the active sensor.
    void ShowToolTip(CLitViewport& viewport);
    /// @}

    /// Freehand redlining
    /// @{
    bool IsRedlineMode() const { return m_bRedlineMode; }
    void SetRedlineMode(bool on);
    /// @}

    /// Editing the selected text in place
    /// @{
    void BeginTextEdit();
    /// Takes the viewport's input first; null while no text is edited.
    CLitITextEditing* GetTextEditing() const;
    /// @}

    /// Clipboard; true when it was done
    /// @{
    bool Copy();
    bool Cut();
    /// For lists that show hidden objects, too.
    bool CutWithHidden();
    bool Paste();
    bool CopyProperties();
    /// @}

    /// Lets go of every object of the document, without notifying.
    void ReleaseObjects();

    /// They join their families.
    void OnActorsAdded(CLitObject* sender, const Actors& actors) override;
    /// They leave the selection, its groups, the hover, the ghosts and the drag.
    void OnActorsRemoved(CLitObject* sender, const Actors& actors,
                         const std::set<CLitKAssyGroup*>& groups) override;
    void OnTimeChanged(CLitObject* sender, float time) override;
    void OnPlayBegin(CLitObject* sender, float time) override;
    void OnPlayMarkerChanged(CLitObject* sender, const CLitMarker* marker) override;
    /// Commands find the document without ghosts and without the preview of a drag.
    void OnHistoryChanging(CLitObject* sender) override;

private:
    class InputScope;

    CLitViewport* GetViewport() const;
    void RedrawAll(int mode) const;
    void LeaveGroups(const std::set<CLitKAssyGroup*>& removed);
    void ForgetInInteraction(const std::set<CLitKAssyGroup*>& removed);

    // Hover
    /// The nearest object that isn't ghosted, followed by product information at the same depth.
    /// Tools also find what can't be selected.
    Sensors PickSensors(const QRect& area, bool linksOnly, bool meshesOnly, bool forTools = false);
    void UpdateHoverList(const QPoint& point, bool linksOnly);
    void UpdateHoveredDetails(const QPoint& point);
    void NotifyHover(CLitSensor* former);
    void HideToolTip();
    CLitSensor* GetCursorOwner() const;
    bool HasLink(const CLitActor& actor) const;
    bool IsOverLink() const;
    bool IsOverGroundRim() const;

    // Mouse
    void PressOnObject(const LitMouse& mouse);
    bool PressOnFeature(CLitActor& actor, const LitMouse& mouse);
    void PressManipulator(CLitGizmo& gizmo, const LitMouse& mouse);
    void StartDirectDrag(CLitActor& actor, const QPoint& point);
    void StartDragActors(const Actors& actors, const QPoint& point);
    void StartDrag(const std::vector<LitRef<CLitIModifier>>& modifiers, const QPoint& point);
    /// False when nothing was being dragged.
    bool FinishDrag(const LitMouse& mouse);
    bool IsClick(const QPoint& point) const;
    /// True when the click is used up.
    bool FollowClickedLink(CLitActor& actor);
    void SelectPicks(Actors picks, Qt::KeyboardModifiers keys, bool keepGround);
    void SelectViewport(CLitViewport* viewport);

    // Keys
    void FollowAltKey();
    void CycleGhosts(bool back);
    void KeepGhosts();
    void WalkTree(int key);
    void DeleteSelection();
    void Escape();

    std::unique_ptr<LitInteraction> m_interaction;
    LitPulsingActors m_pulsingActors;
    LitForwardRef<CLitActor> m_lastSelectedActor;
    sglVec3f m_dragPoint{};
    LitDragMode m_nDragMode = LitDragMode::LIT_NORMAL;
    int m_nLastArrowNumber = 0;
    int m_nLastCircleNumber = 0;
    int m_nLastImageNumber = 0;
    bool m_bAssemblyMode = false;
    bool m_bAssemblyLevel = false;
    bool m_bSelectGeometry = true;
    bool m_bSelectCollaboration = true;
    bool m_bLockSelection = false;
    bool m_bLockHighlight = false;
    std::bitset<2> m_highlightPauses;
    bool m_bFeatureMode = false;
    bool m_bRedlineMode = false;
    bool m_bPulseOn = true;
};
