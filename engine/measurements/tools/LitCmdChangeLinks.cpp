/*
 * Collects link texts in a command, one for a pair of part and link value that it hasn't had yet.
 * A text starts at the pixel where the centre of the part's world bound is seen, and the selection
 * variant sends its objects through the single one.
 */
#include "engine/measurements/tools/LitCmdChangeLinks.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/text/LitText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/selection/LitSelection.h"
#include "Fennix/values/LitLink.h"

bool CLitCmdChangeLinks::AddLink(CLitActor* part, const CLitLink& link) {
    CLitViewport* const viewport = m_core.GetCurrentViewport();
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(viewport);
    if (!part || !link.IsDefined() || part->IsSpecialActor() || !projection) return false;
    if (!m_known.emplace(part, link.m_strValue).second) return true;
    const sglVec3f middle = part->GetWorldBound().GetCenter();
    const sglVec2f seen = projection->Project(middle);
    const LitRef<CLitText> text =
        CreateLinkText(viewport, part, {int(seen.x), int(seen.y)}, middle, link, true);
    if (!text) return false;
    text->CaptureNeutralSet();
    AddActor(text.get());
    return true;
}

void CLitCmdChangeLinks::AddLinks(const CLitSelection& selection, const CLitLink& link) {
    // What isn't an actor becomes null in the cast, and AddLink turns null down.
    for (CLitModifiable* const object : selection.GetList())
        AddLink(dynamic_cast<CLitActor*>(object), link);
}
