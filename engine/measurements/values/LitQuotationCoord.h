#pragma once

#include "engine/measurements/base/LitQuotation.h"

class CLitUnit;

/// A label with the coordinates of anchor 0 in the document's current coordinate system.
class CLitQuotationCoord : public CLitQuotation {
public:
    using Drawable = CLitDrawText;
    using CLitQuotation::CLitQuotation;

    /// Through this anchor the label hears when its coordinate system moves.
    static constexpr std::int32_t SYSTEM_ANCHOR = 1003;

    std::size_t GetObjectSize() const override { return sizeof(CLitQuotationCoord); }
    CLitQuotationCoord* Clone() const override { return CloneMeasurement(*this); }
    void CopyFrom(const CLitModifiable& source) override;

    /// "x = 1.00", "y = 2.00" and "z = 3.00".
    static QString FormatCoordinates(const CLitUnit& unit, const sglVec3f& point, bool singleLine);
    /// On, each coordinate has a line of its own.
    void SetCoordFormat(bool column);
    /// Where the label was attached when m_radii was noted, in its part's coordinates: people pull
    /// it to other points.
    sglVec3f m_vCorner;

    LitRef<CLitIModifier> MakeExtremityEndModifier() override;
    bool IsPointAnchor(std::int32_t id) const override { return id == LIT_ANCHOR_TARGET; }

protected:
    const Table& GetMeasureProperties() const override;
    void KeepStoredMeasure() override;
    std::optional<QString> FormatValue(const CLitUnitManager& units) const override;

private:
    /// The known place of the label's system, when that has gone from its product.
    const CLitFrame* FindLostSystem() const;

    bool m_bCoordFormat = true;
    /// Last, in that place. As long as the label says so, it follows its point.
    QString m_strMeasured;
};
