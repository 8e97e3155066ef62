#pragma once

#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "engine/document/core/LitIRayTarget.h"
#include "engine/scene/drawn/LitDrawHack.h"
#include "engine/scene/drawn/LitPub.h"

#include <map>

/// A line along Z, centred on the origin; grey and dash-dotted at first.
class CLitDrawAxis : public CLitDrawHack {
public:
    CLitDrawAxis();

    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;

    LitValue<CLitDrawLineStyle> m_lineStyle;
    float m_fHalfLength = 0;
};

/// An axis of rotation or symmetry. It sizes itself to the actor or the scene that it is put into,
/// and is never copied.
class CLitActorAxis : public CLitPub, public CLitIRayTarget {
public:
    explicit CLitActorAxis(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitActorAxis); }
    CLitActorAxis* Clone() const override { return nullptr; }
    bool IsCopyable() const override { return false; }
    std::uint32_t GetKinds() const override { return CLitPub::GetKinds() | LIT_KIND_AXIS; }
    float GetPickBias() const override { return -11000.0f; }
    bool IsGeometryStored() const override { return false; }

    /// Null until the actor has its geode.
    CLitDrawAxis* GetDrawAxis() const;
    /// From the origin to either end.
    void SetLength(float halfLength);
    /// Fits the line to the parent; undo and redo bring back the length it had there.
    void SetParent(CLitAssyGroup* parent) override;

    /// The origin is what is measured.
    std::optional<sglVec3f> FindPointOnRay(const CLitAxis& ray, const CLitViewport& viewport,
                                           CLitIntersectResult& result) const override;

    /// The line has its own colour, and neither material nor outline.
    /// @{
    void UpdateRenderStates(const CLitMaterial&, unsigned = 0) override {}
    void BuildRepresentation(std::int32_t) override {}
    /// @}
    /// Its two halves.
    void GetRecognizedFeatures(std::vector<LitRef<CLitObject>>& list) override;
    void GetFramedComponents(std::vector<FramedComponent>& list) override;
    void GetModifiers(CLitModifierList& list, bool all) override;

private:
    struct Length {
        float m_fHalf;
        /// The document holds it: the axis fits itself no more.
        bool m_bIsStored;
    };
    /// Under the parents that it has left.
    std::map<const CLitAssyGroup*, Length> m_formerLengths;
};
