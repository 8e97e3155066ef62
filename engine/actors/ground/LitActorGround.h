#pragma once

#include "engine/scene/actor/LitActor.h"
#include "engine/scene/tree/LitTreeCtrlViz.h"
#include "engine/settings/document/LitGroundPropertySet.h"

#include <optional>

class CLitDrawGrid;
class LitGroundDrag;
template <class Owner>
class LitPropertyTable;

/// The parts of the ground that the pointer can take hold of.
enum LitGroundHandle : std::int32_t {
    LIT_GROUND_HANDLE_NONE = -1,
    /// The spindle in the middle.
    LIT_GROUND_HANDLE_HEIGHT = 0,
    LIT_GROUND_HANDLE_CENTER = 1,
    /// Turns the ground when it is selected, else the camera around it.
    LIT_GROUND_HANDLE_RING = 2,
    /// The arrows outside of the rim.
    LIT_GROUND_HANDLE_SIZE = 3
};

/// Where the disc lies and how large it is.
struct LitGroundPlace {
    /// In the vertical frame; the disc lies around the origin of its XY plane.
    CLitFrame m_frame;
    float m_fDiameter = 0;
};

/// The disc that the model stands on, with its grid, shadow and mirror image. Every document has
/// one, which the renderer's environment holds; it stands in no assembly tree and has no geode.
/// Before each frame it fits itself under the model, as far as its automatic switches allow.
class CLitActorGround : public CLitActor, public CLitTreeCtrlViz {
public:
    /// With the settings of the document defaults.
    explicit CLitActorGround(CLitVornic* core);
    ~CLitActorGround() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitActorGround); }
    /// There is only one.
    CLitActorGround* Clone() const override { return nullptr; }
    bool IsCopyable() const override { return false; }
    bool IsServerObject() const override { return true; }
    bool CanRemove() const override { return false; }
    std::uint32_t GetKinds() const override { return LIT_KIND_GROUND; }
    bool IsInSceneBound() const override { return false; }

    CLitGroundPropertySet& GetSettings() { return *m_settings; }
    const CLitGroundPropertySet& GetSettings() const { return *m_settings; }
    void OnSceneEntered() override { m_bInScene = true; }
    /// The scene has taken it in, and it isn't hidden.
    bool IsInView() const { return m_bInScene && IsVisible(); }
    void CollectVisibleActors(std::vector<CLitModifiable*>& actors) override;

    /// Place
    /// @{
    /// That of the viewport that the pointer was last in; the world's without one.
    CLitFrame GetVerticalFrame() const;
    /// Of the disc, in the world.
    CLitFrame GetDiscFrame() const;
    LitGroundPlace GetPlace() const;
    const CLitBBox& GetWorldBound() override;
    /// The point, in the vertical frame, lies under the middle of the model. True when any
    /// automatic switch is on.
    bool FitToBound(float diameter, const sglVec3f& base);
    /// The least height of a vertex of a shown part; the present height without parts.
    float GetLowestGeometryHeight() const;
    /// Moves it to that height for good, as one undoable step.
    void SetHeightOnGeometry();
    /// @}

    /// Drawing
    /// @{
    /// Disc and grid, in the coordinates of the disc.
    void DrawGround();
    /// The handles, in the passes of selection and highlight.
    void DrawContent(CLitDC* dc) override;
    /// A file, or CLitGroundPropertySet::GROUND_TEXTURE; loaded when it is first drawn.
    void SetTexturePath(const QString& path);
    /// Null when there is none or it can't be loaded, which isn't tried again for the same path.
    CLitTexture* GetGroundTexture();
    /// How often the texture repeats across the disc.
    float GetTextureScale() const;
    /// @}

    /// Pointer. All handles work while the ground is selected, otherwise only a narrow rim.
    /// @{
    LitGroundHandle FindHandle(const CLitAxis& ray) const;
    double PickDepth(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis* ray) override;
    bool HitTest(CLitDC* dc, const CLitAxis* ray) override;
    bool HasHoverZones() const override { return true; }
    /// The handle that the last pick has met.
    std::int32_t GetHoverZone() const override { return m_eHoverZone; }
    bool IsMouseDraggable() const override { return true; }
    void AppendDragModifiers(CLitModifierList& list) override;
    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override;
    void OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) override;
    void OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                   CLitPropertyMap* changes) override;
    using CLitActor::OnClick;
    void OnClick(CLitViewport* viewport, const QPoint& press) override;
    /// @}

    /// Properties
    /// @{
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    void LoadNeutral(const platform::XmlElement& element,
                     const CLitPropertyContext& context) override;
    /// Among the objects of the object server only.
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    void CollectFileReferences(std::set<QString>& files) const override;
    /// @}

private:
    static const LitPropertyTable<CLitActorGround>& GetProperties();
    static void AddPlaceRows(LitPropertyTable<CLitActorGround>& table);
    static void AddSurfaceRows(LitPropertyTable<CLitActorGround>& table);
    /// Adds the property with that value to a change of the ground.
    template <class Property>
    void AddChange(CLitPropertyMap& changes, QStringView key,
                   const typename Property::ValueType& value);
    /// "Ground.Auto.Fit", which is off as soon as the three switches under it are.
    bool IsAutoFit() const;
    void SetAutoFit(bool on);
    void KeepFittedValues();
    bool IsSelected() const;
    void DrawGrid(float fallOff);

    LitValue<CLitGroundPropertySet> m_settings;
    /// "Ground.LocalLocation"
    CLitFrame m_frmGround;
    /// "Texture.UV.Scale": a slider from 0 to 100, with the texture's own size in the middle.
    float m_fTextureSlider = 50;
    /// Empty until the path has been tried.
    std::optional<LitRef<CLitTexture>> m_texture;
    const sglRef<CLitDrawGrid> m_pGridDraw;
    std::unique_ptr<LitGroundDrag> m_drag;
    CLitBBox m_discBound;
    LitGroundHandle m_eHoverZone = LIT_GROUND_HANDLE_NONE;
    bool m_bInScene = false;
    /// The present values come from fitting, not from their properties.
    /// @{
    bool m_bFrameFitted = false;
    bool m_bDiameterFitted = false;
    /// @}
    /// What fitting has replaced.
    /// @{
    CLitFrame m_frmBeforeFit;
    float m_fDiameterBeforeFit = 0;
    /// @}
};
