#include "engine/views/LitShownForLook.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"

#include <algorithm>

static LitVisibility GetState(CLitView* view, CLitActor& actor) {
    if (!view) return actor.GetVisibilityAtRest();
    for (const LitVisibility state : {LIT_LIVING, LIT_GHOSTLY})
        if (view->StateContains(state, &actor)) return state;
    return LIT_INVISIBLE;
}

void LitShownForLook::Note(CLitView* view, const States& actors, bool isLook) {
    auto& former = m_former[view];
    for (const auto& [actor, state] : actors) {
        const LitVisibility present = GetState(view, *actor);
        // The ground is shown by a setting.
        if (!isLook || actor->IsGround() || actor->IsCompass() || IsCut(view, *actor))
            former.erase(actor);
        else if (state != present)
            former.try_emplace(actor, present).first->second.m_bLeftOut = false;
    }
}

LitVisibility LitShownForLook::GetAtRest(const CLitActor& actor) const {
    const auto known = m_former.find(nullptr);
    if (known == m_former.end()) return actor.GetVisibilityAtRest();
    const auto former = known->second.find(&actor);
    return former == known->second.end() ? actor.GetVisibilityAtRest() : former->second.m_state;
}

std::map<CLitView*, LitShownForLook::States>
LitShownForLook::FindFormer(const CLitVornic& core) const {
    std::map<CLitView*, States> found;
    const auto add = [&](CLitView* view) {
        const auto known = m_former.find(view);
        if (known == m_former.end() || known->second.empty()) return;
        for (CLitActor* const actor : core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            if (const auto former = known->second.find(actor);
                former != known->second.end() && former->second.m_state != GetState(view, *actor))
                found[view].emplace_back(actor, former->second.m_state);
    };
    add(nullptr);
    for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews())
        add(view.get());
    return found;
}

bool LitShownForLook::HasNews(const CLitVornic& core) const {
    return std::ranges::any_of(FindFormer(core), [this](const auto& found) {
        const auto& former = m_former.at(found.first);
        return std::ranges::any_of(found.second, [&former](const auto& state) {
            return !former.at(state.first).m_bLeftOut;
        });
    });
}

void LitShownForLook::Keep(const CLitVornic& core) {
    for (const auto& [view, actors] : FindFormer(core))
        for (const auto& [actor, state] : actors)
            m_former[view][actor] = {GetState(view, *actor)};
}

void LitShownForLook::LeaveOut() {
    for (auto& [view, actors] : m_former)
        for (auto& [actor, former] : actors)
            former.m_bLeftOut = true;
}

LitWithoutLooks::LitWithoutLooks(const CLitVornic& core) {
    const CLitViewManager* const views = core.GetViewManager();
    if (!views) return;
    for (const auto& [view, actors] : views->m_shownForLook.FindFormer(core))
        if (view)
            m_resting.TakeInView(*view, actors);
        else
            m_resting.Take(actors);
}
