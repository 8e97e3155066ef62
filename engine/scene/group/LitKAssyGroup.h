#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/math/LitLocation.h"
#include "engine/scene/actor/LitIObsActor.h"
#include "engine/scene/anchors/LitSensor.h"
#include "engine/scene/tree/LitAssyGroup.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitLong.h"

#include <optional>

class CLitAnchor3DPath;
class CLitCommand;
class CLitKeyMap;
class CLitKinematicManager;
class CLitKineLink;
class CLitPropEnum;
class CLitPropLocation;
class CLitPropVect;
class CLitSceneManager;
class LitCarriedParts;
template <class T>
class CLitProp;
template <class T>
class CLitPropNumerical;

/// What an object of the assembly tree is. Each class answers its own kinds (GetKinds); a plain
/// group or part has none. Only the kinds up to LIT_KIND_COMPASS make an actor a special one.
enum LitActorKind : std::uint32_t {
    /// Polyline curves, not the paths made of them, and redlines.
    LIT_KIND_POLYLINE = 1u << 0,
    /// Texts, measurements, coordinate systems, grids, lights, magnet lines.
    LIT_KIND_ANNOTATION = 1u << 1,
    LIT_KIND_CUTTING_PLANE = 1u << 2,
    LIT_KIND_PANEL = 1u << 3,
    /// Widgets, texts and images that lie over the picture.
    LIT_KIND_2D_OVERLAY = 1u << 4,
    LIT_KIND_MEASUREMENT = 1u << 5,
    LIT_KIND_PATH = 1u << 6,
    LIT_KIND_COMPOSITE_INTERSECT = 1u << 7,
    /// Grids too.
    LIT_KIND_COORDINATE_SYSTEM = 1u << 8,
    LIT_KIND_CALLOUT = 1u << 9,
    LIT_KIND_PMI = 1u << 10,
    LIT_KIND_LIGHT = 1u << 11,
    LIT_KIND_CAMERA = 1u << 12,
    LIT_KIND_GROUND = 1u << 13,
    LIT_KIND_BOM_VECTOR_IMAGE = 1u << 14,
    LIT_KIND_MAGNET_LINE = 1u << 15,
    LIT_KIND_COMPASS = 1u << 16,

    LIT_KIND_REDLINE_ARROW = 1u << 17,
    LIT_KIND_REDLINE_CIRCLE = 1u << 18,
    LIT_KIND_CUTTING_LINE = 1u << 19,
    LIT_KIND_2D_AREA = 1u << 20,
    LIT_KIND_GRID = 1u << 21,
    LIT_KIND_PRIMITIVE = 1u << 22,
    LIT_KIND_AXIS = 1u << 23,
    LIT_KIND_TARGET = 1u << 24,
    /// Points keep their size when a group above is scaled.
    LIT_KIND_POINT = 1u << 25,
    LIT_KIND_MESH = 1u << 26,
    LIT_KIND_CAD_VIEW = 1u << 27,
    /// Published over the model: texts, measurements, curves, redlines, widgets.
    LIT_KIND_PUBLICATION = 1u << 28,
    /// A curve of the model, as its geometry file has it.
    LIT_KIND_WIRE = 1u << 29,

    LIT_KINDS_SPECIAL = (LIT_KIND_COMPASS << 1) - 1
};

/// A group of a document's assembly: has a place in space and a bound, is drawn and picked with
/// what it holds, carries anchors, and may be a joint of a mechanism. Every actor is one.
///
/// The local location is the value of "Actor.Location", relative to the frame parent; the world
/// location follows from it when the tree publishes its changes. Without a document core nothing
/// happens that needs one.
class CLitKAssyGroup : public virtual CLitAssyGroup,
                       public CLitSensor,
                       public CLitDispatcher<CLitIObsActor>,
                       public CLitIObsActor,
                       public virtual CLitVornicHandler {
public:
    explicit CLitKAssyGroup(CLitVornic* core);
    CLitKAssyGroup(const CLitKAssyGroup& other);
    ~CLitKAssyGroup() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKAssyGroup); }
    std::size_t GetMemoryUsage() const override;
    CLitKAssyGroup* Clone() const override;
    /// Also the annotations that are anchored to the source, while the scene manager clones.
    void CopyFrom(const CLitModifiable& source) override;

    CLitKAssyGroup* AsKGroup() override { return this; }

    /// Type of the object
    /// @{
    /// Kinds of the class (LitActorKind).
    virtual std::uint32_t GetKinds() const { return 0; }
    bool HasKind(std::uint32_t kinds) const { return GetKinds() & kinds; }
    bool IsPolylineKind() const { return HasKind(LIT_KIND_POLYLINE); }
    bool IsRedlineArrow() const { return HasKind(LIT_KIND_REDLINE_ARROW); }
    bool IsRedlineCircle() const { return HasKind(LIT_KIND_REDLINE_CIRCLE); }
    bool IsAnnotationKind() const { return HasKind(LIT_KIND_ANNOTATION); }
    bool IsCuttingPlane() const { return HasKind(LIT_KIND_CUTTING_PLANE); }
    bool IsCuttingLine() const { return HasKind(LIT_KIND_CUTTING_LINE); }
    bool IsPanelKind() const { return HasKind(LIT_KIND_PANEL); }
    bool Is2dOverlay() const { return HasKind(LIT_KIND_2D_OVERLAY); }
    bool Is2dArea() const { return HasKind(LIT_KIND_2D_AREA); }
    bool IsMeasurement() const { return HasKind(LIT_KIND_MEASUREMENT); }
    bool IsPath() const { return HasKind(LIT_KIND_PATH); }
    bool IsCompositeIntersect() const { return HasKind(LIT_KIND_COMPOSITE_INTERSECT); }
    bool IsCoordinateSystem() const { return HasKind(LIT_KIND_COORDINATE_SYSTEM); }
    bool IsGrid() const { return HasKind(LIT_KIND_GRID); }
    bool IsCallout() const { return HasKind(LIT_KIND_CALLOUT); }
    bool IsPmi() const { return HasKind(LIT_KIND_PMI); }
    bool IsLight() const { return HasKind(LIT_KIND_LIGHT); }
    bool IsPrimitive() const { return HasKind(LIT_KIND_PRIMITIVE); }
    bool IsCameraActor() const { return HasKind(LIT_KIND_CAMERA); }
    bool IsGround() const { return HasKind(LIT_KIND_GROUND); }
    bool IsBomVectorImage() const { return HasKind(LIT_KIND_BOM_VECTOR_IMAGE); }
    bool IsAxis() const { return HasKind(LIT_KIND_AXIS); }
    bool IsMagnetLine() const { return HasKind(LIT_KIND_MAGNET_LINE); }
    bool IsCompass() const { return HasKind(LIT_KIND_COMPASS); }
    bool IsTarget() const { return HasKind(LIT_KIND_TARGET); }
    bool IsPointKind() const { return HasKind(LIT_KIND_POINT); }
    bool IsMesh() const { return HasKind(LIT_KIND_MESH); }
    bool IsCADView() const { return HasKind(LIT_KIND_CAD_VIEW); }
    bool IsPublication() const { return HasKind(LIT_KIND_PUBLICATION); }
    bool IsWire() const { return HasKind(LIT_KIND_WIRE); }
    /// A redline arrow with heads.
    virtual bool IsArrowMarked() const { return false; }
    bool IsSpecialActor() const override { return HasKind(LIT_KINDS_SPECIAL); }
    /// Copy and paste take it as an object of its own.
    bool IsCopyPasteKind() const;
    /// The mouse drags it by itself, not with the product.
    virtual bool IsMouseDraggable() const { return false; }
    /// Copies of special actors are made only while the scene manager clones, and only for those
    /// that aren't anchored to other objects.
    bool IsCopyable() const override;
    /// The object is a copy made for the copy of another: texts that show values of the former take
    /// those of the copy.
    virtual void ReplaceLinkedObject(const CLitKAssyGroup& /*former*/, CLitKAssyGroup* /*copy*/) {}
    bool WaitsForSceneUpdate() const override { return IsCuttingPlane(); }
    /// @}

    /// Placement. The setters keep both locations in step; the attached frame moves along.
    /// @{
    /// The group in whose coordinates the local location is given. Null at the top of the tree and
    /// for most special actors, which stand in world coordinates.
    CLitKAssyGroup* GetFrameParent() const;
    void SetLocalFrame(const CLitFrame& frame) override;
    void SetLocalAttachedFrame(const CLitFrame& frame) override;
    void SetLocalLocation(const CLitLocation& location) override;
    void SetWorldFrame(const CLitFrame& frame) override;
    const CLitFrame& GetWorldFrame() const final { return m_worldLocation.GetFrame(); }
    void SetWorldAttachedFrame(const CLitFrame& frame) override;
    CLitFrame& GetWorldAttachedFrame() override { return m_worldLocation.GetAttachedFrame(); }
    void SetWorldLocation(const CLitLocation& location) override;
    const CLitLocation& GetWorldLocation() const override { return m_worldLocation; }
    /// By the neutral locations of the group and of those above it.
    CLitFrame GetWorldFrameAtRest() const;
    /// Before the group leaves the document, where nothing moves it any more: what is anchored to
    /// it then stays where the group is at rest. The local location is kept for its return.
    void LeaveAtRest();
    /// Observers take the group's place in the world from itself.
    void SendLocation();

    /// Between world coordinates and those of the frame parent.
    CLitFrame FrameToLocal(const CLitFrame& frame) const override;
    CLitLocation LocationToLocal(const CLitLocation& location) const override;
    sglVec3f PointToLocal(const sglVec3f& point) const override;
    sglVec3f VectorToLocal(const sglVec3f& vector) const override;
    CLitFrame FrameToWorld(const CLitFrame& frame) const override;
    CLitLocation LocationToWorld(const CLitLocation& location) const override;
    sglVec3f PointToWorld(const sglVec3f& point) const override;
    sglVec3f VectorToWorld(const sglVec3f& vector) const override;

    /// What a document holds of objects that stand in world coordinates moves with the document
    /// when that is read into a group of another one
    /// @{
    /// Takes a value of this object along. False when it stays as it is.
    virtual bool MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const;
    /// The neutral values and the keys.
    void MoveStoredValues(const sglMatrixf& place);
    /// @}

    void SetDirty(std::uint8_t marks) override;
    void RefreshWorldLocation() final;
    void ApplyPendingChanges() override;
    /// @}

    /// Bounds; GetBound is in the group's own coordinates
    /// @{
    const CLitBBox& GetWorldBound() override;
    /// Merges in, in world coordinates, what the group holds.
    virtual void CollectBound(CLitBBox& bound);
    /// The room that the group sweeps over its animation, in the frame parent's coordinates.
    CLitBBox GetAnimatedBound() override;
    CLitBBox GetWorldAnimatedBound();
    /// Of every group above, since something in this one has moved or changed.
    void InvalidateBoundsAbove();
    /// @}

    /// Colour, opacity and visibility
    /// @{
    /// What the tree passes to this group: undefined when no group above has a colour.
    CLitColor GetInheritedColor() const;
    using CLitAssyGroup::SetAlpha;
    void SetAlpha(CLitPropUChar* property) override;
    std::uint8_t GetParentAlpha() const override;
    void PropagateVisibility(LitVisibility state) override;
    void CollectVisibleActors(std::vector<CLitModifiable*>& actors) override;
    /// Of a plain group: something in it is.
    bool IsVisible() const override;
    /// The object itself or something below it is visible.
    bool IsAnyVisible() const;
    /// An actor that is visible; no group.
    virtual bool IsDisplayed() const { return false; }
    bool HasShownDescendant() const;
    /// @}

    /// Drawing
    /// @{
    void DrawContent(CLitDC*) override {}
    /// The object, unless it is a hidden grid, and everything below it.
    void DrawTree(CLitDC* dc);
    void DrawChildren(CLitDC* dc);
    void DrawMeshChildren(CLitDC* dc);
    void DrawAnchors(CLitDC* dc) override;
    virtual void AfterDrawAnchors() {}
    /// The symbol of the kinematic link, in the current context.
    void DrawLinkIndicator();
    /// After mirroring.
    virtual void UpdateFrontFace() {}
    /// @}

    /// Mouse
    /// @{
    bool IsSame(const CLitSensor* sensor) const override { return sensor == this; }
    /// True when a drag of a mechanism begins; other drags are the selection manager's.
    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override;
    void OnMouseMove(CLitViewport* viewport, const QPoint& previous,
                     const QPoint& current) override;
    /// Adds the group's new location to the map unless the group moved with a mechanism.
    void OnMouseUp(CLitViewport* viewport, const QPoint& previous, const QPoint& release,
                   CLitPropertyMap* changes) override;
    using CLitIObsActor::OnClick;
    void OnClick(CLitViewport* viewport, const QPoint& point) override;
    void SetHoverCursor() override;
    /// The sensor is an actor.
    static bool IsActorSensor(CLitSensor* sensor);
    /// Modifiers of what a drag changes; entries may be null.
    virtual void AppendDragModifiers(CLitModifierList& list);
    void AppendMoveModifiers(CLitModifierList& list);
    /// @}

    /// Location and its animation
    /// @{
    virtual void SetLocation(CLitPropLocation* property);
    virtual void SetInterpolationMode(CLitPropEnum* property);
    virtual void SetTimeFunction(CLitPropEnum* property);
    void SetScaleX(CLitPropNumerical<float>* property);
    void SetScaleY(CLitPropNumerical<float>* property);
    void SetScaleZ(CLitPropNumerical<float>* property);
    /// 0 linear, 2 Bezier, 4 cubic, 5 cubic following a target.
    std::int32_t GetInterpolationMode() const { return m_nInterpolationMode; }
    void StoreInterpolationMode(std::int32_t mode) { m_nInterpolationMode = mode; }
    LitRef<CLitInterpolator> CreateInterpolator(std::int32_t id) override;
    void ApplyTimeChange(float from, float to) override;
    /// @}

    /// Handles on the path of an animated location
    /// @{
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    /// False: only cameras show their path.
    virtual bool BuildPathHandles() { return false; }
    void RemovePathAnchors();
    /// Keys of a Bezier path that have no tangents get some.
    void CompletePathTangents();
    virtual void SetPathCenter(CLitPropVect* property);
    /// The point that travels along the path, in the group's coordinates.
    sglVec3f GetPathCenter();
    /// 0 without anchors.
    std::int32_t GetFirstAnchorId() const;
    /// @}

    /// Kinematic link, made by the first setter that needs it. Types: 0 free, 1 pivot, 2 spherical,
    /// 3 linear, 4 rigid.
    /// @{
    CLitKineLink* GetKineLink() const { return m_kineLink.get(); }
    void SetKineLink(const LitRef<CLitKineLink>& link);
    /// The group takes part in kinematic drags.
    bool IsLinked() const { return m_bLinked; }
    void StoreLinkType(std::int32_t type);
    /// 0 to 2 for X, Y, Z of the parent.
    void StoreLinkAxis(std::int32_t axis);
    /// Frees the link's degrees of freedom according to type and axis.
    void UpdateLinkFreedoms();
    virtual void SetLinkType(CLitPropEnum* property);
    virtual void SetLinkAxis(CLitPropEnum* property);
    virtual void SetBoundariesActivation(CLitProp<bool>* property);
    void SetDofLimit(int freedom, bool maximum, CLitPropNumerical<float>* property);
    /// Those that apply to the link's type; `all` every one but the type itself.
    void AppendKinematicModifiers(CLitModifierList& list, bool all);
    /// @}

    /// Other properties
    /// @{
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    /// `found` tells whether groups know the property at all; the result may still be null.
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all, bool& found);
    bool PrefersModifierLookup() const override { return true; }
    void AppendPropertyCaptions(std::vector<QString>& captions) const override;
    void AppendGroupPropertyCaptions(std::vector<QString>& captions) const;

    void AppendUntold(std::vector<std::unique_ptr<LitUntold>>& list) override;

    const QString& GetBomId() const { return m_bomId; }
    void SetBomId(CLitPropString* property);
    /// Place among the siblings in trees.
    std::uint32_t GetTreeOrder() const { return m_nTreeOrder; }
    void StoreTreeOrder(std::uint32_t order) { m_nTreeOrder = order; }
    void SetTreeOrder(CLitPropNumerical<std::uint32_t>* property);
    /// 0 default, 1 part, 2 product, 3 assembly, 4 CAD view, 5 CAD part.
    std::int32_t GetNodeType() const { return m_nNodeType; }
    void StoreNodeType(std::int32_t type) { m_nNodeType = type; }
    void SetNodeType(CLitPropEnum* property);
    virtual void SetStyleProperty(CLitPropString* property);

    LitRef<CLitIModifier> MakeLocationModifier();
    /// Null when a drag doesn't change the location through it.
    LitRef<CLitIModifier> MakeDragLocationModifier();
    LitRef<CLitIModifier> MakeInterpolationModeModifier();
    LitRef<CLitIModifier> MakeTimeFunctionModifier();
    LitRef<CLitIModifier> MakeScaleXModifier();
    LitRef<CLitIModifier> MakeScaleYModifier();
    LitRef<CLitIModifier> MakeScaleZModifier();
    LitRef<CLitIModifier> MakePathCenterModifier();
    LitRef<CLitIModifier> MakeStyleModifier();
    LitRef<CLitIModifier> MakeBomIdModifier();
    LitRef<CLitIModifier> MakeTreeOrderModifier();
    LitRef<CLitIModifier> MakeNodeTypeModifier();
    LitRef<CLitIModifier> MakeLinkTypeModifier();
    LitRef<CLitIModifier> MakeLinkAxisModifier();
    LitRef<CLitIModifier> MakeBoundariesActivationModifier();
    LitRef<CLitIModifier> MakeDofLimitModifier(int freedom, bool maximum);
    /// @}

    /// The content is loaded: its properties are offered.
    bool IsUpdateEnabled() const override { return m_bUpdateEnabled; }
    void SetUpdateEnabled(bool on) { m_bUpdateEnabled = on; }

    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    /// `plain` writes a "CLitAssyGroup" whatever the object is.
    void WriteGroupElement(const platform::XmlElement& parent, CLitSaveContext* context,
                           bool plain);

    /// Observers of other groups override these.
    /// @{
    void OnLocationChanged(CLitKAssyGroup*, CLitPropLocation*) override {}
    void OnInterpolationModeChanged(CLitKAssyGroup*, CLitPropEnum*) override {}
    /// @}

protected:
    void OnChildrenChanged() override;
    void OnChildrenMoved() override;
    bool CarryChildren(std::vector<const CLitAssyNode*>& carried,
                       std::vector<CLitAssyNode*>& others) override;
    void OnChildrenFollowed() override;
    /// What the group above has taken down of this part (LitCarriedParts) is no longer true.
    void StopBeingCarried() { m_bCarried = false; }
    void ComputeBound() override;

    /// The own opacity times that of the groups above, rounded.
    void RefreshEffectiveAlpha();
    /// Matrix of the frame parent's coordinates; null for the world's.
    const sglMatrixf* GetParentMatrix() const;
    static std::int32_t GetLocationId();
    static LitRef<CLitPropLocation> MakeLocationProperty(const CLitLocation& location);

private:
    friend class LitCarriedParts;

    class Untold;

    // The group takes its new place before what it holds does.
    enum Lead : std::uint8_t { IN_STEP, AHEAD, MEASURED_AHEAD };

    CLitKAssyGroup* GetFrameParent(std::uint32_t kinds) const;
    void OnPlaced();
    void InvalidateContentBound();
    void RefreshAppearance();
    void CopyAnchoredAnnotations(const CLitKAssyGroup& source);
    void CopyAnchors(const CLitKAssyGroup& source, CLitKAssyGroup& annotation,
                     CLitSceneManager& scene);
    QString GetSavedInstancePath(const CLitSaveContext* context) const;

    void SetScale(int axis, CLitPropNumerical<float>* property);
    LitRef<CLitPropNumerical<float>> MakeScaleProperty(int axis) const;

    sglVec3f GetDragVector(const QPoint& from, const QPoint& to) const;
    LitRef<CLitPropLocation> MakeDraggedLocation(const sglVec3f& vector) const;
    bool MovesWithMechanism() const;

    CLitKeyMap* GetPathKeys() const;
    LitRef<CLitAnchor3DPath> FindPathHandle(const CLitAnchor* dragged) const;
    LitRef<CLitPropLocation> MakeEditedKey(const CLitAnchor3DPath& handle, const sglVec3f& place);
    LitRef<CLitCommand> MakeKeyCommand(const CLitAnchor3DPath& handle,
                                       const LitRef<CLitPropLocation>& value);

    CLitKinematicManager* GetKinematicManager() const;
    void NeedKineLink();
    void RequestRebuild();
    bool HasLinkedSibling() const;
    std::vector<int> ListLinkProperties() const;
    LitRef<CLitIModifier> MakeLinkModifier(int property);
    LitRef<CLitIModifier> FindKinematicModifier(std::int32_t id, bool all, bool& found);

    // What a move touches comes first, next to the observers.
    bool m_bCarried = false;
    bool m_bWorldBoundValid = false;
    Lead m_nLead = IN_STEP;
    CLitLocation m_worldLocation;
    CLitBBox m_worldBound;
    // From the first move of the group on.
    std::unique_ptr<LitCarriedParts> m_carriedParts;
    // Of all children, in world coordinates; null when it has to be computed again.
    std::unique_ptr<CLitBBox> m_childrenBound;
    LitRef<CLitKineLink> m_kineLink;
    // The value that a path handle started from, while it is dragged.
    LitRef<CLitPropLocation> m_editedPathProperty;
    QString m_bomId;
    std::optional<sglVec3f> m_pathCenter;
    std::int32_t m_nInterpolationMode = 0;
    std::int32_t m_nTimeFunction = 0;
    std::int32_t m_nLinkType = 0;
    std::int32_t m_nLinkAxis = 2;
    std::int32_t m_nNodeType = 0;
    std::uint32_t m_nTreeOrder = 0;
    bool m_bLinked = false;
    bool m_bBoundariesActive = false;
    bool m_bUpdateEnabled = true;
};
