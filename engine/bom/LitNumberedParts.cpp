/*
 * Decides which object carries the number of a CAD part, whose solids may be numbered singly or
 * through the part, and which name the part goes by. Numbers are settled in two steps: ListSolids
 * finds the solids that belong to the part, and HaveOneNumber tells if they share a number. From
 * there FindOwner steps down from a part to a solid, FindNumbered and GetOwnNumber climb through
 * the parents, and FindOwners does both for a selection. Only Counts keeps state between calls.
 */
#include "engine/bom/LitNumberedParts.h"

#include "engine/document/core/LitPropertyText.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitCadPart.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitPropertyMap.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"

#include <QRegularExpression>

#include <algorithm>
#include <vector>

namespace {

// False for an empty list and when the first solid has no number, so solids that all lack one do
// not pass as sharing it.
bool HaveOneNumber(const std::vector<CLitActor*>& solids) {
    return !solids.empty() && !solids.front()->GetBomId().isEmpty() &&
           std::ranges::all_of(solids, [&solids](const CLitActor* solid) {
               return solid->GetBomId() == solids.front()->GetBomId();
           });
}

// One solid is not enough here: Find then gives null, and Counts lets the solid pass like any
// other object. FindOwner and FindOwners call HaveOneNumber directly, which accepts a single
// solid.
bool HasOneNumber(CLitKAssyGroup& part) {
    const std::vector<CLitActor*> solids = LitNumberedParts::ListSolids(part);
    return solids.size() > 1 && HaveOneNumber(solids);
}

/// Its number is meant when all that is in it is selected, unless all of that has other numbers.
bool IsMeantBy(CLitKAssyGroup& group, const CLitSelection::ObjectSet& selected) {
    std::vector<CLitActor*> actors;
    CollectBranchActors(&group, actors, false);
    std::erase_if(actors, [](const CLitActor* actor) { return actor->IsSpecialActor(); });
    const auto isSelected = [&selected](CLitActor* actor) {
        return selected.contains(LitRef<CLitModifiable>(actor));
    };
    const auto hasItsNumber = [&group](CLitActor* actor) {
        return &LitNumberedParts::FindNumbered(*actor) == &group;
    };
    // The second test keeps out a group whose actors all take their number from something nearer,
    // and also an empty group, for which the first test alone would be true.
    return std::ranges::all_of(actors, isSelected) && std::ranges::any_of(actors, hasItsNumber);
}

QString GetText(const CLitKAssyGroup& part, QStringView key) {
    const LitRef<CLitProperty> property =
        FindShownProperty(part, CLitPropIDServer::Instance().GetID(key));
    const auto* const text = dynamic_cast<const CLitPropString*>(property.get());
    return text ? text->GetValue() : QString();
}

} // namespace

CLitKAssyGroup* LitNumberedParts::Find(const CLitKAssyGroup& solid) {
    CLitKAssyGroup* const part = LitFindCadPart(solid);
    return part && HasOneNumber(*part) ? part : nullptr;
}

std::vector<CLitActor*> LitNumberedParts::ListSolids(CLitKAssyGroup& part) {
    std::vector<CLitActor*> solids;
    part.CollectActors(solids);
    // Hidden ones may have been left out.
    std::erase_if(solids, [&part](const CLitActor* solid) {
        // Solids of another part nested in this one are left to that part. A hidden solid with a
        // number stays, so it still has a say in whether all agree.
        return solid->IsSpecialActor() || LitFindCadPart(*solid) != &part ||
               (solid->GetBomId().isEmpty() && solid->GetVisibilityAtRest() == LIT_INVISIBLE);
    });
    return solids;
}

// The first solid met decides for its part, and the answer is kept. Three solids numbered 4, 4, 4
// give true, false, false; with 4, 5, 4 each gives true. The map is not cleared and later changes
// of number go unnoticed, so each new count needs a new object.
bool LitNumberedParts::Counts(const CLitKAssyGroup& object) {
    CLitKAssyGroup* const part = LitFindCadPart(object);
    if (!part) return true;
    const auto [met, isFirst] = m_met.try_emplace(part);
    if (isFirst) met->second = HasOneNumber(*part);
    return isFirst || !met->second;
}

CLitSelection::ObjectSet LitNumberedParts::FindOwners(const CLitSelection::ObjectSet& selected) {
    std::map<CLitKAssyGroup*, bool> meant;
    const auto findWhole = [&](CLitKAssyGroup& object) {
        CLitKAssyGroup* whole = nullptr;
        // The climb goes on to the root after a hit, so the outermost group that is meant wins.
        // Answers are kept in the map because IsMeantBy walks through a whole branch.
        for (CLitAssyGroup* above = object.GetParent(); above; above = above->GetParent()) {
            CLitKAssyGroup* const group = above->AsKGroup();
            if (!group || group->GetBomId().isEmpty()) continue;
            const auto [place, isNew] = meant.try_emplace(group);
            if (isNew) place->second = IsMeantBy(*group, selected);
            if (place->second) whole = group;
        }
        return whole;
    };
    CLitSelection::ObjectSet owners;
    // A part may have thousands of solids, all selected: they are added once.
    std::map<CLitKAssyGroup*, bool> numbered;
    // When the part's solids share a number, all of them become owners, including those that were
    // not selected.
    const auto addNumbered = [&](CLitKAssyGroup& part) {
        const auto [place, isNew] = numbered.try_emplace(&part);
        if (!isNew) return place->second;
        const std::vector<CLitActor*> solids = ListSolids(part);
        place->second = HaveOneNumber(solids);
        if (place->second) owners.insert(solids.begin(), solids.end());
        return place->second;
    };

    for (const LitRef<CLitModifiable>& object : selected) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
        const bool isCounted = group && !group->IsSpecialActor();
        CLitKAssyGroup* const part = !isCounted             ? nullptr
                                     : LitIsCadPart(*group) ? group
                                                            : LitFindCadPart(*group);
        // The order matters: a group meant as a whole comes before its parts. Next, an unnumbered
        // solid in a part numbered 5 yields the part. In an unnumbered part whose solids all have
        // 5, one clicked solid yields all of them. Whatever is left, special actors included,
        // stands for itself.
        if (CLitKAssyGroup* const whole = isCounted ? findWhole(*group) : nullptr)
            owners.insert(LitRef<CLitModifiable>(whole));
        else if (part && !part->GetBomId().isEmpty() && group->GetBomId().isEmpty())
            owners.insert(LitRef<CLitModifiable>(part));
        else if (!part || !part->GetBomId().isEmpty() || !addNumbered(*part))
            owners.insert(object);
    }
    return owners;
}

// The first solid stands for the others, as their numbers are equal. A part with a number of its
// own is returned without looking at its solids.
CLitKAssyGroup& LitNumberedParts::FindOwner(CLitKAssyGroup& group) {
    if (!LitIsCadPart(group) || !group.GetBomId().isEmpty()) return group;
    const std::vector<CLitActor*> solids = ListSolids(group);
    return HaveOneNumber(solids) ? *solids.front() : group;
}

CLitKAssyGroup& LitNumberedParts::FindNumbered(CLitKAssyGroup& group) {
    for (CLitAssyGroup* above = &FindOwner(group); above; above = above->GetParent())
        if (CLitKAssyGroup* const numbered = above->AsKGroup();
            numbered && !numbered->GetBomId().isEmpty())
            return *numbered;
    return group;
}

// Climbs only while the surroundings hold nothing else. A part that is the only child of a
// component numbered 7 has number 7; with a second child in the component the result is empty.
// Parts may have several children, since their solids are one thing.
QString LitNumberedParts::GetOwnNumber(CLitKAssyGroup& object) {
    for (CLitAssyGroup* group = &FindOwner(object); group; group = group->GetParent()) {
        const CLitKAssyGroup* const own = group->AsKGroup();
        const bool isPart = own && LitIsCadPart(*own);
        if (group != &object && group->GetChildCount() > 1 && !isPart) return {};
        if (own && !own->GetBomId().isEmpty()) return own->GetBomId();
    }
    return {};
}

CLitActor* LitNumberedParts::FindAlike(CLitKAssyGroup& part) {
    if (!LitIsCadPart(part)) return nullptr;
    std::vector<CLitActor*> solids;
    part.CollectActors(solids);
    std::erase_if(solids, [](const CLitActor* solid) { return solid->IsSpecialActor(); });
    const bool isOne = solids.size() == 1 && solids[0]->GetDisplayName() == part.GetDisplayName();
    return isOne ? solids[0] : nullptr;
}

void LitNumberedParts::RenameAlike(CLitPropertyMap& changes) {
    const auto findName = [&changes](CLitModifiable* object) {
        const CLitPropertySet* const values = changes.FindObjectSet(object);
        return values ? values->Find<CLitPropString>(u"Actor.Name") : nullptr;
    };
    std::vector<CLitModifiable*> objects;
    // Collected beforehand, because the loop adds entries to the same map. FindAlike compares the
    // names that the objects have now, so this has to run before the changes are applied.
    changes.CollectObjects(objects);
    for (CLitModifiable* const object : objects) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object);
        const auto* const name = findName(object);
        if (!name || !group || group->IsSpecialActor()) continue;
        CLitKAssyGroup* const part = LitIsCadPart(*group) ? group : LitFindCadPart(*group);
        CLitActor* const solid = part ? FindAlike(*part) : nullptr;
        if (!solid || (group != part && group != solid)) continue;
        CLitKAssyGroup* const other = group == part ? solid : part;
        // A name that the changes already hold for the other object is kept.
        if (!findName(other)) changes.SetProperty(other, LitClone(*name));
    }
}

// The hyphen added to both sides makes the comparison stop at a whole name: "Lid" fits the
// instances "Lid" and "Lid-1", but not "Lidded-1". A part renamed to "Cover" no longer fits
// "Lid-1" and keeps its name.
QString LitNumberedParts::GetNameOfWhole(const CLitKAssyGroup& part) {
    const QString name = part.GetDisplayName(), component = GetText(part, u"Meta.BKComponentName");
    // A number may follow in the name that the CAD program gave the instance.
    const bool isItsOwn = (GetText(part, u"Meta.BKInstanceName") + u'-').startsWith(name + u'-');
    return isItsOwn && !component.isEmpty() ? component : name;
}

QString LitNumberedParts::GetNameOf(const CLitKAssyGroup& object) {
    static const QRegularExpression s_counted(QStringLiteral("-body-\\d+$"));
    const QString name = object.GetDisplayName();
    // The pattern is bound to the end, so "Lid-body-2" is looked up while "Lid-body-2a" keeps its
    // name, as does a solid without a part.
    const CLitKAssyGroup* const part = name.contains(s_counted) ? LitFindCadPart(object) : nullptr;
    return part ? GetNameOfWhole(*part) : name;
}
