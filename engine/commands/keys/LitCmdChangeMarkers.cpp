/*
 * Removes and renames markers as one step, and takes the links that lead to a renamed marker
 * along. RemoveMarkers and RenameMarker only collect edits by frame in m_target; Capture then
 * holds what stands at those frames in m_before, and Apply makes the change. Swap exchanges the
 * two lists, after which the same Apply goes the other way. Capture therefore belongs after the
 * last edit and before the first Apply. m_links keeps which links went along the first time, so
 * that later runs touch the same places.
 */
#include "engine/commands/keys/LitCmdChangeMarkers.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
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

// Links name a marker by its label. Those of the document that lead to `from` lead to `to` then;
// with places only those there. Tells which ones these were. Without `to` it changes nothing.
std::set<CLitCmdChangeMarkers::LinkPlace>
CLitCmdChangeMarkers::Redirect(const CLitVornic& core, const QString& from,
                               const std::optional<QString>& to,
                               const std::set<LinkPlace>* places) {
    static const std::int32_t s_nLink = CLitPropIDServer::Instance().GetID(u"Link");
    std::set<LinkPlace> changed;
    const auto redirect = [&](const LinkPlace& place, CLitProperty* property) {
        auto* const link = dynamic_cast<CLitProp<CLitLink>*>(property);
        // A null property ends here too, which lets the callers below pass on the result of a
        // search unchecked.
        if (!link || (places && !places->contains(place))) return false;
        CLitLink target = link->GetValue();
        for (const QString& scheme : {QStringLiteral("marker://"), QStringLiteral("play://"),
                                      QStringLiteral("playmarkersequence://")}) {
            // Whoever types a link may begin with a capital.
            if (!target.m_strValue.startsWith(scheme, Qt::CaseInsensitive) ||
                target.m_strValue.sliced(scheme.size()) != from)
                continue;
            // Playback without a marker begins at the present time.
            if (from.isEmpty() && scheme != u"marker://") continue;
            changed.insert(place);
            // The place has been noted, but false tells the caller that there is nothing to store
            // or apply.
            if (!to) return false;
            target.m_strValue = scheme + *to;
            link->SetValue(target);
            return true;
        }
        return false;
    };

    std::vector<CLitAssyNode*> nodes;
    if (CLitKAssyRoot* const root = core.GetSceneManager()->GetAssyRoot())
        root->CollectNodes(nodes);
    std::vector<CLitModifiable*> objects(nodes.begin(), nodes.end());
    for (const auto& hotSpot : core.GetHotSpotManager()->GetHotSpots())
        objects.push_back(hotSpot.get());
    for (CLitModifiable* const object : objects) {
        if (const CLitProperty* const rest = object->GetNeutralProperty(s_nLink)) {
            // What differs from a linked product is known by the former value, which stays.
            const LitRef<CLitProperty> value = LitClone(*rest);
            // The clone only replaces the neutral value when its link was really changed, so a
            // mere search leaves the object and its editing state alone.
            if (redirect({object, nullptr, LinkPlace::AT_REST}, value.get())) {
                LitNoteEditing(*object);
                object->PutNeutralProperty(value);
            }
        }
        const CLitTrack* const track = object->GetTrack(s_nLink);
        // Keys are changed in place, so the result isn't needed. Their frame is the third part of
        // the place, which tells them from AT_REST and NOW as long as it isn't one of those
        // negative numbers.
        if (track && track->GetKeyMap())
            for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
                redirect({object, nullptr, time}, key->GetValue());
        const LitRef<CLitIModifier> link = object->FindModifier(s_nLink, true);
        // The present value has to be applied again for the object to take it up; the records of
        // keys and views are merely stored.
        if (link && redirect({object, nullptr, LinkPlace::NOW}, link->GetProperty()))
            link->Apply(link->GetProperty());
    }
    for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews())
        for (const auto& [object, values] : view->GetPropertyMap().GetObjectSets())
            if (values) redirect({object, view, LinkPlace::AT_REST}, values->FindProperty(s_nLink));
    // While a view is shown, the animation waits with its present values.
    if (const CLitView* const animation = core.GetViewOfAnimation())
        for (const auto& [object, values] : animation->GetPropertyMap().GetObjectSets())
            if (values) redirect({object, nullptr, LinkPlace::NOW}, values->FindProperty(s_nLink));
    // A search without `to`, as IsLinked makes it, leaves the selection alone.
    if (to && !changed.empty() && core.GetPropertyManager())
        core.GetPropertyManager()->RefreshSelection();
    return changed;
}

CLitCmdChangeMarkers::CLitCmdChangeMarkers(const LitRef<CLitKeyframer>& keyframer)
    : m_keyframer(keyframer) {}

CLitCmdChangeMarkers::~CLitCmdChangeMarkers() = default;

void CLitCmdChangeMarkers::RemoveMarkers(std::int32_t first, std::int32_t last) {
    if (!m_keyframer) return;
    const CLitMarkerMap& markers = m_keyframer->GetMarkers();
    // Markers are sorted by frame, so the first one past the range ends the search. With markers
    // at 10, 20 and 30, the range 15 to 30 takes 20 and 30. When `first` is greater than `last`,
    // nothing is taken.
    for (auto marker = markers.lower_bound(first); marker != markers.end(); ++marker) {
        if (marker->first > last) return;
        m_target.push_back({marker->first, nullptr});
    }
}

void CLitCmdChangeMarkers::RemoveMarker(const CLitMarker* marker) {
    if (marker) RemoveMarkers(marker->GetTime(), marker->GetTime());
}

void CLitCmdChangeMarkers::RenameMarker(const CLitMarker* marker, const QString& label) {
    if (!marker || !m_keyframer || (label.isEmpty() && IsLinked(*marker))) return;
    QString name = label;
    const auto isTaken = [&] {
        const CLitMarker* const found = m_keyframer->FindMarkerByReference(name);
        return found && found != marker;
    };
    // The marker itself doesn't count as a rival, so it can keep its own label. If other markers
    // are called Door and Door 2, a third one becomes Door 3. An empty label is never numbered.
    for (int number = 2; !label.isEmpty() && isTaken(); ++number)
        name = label + u' ' + QString::number(number);
    // The marker on the timeline keeps its label until Apply; the edit holds a renamed clone.
    const LitRef<CLitMarker> renamed = LitClone(*marker);
    renamed->SetLabel(name);
    m_target.push_back({marker->GetTime(), renamed});
}

const CLitVornic* CLitCmdChangeMarkers::GetVornic() const {
    const auto* const own = dynamic_cast<const CLitKKeyframer*>(m_keyframer.get());
    return own ? own->GetVornic() : nullptr;
}

bool CLitCmdChangeMarkers::IsLinked(const CLitMarker& marker) const {
    // Of several markers with one label, links lead to the one that the search by label finds. The
    // others count as not linked and may lose their names.
    const QString& label = marker.GetLabel();
    return GetVornic() && m_keyframer->FindMarkerByReference(label) == &marker &&
           !Redirect(*GetVornic(), label, {}).empty();
}

void CLitCmdChangeMarkers::Capture() {
    m_before.clear();
    m_links.clear();
    if (!m_keyframer) return;
    // A frame without a marker is kept as null, which makes Apply remove whatever stands there
    // after a Swap. The markers are held without cloning, since Apply puts clones on the timeline
    // and relabels none that is already there.
    for (const Edit& edit : m_target)
        m_before.push_back({edit.m_nTime, m_keyframer->FindMarker(edit.m_nTime)});
}

bool CLitCmdChangeMarkers::Apply() {
    if (!m_keyframer) return false;
    // Removals come first, so that the searches by label below no longer find markers that are
    // about to go. Links to a removed marker keep their text and lead to it again once it is back.
    for (const Edit& edit : m_target)
        if (!edit.m_marker) m_keyframer->RemoveMarker(edit.m_nTime);
    const CLitVornic* const core = GetVornic();
    for (const Edit& edit : m_target) {
        if (!edit.m_marker) continue;
        // The former marker, and whether its label led to it, must be known before AddMarker puts
        // another one at this frame.
        const LitRef<CLitMarker> former = m_keyframer->FindMarker(edit.m_nTime);
        // The timeline gets a clone, so that nothing done to the marker there reaches the edit,
        // which is needed again for redo.
        const LitRef<CLitMarker> marker = LitClone(*edit.m_marker);
        marker->SetTime(edit.m_nTime);
        const auto isFound = [this](const LitRef<CLitMarker>& wanted) {
            return m_keyframer->FindMarkerByReference(wanted->GetLabel()) == wanted.get();
        };
        const bool wasFound = former && isFound(former);
        m_keyframer->AddMarker(marker);
        if (!former || !core) continue;
        // Links go along if they led to this marker, and still do. Back and forth it is the same.
        const auto known = m_links.find(edit.m_nTime);
        // Say Door at frame 40 becomes Gate. The first run searches the whole document and keeps
        // the places under 40. Undo turns Gate into Door at those places alone, so a link that
        // already said Gate before the change stays as it was.
        if (known != m_links.end())
            Redirect(*core, former->GetLabel(), marker->GetLabel(), &known->second);
        else if (wasFound && isFound(marker))
            m_links[edit.m_nTime] = Redirect(*core, former->GetLabel(), marker->GetLabel());
    }
    m_keyframer->Send(&CLitIObsKeyframer::OnMarkersChanged, this, m_keyframer->GetMarkers());
    return true;
}

bool CLitCmdChangeMarkers::Swap() {
    // m_links stays, because its places hold for both directions.
    m_target.swap(m_before);
    return true;
}
