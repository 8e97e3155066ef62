#include "engine/commands/keys/LitCmdChangeMarkers.h"

#include "engine/animation/LitKeyframer.h"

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
        const LitRef<CLitMarker> marker = LitClone(*edit.m_marker);
        marker->SetTime(edit.m_nTime);
        m_keyframer->AddMarker(marker);
    }
    m_keyframer->Send(&CLitIObsKeyframer::OnMarkersChanged, this, m_keyframer->GetMarkers());
    return true;
}

bool CLitCmdChangeMarkers::Swap() {
    m_target.swap(m_before);
    return true;
}
