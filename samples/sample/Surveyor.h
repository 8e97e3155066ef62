#pragma once

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/measurements/base/LitQuotation.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/viewport/LitViewportManager.h"

/// Puts measurements on parts as they lie now. Places are given in the world.
class Surveyor {
public:
    /// An anchor: on a part, or free.
    struct Place {
        CLitKAssyGroup* m_pPart;
        CLitFrame m_frame;
    };
    static Place Point(CLitKAssyGroup* part, const sglVec3f& point) {
        return Line(part, point, {1, 0, 0});
    }
    static Place Line(CLitKAssyGroup* part, const sglVec3f& start, const sglVec3f& direction) {
        Place place{part, {}};
        place.m_frame.SetFromOriginAndXAxis(start, direction);
        return place;
    }
    /// A plane or a circle.
    static Place Face(CLitKAssyGroup* part, const sglVec3f& point, const sglVec3f& normal) {
        Place place{part, {}};
        place.m_frame.SetFromOriginAndZAxis(point, normal);
        return place;
    }

    explicit Surveyor(CLitVornic& core) : m_core(core) {}

    /// `prepare(measurement)` gives it what its anchors don't say.
    template <class Measurement, class Prepare = void (*)(Measurement&)>
    Measurement* Add(
        const QString& name, const std::vector<Place>& places, const sglVec3f& label,
        Prepare prepare = [](Measurement&) {}) {
        const LitRef<Measurement> measurement = CreateMeasurement<Measurement>(&m_core);
        CLitDrawText& drawable = *measurement->GetDrawText();
        drawable.SetBkColor({255, 255, 255});
        drawable.m_nAttachKind = LIT_ATTACH_MODEL;
        std::int32_t id = 0;
        for (const Place& place : places) {
            const auto anchor = LitMake<CLitAnchor3D>();
            anchor->m_nId = id++;
            anchor->SetOwner(place.m_pPart);
            anchor->SetWorldFrame(place.m_frame);
            measurement->AddAnchor(anchor.get());
        }
        prepare(*measurement);
        measurement->UpdateFromAnchors();
        measurement->SetPosition(measurement->GetWorldFrame().PointToLocal(label));
        Enter(*measurement, name);
        return measurement.get();
    }

    /// Makes a finished actor part of the document.
    void Enter(CLitActor& actor, const QString& name) {
        actor.CLitObject::SetName(QStringLiteral("Measurement%1").arg(++m_nMeasurements));
        m_core.GetSceneManager()->GetAssyRoot()->AddChild(&actor);
        actor.SetDisplayName(name);
        actor.CaptureNeutralSet();
        LitActorList taken;
        m_core.GetSceneManager()->TakeIn({&actor}, taken);
        m_new.push_back(&actor);
    }

    /// Hides, for views to show them, those that were added since the last call, and returns them.
    std::vector<CLitActor*> HideNew() {
        for (CLitActor* const actor : m_new) {
            m_core.GetViewportManager()->SetActorVisibilityMode(actor, LIT_MODE_HIDDEN);
            actor->SetVisibilityState(LIT_INVISIBLE, false);
        }
        return std::exchange(m_new, {});
    }

private:
    CLitVornic& m_core;
    std::vector<CLitActor*> m_new;
    int m_nMeasurements = 0;
};
