/*
 * Remembers, by view or under null for the state at rest, how objects were before they were shown
 * or hidden for a look. Note has to be called before the change, since it reads the present state.
 * FindFormer then compares what was noted with the document as it is now, and HasNews, Keep,
 * LeaveOut and LitWithoutLooks work from its result.
 */
#include "engine/views/LitShownForLook.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"

#include <algorithm>

// Living is asked for before ghostly; an object that the view has in neither state is invisible
// there.
static LitVisibility GetState(CLitView* view, CLitKAssyGroup& object) {
    if (!view) return object.GetVisibilityAtRest();
    for (const LitVisibility state : {LIT_LIVING, LIT_GHOSTLY})
        if (view->StateContains(state, &object)) return state;
    return LIT_INVISIBLE;
}

LitShownForLook::Place& LitShownForLook::GetPlace(const CLitView* view) {
    std::shared_ptr<Place>& place = m_places[view];
    if (!place) place = std::make_shared<Place>();
    return *place;
}

const LitShownForLook::Place* LitShownForLook::FindPlace(const CLitView* view) const {
    const auto place = m_places.find(view);
    return place == m_places.end() ? nullptr : place->second.get();
}

void LitShownForLook::AddCut(const CLitView* view, const CLitActor& plane) {
    GetPlace(view).m_cuts.insert(&plane);
}

bool LitShownForLook::IsCut(const CLitView* view, const CLitKAssyGroup& object) const {
    const Place* const place = FindPlace(view);
    return place && place->m_cuts.contains(&object);
}

void LitShownForLook::ForgetCuts() {
    for (const auto& [view, place] : m_places)
        place->m_cuts.clear();
}

void LitShownForLook::Share(const CLitView& view, const CLitView& other) {
    // Creates the place first, or the line below would share a null pointer. From then on both
    // views use one place, and what is noted for either holds for both.
    GetPlace(&view);
    m_places[&other] = m_places[&view];
}

// Only the first look is stored: shown, then ghosted, then hidden keeps "shown", as try_emplace
// leaves an existing entry alone. Each further change clears m_bLeftOut, so that it is news again.
// A change that isn't for a look drops the entry, and files get the document's state.
void LitShownForLook::Note(CLitView* view, const States& objects, bool isLook) {
    auto& former = GetPlace(view).m_former;
    for (const auto& [object, state] : objects) {
        const LitVisibility present = GetState(view, *object);
        // The ground is shown by a setting.
        if (!isLook || object->IsGround() || object->IsCompass() || IsCut(view, *object))
            former.erase(object);
        else if (state != present)
            former.try_emplace(object, present).first->second.m_bLeftOut = false;
    }
}

LitVisibility LitShownForLook::GetAtRest(const CLitActor& actor) const {
    const Place* const place = FindPlace(nullptr);
    if (!place) return actor.GetVisibilityAtRest();
    const auto former = place->m_former.find(&actor);
    return former == place->m_former.end() ? actor.GetVisibilityAtRest() : former->second.m_state;
}

std::map<CLitView*, LitShownForLook::States>
LitShownForLook::FindFormer(const CLitVornic& core) const {
    std::map<CLitView*, States> found;
    std::vector<CLitKAssyGroup*> objects;
    core.GetSceneManager()->ListAssyGroups(objects);
    // Actors come from the scene manager's own list below and would otherwise be there twice.
    std::erase_if(objects, [](const CLitKAssyGroup* group) { return group->IsActor(); });
    const LitActorList& actors = core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL);
    objects.insert(objects.end(), actors.begin(), actors.end());
    const auto add = [&](CLitView* view) {
        const Place* const place = FindPlace(view);
        if (!place || place->m_former.empty()) return;
        // Goes through the scene's objects, not the entries: the place may still hold objects that
        // have left the scene. An object that is back in its former state isn't reported.
        for (CLitKAssyGroup* const object : objects)
            if (const auto former = place->m_former.find(object);
                former != place->m_former.end() &&
                former->second.m_state != GetState(view, *object))
                found[view].emplace_back(object, former->second.m_state);
    };
    add(nullptr);
    for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews())
        add(view.get());
    return found;
}

bool LitShownForLook::HasNews(const CLitVornic& core) const {
    return std::ranges::any_of(FindFormer(core), [this](const auto& found) {
        const auto& former = FindPlace(found.first)->m_former;
        return std::ranges::any_of(found.second, [&former](const auto& state) {
            return !former.at(state.first).m_bLeftOut;
        });
    });
}

void LitShownForLook::Keep(const CLitVornic& core) {
    // The present state becomes the former one, so the difference is gone. FindFormer returns a
    // copy, which allows changing the entries meanwhile.
    for (const auto& [view, actors] : FindFormer(core))
        for (const auto& [actor, state] : actors)
            GetPlace(view).m_former[actor] = {GetState(view, *actor)};
}

void LitShownForLook::LeaveOut(const CLitVornic& core) {
    for (const auto& [view, actors] : FindFormer(core))
        for (const auto& [actor, state] : actors)
            GetPlace(view).m_former.at(actor).m_bLeftOut = true;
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
