#pragma once

#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/text/LitText.h"
#include "engine/scene/group/LitRealLength.h"
#include "Fennix/values/LitUnit.h"

class CLitUnitManager;
template <class Owner>
class LitPropertyTable;

/// The symbols of a measurement's label that have a meaning to the program.
enum LitSymbolCode : std::int32_t {
    LIT_SYMBOL_NONE = 0,
    LIT_SYMBOL_DIAMETER = 20,
    /// A number behind one of these three signs is a tolerance.
    LIT_SYMBOL_PLUS_MINUS = 21,
    LIT_SYMBOL_PLUS = 22,
    LIT_SYMBOL_MINUS = 23,
    LIT_SYMBOL_TO_BE_DEFINED = 25
};

inline constexpr std::uint32_t LIT_KINDS_MEASUREMENT =
    LIT_KIND_PUBLICATION | LIT_KIND_ANNOTATION | LIT_KIND_MEASUREMENT;

/// What an anchor was put on, in CLitQuotation::m_radii.
/// @{
/// Beside a round edge or on a round face, as far as a mesh may be off.
/// @{
inline constexpr float LIT_WITHIN_EDGE = -1;
inline constexpr float LIT_ON_ROUND_FACE = -3;
/// @}
inline constexpr float LIT_AT_CORNER = -2;
/// On the box around a part or several. The first anchor has it if these are only some of their
/// group or document; the second one unless a former version took the box of their meshes.
inline constexpr float LIT_ON_BOX = -4;
/// Between the ends of an edge, as the corners of a cut are.
inline constexpr float LIT_ON_EDGE = -5;
/// A flat one.
inline constexpr float LIT_ON_FACE = -6;
/// @}

/// What an anchor's frame stands for: that keeps its direction on a part that is stretched.
enum class LitAnchored {
    /// Along x.
    LINE,
    /// Along z.
    AXIS,
    /// Its normal is z, on whatever side.
    PLANE,
    /// In the plane of x and y, from x towards y.
    ARC
};

/// Base of the measurements: a text that nobody types. Its label is composed of a value, which each
/// kind takes from its anchors or its drawable, and the author's symbols and strings around it.
///
/// A measurement is made of its two classes (CreateMeasurement), given its anchors and its sizes,
/// and then updated: UpdateFromAnchors places it and works out the value. Anchors need no owner.
class CLitQuotation : public CLitText, public LitScaledLengths {
public:
    using Table = LitPropertyTable<CLitQuotation>;

    explicit CLitQuotation(CLitVornic* core);

    CLitQuotation* Clone() const override = 0;
    void CopyFrom(const CLitModifiable& source) override;
    std::uint32_t GetKinds() const override { return LIT_KINDS_MEASUREMENT; }
    bool IsTextActor() const override { return false; }

    /// Null without a drawable of that class.
    template <class Drawable>
    Drawable* GetDrawableAs() const {
        return dynamic_cast<Drawable*>(GetDrawText());
    }

    /// The label. Without a drawable these keep nothing
    /// @{
    /// With the name of its unit.
    const QString& GetValueText() const { return m_strValue; }
    void SetValueText(const QString& text);
    void SetSymbol(LitSymbolPlace place, std::int32_t code);
    /// A number that follows a sign of tolerance gets the name of the value's unit.
    void SetSymbolString(LitSymbolPlace place, const QString& string);
    void SetPreSymbol(std::int32_t code) { SetSymbol(LIT_SYMBOL_PRE, code); }
    void SetPreString(const QString& string) { SetSymbolString(LIT_SYMBOL_PRE, string); }
    void SetDisplayValue(bool on);
    void SetFont(const CLitLogFont& font) override;
    /// Composes the label anew.
    void UpdateText();
    void RefreshMarked() override;
    /// Ignored: the label is composed.
    void SetString(const QString&) override {}
    void SetLinkedParentLevel(std::int32_t) override {}
    /// @}

    /// The LitLineEndShape of the arrowheads: those of the dimension line, or of the leader of a
    /// kind without one.
    /// @{
    std::int32_t GetLeaderExtremity() const;
    virtual void SetLeaderExtremity(std::int32_t shape);
    /// @}

    /// Places the actor, hands the geometry to the drawable and shows the value.
    void UpdateFromAnchors() final;
    void OnSceneEntered() override;
    /// Some kinds measure what lies beside the label.
    void OnLabelMoved() override;
    /// The same after the drawable's geometry has been changed; the bounds follow.
    void OnGeometryChanged();
    /// Where the y axis of a dimension points in the world while it is upright: rounding would
    /// choose another one whenever the parts move. The document keeps it; empty until it does.
    std::optional<sglVec3f> FindSide() const;
    /// That of the measured edge.
    float GetLengthScale() const override;
    /// Frees the label from the paper and from automatic layouts, and moves it to the middle of its
    /// dimension line, when it has one.
    void SetCenterValue();

    /// Sets the size of the measured edge, which is a field of the drawable. A number that somebody
    /// types is no longer compared with the part.
    void SetEdgeSize(float& field, float size);

    /// Of the circles in whose centres anchors 0 to 2 were put, in the coordinates of their parts;
    /// 0 for points of which nobody knows.
    sglVec3f m_radii;
    /// Of the measured parts when the user was told that the reading belongs to former ones: a
    /// length that is another once they have changed. 0 while it fits them.
    double m_dShape = 0;

    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    /// "ActorCurve.Extremity.Leader", the arrowheads of dimension lines.
    LitRef<CLitIModifier> MakeExtremityEndModifier() override;
    void GetFramedComponents(std::vector<FramedComponent>& list) override;

protected:
    /// What the kind lists behind the properties of a text, built with LitQuotationRows.
    virtual const Table& GetMeasureProperties() const = 0;
    /// Shows what was saved; nothing can be measured any more where a part has gone.
    virtual void KeepStoredMeasure();
    /// The part of UpdateFromAnchors that depends on the kind; there is a drawable. With an anchor
    /// missing it changes nothing.
    virtual void FollowAnchors() { CLitText::UpdateFromAnchors(); }
    /// Empty leaves the value as it is. A CLitDrawQuotation knows its own.
    virtual std::optional<QString> FormatValue(const CLitUnitManager& units) const;
    virtual CLitUnit::Type GetValueUnit() const;
    bool IsNearRay(const CLitViewport* viewport, const CLitAxis& ray) const override;
    CLitFrame GetUnmovedAxes(const sglMatrixf& place) const override;
    /// The frame, with that y axis when x is upright.
    CLitFrame KeepSide(const CLitFrame& frame) const;

    /// What the frame of anchor 0 stands for.
    virtual LitAnchored GetAnchorKind() const { return LitAnchored::AXIS; }
    /// The anchor's frame in the world, orthonormal. Empty when the anchor is missing.
    std::optional<CLitFrame> FindAnchorFrame(std::int32_t id,
                                             LitAnchored what = LitAnchored::AXIS) const;
    /// The same frames with their origins relative to `near`, a point beside the parts. What is
    /// measured between anchors is measured so: hundreds of metres from the world's origin, its
    /// coordinates are coarser than the digits that are shown.
    std::optional<CLitFrame> FindAnchorFrameFrom(const sglVec3f& near, std::int32_t id,
                                                 LitAnchored what = LitAnchored::AXIS) const;
    /// That point: anchor 0.
    sglVec3f FindPointNearAnchors() const;
    /// For a kind whose size is given: places the actor on anchor 0, which was as long as a unit
    /// when the size was taken, and scales the drawable like the anchor's part.
    void FollowMeasuredEdge();
    /// A change that one property brings about in another: documents keep it, too.
    template <class Property>
    void ChangeValue(QStringView key, const typename Property::ValueType& value) {
        const auto property = LitMake<Property>(key);
        property->SetValue(value);
        ChangeProperty(property, false);
    }

private:
    void UpdateValue();
    /// As documents keep it behind the present symbol; there is a label.
    QString MakeSymbolString(LitSymbolPlace place, const QString& string) const;
    QString ComposeLabel(const QString& value) const;
    /// The text without what was typed around the value.
    QString FindStoredValue(const QString& text) const;

    QString m_strValue;
    /// What the known place of a part that has gone gives, as long as the value says the same.
    std::optional<QString> m_knownMeasure;
    /// Since then it has been measured with all its parts.
    bool m_bWasMeasured = false;
};

/// The body of a measurement's Clone.
template <class Measurement>
Measurement* CloneMeasurement(const Measurement& source) {
    auto* const copy = new Measurement(source.GetVornic());
    copy->CopyFrom(source);
    return copy;
}

/// The origin of an anchor or a group in the world, as exactly as the places of the groups above
/// tell it.
/// @{
sglVec3d FindWorldPoint(const CLitAnchor& anchor);
sglVec3d FindWorldPoint(const CLitKAssyGroup& group);
/// @}

/// Gives an actor the geode that holds its drawable.
void GiveDrawable(CLitActor& actor, CLitDrawComponent& drawable);

/// A measurement with a new drawable of its kind. It has no place in the document yet.
template <class Measurement>
LitRef<Measurement> CreateMeasurement(CLitVornic* core) {
    const auto measurement = LitMake<Measurement>(core);
    GiveDrawable(*measurement, *LitMake<typename Measurement::Drawable>());
    return measurement;
}

/// The label for a value in that unit: its symbols leave room, and a blank parts the first string
/// from the value. Tells the drawable where the value stands.
QString ComposeMeasureLabel(CLitDrawText& label, const QString& value, const CLitUnit& unit);
