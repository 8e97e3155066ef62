#pragma once

#include "engine/scene/actor/LitActor.h"

#include <optional>

struct FramedComponent;

/// A geode for the drawable of an annotation, with the record that documents need to store its
/// actor.
sglRef<sglGeode> MakeAnnotationGeode(sglDrawable* drawable);

/// Base of what is published over the product instead of being part of it: texts, measurements,
/// curves, marks, cameras, widgets. White, and drawn in the order in which it stands.
class CLitPub : public CLitActor {
public:
    explicit CLitPub(CLitVornic* core);
    CLitPub(const CLitPub& other);

    std::size_t GetObjectSize() const override { return sizeof(CLitPub); }
    CLitPub* Clone() const override { return new CLitPub(*this); }
    std::uint32_t GetKinds() const override { return LIT_KIND_PUBLICATION; }
    void CopyFrom(const CLitModifiable& source) override;

    /// A geode, drawables and anchors of its own, copied from the source's.
    virtual void BuildGeode(const CLitActor& source);
    /// Appends the drawable components with their places, for vector output.
    virtual void GetFramedComponents(std::vector<FramedComponent>&) {}
    /// Drawn over everything: a drawable ignores the depth.
    virtual bool IsStayOnTop() const;
    /// Vector output hides its lines behind geometry when one of these holds.
    /// @{
    virtual bool IsDepthTested() const { return false; }
    virtual bool HasDepthTestedLines() const { return false; }
    /// @}

    /// Measured in parts of the view, or of the paper.
    bool IsPublished() const override { return m_bRelative; }

    /// Texts, curves and redlines stand in the world, but documents keep their free anchors, or the
    /// location of a polyline curve, in the coordinates of the group above. Carries the values that
    /// were just read into the world of their document, which may itself be read into a group;
    /// saving carries them back.
    void ApplyParentTransforms(const CLitAssyGroup* document);
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    bool MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const override;

    /// Its anchors are points of its own shape: the location places it, not they.
    virtual bool IsPlacedByLocation() const { return false; }

    /// The tool tip shows a text of its own, not a linked property.
    bool HasOwnToolTip() const { return GetLinkedToolTipPropertyName() == u"Label String"; }

protected:
    /// The actor's element, for subclasses to add to; null when the actor isn't loaded or the
    /// context leaves it out.
    platform::XmlElement WriteAnnotationElement(const platform::XmlElement& parent,
                                                CLitSaveContext* context);

    bool m_bRelative = true;

private:
    /// Where the groups above stand at rest, up to that of the document (null: all); empty when
    /// that makes no difference to this actor.
    std::optional<CLitFrame> GetParentTransform(const CLitAssyGroup* document = nullptr) const;
    /// Moves the neutral values and keys that ApplyParentTransforms is about, and returns their
    /// ids.
    std::vector<std::int32_t> MoveStoredPlaces(const sglMatrixf& matrix);
};
