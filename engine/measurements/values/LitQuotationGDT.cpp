/*
 * Gives tolerance labels their rows of properties, those for symbols alone, in one table that is
 * built on first use and shared.
 */
#include "engine/measurements/values/LitQuotationGDT.h"

#include "engine/measurements/base/LitQuotationRows.h"

namespace {

const LitMeasurementRegistrar<CLitQuotationGDT> s_gdtRegistrar{"CLitQuotationGDT"};

} // namespace

const CLitQuotation::Table& CLitQuotationGDT::GetMeasureProperties() const {
    static const auto s_table = [] {
        Table table;
        LitQuotationRows::AddSymbols(table);
        return table;
    }();
    return s_table;
}
