#pragma once

#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/paper/widgets/LitDraw2dWidgetPaperSpace.h"

/// A panel that is laid out in millimetres of the sheet, and may cast a shadow. Its drawable is a
/// CLitDraw2dWidgetPaperSpace.
class CLit2dWidgetPanelPaperSpace : public CLit2dWidgetPanel {
public:
    explicit CLit2dWidgetPanelPaperSpace(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLit2dWidgetPanelPaperSpace); }
    CLit2dWidgetPanelPaperSpace* Clone() const override {
        return CloneAs<CLit2dWidgetPanelPaperSpace>();
    }
    void CopyFrom(const CLitModifiable& source) override;

    /// May be null.
    CLitDraw2dWidgetPaperSpace* GetPaperDrawable() const;
    LitWidgetUnits GetUnits() const override;

    /// Sets the four values of the shadow as changes of their properties. Nothing happens for
    /// CLitShadowProperties::USER.
    void ApplyShadowPreset(std::uint32_t key);

    /// The property that holds the widget's image file; 0 for none.
    virtual std::int32_t GetImagePathPropertyId() const { return 0; }
    /// The name, without a folder, of the file that this property holds at rest.
    QString GetImageFilePath() const;
    /// The present file is also the one at rest and at all times of the animation.
    void KeepImagePath();

    /// Without the rectangle and the colour, which subclasses list as they need them.
    void GetModifiers(CLitModifierList& list, bool all) override;
    void ApplyNeutralValue(CLitIModifier* modifier) override;

protected:
    /// "Widget.ShadowEnable" and its details.
    void AppendShadowModifiers(CLitModifierList& list, bool all);

    /// The geometry is in pixels after all.
    bool m_bUnconverted = false;
};
