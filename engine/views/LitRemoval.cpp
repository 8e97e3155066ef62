#include "engine/views/LitRemoval.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/keys/LitCmdChangeNeutralProperties.h"
#include "engine/commands/keys/LitCmdChangeTracks.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitIUpdatableCapture.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

namespace {

/// What a removal does to the viewports that look through the removed cameras, now, at rest or at
/// some time of the animation: they get their own camera back.
class CameraLeaving {
public:
    CameraLeaving(const CLitVornic& core, const std::vector<CLitAssyNode*>& gone) : m_core(core) {
        for (const CLitAssyNode* const node : gone)
            if (const auto* const camera = dynamic_cast<const CLitCameraActor*>(node))
                m_cameras.insert(std::uint32_t(camera->GetCameraId()));
    }

    void AddCommandsTo(CLitCmdComposite& composite) const {
        const auto values = LitMake<CLitCmdChangePropertyMap>(m_core.GetPropertyManager());
        const auto tracks = LitMake<CLitCmdChangeTracks>(m_core.GetKeyframer());
        for (const auto& viewport : m_core.GetViewportManager()->GetViewports()) {
            if (const CLitProperty* const rest = viewport->GetNeutralProperty(m_nId);
                NamesCamera(rest)) {
                const auto own = LitMake<CLitPropertySet>();
                own->SetProperty(MakeOwnCamera(*rest));
                const auto neutral = LitMake<CLitCmdChangeNeutralProperties>();
                neutral->SetValues({viewport.get()}, own.get());
                composite.AddCommand(neutral);
            }
            tracks->AddTrack(CopyWithoutCameras(viewport->GetTrack(m_nId)));
            if (const auto used = viewport->GetPropertyById(m_nId); NamesCamera(used.get()))
                values->GetMap().SetProperty(viewport.get(), MakeOwnCamera(*used));
        }
        if (!tracks->IsEmpty()) composite.AddCommand(tracks);
        if (!values->GetMap().IsEmpty()) composite.AddCommand(values);
    }

private:
    bool NamesCamera(const CLitProperty* value) const {
        const auto* const camera = dynamic_cast<const CLitPropEnum*>(value);
        return camera && m_cameras.contains(camera->GetValue());
    }

    static LitRef<CLitPropEnum> MakeOwnCamera(const CLitProperty& camera) {
        const LitRef<CLitPropEnum> own = LitClone(dynamic_cast<const CLitPropEnum&>(camera));
        own->SetValue(0);
        own->SetChanged(true);
        return own;
    }

    /// Null when no key names one of the cameras.
    LitRef<CLitTrack> CopyWithoutCameras(const CLitTrack* track) const {
        if (!track || !track->GetKeyMap()) return nullptr;
        const LitRef<CLitTrack> copy = LitClone(*track);
        for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
            if (NamesCamera(key->GetValue())) copy->GetKeyMap()->RemoveKey(time);
        return copy->GetKeyCount() != track->GetKeyCount() ? copy : nullptr;
    }

    const CLitVornic& m_core;
    const std::int32_t m_nId = CLitPropIDServer::Instance().GetID(u"Viewport.CameraToSeeInterface");
    std::set<std::uint32_t> m_cameras;
};

} // namespace

void LitAddRemoval(CLitCmdComposite& step, CLitVornic& core,
                   const std::vector<CLitAssyNode*>& objects) {
    const auto removal = LitMake<CLitCmdChangeActors>(&core);
    removal->RemoveActors(objects);
    if (removal->IsEmpty()) return;
    // Not what has to stay.
    const std::vector<CLitActor*> actors = removal->GetRemoved();
    const std::vector<CLitAssyNode*> gone(actors.begin(), actors.end());
    CameraLeaving(core, gone).AddCommandsTo(step);
    step.AddCommand(removal);
    for (CLitAssyNode* const actor : gone)
        if (auto* const capture = dynamic_cast<CLitIUpdatableCapture*>(actor))
            capture->ReleaseView(step, gone);
}
