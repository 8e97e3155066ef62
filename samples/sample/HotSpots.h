/*
 * Makes a named group of parts that reacts to the mouse as one, and registers it with the
 * selection manager.
 */
#pragma once

#include "engine/document/core/LitVornic.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"
#include "samples/sample/Values.h"

/// The members light up together in orange, and a click on one of them follows the link.
inline void AddHotSpot(CLitVornic& core, const QString& name, const QString& toolTip,
                       const QString& link, const std::vector<CLitKAssyGroup*>& members) {
    // The group gets its members, tool tip, colour and link before the selection manager hears of
    // it, so it is complete by then. The ident is the name without spaces, "Gear Box" giving
    // "GearBoxHotSpot"; names that differ only in spaces would share one.
    const auto hotSpot = LitMake<CLitSelectionHotSpot>(&core);
    hotSpot->SetIdent(QString(name).remove(u' ') + QStringLiteral("HotSpot"));
    hotSpot->SetDisplayName(name);
    for (CLitKAssyGroup* const member : members)
        hotSpot->Add(member);
    SetValue<CLitPropString>(*hotSpot, u"HotSpot.Tooltip", toolTip);
    SetValue<CLitPropColor>(*hotSpot, u"HotSpot.Color", CLitColor(255, 140, 0));
    SetValue<CLitProp<CLitLink>>(*hotSpot, u"Link", CLitLink(link));
    core.GetSelectionManager()->OnSelectionGroupAdded(hotSpot.get());
    core.GetSelectionManager()->GetGroups().AddUnique(hotSpot);
}
