#include "engine/actors/LitCameraActor.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/LitSceneManager.h"
#include "engine/document/LitVornic.h"
#include "engine/scene/LitActor.h"
#include "engine/scene/LitKAssyRoot.h"
#include "engine/storage/LitFList.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "samples/sample/GearMotor.h"

#include <cmath>
#include <initializer_list>

namespace {

using Nodes = std::vector<GearMotor::Node>;

Nodes Join(std::initializer_list<Nodes> lists) {
    Nodes all;
    for (const Nodes& list : lists)
        all.insert(all.end(), list.begin(), list.end());
    return all;
}

void AppendActors(CLitAssyNode& node, std::vector<CLitActor*>& actors) {
    if (CLitActor* const actor = node.AsActor()) actors.push_back(actor);
    if (CLitAssyGroup* const group = node.AsGroup())
        for (CLitAssyNode& child : group->GetChildren())
            AppendActors(child, actors);
}

std::vector<CLitActor*> GetActors(const Nodes& nodes) {
    std::vector<CLitActor*> actors;
    for (const GearMotor::Node& node : nodes)
        AppendActors(*node, actors);
    return actors;
}

/// Takes views of the machine in a viewport that nobody sees.
class Photographer {
public:
    explicit Photographer(CLitVornic& core) : m_core(core), m_manager(*core.GetViewportManager()) {
        m_manager.AddViewport(m_viewport.get());
        m_manager.SetCurrentViewport(m_viewport.get());
        m_viewport->OnSize(1280, 720);
        core.GetSceneManager()->GetAllActors(m_all);
        m_manager.AddActorsToVisibilitySets(m_all);
    }
    // The document keeps the views, not the viewport.
    ~Photographer() {
        m_manager.SetActorsVisibilityMode(m_all, LIT_MODE_SHOWN);
        GoTo(0);
        m_manager.RemoveViewport(m_viewport.get());
        m_viewport->OnDestroy();
    }
    Photographer(const Photographer&) = delete;
    Photographer& operator=(const Photographer&) = delete;

    struct Shot {
        const char* m_name;
        /// From which side, seen from the machine.
        sglVec3f m_side;
        /// Of the animation.
        int m_nTime = 0;
        /// What fills the picture; everything that is shown, without any.
        Nodes m_subject = {};
        /// Without any, whatever isn't hidden.
        Nodes m_shown = {};
        Nodes m_ghosts = {};
        Nodes m_hidden = {};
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

        CLitBBox box;
        for (const GearMotor::Node& node : shot.m_subject)
            box.Merge(node->GetWorldBound());
        if (box.isEmpty()) box = m_manager.ComputeSceneBox();
        LookAt(box, shot.m_side.normalized());
        m_manager.GetViews().Append(m_core.GetViewManager()->CaptureView(
            *m_viewport, QString::fromUtf8(shot.m_name), false));
    }

    /// What was taken first is what the document opens with.
    void Finish() {
        m_manager.ApplyView(m_manager.GetFirstUserView());
        m_manager.GetCameraActor()->CaptureFromViewport();
        m_manager.GetCameraActor()->CaptureNeutralSet();
    }

private:
    // As near as the corners of the box allow in a window that is half as wide again as high.
    void LookAt(const CLitBBox& box, const sglVec3f& side) {
        CLitCamera& camera = *m_viewport->GetCamera();
        constexpr sglVec3f zenith{0, 0, 1};
        constexpr float aspect = 1.5f, margin = 1.1f;
        const sglVec3f right = zenith.cross(side).normalized(), up = side.cross(right);
        const float slope = std::tan(float(camera.GetFieldOfView()) / 2) / margin;
        const sglVec3f half = box.GetSize() * 0.5f;
        float distance = 0;
        for (int corner = 0; corner < 8; ++corner) {
            const sglVec3f point{corner & 1 ? half.x : -half.x, corner & 2 ? half.y : -half.y,
                                 corner & 4 ? half.z : -half.z};
            const float reach =
                std::max(std::abs(point.dot(up)), std::abs(point.dot(right)) / aspect) / slope;
            distance = std::max(distance, point.dot(side) + reach);
        }
        camera.SetFrame(CLitFrame(box.GetCenter() + side * distance, right, up));
        camera.SetTargetPosition(box.GetCenter());
    }

    void GoTo(int time) {
        m_core.GetKeyframer()->SetTimePos(float(time), nullptr, true);
        m_core.GetSceneManager()->GetAssyRoot()->PublishChanges();
        m_manager.InvalidateBoxes();
    }

    CLitVornic& m_core;
    CLitViewportManager& m_manager;
    const LitRef<CLitViewport> m_viewport = LitMake<CLitViewport>();
    std::vector<CLitActor*> m_all;
};

} // namespace

void AddViews(CLitVornic& core, const GearMotor& motor) {
    constexpr int STAGE_APART = 595, ALL_APART = 960;
    const Nodes gears = Join({{motor.m_sunGear, motor.m_planetStage, motor.m_ringGear}});
    const Nodes shells{motor.m_housing,   motor.m_endShield, motor.m_fanCover,
                       motor.m_motorSide, motor.m_ringGear,  motor.m_outputHousing,
                       motor.m_clearCover};
    Photographer photographer(core);
    photographer.Take({.m_name = "Whole machine", .m_side = {1, 0.9f, 0.7f}});
    photographer.Take({.m_name = "Inside",
                       .m_side = {0.5f, 1, 0.35f},
                       .m_ghosts = shells,
                       .m_hidden = Join({motor.m_coverScrews,
                                         motor.m_housingBolts,
                                         motor.m_tieBolts,
                                         {motor.m_plate, motor.m_outputSeal}})});
    photographer.Take({.m_name = "Gear train",
                       .m_side = {1, 0.45f, 0.35f},
                       .m_subject = gears,
                       .m_shown = Join({gears, {motor.m_rotor}})});
    photographer.Take({.m_name = "Planet stage",
                       .m_side = {0.6f, 1, 0.5f},
                       .m_nTime = STAGE_APART,
                       .m_subject = {motor.m_planetStage},
                       .m_shown = {motor.m_planetStage}});
    photographer.Take({.m_name = "Terminal box",
                       .m_side = {0.5f, 0.8f, 1},
                       .m_subject = {motor.m_terminalBox},
                       .m_hidden = Join({{motor.m_terminalLid}, motor.m_lidScrews})});
    photographer.Take({.m_name = "All parts", .m_side = {0.35f, 1, 0.4f}, .m_nTime = ALL_APART});
    photographer.Finish();
}
