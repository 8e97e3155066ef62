#include "engine/measurements/values/LitQuotationCoord.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/base/LitQuotationRows.h"
#include "Fennix/values/LitUnitManager.h"

namespace {

const LitMeasurementRegistrar<CLitQuotationCoord> s_coordRegistrar{"CLitQuotationCoord"};

} // namespace

void CLitQuotationCoord::CopyFrom(const CLitModifiable& source) {
    if (const auto* const other = dynamic_cast<const CLitQuotationCoord*>(&source)) {
        m_bCoordFormat = other->m_bCoordFormat;
        m_vCorner = other->m_vCorner;
    }
    CLitQuotation::CopyFrom(source);
}

QString CLitQuotationCoord::FormatCoordinates(const CLitUnit& unit, const sglVec3f& point,
                                              const CLitFrame& system, bool singleLine) {
    const sglVec3f local = system.PointToLocal(point);
    return QStringLiteral("x = %1%4y = %2%4z = %3")
        .arg(unit.FormatValue(local.x, false), unit.FormatValue(local.y, false),
             unit.FormatValue(local.z, false), QChar(singleLine ? u' ' : u'\n'));
}

void CLitQuotationCoord::SetCoordFormat(bool column) {
    m_bCoordFormat = column;
    UpdateFromAnchors();
}

std::optional<QString> CLitQuotationCoord::FormatValue(const CLitUnitManager& units) const {
    const CLitSceneManager* const scene = m_pVornic->GetSceneManager();
    return FormatCoordinates(units.GetLengthUnit(), GetWorldFrame().GetOrigin(),
                             scene ? scene->GetCurrentCSFrame() : CLitFrame(), !m_bCoordFormat);
}

LitRef<CLitIModifier> CLitQuotationCoord::MakeExtremityEndModifier() {
    return LitQuotationRows::MakeArrowModifier(*this, u"ActorCurve.Extremity.Leader", false);
}

const CLitQuotation::Table& CLitQuotationCoord::GetMeasureProperties() const {
    static const auto s_table = [] {
        constexpr std::int32_t COLUMN_FORMAT = 11754;
        Table table;
        LitQuotationRows::AddAttachLine(table);
        const std::size_t arrow = table.GetSize();
        LitQuotationRows::AddArrow(table);
        table.Since(arrow).When(
            [](CLitQuotation& label) { return label.GetDrawText()->HasLeaderShape(); });
        table
            .AddField(
                MakePropertyPrototype<CLitProp<bool>>(u"QuotationCoord.CoordFormat",
                                                      {COLUMN_FORMAT}),
                [](CLitQuotation& owner) { return dynamic_cast<CLitQuotationCoord*>(&owner); },
                &CLitQuotationCoord::m_bCoordFormat)
            .Then(&CLitQuotation::UpdateFromAnchors);
        table.AddField(
            MakePropertyPrototype<CLitPropVect>(u"Quotation.Corner",
                                                {.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE}),
            [](CLitQuotation& owner) { return dynamic_cast<CLitQuotationCoord*>(&owner); },
            &CLitQuotationCoord::m_vCorner);
        LitQuotationRows::AddRadii(table);
        return table;
    }();
    return s_table;
}
