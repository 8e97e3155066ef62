/*
 * Takes a snapshot of the resting values of objects when constructed and applies what differs from
 * it when destroyed. Both constructors hand objects to Keep, which fills m_values; Forget takes
 * single properties out again, and the destructor works through what is left. The keyframer's set
 * of touched objects belongs to the snapshot and is put back last.
 */
#include "engine/viewport/LitKeptValues.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitRestingValues.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitVisitModifiers.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

LitKeptValues::LitKeptValues(CLitVornic& core, const CLitModifiableSet& objects) : m_core(core) {
    for (const LitRef<CLitModifiable>& object : objects)
        Keep(object);
    const CLitKeyframer* const keyframer = core.GetKeyframer();
    if (!keyframer) return;
    // A copy of its own, because the destructor empties the keyframer's set before it marks these
    // again.
    m_touched = keyframer->GetTouchedObjects();
    for (const LitRef<CLitModifiable>& object : m_touched)
        Keep(object);
}

LitKeptValues::LitKeptValues(CLitVornic& core)
    : LitKeptValues(core, core.GetKeyframer() ? core.GetKeyframer()->GetAnimatedObjects()
                                              : CLitModifiableSet()) {
    std::vector<CLitModifiable*> objects;
    LitActorList cameras;
    if (CLitSceneManager* const scene = core.GetSceneManager()) {
        scene->CollectObjectList(objects);
        scene->GetCameraActors(cameras);
    }
    objects.insert(objects.end(), cameras.begin(), cameras.end());
    // An object may come up in several of these lists; Keep passes over one that it already has.
    for (CLitModifiable* const object : objects)
        Keep(object);
}

void LitKeptValues::Keep(const LitRef<CLitModifiable>& object) {
    const std::vector<std::int32_t> ids = LitGetRestingIds(*object);
    if (ids.empty() || m_values.count(object)) return;
    CLitPropertyIdMap& values = m_values[object];
    LitVisitModifiers(*object, ids, true, [&values](const CLitIModifier& modifier) {
        values.emplace(modifier.GetPropertyID(), modifier.GetProperty());
    });
}

// The destructor asks just for the ids left in the map, so an erased one isn't put back. Objects
// that were never kept are ignored.
void LitKeptValues::Forget(CLitModifiable& object, std::int32_t id) {
    const auto place = m_values.find(LitRef(&object));
    if (place != m_values.end()) place->second.erase(id);
}

LitKeptValues::~LitKeptValues() {
    CLitKeyframer* const keyframer = m_core.GetKeyframer();
    CLitViewportManager* const viewports = m_core.GetViewportManager();
    const LitUntrackedChange untracked(keyframer, false);
    // Cameras return, too, but the view stays.
    if (viewports) viewports->SuspendCameraObservation(true);
    std::vector<std::int32_t> ids;
    for (const auto& [object, values] : m_values) {
        ids.clear();
        for (const auto& [id, value] : values)
            ids.push_back(id);
        LitVisitModifiers(*object, ids, true, [&values = values](CLitIModifier& modifier) {
            CLitProperty* const value = values.at(modifier.GetPropertyID()).get();
            // Properties that still have their value are left alone, as are those whose kept value
            // is null.
            if (value && !value->IsEqual(modifier.GetProperty())) modifier.Apply(value);
        });
    }
    if (viewports) viewports->SuspendCameraObservation(false);
    if (!keyframer) return;
    // Comes after the values, so that objects touched in the meantime give way to the former set.
    keyframer->ClearTouchedObjects();
    for (const LitRef<CLitModifiable>& object : m_touched)
        keyframer->TouchObject(object.get());
}
