#pragma once

#include "engine/scene/drawn/LitDrawComponent.h"

#include <array>

class CLitLine;

/// How a coordinate system is shown.
struct LitCSLook {
    /// Of the label; empty for none.
    QString m_displayedName;
    float m_fFactorSize = 1.0f;
    bool m_bDisplayAxisName = true;
    /// The frame is the identity.
    bool m_bWorld = true;
};

/// Three coloured axes with their quarter planes and a label, at a constant size on the screen.
class CLitDrawCS : public CLitDrawComponent, public LitCSLook {
public:
    using AxisLines = std::array<LitRef<CLitLine>, 3>;

    CLitDrawCS();
    ~CLitDrawCS() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawCS); }
    CLitDrawCS* Clone() const override;
    void GetModifiers(CLitModifierList&, bool) override {}
    /// The unit box, whatever the size on the screen.
    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;

    void SetStayOnTop(bool on) override;
    /// Each draw gives them the length of the axes with their cones.
    void SetAxisLines(const AxisLines& lines);
    /// The name, and below it "[World]", "[Current]" or both; empty when there is no label.
    QString GetLabel() const;

    /// The document's active coordinate system.
    bool m_bCurrent = false;

private:
    void DrawAxes(float length, bool colored) const;
    void DrawTexts(const CLitViewport& viewport, float length, const CLitFrame& viewer) const;

    AxisLines m_axisLines;
};
