/*
 * Shows the target point of a label as x, y and z in the coordinate system that is active in the
 * scene. When that system gives no answer, the last known frame of a system that has left the
 * product steps in, and after it the origin of the label's own world frame. FormatValue makes this
 * choice and FormatCoordinates writes the numbers. KeepStoredMeasure uses the same path to keep a
 * stored text in step with its point after the system has gone. The property table offers the
 * layout flag, which composes the text anew when changed, and the noted corner.
 */
#include "engine/measurements/values/LitQuotationCoord.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/base/LitQuotationRows.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "Fennix/values/LitUnitManager.h"

namespace {

const LitMeasurementRegistrar<CLitQuotationCoord> s_coordRegistrar{"CLitQuotationCoord"};

} // namespace

void CLitQuotationCoord::CopyFrom(const CLitModifiable& source) {
    // A source of another class leaves both fields as they are and hands over just what the base
    // takes.
    if (const auto* const other = dynamic_cast<const CLitQuotationCoord*>(&source)) {
        m_bCoordFormat = other->m_bCoordFormat;
        m_vCorner = other->m_vCorner;
    }
    CLitQuotation::CopyFrom(source);
}

QString CLitQuotationCoord::FormatCoordinates(const CLitUnit& unit, const sglVec3f& point,
                                              bool singleLine) {
    // %4 stands twice for the separator. All four arguments go into one arg call, which replaces
    // them in a single pass, so a percent sign in a formatted number can't be taken for a
    // placeholder.
    return QStringLiteral("x = %1%4y = %2%4z = %3")
        .arg(unit.FormatValue(point.x, false), unit.FormatValue(point.y, false),
             unit.FormatValue(point.z, false), QChar(singleLine ? u' ' : u'\n'));
}

void CLitQuotationCoord::SetCoordFormat(bool column) {
    m_bCoordFormat = column;
    UpdateFromAnchors();
}

std::optional<QString> CLitQuotationCoord::FormatValue(const CLitUnitManager& units) const {
    const CLitSceneManager* const scene = m_pVornic->GetSceneManager();
    // Null without a scene or when the active object is no group; then the lost system is tried.
    const auto* const system =
        scene ? dynamic_cast<const CLitKAssyGroup*>(scene->GetActiveCSObject()) : nullptr;
    const CLitAnchor* const anchor = FindAnchor(LIT_ANCHOR_TARGET);
    const CLitFrame* const lost = FindLostSystem();
    // Stays the result when neither system can be used or the target anchor is missing.
    sglVec3f point = GetWorldFrame().GetOrigin();
    // Far from the world's origin, its coordinates are coarser than what is measured.
    if (system && anchor)
        point = scene->GetCurrentCSFrame().VectorToLocal(
            sglVec3f(FindWorldPoint(*anchor) - FindWorldPoint(*system)));
    else if (lost && anchor)
        point = lost->CopyWithoutScale().VectorToLocal(
            sglVec3f(FindWorldPoint(*anchor) - sglVec3d(lost->GetOrigin())));
    return FormatCoordinates(units.GetLengthUnit(), point, !m_bCoordFormat);
}

// Runs after the base has done its part, and acts only when the target still has its owner while
// the system's owner is gone. With a live system the label keeps what the base left.
void CLitQuotationCoord::KeepStoredMeasure() {
    CLitQuotation::KeepStoredMeasure();
    const CLitAnchor* const anchor = FindAnchor(LIT_ANCHOR_TARGET);
    const CLitUnitManager* const units = m_pVornic ? m_pVornic->GetUnitManager() : nullptr;
    if (!units || !anchor || LacksOwner(*anchor) || !FindLostSystem()) return;
    // The document may have counted from another system since the label was made.
    const QString measured = *FormatValue(*units);
    // The exchange notes the new measurement in any case and hands back the former one. The text
    // is replaced only if it equals that former one: a label that says "x = 1" while "x = 2" was
    // noted keeps its words.
    if (GetValueText() == std::exchange(m_strMeasured, measured)) SetValueText(measured);
}

const CLitFrame* CLitQuotationCoord::FindLostSystem() const {
    // Gives null both for a label without a system anchor and for one whose system is still there.
    const CLitAnchor* const system = FindAnchor(SYSTEM_ANCHOR);
    return system && LacksOwner(*system) ? system->FindOwnerFrame() : nullptr;
}

LitRef<CLitIModifier> CLitQuotationCoord::MakeExtremityEndModifier() {
    return LitQuotationRows::MakeArrowModifier(*this, u"ActorCurve.Extremity.Leader", false);
}

const CLitQuotation::Table& CLitQuotationCoord::GetMeasureProperties() const {
    // Built on the first call and shared by all labels of this class, so the rows get their label
    // as an argument and must not capture one.
    static const auto s_table = [] {
        constexpr std::int32_t COLUMN_FORMAT = 11754;
        Table table;
        LitQuotationRows::AddAttachLine(table);
        // Taken before the arrow rows are added, so that the condition covers those and not the
        // attach line.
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
