/*
 * Tells the user when measurements show readings that their parts no longer have, and when labels
 * have lost the parts they were attached to. For a whole document, the search returns the present
 * state, which the caller hands in as `told` the next time. For pasted actors, the caller supplies
 * the names of those left behind. Both ways end in TellAsOutdated, which sends one message at
 * most.
 */
#include "engine/measurements/base/LitChangedParts.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/storage/io/LitFileErrors.h"
#include "Fennix/services/LitError.h"
#include "platform/Texts.h"

#include <algorithm>

/// Returns the names of the labels and measurements that the parts have left behind.
static QStringList FindLeftBehind(CLitVornic& core, QStringList& lostParts) {
    QStringList names;
    for (CLitActor* const actor : core.GetSceneManager()->GetActors(LitActorCategory::LIT_TEXTS)) {
        // The growth of the list shows whether this actor has lost something, so it is named once,
        // however many anchors are concerned. Duplicates may be removed only after the loop: a
        // shrinking list would spoil this comparison.
        const qsizetype before = lostParts.size();
        for (const auto& [id, anchor] : actor->GetAnchorMap())
            if (LacksOwner(*anchor) && !AwaitsLoadedOwner(*actor, *anchor))
                lostParts << anchor->GetOwnerHandle()->GetName();
        if (lostParts.size() > before) names << actor->GetDisplayName();
    }
    lostParts.removeDuplicates();
    return names;
}

QString DescribeFormerSizes(const QStringList& readings) {
    constexpr int TEXT_FORMER_SIZES = 70010;
    return platform::text(TEXT_FORMER_SIZES, {LitListFiles(readings)});
}

static void TellAsOutdated(CLitVornic& core, const QStringList& formerSizes,
                           const QStringList& leftBehind) {
    constexpr int TEXT_LEFT_BEHIND = 70022;
    QStringList news;
    if (!formerSizes.isEmpty()) news << DescribeFormerSizes(formerSizes);
    if (!leftBehind.isEmpty()) news << platform::text(TEXT_LEFT_BEHIND, {LitListFiles(leftBehind)});
    if (news.isEmpty()) return;
    const auto message =
        LitMake<CLitError>(CLitError::LIT_OUTDATED, news.join(QStringLiteral("\n\n")));
    core.Send(&CLitIObsError::OnError, &core, message.get());
}

LitChangedParts TellOfChangedParts(CLitVornic& core, const LitChangedParts& told) {
    CLitSceneManager* const scene = core.GetSceneManager();
    if (!scene) return {};
    // The told sizes are copied because FindFormerSizes reads them first and then replaces them
    // with the present ones.
    LitChangedParts present{told.m_formerSizes, {}};
    const QStringList formerSizes = FindFormerSizes(core, present.m_formerSizes);
    const QStringList leftBehind = FindLeftBehind(core, present.m_lost);
    // One newly lost part is enough to name all the labels left behind again. If A was told, then
    // A alone stays silent, but A and B bring the full list.
    const bool isKnown = std::ranges::all_of(
        present.m_lost, [&](const QString& each) { return told.m_lost.contains(each); });
    TellAsOutdated(core, formerSizes, isKnown ? QStringList() : leftBehind);
    return present;
}

void TellOfChangedParts(CLitVornic& core, const std::vector<CLitActor*>& pasted,
                        const QStringList& leftBehind) {
    TellAsOutdated(core, FindFormerSizes(core, pasted), leftBehind);
}
