/*
 * Gives the topmost group a shorter list of modifiers than other groups, without location, scale
 * or link, and passes pending changes on to the scene manager.
 */
#include "engine/scene/group/LitKAssyRoot.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "Fennix/property/LitModifier.h"

CLitKAssyRoot::CLitKAssyRoot(CLitVornic* core) : CLitKAssyGroup(core) {}

CLitKAssyRoot::CLitKAssyRoot(const CLitKAssyRoot& other)
    : CLitObject(),
      CLitModifiable(),
      CLitAssyNode(),
      CLitAssyGroup(),
      CLitVornicHandler(),
      CLitKAssyGroup(nullptr),
      CLitAssyRoot() {
    // The copy starts without a core, and CopyFrom fills in the rest.
    CopyFrom(other);
}

CLitKAssyRoot::~CLitKAssyRoot() = default;

void CLitKAssyRoot::GetModifiers(CLitModifierList& list, bool) {
    list.push_back(MakeNameModifier());
    list.push_back(MakeBomIdModifier());
    list.push_back(MakeColorModifier());
    list.push_back(MakeAlphaModifier());
    list.push_back(MakeNodeTypeModifier());
    AppendMetaPropertyModifiers(list);
    list.push_back(MakePvsModifier());
}

LitRef<CLitIModifier> CLitKAssyRoot::FindModifier(std::int32_t id, bool all) {
    if (!all && !IsUpdateEnabled()) return {};
    // Bypasses the group's own table, which would also offer a location.
    return CLitModifiable::FindModifier(id, all);
}

void CLitKAssyRoot::OnChangesPending() {
    CLitSceneManager* const scene = GetVornic() ? GetVornic()->GetSceneManager() : nullptr;
    // Without a core or scene manager, the notice is dropped.
    if (scene) scene->MarkNodesChanged();
}
