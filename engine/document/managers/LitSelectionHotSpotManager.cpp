/*
 * Keeps the document's list of hot spots and passes its changes on to the object server. Add and
 * Remove change the list first and then call Register, and Clear goes through Remove, so an entry
 * that leaves is also unregistered. Without a core, a server or a modifiable object behind the hot
 * spot, only the list changes.
 */
#include "engine/document/managers/LitSelectionHotSpotManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/scene/tree/LitObjGlobalServer.h"

#include <algorithm>

static const LitManagerRegistrar<CLitSelectionHotSpotManager> s_selectionHotSpotManagerRegistrar;

void CLitSelectionHotSpotManager::Add(const HotSpot& hotSpot) {
    const bool known = std::any_of(m_hotSpots.begin(), m_hotSpots.end(), [&](const HotSpot& other) {
        return other.get() == hotSpot.get();
    });
    if (!hotSpot || known) return;
    m_hotSpots.push_back(hotSpot);
    Register(hotSpot, true);
}

void CLitSelectionHotSpotManager::Remove(const CLitSelectionHotSpot* hotSpot) {
    const auto place = std::find_if(m_hotSpots.begin(), m_hotSpots.end(),
                                    [&](const HotSpot& other) { return other.get() == hotSpot; });
    if (place == m_hotSpots.end()) return;
    // The copy outlives the list's entry, which erase destroys before Register needs it.
    const HotSpot removed = *place;
    m_hotSpots.erase(place);
    Register(removed, false);
}

void CLitSelectionHotSpotManager::Clear() {
    // The pointer comes from the list itself, so each Remove finds its entry and the loop ends.
    while (!m_hotSpots.empty())
        Remove(m_hotSpots.back().get());
}

void CLitSelectionHotSpotManager::Register(const HotSpot& hotSpot, bool on) {
    CLitObject* const object = m_pVornic ? m_pVornic->GetObject<CLitAObjGlobalServer>() : nullptr;
    auto* const server = dynamic_cast<CLitObjGlobalServer*>(object);
    auto* const modifiable = dynamic_cast<CLitModifiable*>(hotSpot.GetObject().get());
    if (!server || !modifiable) return;
    if (on)
        server->RegisterObject(QString(), modifiable);
    else
        server->UnregisterObject(QString(), modifiable);
}
