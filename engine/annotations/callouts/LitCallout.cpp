/*
 * Registers both callout classes with the drawables they use. Each Clone constructs its own class
 * on the same core and then copies the state over.
 */
#include "engine/annotations/callouts/LitCallout.h"

#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/annotations/text/LitTextFactory.h"

namespace {

const LitTextRegistrar<CLitCallout, CLitDrawText> s_calloutRegistrar{"CLitCallout"};
const LitTextRegistrar<CLitCalloutMP, CLitDrawTextToCofG> s_calloutMPRegistrar{"CLitCalloutMP"};

} // namespace

CLitCallout* CLitCallout::Clone() const {
    auto* const copy = new CLitCallout(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

void CLitCallout::SetGeode(sglNode* node) {
    CLitText::SetGeode(node);
    // The flag belongs to the drawable, so it is set again with each node.
    if (CLitDrawText* const label = GetDrawText()) label->m_bCallout = true;
}

// Half sizes of 20 and 5 give a reach of 20; without a box no point is added.
void CLitCallout::GetMagnetPoints(std::vector<CLitMagnetPoint>& points) {
    if (const std::optional<MagnetBox> box = GetMagnetBox())
        points.push_back({CLitMagnetPoint::MAIN,
                          {box->m_center.x, box->m_center.y, 0},
                          std::max(box->m_halfSize.x, box->m_halfSize.y)});
}

CLitCalloutMP* CLitCalloutMP::Clone() const {
    auto* const copy = new CLitCalloutMP(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}
