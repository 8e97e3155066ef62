#include "engine/commands/keys/LitCmdChangeMarkers.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitSelectionHotSpotManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"

namespace {

/// Links name a marker by its label: those of a document go with it to another one.
class MarkerLinks {
public:
    MarkerLinks(const QString& from, const QString& to) : m_from(from), m_to(to) {}

    void Redirect(const CLitVornic& core) const {
        static const std::int32_t s_nLink = CLitPropIDServer::Instance().GetID(u"Link");
        std::vector<CLitAssyNode*> nodes;
        if (CLitKAssyRoot* const root = core.GetSceneManager()->GetAssyRoot())
            root->CollectNodes(nodes);
        std::vector<CLitModifiable*> objects(nodes.begin(), nodes.end());
        for (const auto& hotSpot : core.GetHotSpotManager()->GetHotSpots())
            objects.push_back(hotSpot.get());
        for (CLitModifiable* const object : objects) {
            Redirect(object->GetNeutralProperty(s_nLink));
            const CLitTrack* const track = object->GetTrack(s_nLink);
            if (track && track->GetKeyMap())
                for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
                    Redirect(key->GetValue());
            const LitRef<CLitIModifier> link = object->FindModifier(s_nLink, true);
            if (link && Redirect(link->GetProperty())) link->Apply(link->GetProperty());
        }
        for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews())
            for (const auto& [object, values] : view->GetPropertyMap().GetObjectSets())
                if (values) Redirect(values->FindProperty(s_nLink));
    }

private:
    bool Redirect(CLitProperty* property) const {
        auto* const link = dynamic_cast<CLitProp<CLitLink>*>(property);
        if (!link) return false;
        CLitLink target = link->GetValue();
        for (const QString& scheme : {QStringLiteral("marker://"), QStringLiteral("play://"),
                                      QStringLiteral("playmarkersequence://")}) {
            if (target.m_strValue != scheme + m_from) continue;
            target.m_strValue = scheme + m_to;
            link->SetValue(target);
            return true;
        }
        return false;
    }

    const QString m_from, m_to;
};

} // namespace

CLitCmdChangeMarkers::CLitCmdChangeMarkers(const LitRef<CLitKeyframer>& keyframer)
    : m_keyframer(keyframer) {}

CLitCmdChangeMarkers::~CLitCmdChangeMarkers() = default;

void CLitCmdChangeMarkers::RemoveMarkers(std::int32_t first, std::int32_t last) {
    if (!m_keyframer) return;
    const CLitMarkerMap& markers = m_keyframer->GetMarkers();
    for (auto marker = markers.lower_bound(first); marker != markers.end(); ++marker) {
        if (marker->first > last) return;
        m_target.push_back({marker->first, nullptr});
    }
}

void CLitCmdChangeMarkers::RemoveMarker(const CLitMarker* marker) {
    if (marker) RemoveMarkers(marker->GetTime(), marker->GetTime());
}

void CLitCmdChangeMarkers::RenameMarker(const CLitMarker* marker, const QString& label) {
    if (!marker) return;
    const LitRef<CLitMarker> renamed = LitClone(*marker);
    renamed->SetLabel(label);
    m_target.push_back({marker->GetTime(), renamed});
}

void CLitCmdChangeMarkers::Capture() {
    m_before.clear();
    if (!m_keyframer) return;
    for (const Edit& edit : m_target)
        m_before.push_back({edit.m_nTime, m_keyframer->FindMarker(edit.m_nTime)});
}

bool CLitCmdChangeMarkers::Apply() {
    if (!m_keyframer) return false;
    for (const Edit& edit : m_target)
        if (!edit.m_marker) m_keyframer->RemoveMarker(edit.m_nTime);
    for (const Edit& edit : m_target) {
        if (!edit.m_marker) continue;
        const LitRef<CLitMarker> former = m_keyframer->FindMarker(edit.m_nTime);
        const LitRef<CLitMarker> marker = LitClone(*edit.m_marker);
        marker->SetTime(edit.m_nTime);
        // Another marker of that name would get its links.
        const bool isUnique = !m_keyframer->FindMarkerByReference(marker->GetLabel());
        m_keyframer->AddMarker(marker);
        const auto* const keyframer = dynamic_cast<CLitKKeyframer*>(m_keyframer.get());
        if (former && isUnique && keyframer && keyframer->GetVornic())
            MarkerLinks(former->GetLabel(), marker->GetLabel()).Redirect(*keyframer->GetVornic());
    }
    m_keyframer->Send(&CLitIObsKeyframer::OnMarkersChanged, this, m_keyframer->GetMarkers());
    return true;
}

bool CLitCmdChangeMarkers::Swap() {
    m_target.swap(m_before);
    return true;
}
