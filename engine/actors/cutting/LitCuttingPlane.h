#pragma once

#include "engine/actors/cutting/LitPartSections.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/renderer/LitIClipPlane.h"
#include "engine/scene/group/LitHandleT.h"
#include "Fennix/property/LitPropNumerical.h"

#include <map>
#include <optional>
#include <unordered_map>

class CLitDrawCuttingPlane;
class CLitPropAction;
class sglLineSet;
class sglLineStripSet;

/// How a cutting plane shows the model.
struct LitSectionSettings {
    bool m_bEnabled = true;
    bool m_bAutoFlip = false;
    std::uint8_t m_nBackAlpha = 255;
    std::uint8_t m_nFrontAlpha = 0;

    bool m_bLineShown = true;
    /// Of the hatching too.
    CLitColor m_lineColor{0, 0, 0, 255};
    std::uint8_t m_nLineThickness = 2;
    /// Parts without any opacity get a cutting line too.
    bool m_bCutAlpha0 = false;

    bool m_bCapping = true;
    CLitColor m_cappingColor{0, 0, 128, 255};
    bool m_bCappingActorColor = false;
    bool m_bCappingLight = false;

    bool m_bHatchByActor = false;
    /// Lines on the width plus the height of the model; 0 for none.
    std::uint32_t m_nHatch = 100;
    /// Degrees from the diagonal.
    std::uint32_t m_nHatchAngle = 0;
};

/// "CuttingPlane.Offset" as people read and type it: of a plane that stands across an axis of the
/// current coordinate system, the coordinate on that axis. Scripts have the plain distance.
class LitPropPlaneCoordinate : public CLitPropNumerical<float> {
public:
    using CLitPropNumerical::CLitPropNumerical;

    std::size_t GetObjectSize() const override { return sizeof(LitPropPlaneCoordinate); }
    LitPropPlaneCoordinate* Clone() const override { return new LitPropPlaneCoordinate(*this); }
};

/// A plane that cuts the model open: the xy plane of its frame. The side that its z axis points to
/// is the back space, which is kept; the other is the front space, which is cut away.
///
/// Its geode holds the drawable and, while the plane cuts something, the cutting line.
class CLitCuttingPlane : public CLitActor, public LitIClipPlane {
public:
    using ActorSet = std::set<LitRef<CLitActor>>;
    using SectionOutlines = std::multimap<CLitModifiable*, sglRef<sglLineStripSet>>;

    explicit CLitCuttingPlane(CLitVornic* core);
    ~CLitCuttingPlane() override;
    /// A plane with its geode and drawable, which is in no assembly yet.
    static LitRef<CLitCuttingPlane> Create(CLitVornic& core);

    std::size_t GetObjectSize() const override { return sizeof(CLitCuttingPlane); }
    /// Null: planes aren't copied.
    CLitCuttingPlane* Clone() const override { return nullptr; }
    std::uint32_t GetKinds() const override { return LIT_KIND_CUTTING_PLANE; }
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;

    const LitSectionSettings& GetSettings() const { return m_settings; }
    /// Null without a geode.
    CLitDrawCuttingPlane* GetDrawable() const;

    bool IsClipping() const override { return m_settings.m_bEnabled; }
    CLitFrame GetClipFrame() const override { return GetLocalFrame(); }
    bool FacesCamera() const override { return m_settings.m_bAutoFlip; }
    std::uint8_t GetBackAlpha() const override { return m_settings.m_nBackAlpha; }
    std::uint8_t GetFrontAlpha() const override { return m_settings.m_nFrontAlpha; }
    bool Cuts(const CLitActor& actor) const override;
    void DecideLike(const LitIClipPlane& other) override;
    CLitActor* FindCutPart(const sglVec3f& point) const override;
    int GetSide(const CLitActor& part) const override { return m_sections.GetSide(part); }
    /// Texts and redlines aren't cut through: they are seen, or not, with their anchors.
    static bool IsJudgedByAnchors(const CLitActor& actor);

    /// The actors that the plane is limited to; a plane that was never given any cuts all. Those
    /// that aren't loaded wait as handles.
    /// @{
    void AddActor(CLitActor* actor) override;
    void AddActorHandle(const LitRef<CLitHandle>& handle);
    /// All parts that are in the group at a time.
    void AddGroup(CLitAssyGroup& group);
    /// Cuts nothing but what it is given, also when that is gone.
    void LimitToActors();
    void SetActors(const std::vector<CLitActor*>& actors);
    void ClearActors();
    /// During a load on demand the actor leaves a handle behind.
    bool RemoveActor(CLitActor* actor) override;
    const ActorSet& GetActorSet() const;
    bool ContainsActor(const CLitActor* actor) const;
    bool AffectsActor(const CLitActor* actor) const;
    /// @}

    std::vector<Replaced> GetReplaced() const override;
    /// Ignores planes that have replaced this one.
    void AddReplaced(CLitCuttingPlane& plane, bool atRest);

    /// Sections
    /// @{
    /// Brings the plane's box, its sections and its cutting line up to date.
    void ApplyPendingChanges() override;
    /// Sections at the last scene update; empty while the plane is hidden or disabled.
    const std::vector<LitPartSection>& GetSections() const { return m_sections.Get(); }
    /// Null when none is shown.
    const sglLineSet* GetCuttingLine() const { return m_cuttingLine.get(); }
    /// Simplified polylines, a set for each geometry set that is cut. With `raw` they are in world
    /// coordinates; else in the plane's, upright, and with `mirror` seen from the other side.
    SectionOutlines BuildSectionOutlines(bool mirror, bool raw) const;
    /// @}

    /// Drawing
    /// @{
    void DrawContent(CLitDC* dc) override;
    using CLitActor::GetMaterial;
    CLitMaterial& GetMaterial(CLitMaterial& material, bool force = false) const override;
    /// Colours the rectangle; the cutting line has a colour of its own.
    void UpdateRenderStates(const CLitMaterial& material, unsigned frontFace = 0) override;
    /// @}

    /// Dragging: near an edge it turns the plane, elsewhere it slides it along its normal
    /// @{
    bool IsPickable() const override { return m_settings.m_bEnabled; }
    float GetPickBias() const override { return 10000.0f; }
    bool IsMouseDraggable() const override { return true; }
    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override;
    void OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) override;
    void OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                   CLitPropertyMap* changes) override;
    void SetHoverCursor() override;
    /// @}

    /// Properties
    /// @{
    void GetModifiers(CLitModifierList& list, bool all) override;
    bool PrefersModifierLookup() const override { return false; }
    /// A hidden plane stays where it is.
    void SetLocation(CLitPropLocation* property) override;
    void SetEnable(CLitProp<bool>* property);
    void SetAutoFlip(CLitProp<bool>* property);
    void SetSpaceBackAlpha(CLitPropUChar* property);
    void SetSpaceFrontAlpha(CLitPropUChar* property);
    void SetCuttingLineShow(CLitProp<bool>* property);
    void SetCuttingLineColor(CLitPropColor* property);
    void SetCuttingLineThickness(CLitPropUChar* property);
    void SetCutAlpha0(CLitProp<bool>* property);
    void SetCapping(CLitProp<bool>* property);
    void SetCappingColor(CLitPropColor* property);
    void SetCappingActorColor(CLitProp<bool>* property);
    void SetCappingLight(CLitProp<bool>* property);
    void SetHatchByActor(CLitProp<bool>* property);
    void SetHatch(CLitPropNumerical<std::uint32_t>* property);
    void SetHatchAngle(CLitPropNumerical<std::uint32_t>* property);
    /// @}

    /// Other ways to say where the plane is
    /// @{
    /// Percent of the way through the model, along the normal.
    std::uint8_t GetDepth() const;
    void SetDepth(CLitPropUChar* property);
    /// 1 to 3 for the axes of the active coordinate system, 4 to 6 for their opposites, 0 for any
    /// other normal. Setting 0 brings back the normal from before an axis was chosen.
    std::uint32_t GetAxis() const;
    void SetAxis(CLitPropEnum* property);
    /// On the axis that the plane stands across; empty for any other normal.
    std::optional<float> GetCoordinate() const;
    /// The distance from the drawable's reference point, or a LitPropPlaneCoordinate.
    void SetOffset(CLitPropNumerical<float>* property);
    void SetOffsetRef(CLitPropVect* property);
    /// @}

    /// Each gives all visible meshes hatchings of their own, as one undoable step
    /// @{
    void InitHatchSpacing(CLitPropAction* property);
    void InitHatchAngles(CLitPropNumerical<std::uint32_t>* property);
    /// @}

private:
    enum class DragMode { SLIDE, TURN_ABOUT_X, TURN_ABOUT_Y };

    struct Former {
        LitRef<CLitCuttingPlane> m_plane;
        bool m_bAtRest;
    };
    /// Those that were replaced, and what these had replaced: all, or only if they are gone.
    std::vector<Former> CollectReplaced(bool all) const;

    CLitSceneManager* GetScene() const;
    /// Of the model, in the plane's coordinates.
    CLitBBox GetModelBox() const;
    void MarkSectionsDirty();
    std::vector<CLitActor*> ChooseActors() const;
    void RebuildCuttingLine();

    bool AreAllPlanesSelected() const;
    /// The value holds for all planes.
    void ShareWithPlanesOff(const CLitProperty& value);
    void AppendSectionModifiers(CLitModifierList& list, bool all);
    void AppendCappingModifiers(CLitModifierList& list, bool all, bool shared);

    std::array<sglVec3f, 6> GetAxisDirections() const;
    void ApplyFrame(const CLitFrame& frame);
    DragMode FindDragMode(CLitViewport& viewport, const QPoint& point) const;
    CLitLocation GetDraggedLocation(const CLitViewport& viewport, const QPoint& press,
                                    const QPoint& current) const;

    LitSectionSettings m_settings;
    LitValue<CLitMaterial> m_look;
    // Reading the list moves the handles that have found their actors over.
    mutable ActorSet m_cutActors;
    mutable CLitHandleSet m_pendingActors;
    // By their targets, to which the handles lead as long as these exist.
    std::unordered_map<const CLitModifiable*, LitRef<CLitHandle>> m_cutGroups;
    bool m_bLimited = false;
    std::vector<Former> m_replaced;

    LitPartSections m_sections;
    sglRef<sglLineSet> m_cuttingLine;
    bool m_bLineStale = true;

    std::optional<sglVec3f> m_userNormal;
    DragMode m_dragMode = DragMode::SLIDE;
    std::uint32_t m_nHatchAngleFactor = 0;
};
