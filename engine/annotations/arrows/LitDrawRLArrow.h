#pragma once

#include "engine/annotations/arrows/LitArrowShape.h"
#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "engine/scene/drawn/LitDrawComponent.h"

/// Which ends of an arrow have a head ("ActorArrow.Extremity").
enum LitArrowEnds : std::int32_t {
    LIT_HEAD_START = 0,
    LIT_HEAD_END = 1,
    LIT_HEAD_BOTH = 2,
    LIT_HEAD_NONE = 3
};

/// What the thickness and the head of an arrow are measured in ("ActorArrow.AspectRatio").
enum LitArrowSizing : std::int32_t {
    /// Pixels: the arrow keeps its thickness on the screen, and its head follows from that.
    LIT_SIZING_ABSOLUTE = 0,
    /// World units, with handles to change them.
    LIT_SIZING_WORLD = 1,
    /// Drawn in world units too, but without those handles.
    LIT_SIZING_SCREEN = 2
};

/// Shape and look of an arrow; each kind reads what applies to it.
struct LitArrowData {
    bool HasStartHead() const {
        return m_nExtremity == LIT_HEAD_START || m_nExtremity == LIT_HEAD_BOTH;
    }
    bool HasEndHead() const {
        return m_nExtremity == LIT_HEAD_END || m_nExtremity == LIT_HEAD_BOTH;
    }

    /// Its alpha is the opacity of the whole arrow.
    CLitColor m_fillColor{0, 255, 0, 128};
    /// Of the fill alone.
    std::uint8_t m_nBgOpacity = 255;
    /// With one head, the arrow fades towards its other end.
    bool m_bGradient = false;
    /// The outline is its border stroke.
    LitValue<CLitDrawLineStyle> m_style;
    /// LitArrowEnds.
    std::int32_t m_nExtremity = LIT_HEAD_START;
    /// LitArrowSizing.
    std::int32_t m_nAspectRatio = LIT_SIZING_ABSOLUTE;

    /// The length of a straight arrow or of a corner's X leg; the radius of a circular one.
    float m_fLength = 0;
    /// Of a corner's Y leg.
    float m_fLength2 = 0;
    double m_dThickness = 40;
    /// A head is drawn at least half as long and as wide to either side as the band is thick.
    float m_fHeadLength = 80;
    /// At the barbs.
    float m_fHeadHalfWidth = 40;
    /// How far the barbs reach back behind the head's base, in head lengths.
    float m_fHeadBack = 0;
    /// The head always follows the thickness.
    bool m_bOldVersion = false;
    /// The head follows the first thickness that isn't 0.
    bool m_bAutoSize = true;

    /// Circular arrows
    /// @{
    /// The sweep, in degrees.
    float m_fAngle = 300;
    /// Straight pieces of the arc; at least 1.
    std::uint32_t m_nStep = 30;
    /// The band lies in the arc's plane; else it stands across it.
    bool m_bFlat = true;
    bool m_bShowAxisVertices = false;
    /// @}
};

/// Base of the drawables of the redline arrows: unlit, blended and drawn over the scene. The kinds
/// say what shape the values have; this class draws it and hands it to vector output.
class CLitDrawRLArrow : public CLitDrawComponent, public LitArrowData {
public:
    /// The sizes that are drawn, in the drawable's coordinates.
    struct Sizes {
        float m_fWidth;
        float m_fHeadLength, m_fHeadHalfWidth;
        /// The length that `m_fHeadBack` stands for.
        float m_fBack;
    };

    CLitDrawRLArrow();

    CLitDrawRLArrow* Clone() const override = 0;
    void CopyFrom(const CLitModifiable& source) override;
    void GetModifiers(CLitModifierList&, bool) override {}

    /// The head follows as `m_bOldVersion` and `m_bAutoSize` say.
    void SetThickness(float thickness);
    /// Scales thickness and head. False, and nothing changes, unless the factor is above 0.
    bool ScaleSizes(float factor);
    /// Gives an arrow of the old style a head of its own, which looks the same.
    void LeaveOldStyle();
    /// `pixel` is the length of a pixel of an ordinary screen; with 0 the stored sizes count in
    /// every mode.
    Sizes GetSizes(float pixel) const;
    /// That length at the last drawing.
    float GetScreenScale() const { return m_fScreenScale; }
    /// For a viewer whose frame in the drawable's coordinates is `eye`.
    virtual LitArrowShape BuildShape(const Sizes& sizes, const CLitFrame& eye) const = 0;
    /// The closed outline, seen along the Z axis.
    std::vector<sglVec3f> BuildOutline(float pixel) const;

    void drawImpl(const sglTexCoordList& texCoords) override;
    void Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) override;
    /// In the drawable's coordinates.
    sglRef<sglGeoSet> CreateGeoSet(CLitViewport* viewport, const CLitFrame& frame,
                                   bool option) override;

protected:
    template <class Kind>
    Kind* CloneAs() const {
        auto* const copy = new Kind;
        copy->CopyFrom(*this);
        return copy;
    }

    /// The room that the sizes take in the model: none when they are measured in pixels.
    Sizes GetModelSizes() const;
    /// The part of the thickness that an arrow sized in pixels shows.
    virtual float GetAbsoluteShare() const { return 0.5f; }
    /// Lines that help the user, over the arrow; the state of lines is restored afterwards.
    virtual void DrawGuides(std::uint8_t /*alpha*/) const {}
    /// The arrow's colour in the highlight pass, before it is made a little fainter.
    virtual CLitColor GetHighlightColor(const CLitColor& highlight) const;
    /// A head on a rung, pointing in a direction; `reach` is from the rung to the tip.
    static LitArrowShape::Head MakeHead(const LitArrowShape::Rung& rung, const sglVec3f& left,
                                        const sglVec3f& direction, float reach, const Sizes& sizes);

private:
    LitArrowShape BuildShapeFor(const CLitFrame& frame, const CLitViewport* viewport) const;

    float m_fScreenScale = 0;
};
