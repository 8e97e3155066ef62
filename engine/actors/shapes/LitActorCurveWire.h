#pragma once

#include "engine/annotations/curves/LitActorCurve.h"

template <class Owner>
class LitPropertyTable;

/// A curve of the model: line strips from the geometry file, shown with a width and a stipple.
class CLitActorCurveWire : public CLitActorCurve {
public:
    explicit CLitActorCurveWire(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitActorCurveWire); }
    CLitActorCurveWire* Clone() const override;
    std::uint32_t GetKinds() const override { return CLitActorCurve::GetKinds() | LIT_KIND_WIRE; }
    void CopyFrom(const CLitModifiable& source) override;

    void SetGeode(sglNode* node) override;
    /// A wire has no outline.
    void BuildRepresentation(std::int32_t) override {}
    /// The arcs and lines that its strips stand for.
    /// @{
    void RecognizeFeatures() override;
    void GetRecognizedFeatures(std::vector<LitRef<CLitObject>>& list) override;
    /// @}

    /// Of the first drawable, in the world; -1 when that is no set of line strips.
    float GetCurveLength() const override;
    /// The end of the segment in which half the length is reached, in the actor's coordinates.
    bool GetCurveMidPoint(sglVec3f& point) const override;

    void GetModifiers(CLitModifierList& list, bool all) override;

private:
    static const LitPropertyTable<CLitActorCurveWire>& GetProperties();

    void StyleLines();

    /// In pixels.
    float m_fWidth = 1;
    /// A GL stipple.
    std::uint16_t m_nPattern = 0xFFFF;
    std::int32_t m_nPatternRatio = 1;
    std::vector<LitRef<CLitObject>> m_features;
};

/// A wire that stands for the trace of a cutting plane.
class CLitCuttingLine : public CLitActorCurveWire {
public:
    explicit CLitCuttingLine(CLitVornic* core) : CLitActorCurveWire(core) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitCuttingLine); }
    CLitCuttingLine* Clone() const override;
    std::uint32_t GetKinds() const override {
        return CLitActorCurveWire::GetKinds() | LIT_KIND_CUTTING_LINE;
    }
};
