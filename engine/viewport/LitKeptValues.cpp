#include "engine/viewport/LitKeptValues.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitRestingValues.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/selection/LitVisitModifiers.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

LitKeptValues::LitKeptValues(CLitVornic& core, const CLitModifiableSet& objects)
    : m_keyframer(core.GetKeyframer()) {
    for (const LitRef<CLitModifiable>& object : objects)
        Keep(object);
    if (!m_keyframer) return;
    m_touched = m_keyframer->GetTouchedObjects();
    for (const LitRef<CLitModifiable>& object : m_touched)
        Keep(object);
}

LitKeptValues::LitKeptValues(CLitVornic& core)
    : LitKeptValues(core, core.GetKeyframer() ? core.GetKeyframer()->GetAnimatedObjects()
                                              : CLitModifiableSet()) {
    std::vector<CLitModifiable*> objects;
    if (core.GetSceneManager()) core.GetSceneManager()->CollectObjectList(objects);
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

void LitKeptValues::Forget(CLitModifiable& object, std::int32_t id) {
    const auto place = m_values.find(LitRef(&object));
    if (place != m_values.end()) place->second.erase(id);
}

LitKeptValues::~LitKeptValues() {
    const LitUntrackedChange untracked(m_keyframer.get(), false);
    std::vector<std::int32_t> ids;
    for (const auto& [object, values] : m_values) {
        ids.clear();
        for (const auto& [id, value] : values)
            ids.push_back(id);
        LitVisitModifiers(*object, ids, true, [&values = values](CLitIModifier& modifier) {
            CLitProperty* const value = values.at(modifier.GetPropertyID()).get();
            if (value && !value->IsEqual(modifier.GetProperty())) modifier.Apply(value);
        });
    }
    if (!m_keyframer) return;
    m_keyframer->ClearTouchedObjects();
    for (const LitRef<CLitModifiable>& object : m_touched)
        m_keyframer->TouchObject(object.get());
}
