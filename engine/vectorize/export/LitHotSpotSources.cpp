/*
 * Collects the hot spots of a vector output together with the actors that will lend them their
 * outline. Three builders append to one list: from links of single actors, from the document's own
 * hot spots, and from the bill of materials. The last one looks up actors through MapShownActors,
 * which is built once from the visible actors, so that a line listing a group finds the parts
 * below it. The link filters differ: stepping links are dropped only for single actors.
 */
#include "engine/vectorize/export/LitHotSpotSources.h"

#include "engine/annotations/text/LitPlaceholders.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitSelectionHotSpotManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitFamily.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "engine/viewport/LitViewportPropSet.h"

#include <map>

namespace {

bool HoldsScheme(const QString& link, std::initializer_list<QStringView> schemes) {
    // The scheme counts wherever it stands in the link, not just at its start.
    return std::ranges::any_of(
        schemes, [&](QStringView scheme) { return link.contains(scheme, Qt::CaseInsensitive); });
}

bool IsInternalLink(const QString& link) {
    return HoldsScheme(
        link, {u"config://", u"view://", u"marker://", u"play://", u"playmarkersequence://"});
}

bool IsSteppingLink(const QString& link) {
    return HoldsScheme(link, {u"next://", u"previous://", u"last://", u"first://"});
}

LitRef<CLitHotSpot> MakeOutputHotSpot(const QString& name, const CLitColor& color,
                                      const QString& link = {}, const QString& toolTip = {}) {
    const auto hotSpot = LitMake<CLitHotSpot>();
    hotSpot->m_hotSpotName = name;
    hotSpot->m_color = color;
    hotSpot->m_link = link;
    hotSpot->m_toolTip = toolTip;
    return hotSpot;
}

QString GetToolTip(const CLitVornic& core, CLitActor& actor) {
    return ExpandPlaceholders(&core, &actor, actor.GetLabelText());
}

/// For each group and part, the visible parts at or below it and the callouts that point at it.
std::multimap<const CLitObject*, CLitActor*>
MapShownActors(const std::vector<CLitActor*>& visible) {
    std::multimap<const CLitObject*, CLitActor*> shown;
    for (CLitActor* const actor : visible) {
        // A callout is entered under the very owner of each anchor, not under the groups above it.
        // This comes before the check for special actors, so that one which is both still gets in.
        if (actor->IsCallout())
            for (const auto& [id, anchor] : actor->GetAnchorMap())
                shown.emplace(anchor->GetOwner(), actor);
        if (actor->IsSpecialActor()) continue;
        // A part P in group A in group B is entered under P, A and B.
        for (const CLitAssyGroup* group = actor; group; group = group->GetParent())
            shown.emplace(group, actor);
    }
    return shown;
}

} // namespace

void BuildActorLinkHotSpots(CLitVornic& core, const std::vector<CLitActor*>& visible, bool fromBom,
                            std::vector<LitHotSpotSource>& sources) {
    const CLitColor color = CLitViewportPropSet::Of(&core).GetHighLightColor();
    for (CLitActor* const actor : visible) {
        const QString link = actor->GetLink().m_strValue;
        // With `fromBom`, actors with a BOM id are left to BuildBomHotSpots, or they would get two
        // hot spots.
        if (link.isEmpty() || IsInternalLink(link) || IsSteppingLink(link) ||
            (fromBom && !actor->GetBomId().isEmpty()))
            continue;
        sources.push_back(
            {MakeOutputHotSpot(actor->GetDisplayName(), color, link, GetToolTip(core, *actor)),
             {actor}});
    }
}

void BuildCustomHotSpots(CLitVornic& core, std::vector<LitHotSpotSource>& sources) {
    if (!core.GetHotSpotManager()) return;
    for (const auto& own : core.GetHotSpotManager()->GetHotSpots()) {
        const QString link = own->GetLink().m_strValue;
        std::vector<CLitActor*> actors = own->GetActors();
        // A hot spot without a link is kept; one without actors could get no outline.
        if (own->IsEnabled() && !IsInternalLink(link) && !actors.empty())
            sources.push_back(
                {MakeOutputHotSpot(own->GetDisplayName(), own->GetColor(), link,
                                   ExpandPlaceholders(&core, actors.front(), own->GetTooltip())),
                 std::move(actors)});
    }
}

void BuildBomHotSpots(CLitVornic& core, const std::vector<CLitActor*>& visible,
                      std::vector<LitHotSpotSource>& sources) {
    const CLitKBOMManager* const bom = core.GetManager<CLitKBOMManager>();
    if (!bom) return;
    const auto shown = MapShownActors(visible);
    const CLitColor color = CLitViewportPropSet::Of(&core).GetHighLightColor();
    CLitKBOMManager::ItemMap items;
    bom->CollectItems(items);
    // Stays empty while the table is not shown, and then no source gets a row.
    std::map<QString, QRectF> rows;
    if (CLitVectorImageBOM* const table = bom->GetBOMImage(); table && table->IsVisible()) {
        table->Rebuild();
        table->GetRowRects(rows);
    }
    for (const auto& [id, item] : items) {
        if (id.isEmpty()) continue;
        // The hot spot is made even if none of its parts is visible. The references stay valid
        // since nothing else is appended during this round.
        auto& [hotSpot, actors, row] = sources.emplace_back(MakeOutputHotSpot(id, color));
        if (rows.contains(id)) row = rows.at(id);
        for (const auto& member : item->GetObjects())
            for (auto [entry, end] = shown.equal_range(&*member); entry != end; ++entry)
                actors.push_back(entry->second);
        for (CLitActor* const actor : actors) {
            if (actor->IsCallout()) continue;
            const QString link = actor->GetLink().m_strValue;
            if (hotSpot->m_link.isEmpty() && !IsInternalLink(link)) hotSpot->m_link = link;
            if (hotSpot->m_toolTip.isEmpty()) hotSpot->m_toolTip = GetToolTip(core, *actor);
        }
    }
}
