#pragma once

#include "engine/annotations/labels/LitTextAlignment.h"
#include "engine/annotations/leaders/LitModifierAttach.h"
#include "engine/annotations/lines/LitActorComposite.h"
#include "engine/paper/LitIMagnet.h"
#include "engine/paper/LitIPaperText.h"
#include "engine/scene/anchors/LitObservedGroups.h"
#include "engine/scene/drawn/LitDragTransaction.h"

class CLitDrawText;
class CLitLogFont;
class CLitPropertySet;
class LitViewProjection;

/// Anchors of a text. All other ids are further points.
enum LitTextAnchorId : std::int32_t {
    /// What the label points at. The actor's origin follows it.
    LIT_ANCHOR_TARGET = 0,
    /// The handles of a user-shaped leader.
    LIT_ANCHOR_ATTACH_MIDDLE = 1001,
    LIT_ANCHOR_ATTACH_CENTER = 1002
};

constexpr bool IsControlAnchor(std::int32_t id) {
    return id == LIT_ANCHOR_ATTACH_MIDDLE || id == LIT_ANCHOR_ATTACH_CENTER;
}

/// A resting text: the name that a label has got after what was to be read on it. The label may
/// quote values that have changed since.
constexpr QStringView LIT_NAME_AFTER_TEXT = u"Text.NameAfterText";

/// A label in the 3D view that may point at a part and show one of its properties. Base of callouts
/// and measurements.
///
/// The first drawable of its geode is a CLitDrawText, which holds the label's look. Whoever makes a
/// text gives it that geode (MakeAnnotationGeode); until then the operations that need it do
/// nothing. A subclass clones itself by constructing one and calling CopyFrom.
class CLitText : public CLitActorComposite,
                 public CLitModifierAttach,
                 public CLitIMagnet,
                 public CLitIPaperText {
public:
    explicit CLitText(CLitVornic* core);
    ~CLitText() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitText); }
    CLitText* Clone() const override;
    void CopyFrom(const CLitModifiable& source) override;
    std::uint32_t GetKinds() const override { return LIT_KIND_PUBLICATION | LIT_KIND_ANNOTATION; }
    bool IsTextActor() const override { return true; }

    /// The drawable
    /// @{
    /// May be null.
    CLitDrawText* GetDrawText() const;
    CLitDrawModifierAttach* GetAttachDrawable() const override;
    /// A new drawable gets the document's font size, line width and arrow size; a copy keeps its
    /// own.
    void SetGeode(sglNode* node) override;
    /// @}

    /// What it shows
    /// @{
    const QString& GetTextString() const { return m_strText; }
    /// What it says of a part that isn't here any more: the same as when the document was saved,
    /// until it gets a new text. Null for other labels.
    const QString* GetTextOfMissingPart() const;
    virtual void SetString(const QString& text) { m_strText = text; }
    virtual void SetFont(const CLitLogFont& font);
    /// Null when the target anchor isn't attached to an object of the assembly.
    CLitAssyNode* GetAnchorPart() const;
    /// The key of the linked part's property that is shown, or LIT_OWN_TEXT. "word 2" stands for
    /// the name of the group two levels up.
    const QString& GetLinkedPropertyName() const { return m_strLinkedPropertyName; }
    virtual void SetLinkedPropertyName(const QString& name);
    /// The linked part is so many levels above the one that holds the target anchor.
    std::int32_t GetLinkedParentLevel() const { return m_nLinkedParentLevel; }
    virtual void SetLinkedParentLevel(std::int32_t level);
    /// The choice of the property grid among the linked part's properties.
    virtual void SetLinkedProperty(CLitPropEnum* property);
    /// The font grows with the sheet instead of keeping its size on the screen.
    void SetSizeInPaperSpace(bool on) { m_bRelative = on; }
    /// Hidden, it appears while the mouse rests on its part.
    void SetAutoShow(bool on);
    void SetLink(const CLitLink& link) override;
    /// Only while the mouse is on the link icon.
    bool IsLinkActive() const override;
    void SetDisplayName(const QString& name) override;
    /// @}

    /// Colours: "Actor.Color" is that of the background, "Actor.Alpha" the opacity of the whole
    /// @{
    void SetColor(CLitPropColor* property) override;
    using CLitActorComposite::SetAlpha;
    void SetAlpha(CLitPropUChar* property) override;
    using CLitActorComposite::GetMaterial;
    CLitMaterial& GetMaterial(CLitMaterial& material, bool force = false) const override;
    void UpdateRenderStates(const CLitMaterial& material, unsigned frontFace = 0) override;
    /// @}

    /// Where it stands
    /// @{
    /// LitTextAlignment.
    std::int32_t GetCalloutAlignment() const;
    /// A text with an automatic layout leaves the scene graph: the overlay pass draws it.
    virtual void SetCalloutAlignment(std::int32_t alignment);
    void ForceFree3D() { SetCalloutAlignment(LIT_ALIGN_FREE_3D); }
    bool IsPlacedAsCallout() const override { return IsAutomaticAlignment(GetCalloutAlignment()); }
    void AppendUntold(std::vector<std::unique_ptr<LitUntold>>& list) override;
    /// "Text.Position", in the actor's coordinates. The components move along.
    void SetPosition(const sglVec3f& position);
    bool MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const override;
    /// "Text.Callout2D", in fractions of the sheet. Zero stands for none, and is ignored.
    sglVec3f GetCalloutPosition() const;
    void SetCalloutPosition(const sglVec3f& position);
    /// Where a label goes that is dragged to the point with Alt held.
    virtual sglVec3f GetTextPoint(const sglVec3f& point) const { return point; }
    /// Before each frame of a viewport: what depends on the camera follows it.
    virtual void UpdateForView(const LitViewProjection& projection);
    /// The camera or an automatic layout has put the label elsewhere.
    virtual void OnLabelMoved() {}
    /// The pointer has.
    virtual void OnLabelDragged() {}

    /// Puts the actor's origin on the target anchor. Runs whenever an anchor or its owner has
    /// moved, and when the units or the paper change.
    void UpdateFromAnchors() override;
    /// A text that has a target anchor stays there.
    void SetLocation(CLitPropLocation* property) override;
    using CLitActorComposite::OnLocationChanged;
    void OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation* location) override;
    void OnSceneEntered() override;
    void RefreshMarked() override;
    /// A label that is placed on the screen counts with its anchors only.
    CLitBBox GetDrawablesBound() const override;
    /// @}

    /// Anchors
    /// @{
    bool AddAnchor(CLitAnchor* anchor) override;
    bool RemoveAnchor(CLitAnchor* anchor) override;
    void FollowAnchorOwner(CLitKAssyGroup& owner) override;
    /// Whether the anchor is a point that the text is about. Others hold a handle, a setting or a
    /// coordinate system, and don't tell where the text belongs.
    virtual bool IsPointAnchor(std::int32_t id) const { return !IsControlAnchor(id); }
    void AppendAnchorModifiers(CLitModifierList& list) override;
    void MoveAnchor(CLitPropAnchor* property) override;
    /// An anchor that is dropped in empty space leaves its part.
    virtual bool AllowsFreeAnchors() const { return true; }
    void SetDrawAnchor(CLitPropEnum* property) override;
    void SetPositionMiddle(CLitPropVect* property) override;
    void SetPositionCenter(CLitPropVect* property) override;
    /// @}

    /// Mouse. Each drag is one step to undo, and Escape takes it back
    /// @{
    bool IsMouseDraggable() const override { return true; }
    double PickDepth(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis* ray) override;
    void SetHoverCursor() override;
    void AppendDragModifiers(CLitModifierList& list) override;
    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override;
    void OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) override;
    void OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                   CLitPropertyMap* changes) override;
    using CLitActorComposite::OnClick;
    void OnClick(CLitViewport* viewport, const QPoint& press) override;
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override;
    /// The icon that new leaders are pulled out of.
    bool HasIcon() const;
    bool IsOverSecondIcon() const;
    /// @}

    /// Editing in place
    /// @{
    void StartEditing() override;
    bool IsEditing() const override;
    void EndEditing() override;
    /// The string that the editor's text goes into: the label's own, with the values that it quotes
    /// as placeholders, or the BOM id of the part that shows there. A label that shows another
    /// property becomes plain text along with it.
    void GetEditModifiers(CLitModifierList& list);
    void AppendTextModifiers(CLitModifierList& list) override { GetEditModifiers(list); }
    /// @}

    /// Magnetic lines
    /// @{
    CLitIMagnet* AsMagnet() override { return this; }
    void GetMagnetPoints(std::vector<CLitMagnetPoint>& points) override;
    bool CanSnap() const override;
    void MoveByMagnet(const sglMatrixf& matrix) override;
    void AddAlignmentProperties(CLitPropertyMap& map) override;
    /// @}

    /// Properties. Subclasses add theirs in GetModifiers
    /// @{
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    bool PrefersModifierLookup() const override { return true; }
    LitRef<CLitIModifier> MakeColorModifier() override;
    LitRef<CLitIModifier> MakeAlphaModifier() override;
    /// @}

    /// Output
    /// @{
    /// The numbers of the framed components.
    enum ComponentNumber : std::int32_t { LEADER = 1, END_DOT = 2, LEADER_END = 3, LABEL = 4 };
    void GetFramedComponents(std::vector<FramedComponent>& list) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    void LoadNeutral(const platform::XmlElement& element,
                     const CLitPropertyContext& context) override;
    /// For programs that show the document without laying labels out: the text as it is shown, and
    /// the label's middle, which is null for a label that can't be seen.
    virtual LitRef<CLitPropString> GetStudioValue() const;
    virtual LitRef<CLitPropVect> GetStudioPosition3D() const;
    /// @}

protected:
    /// The current one; may be null.
    CLitViewport* GetViewport() const;
    /// Moves the actor, unless it is there already: UpdateFromAnchors may run at any time.
    void PlaceAt(const CLitFrame& worldFrame);
    /// The point that the value of "Text.Position" counts from, in the actor's coordinates.
    virtual sglVec3f GetPositionOrigin() const { return {}; }
    /// The axes that an anchored text would have if what it is anchored to weren't moved by the
    /// matrix. They are the world's, unless they follow from the anchors.
    virtual CLitFrame GetUnmovedAxes(const sglMatrixf& /*place*/) const { return {}; }
    /// False when the ray, given in the actor's coordinates, surely misses what is drawn.
    virtual bool IsNearRay(const CLitViewport* viewport, const CLitAxis& ray) const;
    /// Attaches an anchor that the user has dropped to what lies there.
    virtual void AttachDroppedAnchor(CLitAnchor& anchor);
    /// The user has made the label point at other objects than before.
    virtual void OnTargetsChanged() {}
    /// From where the drag began. The origin of a 2D anchor is relative again.
    virtual void MoveDraggedAnchor(const CLitAnchor& dragged);
    /// The pixel of the current viewport at which a dragged anchor is seen.
    std::optional<QPoint> GetDraggedPixel(const CLitAnchor& anchor) const;
    /// The main point of a magnet: the middle of the label's box in the window.
    struct MagnetBox {
        sglVec2f m_center, m_halfSize;
    };
    std::optional<MagnetBox> GetMagnetBox();

    /// The label may show properties of the part that holds the target anchor.
    bool m_bLinkToAnchorPart = true;
    LitDragTransaction m_drag{*this};

private:
    struct Properties;

    void Relink();
    /// The part at which it points, or the group above it that it shows.
    CLitModifiable* FindLinkedObject() const;
    /// The part whose BOM id the label shows, and editing it changes; null for other labels.
    CLitKAssyGroup* FindPartOfEditedBomId() const;
    /// What is shown, without link and placeholders.
    QString GetPlainText() const;
    /// What was shown when the document was saved, if the part that holds the anchor has gone since
    /// and the label has got no other text or property to show; else null.
    const QString* FindSavedText(const CLitAnchor& target) const;
    /// The saved values get what the label shows of its part, which may be gone when the document
    /// is opened. A part that has been deleted is gone for good: the label keeps that as its text.
    void KeepTextOfPart(const platform::XmlElement& neutral) const;
    void OnAnchorsChanged();
    void UpdateSceneMembership();
    void UpdateControlAnchors();
    void SetHeight(std::uint32_t points);
    LitRef<CLitIModifier> MakeLinkedParentLevelModifier();
    LitRef<CLitIModifier> MakeLinkedPropertyModifier();
    LitRef<CLitIModifier> MakeOwnModifier(QStringView key);

    void BeginLabelDrag();
    void MoveLabel(CLitViewport& viewport, const QPoint& press, const QPoint& current);
    void MoveControlPoint(const CLitAnchor& dragged);

    QString m_strText;
    /// When the document was saved: the string, the linked property, and what was shown.
    /// @{
    QString m_savedString;
    QString m_savedLinkedPropertyName;
    QString m_savedText;
    /// @}
    QString m_strLinkedPropertyName;
    std::int32_t m_nLinkedParentLevel = 0;
    bool m_bAutoShow = false;
    LitObservedGroups m_observed{*this};
};
