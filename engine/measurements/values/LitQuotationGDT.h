#pragma once

#include "engine/measurements/base/LitQuotation.h"

/// A geometric tolerance: a label of symbols and strings that measures nothing.
class CLitQuotationGDT : public CLitQuotation {
public:
    using Drawable = CLitDrawText;
    using CLitQuotation::CLitQuotation;

    CLitQuotationGDT* Clone() const override { return CloneMeasurement(*this); }

protected:
    const Table& GetMeasureProperties() const override;
};
