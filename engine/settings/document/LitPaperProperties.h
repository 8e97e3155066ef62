#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

/// A sheet of paper.
class CLitPaperFormatProperties : public virtual CLitPropertySet {
public:
    /// A4 on its side.
    CLitPaperFormatProperties();
    CLitPaperFormatProperties(const CLitPaperFormatProperties&) = default;
    CLitPaperFormatProperties& operator=(const CLitPaperFormatProperties&) = default;

    /// A name of CLitPaperServer.
    LIT_DECLARE_SETTING(Text, Format)
    /// Of the upright sheet, in millimetres.
    /// @{
    LIT_DECLARE_SETTING(Real, Width)
    LIT_DECLARE_SETTING(Real, Height)
    /// @}
    bool IsLandscape() const;
    void SetLandscape(bool on);

    /// The upright sheet of CLitPaperServer; an unknown id changes nothing.
    void SetFormatById(std::int32_t id);
};

/// A sheet, and the sizes of what is drawn for paper, in millimetres.
class CLitPaperProperties : public virtual CLitPaperFormatProperties {
public:
    CLitPaperProperties();

    LIT_DECLARE_SETTING(Real, PointSize)
    LIT_DECLARE_SETTING(Real, LineWidth)
    LIT_DECLARE_SETTING(Real, ArrowSize)
    /// In points.
    LIT_DECLARE_SETTING(Real, FontSize)
    /// Of coordinate systems.
    LIT_DECLARE_SETTING(Real, CSSize)
    /// Of measurements and redlines.
    LIT_DECLARE_SETTING(Real, QuotationRedLineWidth)
};
