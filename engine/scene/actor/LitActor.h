#pragma once

#include "engine/scene/group/LitKAssyGroup.h"
#include "sgl/base/LitUserData.h"
#include "sgl/base/sglRef.h"

#include <atomic>
#include <memory>
#include <set>
#include <vector>

class CLitAxis;
class CLitBezier;
class CLitFrameTex;
class CLitIMagnet;
class CLitLink;
class CLitMaterial;
class CLitObjGlobalServer;
class CLitPropAnchor;
class CLitTexture;
class sglDrawable;
class sglGeode;
class sglLineStripSet;
class sglMaterial;
class sglNode;
template <typename T>
class sglTransform;

/// Each held by one reference.
using LitDrawableList = std::vector<sglRef<sglDrawable>>;

/// "Living", "Invisible", "Ghostly"; empty for any other state.
QString VisibilityStateName(std::int32_t state);

/// Which edges an outline shows; a number, since documents and properties hold it.
enum LitOutlineMode : std::int32_t {
    LIT_OUTLINE_SHARP = 0,
    LIT_OUTLINE_ALL_EDGES = 1,
    LIT_OUTLINE_FILLETS = 2,
    LIT_OUTLINE_EVERYTHING = 3
};

/// A visible object of the document: parts, curves, texts, measurements, lights and all others
/// derive from it.
///
/// An actor holds one node of the scene graph, its geode, which hangs under a transform of its own.
/// Drawables, anchors, outline and GetBound are in the actor's own coordinates; GetWorldFrame
/// carries them into the world.
///
/// The setters that take a property belong to its modifier and ignore null.
class CLitActor : public CLitKAssyGroup {
public:
    /// Without a core the defaults come from the preferences instead of the document.
    explicit CLitActor(CLitVornic* core);
    CLitActor(const CLitActor& other);
    ~CLitActor() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitActor); }
    std::size_t GetMemoryUsage() const override;
    CLitActor* Clone() const override;
    /// Copies the geometry too.
    void CopyFrom(const CLitModifiable& source) override;
    /// Process-wide: copied actors join the scene at once.
    static inline bool s_bCloneAttachesGeometry = true;

    CLitActor* AsActor() override { return this; }
    /// A part of the product rather than an annotation, light and the like.
    virtual bool IsOrdinaryActor() const { return !IsSpecialActor(); }
    /// Something that annotations snap to.
    virtual CLitIMagnet* AsMagnet() { return nullptr; }
    /// A text that is aligned with the other callouts.
    virtual bool IsPlacedAsCallout() const { return false; }
    bool PrefersModifierLookup() const override { return false; }
    bool IsShown() const override;
    /// Also updates the scene's visibility lists.
    void SetVisibilityMode(std::int32_t mode) override;
    bool IsDisplayed() const override { return IsVisible(); }

    /// Placement; the geode is moved at once.
    /// @{
    void SetLocalFrame(const CLitFrame& frame) override;
    void SetLocalLocation(const CLitLocation& location) override;
    void SetWorldFrame(const CLitFrame& frame) override;
    void SetWorldLocation(const CLitLocation& location) override;
    /// @}

    /// Geometry
    /// @{
    sglNode* GetGeode() const { return m_geode.get(); }
    /// The node as a geode; null when it is a group.
    sglGeode* GetGeometryGeode() const;
    virtual void SetGeode(sglNode* node);
    /// The geode's drawables, without outlines.
    const LitDrawableList& GetDrawables() const { return m_drawables; }
    /// To be called after the geode's drawables were changed from outside.
    void CollectDrawables();
    /// Places the geode in the world. A node that isn't in the scene stays out of it.
    virtual void UpdateGeodeTransform();
    /// The transform that places the geode and nothing else; null when it has none.
    sglTransform<float>* FindOwnTransform() const;
    bool HasTexturedGeometry() const;
    /// In world coordinates; the centre itself when there are no vertices.
    sglVec3f GetNearestVertexToCenter();
    /// Adds copies of the geometry for another actor; they share the arrays.
    static void CopyGeometry(sglGeode& target, const LitDrawableList& source);
    /// Adds copies of the actor's geometry in its original colours.
    void CopyOwnGeometry(sglGeode& target) const;
    /// Appends the drawables under the node, in their order.
    static void CollectNodeDrawables(sglNode* node, LitDrawableList& list);
    /// From the world into the coordinates of the node, along its first parents.
    static sglMatrixf GetInverseWorldMatrix(const sglNode* node);
    /// @}

    /// Geometry shared with other actors: the geodes have the same identifier
    /// @{
    /// "-1" when the geometry has none.
    QString GetGeometryId() const;
    bool IsGeometryLoaded() const;
    bool IsGeometryUnique() const;
    /// The actors that share the geometry; at least this one.
    std::vector<LitRef<CLitActor>> GetGeometryInstances();
    /// Gives the actor a copy of its own under a new identifier, unless it has one.
    void MakeGeometryUnique();
    /// Shows the source's geometry instead of its own.
    void ShareGeometryOf(CLitActor* source, bool registerGeode);
    /// Path of the other file that the geometry comes from; empty for the document's own.
    const QString& GetSourceFile() const;
    void SetSourceFile(const QString& path);
    void ClearGeometryReference() override;
    /// Reference to geometry that hasn't been loaded.
    const QString& GetExternalReference() const;
    void SetExternalReference(const QString& reference);
    /// @}

    /// Outline: lines along the edges of the geometry, built on first use. `mode` is a
    /// LitOutlineMode.
    /// @{
    bool NeedsRepresentation(std::int32_t mode) const;
    /// Does nothing while another outline of the document is being built. The outline worker calls
    /// it too.
    virtual void BuildRepresentation(std::int32_t mode);
    void ClearRepresentation();
    bool IsOutlineBuilt() const;
    /// The lines that belong to a mode.
    LitDrawableList SelectOutline(std::int32_t mode) const;
    bool IsOutlineDrawable(const sglDrawable* drawable) const;
    /// Adds the outline of the present mode to the scene or removes it; `mode` is built if
    /// necessary. While the document is loading or building outlines, the request is only stored.
    /// False without a geode.
    bool AttachDrawables(bool attach, std::int32_t mode);
    bool IsOutlineAttached() const { return m_bOutlineAttached; }
    std::int32_t GetOutlineMode() const { return m_nOutlineMode; }
    void StoreOutlineMode(std::int32_t mode) { m_nOutlineMode = std::uint8_t(mode); }
    const CLitColor& GetOutlineColor() const { return m_outlineColor; }
    void SetOutlineColor(const CLitColor& color);
    float GetOutlineWidth() const { return m_fOutlineWidth; }
    void SetOutlineWidth(float width);
    /// Smallest angle between two faces, in radians, at which their edge is sharp; for the next
    /// build.
    float GetOutlineAngle() const { return m_fOutlineAngle; }
    void SetOutlineAngle(float radians) { m_fOutlineAngle = radians; }
    /// @}

    /// Lines and arcs found on the outline, to snap and measure on
    /// @{
    virtual void RecognizeFeatures();
    /// Appends them, recognised first when they haven't been.
    virtual void GetRecognizedFeatures(std::vector<LitRef<CLitObject>>& list);
    void ReleaseRecognizedFeatures();
    /// @}

    /// Drawing
    /// @{
    void DrawContent(CLitDC* dc) override;
    void DrawAnchors(CLitDC* dc) override;
    /// 2D widgets: order among overlays, and whether they are drawn before the picture.
    /// @{
    virtual std::int32_t GetOverlayOrder() const { return 0; }
    virtual bool IsBackground() const { return false; }
    /// @}
    virtual std::int32_t GetTextOrder() const { return 0; }
    /// True when the size is measured on the paper.
    virtual bool IsPublished() const { return false; }
    virtual void UpdatePaperLayout() {}
    /// Called when the actor was added to the scene.
    virtual void OnSceneEntered() {}
    /// Called at the first frame after CLitSceneManager::MarkForRefresh.
    virtual void RefreshMarked() {}
    /// @}

    /// Bounds
    /// @{
    void CollectBound(CLitBBox& bound) override;
    /// Of the drawables alone, in the actor's coordinates.
    virtual CLitBBox GetDrawablesBound() const;
    /// The same in the world.
    CLitBBox GetWorldDrawablesBound() const;
    /// Of the part's shape, placed so: the corners of its mesh lie on round edges and faces, but
    /// seldom where these reach farthest. That isn't sought for what lies within the other box.
    CLitBBox GetShapeBound(const sglMatrixf& place, const CLitBBox& others = CLitBBox());
    virtual bool IsInSceneBound() const { return true; }
    /// @}

    /// Picking and dragging
    /// @{
    double PickDepth(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis* ray) override;
    bool HitTest(CLitDC* dc, const CLitAxis* ray) override;
    virtual bool IsSelectionExcluded() const { return false; }
    /// In the texture modes a drag moves or turns the texture.
    void OnMouseMove(CLitViewport* viewport, const QPoint& previous,
                     const QPoint& current) override;
    void OnMouseUp(CLitViewport* viewport, const QPoint& previous, const QPoint& release,
                   CLitPropertyMap* changes) override;
    using CLitKAssyGroup::OnClick;
    void OnClick(CLitViewport*, const QPoint&) override {}
    void AppendDragModifiers(CLitModifierList& list) override;
    /// @}

    /// Anchors
    /// @{
    virtual void AppendAnchorModifiers(CLitModifierList& list);
    void AppendAnchorModifierList(CLitModifierList& list, bool animatable);
    /// Null when the actor has no anchor of that id.
    LitRef<CLitIModifier> MakeAnchorModifier(std::int32_t id, bool animatable);
    virtual void MoveAnchor(CLitPropAnchor* property);
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override;
    void WriteDynamicAnchors(const platform::XmlElement& element) const;
    /// @}

    /// Flexible parts: tubes along a curve whose control points are the anchors
    /// @{
    /// Parts become flexible when their type is set to pipe; process-wide, from the environment.
    static bool& AreFlexiblePartsOn();
    /// Null for other actors.
    CLitBezier* GetPath() const;
    void PlaceControlAnchors();
    using CLitKAssyGroup::OnLocationChanged;
    void OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation* location) override;
    /// @}

    /// Name, label and tool tip. The tool tip shows its own text or a property: of the actor, or
    /// "key level" for the group so many levels above.
    /// @{
    using CLitKAssyGroup::SetName;
    void SetName(CLitPropString* property) override;
    void SetDisplayName(const QString& name) override;
    const QString& GetToolTipText() const { return m_toolTipText; }
    void SetToolTipText(const QString& text);
    virtual bool IsToolTipEmpty() const { return m_toolTipText.isEmpty(); }
    virtual QString GetLabelText();
    QString GetLinkedToolTipPropertyName() const;
    /// Object whose property the tool tip shows; null when the level leads out of the assembly.
    CLitModifiable* GetToolTipSource() const;
    virtual void SetToolTip(CLitPropString* property);
    virtual void SetLinkedToolTipPropertyName(CLitPropString* property);
    virtual void SetLinkedToolTipProperty(CLitPropEnum* property);
    LitRef<CLitIModifier> MakeToolTipModifier();
    LitRef<CLitIModifier> MakeLinkedToolTipPropertyNameModifier();
    /// May be null.
    LitRef<CLitIModifier> MakeLinkedToolTipPropertyModifier();
    void AppendPropertyCaptions(std::vector<QString>& captions) const override;
    /// @}

    /// Texts that can be edited in place
    /// @{
    virtual bool IsTextActor() const { return false; }
    virtual void StartEditing() {}
    virtual void EnterEditing() { StartEditing(); }
    virtual bool IsEditing() const { return false; }
    virtual void EndEditing() {}
    /// Qt key codes that end an edit: Return and Escape.
    virtual int GetValidateKey() const { return Qt::Key_Return; }
    virtual int GetCancelKey() const { return Qt::Key_Escape; }
    bool IsValidateKey(int key) const { return key == GetValidateKey(); }
    bool IsCancelKey(int key) const { return key == GetCancelKey(); }
    virtual void AppendTextModifiers(CLitModifierList&) {}
    virtual void SetTextString(const QString& text);
    /// The edited text as a change of the actor.
    virtual void CopyTextToPropertyMap(CLitPropertyMap& map);
    /// @}

    /// Colours and render states
    /// @{
    /// Ignored while the actor is invisible or ghostly.
    void SetColor(CLitPropColor* property) override;
    using CLitKAssyGroup::SetAlpha;
    void SetAlpha(CLitPropUChar* property) override;
    using CLitKAssyGroup::GetMaterial;
    /// Stores the drawables' material in the argument and returns it. `force` checks whether they
    /// all have the same colour.
    virtual CLitMaterial& GetMaterial(CLitMaterial& material, bool force = false) const;
    /// Applies a material to all drawables. A material without a common colour leaves each its own;
    /// the original look of the first drawable restores the original look of all. The front face is
    /// GL_CW, GL_CCW, or 0 for the present one.
    virtual void UpdateRenderStates(const CLitMaterial& material, unsigned frontFace = 0);
    virtual void SetMaterialStatelet(sglMaterial* material);
    /// Of the first drawable; may be null.
    sglMaterial* GetFirstMaterial() const;
    bool HasUniformColour() const;
    /// Restores the drawables' original colours.
    void RestoreDrawableColours(bool withAlpha);
    class OwnLook;
    class Surface;
    void AppendUntold(std::vector<std::unique_ptr<LitUntold>>& list) override;
    virtual bool ForcesTransparency() const { return false; }
    void UpdateFrontFace() override;
    void ApplyPendingChanges() override;
    /// Recreates the drawables' OpenGL objects; their context must be current.
    virtual void RefreshDrawables(bool keepTextures);
    /// @}

    /// Textures: 0 is the surface texture, 1 the environment map
    /// @{
    CLitTexture* GetTexture(unsigned id) const;
    /// The surface texture; null while it has no image.
    CLitTexture* GetShownTexture() const;
    virtual void SetTexture(CLitTexture* texture);
    /// Puts it on the drawables.
    void ApplyTexture(CLitTexture* texture);
    void RemoveTexture(unsigned id);
    void ClearTextures();
    void RefreshTextures();
    /// Creates textures from those in the imported geometry.
    void LoadImportedTextures(CLitTexture* texture);
    /// Reflections of a mesh: 0 none, 5 glass, 6 glassy plastic.
    virtual std::int32_t GetEnvEffect() const { return 0; }
    /// True when the environment map hides the actor's own colour, shininess and texture.
    bool IsSurfaceCovered() const;
    virtual void SetTextureActivation(CLitProp<bool>* property);
    virtual void SetTextureMapPath(CLitPropPath* property);
    virtual void SetTextureProjectionMode(CLitPropEnum* property);
    virtual void SetTextureBlendingMode(CLitProp<bool>* property);
    virtual void SetTextureBorderMode(CLitProp<bool>* property);
    virtual void SetTextureTransparency(CLitProp<bool>* property);
    virtual void SetTextureUVScale(CLitPropNumerical<float>* property);
    virtual void SetTextureUVRatio(CLitPropNumerical<float>* property);
    virtual void SetTextureFrame2D(CLitProp<CLitFrame>* property);
    virtual void SetEnvMapPath(CLitPropPath* property);
    /// Where the texture is projected from
    /// @{
    const CLitFrameTex& GetTextureFrame() const;
    virtual void SetTextureFrameGen(CLitProp<CLitFrameTex>* property);
    /// Also when the frame is the present one.
    virtual void ApplyTextureFrame(CLitProp<CLitFrameTex>* property);
    void PlaceTextureFrame(const CLitFrameTex& frame);
    /// The 2D frame that a drag in one of the texture modes leads to.
    CLitFrame ComputeDraggedTextureFrame(const QPoint& from, const QPoint& to);
    /// @}
    void AppendTextureModifiers(CLitModifierList& list, bool all);
    /// Null for other properties and, without `all`, for those that don't apply now.
    LitRef<CLitIModifier> FindTextureModifier(std::int32_t id, bool all);
    LitRef<CLitIModifier> MakeTextureActivationModifier();
    LitRef<CLitIModifier> MakeTextureMapPathModifier();
    LitRef<CLitIModifier> MakeTextureProjectionModeModifier();
    LitRef<CLitIModifier> MakeTextureBlendingModeModifier();
    LitRef<CLitIModifier> MakeTextureTransparencyModifier();
    LitRef<CLitIModifier> MakeTextureBorderModeModifier();
    LitRef<CLitIModifier> MakeTextureUVScaleModifier();
    LitRef<CLitIModifier> MakeTextureUVRatioModifier();
    LitRef<CLitIModifier> MakeTextureFrame2DModifier();
    LitRef<CLitIModifier> MakeTextureFrameGenModifier();
    LitRef<CLitIModifier> MakeEnvMapPathModifier();
    /// @}

    /// Link, followed by a click, and pulse: 0 none, 1 to 3 for 200, 400 and 800 ms
    /// @{
    const CLitLink& GetLink() const;
    virtual void SetLink(const CLitLink& link);
    virtual bool IsLinkActive() const { return true; }
    bool FollowLink() override;
    virtual void SetLinkProperty(CLitProp<CLitLink>* property);
    virtual void SetLinkResourcePack(CLitProp<bool>* property);
    void ResolveLinkProperty(CLitProperty* property) override;
    std::int32_t GetPulseMode() const;
    /// In milliseconds, whatever the mode.
    int GetPulsePeriod() const;
    const CLitColor& GetPulseColor() const;
    virtual void SetPulse(CLitPropEnum* property);
    virtual void SetPulseColor(CLitPropColor* property);
    LitRef<CLitIModifier> MakeLinkModifier();
    LitRef<CLitIModifier> MakeLinkResourcePackModifier();
    LitRef<CLitIModifier> MakePulseModifier();
    LitRef<CLitIModifier> MakePulseColorModifier();
    /// @}

    /// Other properties
    /// @{
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    void ApplyTimeChange(float from, float to) override;
    void CollectFileReference(std::set<QString>& files,
                              const CLitProperty* property) const override;
    /// Also the pictures that came with the geometry.
    void CollectFileReferences(std::set<QString>& files) const override;

    /// Tolerance of the tessellation; -1 when unknown.
    float GetChordalError() const { return m_fChordalError; }
    LitGeometryType GetGeometryType() const { return m_nGeometryType; }
    const QString& GetIssuedFrom() const;
    const CLitFrame& GetInertiaAxes() const;
    /// Order of drawing, -2 to 2; -3 for none.
    std::int32_t GetPriority() const { return m_nPriority; }
    /// Ignored by all actors but meshes.
    virtual void SetPriority(std::int32_t) {}

    virtual void SetArea(CLitPropNumerical<float>* property);
    virtual void SetVolume(CLitPropNumerical<float>* property);
    /// Nothing to set: the text follows from the bound.
    virtual void SetBboxVolume(CLitPropString*) {}
    virtual void SetGeometryType(CLitPropEnum* property);
    virtual void SetChordalError(CLitPropNumerical<float>* property);
    virtual void SetIssuedFrom(CLitPropString* property);
    virtual void SetInertiaAxes(CLitProp<CLitFrame>* property);
    virtual void SetPriorityProperty(CLitPropEnum* property);
    virtual void SetVisibleLinesStipple(CLitPropEnum* property);
    virtual void SetHiddenLinesStipple(CLitPropEnum* property);

    LitRef<CLitIModifier> MakeColorModifier() override;
    LitRef<CLitIModifier> MakeAlphaModifier() override;
    LitRef<CLitIModifier> MakeAreaModifier();
    LitRef<CLitIModifier> MakeVolumeModifier();
    LitRef<CLitIModifier> MakeBboxVolumeModifier();
    /// As people read it: to find out takes too long for all parts.
    void OfferBboxVolume(CLitProperty& text);
    LitRef<CLitIModifier> MakeGeometryTypeModifier();
    LitRef<CLitIModifier> MakeChordalErrorModifier();
    LitRef<CLitIModifier> MakeIssuedFromModifier();
    LitRef<CLitIModifier> MakeInertiaAxesModifier();
    LitRef<CLitIModifier> MakePriorityModifier();
    LitRef<CLitIModifier> MakeVectoVisibleLinesStippleModifier();
    LitRef<CLitIModifier> MakeVectoHiddenLinesStippleModifier();
    /// @}

    /// XML
    /// @{
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    /// The new element, for subclasses to add to; null when the actor isn't stored.
    platform::XmlElement WriteElement(const platform::XmlElement& parent, CLitSaveContext* context);
    /// True when documents store a reference to the geometry; other actors rebuild it.
    virtual bool IsGeometryStored() const {
        return !HasKind(LIT_KINDS_SPECIAL | LIT_KIND_POINT | LIT_KIND_PRIMITIVE);
    }
    /// @}

protected:
    void ComputeBound() override;
    /// Adds the straight lines among the strips to the recognised features.
    void RecognizeStraightLines(sglLineStripSet& strips);
    void CreateLabelPropertySet(CLitPropertyIdMap& labels) override;
    /// Changes a property of this actor as a command, which `undoable` puts into the history.
    void ChangeProperty(const LitRef<CLitProperty>& property, bool undoable);
    /// Undoable, unless it is selected alone already.
    void SelectAlone();
    /// The property, shown only while the viewport draws each object as it is told; without a
    /// viewport, too.
    template <class Property>
    LitRef<Property> ForCustomRendering(const LitRef<Property>& property) const {
        if (!IsCustomRenderingOn()) property->SetVisible(false);
        return property;
    }
    /// Null without a document.
    CLitObjGlobalServer* GetObjectServer() const;
    void StorePriority(std::int32_t priority) { m_nPriority = std::int8_t(priority); }

private:
    // Whose colours the drawables show.
    enum MaterialMode : std::uint8_t { MATERIAL_OWN_COLORS, MATERIAL_ONE_COLOR, MATERIAL_UNKNOWN };
    // Which side of the drawables' faces is the front.
    enum Winding : std::uint8_t { WINDING_UNKNOWN, WINDING_ORDINARY, WINDING_MIRRORED };

    // What few actors have lies behind these, made when it is first set.
    struct Extras;
    struct Outline;
    class KnownOutlines;
    struct Textures;
    struct OwnMaterials;

    Extras& NeedExtras();
    QString GetBboxVolumeText(const CLitBBox& own) const;
    bool PauseAtPulse(std::int32_t id);
    QString GetStoredGeometry(const CLitUserData* record, bool plain) const;
    void RecordOwnMaterials(const CLitMaterial& replacement);
    void OnDrawablesChanged(bool wasEmpty);
    void TakeColorsFrom(const CLitMaterial& material);
    void ApplyInheritedColor();
    bool IsIllustrated() const;
    CLitColor Illustrate(const CLitColor& color);
    std::uint8_t GetShownAlpha() const;
    bool IsTextureTransparent() const;
    bool IsCustomRenderingOn() const;
    bool HasNoTextures() const;
    CLitTexture* GetDraggedTexture() const;
    Textures& NeedTextures();
    template <class Change>
    void ChangeTexture(Change change);
    QString ResolveTexturePath(const QString& path) const;
    void ProjectTexture();
    std::vector<CLitActor*> ListEnvMapSharers(const CLitTexture& texture) const;
    void KeepNeutral(std::int32_t id);
    void RemoveImportedTextures();
    void ReplaceDrawables(const LitDrawableList& drawables);
    void RenameGeometry();
    void StopOutlineThread();
    void MakeFlexible();
    void RebuildTube();
    void AttachToPart(CLitAnchor& anchor);
    void FollowAnchor(const CLitAnchor& anchor);
    void FollowAttachedAnchors();
    void OnMoved();
    void CopyGeode(const CLitActor& source, const sglGeode& geode);
    std::shared_ptr<Outline> MakeOutline(std::int32_t mode) const;
    void StyleOutline();
    void DetachOutline();

    sglRef<sglNode> m_geode;
    LitDrawableList m_drawables;
    QString m_toolTipText;
    std::unique_ptr<Extras> m_extras;
    // Shared with those who read it while another thread builds a new one.
    std::atomic<std::shared_ptr<Outline>> m_outline;
    std::unique_ptr<Textures> m_textures;
    std::unique_ptr<OwnMaterials> m_ownMaterials;

    CLitColor m_outlineColor;
    float m_fOutlineWidth = 1.0f;
    float m_fOutlineAngle = 0.0f;
    float m_fChordalError = -1.0f;
    std::uint8_t m_nOutlineMode = LIT_OUTLINE_ALL_EDGES;
    LitGeometryType m_nGeometryType = LIT_GEOMETRY_UNDEFINED;
    std::int8_t m_nPriority = -3;
    std::uint8_t m_nVisibleLinesStipple = 0;
    std::uint8_t m_nHiddenLinesStipple = 5;
    std::uint8_t m_nMaterialMode = MATERIAL_UNKNOWN;
    std::uint8_t m_nWinding = WINDING_UNKNOWN;
    // The colours of the group have been taken from the material; from then on the opacity of the
    // groups above counts.
    bool m_bAlphaFromParent = false;
    bool m_bOutlineAttached = false;
    bool m_bLabelTextBusy = false;
};
