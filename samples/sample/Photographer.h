/*
 * Sets up an offscreen viewport on a document, arranges parts, time and camera for each picture,
 * and stores the result as a view. Take does this for single pictures, and Film turns a series of
 * camera positions into animation tracks. Both rely on GoTo to move the parts and on LookAt to fit
 * them into a 4:3 window. Finish belongs after the pictures, as it applies the first view as the
 * opening state. The viewport and the document's visibility and time are shared by these calls, so
 * each sets up what it needs.
 */
#pragma once

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "samples/sample/Values.h"

#include <cmath>
#include <initializer_list>
#include <map>

/// Takes views of a document in a viewport that nobody sees.
class Photographer {
public:
    using Nodes = std::vector<LitRef<CLitKAssyGroup>>;

    explicit Photographer(CLitVornic& core) : m_core(core), m_manager(*core.GetViewportManager()) {
        m_manager.AddViewport(m_viewport.get());
        m_manager.SetCurrentViewport(m_viewport.get());
        // A list taken once: actors added later aren't in it and aren't touched when all are shown
        // or hidden. Take therefore switches notes and the cutting plane separately.
        core.GetSceneManager()->GetAllActors(m_all);
        m_manager.AddActorsToVisibilitySets(m_all);
        // Light from three sides, with satin highlights.
        SetValue<CLitPropEnum>(*m_viewport, u"Viewport.Render.Lighting.Mode", 3);
        SetValue<CLitPropUChar>(*m_viewport, u"Viewport.Lights.Diffuse", 144);
        SetValue<CLitPropUChar>(*m_viewport, u"Viewport.Lights.Specular", 28);
    }
    // The viewport stays, so that the document has its lights.
    ~Photographer() {
        // In the same order as in Take, so that parts hidden by the last shot also return to time
        // 0.
        m_manager.SetActorsVisibilityMode(m_all, LIT_MODE_SHOWN);
        GoTo(0);
    }
    // A copy's destructor would reset the document a second time, perhaps in the middle of the
    // other's work.
    Photographer(const Photographer&) = delete;
    Photographer& operator=(const Photographer&) = delete;

    struct Shot {
        const char* m_name;
        /// From which side, seen from the machine.
        sglVec3f m_side;
        /// Of the animation.
        int m_nTime = 0;
        /// What fills the picture; the whole machine, without any.
        Nodes m_subject = {};
        /// Without any, whatever isn't hidden.
        Nodes m_shown = {};
        // The lists are applied in the order shown, ghosts, hidden, and the later one wins: a
        // group in m_shown with a child in m_ghosts gives a ghosted child among solid parts.
        Nodes m_ghosts = {};
        Nodes m_hidden = {};
        CLitActor* m_pCuttingPlane = nullptr;
        // Visible in this shot and hidden again after it. Measurements among them also count when
        // the picture is framed; other texts don't.
        std::vector<CLitActor*> m_notes = {};
    };
    void Take(const Shot& shot) {
        // Hidden parts stay where they are while time passes.
        m_manager.SetActorsVisibilityMode(m_all, LIT_MODE_SHOWN);
        GoTo(shot.m_nTime);
        m_manager.SetActorsVisibilityMode(m_all,
                                          shot.m_shown.empty() ? LIT_MODE_SHOWN : LIT_MODE_HIDDEN);
        m_manager.SetActorsVisibilityMode(GetActors(shot.m_shown), LIT_MODE_SHOWN);
        m_manager.SetActorsVisibilityMode(GetActors(shot.m_ghosts), LIT_MODE_GHOSTED);
        m_manager.SetActorsVisibilityMode(GetActors(shot.m_hidden), LIT_MODE_HIDDEN);
        m_manager.SetActorVisibilityMode(shot.m_pCuttingPlane, LIT_MODE_SHOWN);
        m_manager.SetActorsVisibilityMode(shot.m_notes, LIT_MODE_SHOWN);

        // The default takes in parts that this shot hides, so pictures from one side at one time
        // keep the same scale whatever is hidden.
        std::vector<CLitActor*> subject =
            shot.m_subject.empty() ? GetParts() : GetActors(shot.m_subject);
        for (CLitActor* const note : shot.m_notes)
            if (note->IsMeasurement()) subject.push_back(note);
        // The side may have any length but zero, and mustn't point straight up or down, where
        // LookAt finds no horizontal direction.
        LookAt(subject, shot.m_side.normalized());
        // Texts that are whole in this window are whole in every other, too.
        m_viewport->ReturnToRoom({{1280, 960}, {}});
        // The view has to be captured before the plane and the notes are hidden again below.
        m_manager.GetViews().AddUnique(m_core.GetViewManager()->CaptureView(
            *m_viewport, QString::fromUtf8(shot.m_name), false));
        m_viewport->SetRoom({});
        m_manager.SetActorVisibilityMode(shot.m_pCuttingPlane, LIT_MODE_HIDDEN);
        m_manager.SetActorsVisibilityMode(shot.m_notes, LIT_MODE_HIDDEN);
    }

    struct Position {
        int m_nTime;
        sglVec3f m_side;
        /// How the parts lie at this time fills the picture.
        int m_nFramed;
    };
    /// Moves the document's camera through the animation.
    void Film(std::initializer_list<Position> positions) {
        CLitCameraActor& camera = *m_manager.GetCameraActor();
        // Keyed by property, and kept across positions, so that each camera property gets one
        // track with a key for each position.
        std::map<std::int32_t, LitRef<CLitTrack>> tracks;
        m_manager.SetActorsVisibilityMode(m_all, LIT_MODE_SHOWN);
        for (const Position& position : positions) {
            // Framing and key time may differ: {0, side, 50} has the camera stand at time 0 where
            // it will fit the parts as they lie at 50.
            GoTo(position.m_nFramed);
            LookAt(GetParts(), position.m_side.normalized());
            camera.CaptureFromViewport();
            CLitModifierList anchors;
            camera.AppendAnchorModifiers(anchors);
            for (const LitRef<CLitIModifier>& anchor : anchors) {
                // A copy, so that the key's value doesn't depend on a property of the camera,
                // which moves on with the next position.
                const LitRef<CLitProperty> place = LitClone(*anchor->GetProperty());
                LitRef<CLitTrack>& track = tracks[anchor->GetPropertyID()];
                if (!track) {
                    track = LitMake<CLitTrack>(anchor);
                    track->SetKeyMap(LitMake<CLitKeyMap>());
                }
                track->GetKeyMap()->AddKeyValue(position.m_nTime, place);
            }
        }
        // Added after the loop, so that GoTo above never plays a half-finished camera track.
        for (const auto& [id, track] : tracks)
            m_core.GetKeyframer()->AddTracks({track});
    }

    /// What was taken first is what the document opens with.
    void Finish() {
        m_manager.ApplyView(m_manager.GetFirstUserView());
        // The camera takes over the applied view from the viewport before its neutral set is
        // captured; the other way round, the old position would be kept.
        m_viewport->SetRoom({});
        m_manager.GetCameraActor()->CaptureFromViewport();
        m_manager.GetCameraActor()->CaptureNeutralSet();
    }

    std::vector<CLitActor*> GetParts() const {
        // Works on a copy, as m_all must keep the special actors for showing and hiding.
        std::vector<CLitActor*> parts = m_all;
        std::erase_if(parts, [](const CLitActor* part) { return part->IsSpecialActor(); });
        return parts;
    }

    void GoTo(int time) {
        m_core.GetKeyframer()->SetTimePos(float(time), nullptr, true);
        // Changes are published and boxes discarded before anyone measures: LookAt reads world
        // bounds, which have to match the new time.
        m_core.GetSceneManager()->GetAssyRoot()->PublishChanges();
        m_manager.InvalidateBoxes();
    }

private:
    static void AppendActors(CLitAssyNode& node, std::vector<CLitActor*>& actors) {
        // A node can be both actor and group, so neither test excludes the other; the children
        // follow their parent.
        if (CLitActor* const actor = node.AsActor()) actors.push_back(actor);
        if (CLitAssyGroup* const group = node.AsGroup())
            for (CLitAssyNode& child : group->GetChildren())
                AppendActors(child, actors);
    }

    static std::vector<CLitActor*> GetActors(const Nodes& nodes) {
        std::vector<CLitActor*> actors;
        for (const LitRef<CLitKAssyGroup>& node : nodes)
            AppendActors(*node, actors);
        return actors;
    }

    // As near as the parts allow in a window of four to three.
    void LookAt(const std::vector<CLitActor*>& parts, const sglVec3f& side) {
        CLitCamera& camera = *m_viewport->GetCamera();
        constexpr sglVec3f zenith{0, 0, 1};
        constexpr float aspect = 4.0f / 3;
        const sglVec3f right = zenith.cross(side).normalized(), up = side.cross(right);
        // Half the picture's height at distance 1, with the field of view taken as vertical and in
        // radians.
        const float slope = std::tan(float(camera.GetFieldOfView()) / 2);
        CLitBBox all;
        for (CLitActor* const part : parts)
            all.Merge(part->GetWorldBound());
        float distance = 0;
        for (CLitActor* const part : parts) {
            const CLitBBox box = part->GetWorldBound();
            // An empty box has no usable size or centre and would spoil the distance.
            if (box.isEmpty()) continue;
            const sglVec3f half = box.GetSize() * 0.5f;
            // The three bits of corner choose the signs: 5 is binary 101 and gives +x, -y, +z.
            for (int corner = 0; corner < 8; ++corner) {
                const sglVec3f point =
                    box.GetCenter() - all.GetCenter() +
                    sglVec3f{corner & 1 ? half.x : -half.x, corner & 2 ? half.y : -half.y,
                             corner & 4 ? half.z : -half.z};
                // How far the camera must stand from this corner. With 30 upwards, 60 sideways and
                // a slope of 0.5, it is max(30, 45) / 0.5 = 90. A corner 10 nearer to the camera
                // than the centre then needs 100 from the centre; the largest such value counts.
                const float reach =
                    std::max(std::abs(point.dot(up)), std::abs(point.dot(right)) / aspect) / slope;
                distance = std::max(distance, point.dot(side) + reach);
            }
        }
        camera.SetFrame(CLitFrame(all.GetCenter() + side * distance, right, up));
        camera.SetTargetPosition(all.GetCenter());
    }

    CLitVornic& m_core;
    CLitViewportManager& m_manager;
    const LitRef<CLitViewport> m_viewport = LitMake<CLitViewport>();
    std::vector<CLitActor*> m_all;
};
