#include "engine/scene/group/LitProductUnit.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"

#include <cmath>
#include <utility>

/// Of two factors between units, which are rounded.
static constexpr double SAME = 1e-9;

static std::int32_t GetLengthUnitId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Assy.LengthUnit");
    return s_nId;
}

static double GetDocumentUnit(const CLitAssyNode& top) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&top);
    const CLitVornic* const core = group ? group->GetVornic() : nullptr;
    return core ? core->GetUnitManager()->GetLengthUnit().GetFactorToSI() : 1;
}

/// What a group above remembers, or null, and the uppermost node.
static std::pair<const CLitPropNumerical<double>*, const CLitAssyNode*>
FindLengthUnit(const CLitAssyNode& parent) {
    const CLitAssyNode* top = &parent;
    for (const CLitAssyNode* node = top; node; node = node->GetParent()) {
        const auto* const unit = dynamic_cast<const CLitPropNumerical<double>*>(
            node->GetNeutralProperty(GetLengthUnitId()));
        if (unit && unit->GetValue() > 0) return {unit, node};
        top = node;
    }
    return {nullptr, top};
}

double LitGetLengthUnit(const CLitAssyNode& parent) {
    const auto [unit, node] = FindLengthUnit(parent);
    return unit ? unit->GetValue() : GetDocumentUnit(*node);
}

double LitGetUnitScale(const CLitAssyNode& parent) {
    const auto [unit, node] = FindLengthUnit(parent);
    const double document = unit ? GetDocumentUnit(*node) : 0;
    return document > 0 ? unit->GetValue() / document : 1;
}

void LitSetLengthUnit(CLitKAssyGroup& group, double metres) {
    const double scale =
        metres / (group.GetParent() ? LitGetLengthUnit(*group.GetParent()) : metres);
    if (!std::isfinite(scale) || std::abs(scale - 1) < SAME) return;
    sglMatrixf matrix;
    matrix[0] = matrix[5] = matrix[10] = float(scale);
    CLitFrame frame;
    frame.SetMatrix(matrix);
    CLitLocation location;
    location.SetFrame(frame, false);
    const auto place = LitMake<CLitPropLocation>(u"Actor.Location");
    place->SetValue(location);
    group.SetNeutralValue(place.get());
    group.ResetToNeutral(place->GetID());
    const auto unit = LitMake<CLitPropNumerical<double>>(GetLengthUnitId());
    unit->SetValue(metres);
    group.SetNeutralValue(unit.get());
}

static std::int32_t GetFrameScaleId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Assy.FrameScale");
    return s_nId;
}

static double GetOwnFrameScale(const CLitAssyNode& node) {
    const auto* const own =
        dynamic_cast<const CLitPropNumerical<double>*>(node.GetNeutralProperty(GetFrameScaleId()));
    return own && own->GetValue() > 0 ? own->GetValue() : 1;
}

double LitGetFrameScale(const CLitAssyNode& group) {
    double scale = 1;
    for (const CLitAssyNode* node = &group; node; node = node->GetParent())
        scale *= GetOwnFrameScale(*node);
    return scale;
}

static void KeepFrameScale(CLitKAssyGroup& group, double scale) {
    const auto value = LitMake<CLitPropNumerical<double>>(GetFrameScaleId());
    value->SetValue(scale);
    group.SetNeutralValue(value.get());
}

void LitSetFrameScale(CLitKAssyGroup& group, double scale) {
    if (std::isfinite(scale) && std::abs(scale - 1) >= SAME) KeepFrameScale(group, scale);
}

void LitScaleLinkedAnimations(const CLitAssyGroup& top, double factor) {
    for (CLitAssyNode& child : top.GetChildren()) {
        CLitKAssyGroup* const group = child.AsKGroup();
        if (!group) continue;
        // Those below are measured by it.
        if (group->GetInstanceOfPath().isEmpty())
            LitScaleLinkedAnimations(*group, factor);
        else
            KeepFrameScale(*group, GetOwnFrameScale(*group) * factor);
    }
}

LitQuantityConversion::LitQuantityConversion(const CLitUnitManagerPropSet& from,
                                             const CLitUnitManagerPropSet& to)
    : m_dLength(from.GetLengthUnit().GetFactorToSI() / to.GetLengthUnit().GetFactorToSI()),
      m_dArea(from.GetAreaUnit().GetFactorToSI() / to.GetAreaUnit().GetFactorToSI()),
      m_dVolume(from.GetVolumeUnit().GetFactorToSI() / to.GetVolumeUnit().GetFactorToSI()) {}

void LitQuantityConversion::Convert(CLitProperty& value, double scale) const {
    if (m_dLength == 1 && m_dArea == 1 && m_dVolume == 1 && scale == 1) return;
    const auto convert = [&]<class Number>(CLitPropNumerical<Number>* number) {
        if (!number) return;
        const std::int32_t type = number->GetUnitType();
        const double factor = type == CLitUnit::LIT_UNIT_LENGTH ? m_dLength * scale
                              : type == CLitUnit::LIT_UNIT_AREA ? m_dArea * scale * scale
                              : type == CLitUnit::LIT_UNIT_VOLUME
                                  ? m_dVolume * scale * scale * scale
                                  : 1;
        // A negative area or volume says that nobody knows it.
        const bool isKnown = type == CLitUnit::LIT_UNIT_LENGTH || number->GetValue() > 0;
        if (isKnown && std::abs(factor - 1) > SAME)
            number->SetValue(Number(double(number->GetValue()) * factor));
    };
    convert(dynamic_cast<CLitPropNumerical<float>*>(&value));
    convert(dynamic_cast<CLitPropNumerical<double>*>(&value));
}
