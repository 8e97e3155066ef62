/*
 * Covers what the scene manager shows and the OpenGL it needs: the active coordinate system, the
 * target object, materials put aside for a while, the start of the graphics library and the
 * counting of what is drawn. SetActiveCS replaces the system from which GetCurrentCSFrame takes
 * its frame. PushActorStates and FlushPendingStates are a pair that shares m_pendingStates.
 * LogOpenGLInfo can be called again until a driver is there.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneActors.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/readers/LitInteropPlugins.h"
#include "engine/viewport/LitICoordinateSystem.h"
#include "engine/views/camera/LitTargetObject.h"
#include "Fennix/services/LitXmlLog.h"
#include "Fennix/services/LitXmlLogStream.h"
#include "platform/Folders.h"
#include "sgl/base/sglOStream.h"
#include "sgl/draw/sglRenderStats.h"
#include "sgl/io/sglPluginRegistry.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglScene.h"
#include "sgl/sgl.h"
#include "sgl/text/sglBitmapFont.h"

#include <QCoreApplication>

// Active coordinate system

CLitFrame CLitSceneManager::GetCurrentCSFrame() const {
    // With no active system, or one that is no actor, the cast gives null and a default frame is
    // returned.
    const auto* const system = dynamic_cast<const CLitActor*>(m_activeCS.GetObject().get());
    return system ? system->GetWorldFrame().CopyWithoutScale() : CLitFrame();
}

// With force, the same system is announced again, as a refresh instead of a change.
void CLitSceneManager::SetActiveCS(const LitForwardRef<CLitCS>& system, bool force) {
    const bool changed = system.get() != m_activeCS.get();
    if (!changed && !force) return;
    const LitForwardRef<CLitCS> previous = std::exchange(m_activeCS, system);
    // For the time of a drawing only: nobody hears of it.
    if (IsActorSetOpen()) return;
    // Off comes before on. When a refresh is forced, both entries are the same system, and the
    // reverse order would leave it switched off.
    for (const auto& [which, on] : {std::pair(previous, false), std::pair(system, true)})
        if (auto* drawn = dynamic_cast<CLitICoordinateSystem*>(which.GetObject().get()))
            drawn->SetCurrent(on);
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_TEXTS)) {
        actor->InvalidateBound();
        MarkForRefresh(actor);
    }
    // After a change observers get the former system, as the new one is already in m_activeCS.
    // After a refresh they get the present one.
    if (changed)
        Send(&CLitIObsSceneManager::OnActiveCSChanged, this, previous.get());
    else
        Send(&CLitIObsSceneManager::OnActiveCSRefreshed, this, m_activeCS.get());
}

// Target object

CLitTargetObject* CLitSceneManager::GetTargetObject() {
    // Made at the first request. Without a document there is nothing to make it from, so callers
    // can get null.
    if (!m_targetObject && m_pVornic) m_targetObject = MakeTargetObject(*m_pVornic);
    return m_targetObject.get();
}

void CLitSceneManager::SetTargetObject(const LitForwardRef<CLitTargetObject>& object) {
    // The member holds the new object before the former actor is removed. Setting the same object
    // again removes nothing.
    const LitForwardRef<CLitTargetObject> former = std::exchange(m_targetObject, object);
    if (former.get() != object.get())
        RemoveActor(dynamic_cast<CLitActor*>(former.GetObject().get()));
}

// Materials

void CLitSceneManager::PushActorStates(const LitActorList& actors) {
    for (CLitActor* actor : actors) {
        if (!actor) continue;
        PendingState state{actor, {}};
        actor->GetMaterial(state.m_material, false);
        m_pendingStates.push_back(std::move(state));
    }
}

// If an actor was pushed while red and again while blue, going backwards applies blue, then red,
// and it ends red. The list is emptied first, so that a state pushed during the updates waits for
// the next flush.
void CLitSceneManager::FlushPendingStates() {
    const std::vector<PendingState> states = std::exchange(m_pendingStates, {});
    // The state that was kept first is the one to go back to.
    for (auto state = states.rbegin(); state != states.rend(); ++state)
        state->m_actor->UpdateRenderStates(state->m_material);
}

// OpenGL

void CLitSceneManager::LogOpenGLInfo() {
    static bool s_bStarted = false;
    const std::string folder = platform::programFolder().toStdString();
    if (!s_bStarted) {
        const sglDriver driver = sglDriver::current();
        // Models can be read without OpenGL too.
        sglInitPluginRegistry(CLitIO::GetFormatFlags(), folder);
        // s_bStarted is still false here, so the next call tries again. Until a driver reports its
        // version, the plug-in registry is set up at each call.
        if (driver.version.empty()) return;
        s_bStarted = true;
        // Without hardware support, one texture unit has to do. Scenes are built for their number,
        // which therefore holds until the next start.
        if (!CLitPreferences::GetInstance().GetHardwareSupportOGL())
            qputenv("SGL_NUM_TEXTURE_UNITS", "1");
        sgl::initialize(GetXmlLogStream(), driver);
        for (const auto& [caption, text] : {std::pair{"OpenGL vendor", &driver.vendor},
                                            std::pair{"OpenGL renderer", &driver.renderer},
                                            std::pair{"OpenGL version", &driver.version},
                                            std::pair{"OpenGL extensions", &driver.extensions}})
            CLitXmlLog::Instance().WriteMessage(QLatin1String(caption) + QLatin1String(": ") +
                                                QString::fromStdString(*text));
        RegisterInteropPlugins();
    }
    sgl::setDefaultBitmapFont(sglMake<sglBitmapFont8x13>().get());
}

void CLitSceneManager::ReleaseDisplayObjects() {
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_ALL))
        actor->RefreshDrawables(true);
    // The drawables are released first, so that what they gave up is already waiting when the two
    // flushes run.
    sgl::flushDeletedDisplayLists();
    sgl::flushDeletedTextures();
}

void CLitSceneManager::RefreshStatistics() {
    LitFrameStatistics statistics;
    sglRenderStats stats;
    std::vector<sglNode*> nodes;
    if (m_scene) nodes.push_back(m_scene.get());
    // Walks the scene with a stack of its own instead of recursion, so depth doesn't matter. A
    // node below two parents is counted twice.
    while (!nodes.empty()) {
        sglNode* const node = nodes.back();
        nodes.pop_back();
        ++statistics.m_nNodes;
        if (const auto* group = dynamic_cast<const sglGroup*>(node)) {
            for (std::size_t i = 0; i < group->getNumChildren(); ++i)
                nodes.push_back(group->getChild(i));
        } else if (const auto* geode = dynamic_cast<const sglGeode*>(node)) {
            // Adds 1 for a geode with an owner, else 0. An actor with three geodes therefore
            // counts as three.
            statistics.m_nActors += geode->getOwner() != nullptr;
            for (std::size_t i = 0; i < geode->getNumGeometries(); ++i)
                geode->getGeometry(i)->accumulateStatistics(stats);
        }
    }
    for (const sglRenderStats::Geometry& kind : stats.geometry) {
        statistics.m_nTriangles += std::int32_t(kind.triangles);
        statistics.m_nPrimitives += std::int32_t(kind.primitives);
        statistics.m_nPoints += std::int32_t(kind.vertices);
        statistics.m_nDrawCalls += std::int32_t(kind.sets);
    }
    // Assigned once at the end, so that m_statistics never holds a partial count. Without a scene
    // it becomes a fresh, default set.
    m_statistics = statistics;
}
