/*
 * Gives each document that is set up a ground and lets the rest of the engine reach it through
 * CLitRendererEnvironment. SetUpGround creates the environment if the scene manager has none and
 * enters its ground as an actor. When a document or a scenario is loaded, the factory fills that
 * same ground instead of making another. The environment's methods pass on to the ground or its
 * settings, which hold the values.
 */
#include "engine/actors/ground/LitRendererEnvironment.h"

#include "engine/actors/ground/LitActorGround.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitDocumentSetUp.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitViewportManager.h"

namespace {

void SetUpGround(CLitVornic& core) {
    CLitSceneManager* const scene = core.GetSceneManager();
    if (!scene) return;
    if (!scene->GetEnvironment()) scene->SetEnvironment(LitMake<CLitRendererEnvironment>(core));
    // From then on it is shown, hidden and picked like any other actor.
    CLitActorGround* const ground = scene->GetEnvironmentActor();
    // Without a scene or a viewport manager the environment still exists, but its ground isn't
    // entered anywhere.
    if (!ground || !scene->GetScene() || !core.GetViewportManager()) return;
    if (ground->IsVisible()) scene->AddActor(ground);
    // Done for a hidden ground too, though that one isn't added to the scene above.
    core.GetViewportManager()->AddActorToVisibilitySet(ground);
}

/// Loads the element into the ground that the document has.
class CLitActorGroundFactory : public CLitKObjFactory {
public:
    // Makes nothing and adds nothing to the created objects; the result only tells whether there
    // is a ground for Resolve to fill.
    bool Create(const platform::XmlElement&, LitCreatedObjects&, bool, CLitLoadContext&) override {
        return FindGround();
    }
    bool Resolve(const platform::XmlElement& element, CLitLoadContext& context) override {
        CLitActorGround* const ground = FindGround();
        // What is only inserted doesn't change how the document is seen.
        if (ground && (context.m_bAsDocument || context.m_pScenario))
            LoadValues(element, *ground, context);
        // A scenario changes the values above but not the neutral visibility, which only a whole
        // document brings along.
        if (ground && context.m_bAsDocument) {
            ground->ReadNeutralVisibility(element);
            if (ground->GetVisibilityState() != LIT_LIVING)
                m_pVornic->GetViewportManager()->SetActorVisibilityMode(
                    ground, ground->GetVisibilityState());
        }
        // True whenever there is a ground, even if the context left its values alone.
        return ground;
    }
    bool LoadScenario(const platform::XmlElement& element, CLitLoadContext& context) override {
        // Values are taken only if the context has its scenario set, or is that of a document.
        return Resolve(element, context);
    }

private:
    CLitActorGround* FindGround() const {
        // Without a core, a scene manager or an environment's ground the result is null, which
        // Create and Resolve report as false.
        const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
        return scene ? scene->GetEnvironmentActor() : nullptr;
    }
};

// These two objects do their work by being constructed when the program starts; nothing here calls
// SetUpGround or the factory directly.
const LitDocumentSetUpRegistrar s_groundSetUp(&SetUpGround);
const LitFactoryRegistrar<CLitActorGroundFactory> s_groundFactory{"CLitActorGround"};

} // namespace

CLitRendererEnvironment::CLitRendererEnvironment(CLitVornic& core)
    : m_ground(LitMake<CLitActorGround>(&core)) {
    // Taken before any document's values are loaded, so the neutral set is that of a newly made
    // ground.
    m_ground->CaptureNeutralSet();
}

CLitRendererEnvironment::~CLitRendererEnvironment() = default;

CLitObject* CLitRendererEnvironment::GetGroundObject() const { return m_ground.get(); }

// Asks whether the ground is in view, whereas the tests for shadows and reflection below look at
// its visibility mode.
bool CLitRendererEnvironment::IsGroundVisible() const { return m_ground->IsInView(); }

CLitFrame CLitRendererEnvironment::GetGroundFrame() const { return m_ground->GetDiscFrame(); }

bool CLitRendererEnvironment::FitGround(float size, const sglVec3f& point) {
    return m_ground->FitToBound(size, point);
}

void CLitRendererEnvironment::DrawGround() { m_ground->DrawGround(); }

bool CLitRendererEnvironment::IsGroundGridOn() const {
    return m_ground->GetSettings().GetViewportRenderGroundGrid();
}

void CLitRendererEnvironment::SetGroundGrid(bool on) {
    m_ground->GetSettings().SetViewportRenderGroundGrid(on);
}

bool CLitRendererEnvironment::AreGroundShadowsOn() const {
    // The setting counts only while the ground is shown. After SetGroundShadows(true) on a hidden
    // ground this still gives false, and turns true once the ground is shown; the result is
    // therefore not the stored setting.
    return m_ground->GetVisibilityMode() == LIT_MODE_SHOWN &&
           m_ground->GetSettings().GetViewportRenderGroundShadows();
}

void CLitRendererEnvironment::SetGroundShadows(bool on) {
    m_ground->GetSettings().SetViewportRenderGroundShadows(on);
}

std::uint32_t CLitRendererEnvironment::GetGroundShadowPasses() const {
    return m_ground->GetSettings().GetViewportRenderGroundShadowsNbPass();
}

void CLitRendererEnvironment::SetGroundShadowPasses(std::uint32_t passes) {
    m_ground->GetSettings().SetViewportRenderGroundShadowsNbPass(passes);
}

bool CLitRendererEnvironment::IsGroundReflectOn() const {
    // Depends on the visibility mode in the same way as the shadows, while the opacity and blur
    // getters below give their settings even when no reflection is drawn.
    return m_ground->GetVisibilityMode() == LIT_MODE_SHOWN &&
           m_ground->GetSettings().GetViewportRenderGroundReflect();
}

void CLitRendererEnvironment::SetGroundReflect(bool on) {
    m_ground->GetSettings().SetViewportRenderGroundReflect(on);
}

float CLitRendererEnvironment::GetGroundReflectOpacity() const {
    // The mirror image's share in the mixed colour: at 0 the painter leaves the disc's own colour,
    // at 1 only the mirror image's.
    return m_ground->GetSettings().GetViewportRenderGroundReflectOpacity();
}

void CLitRendererEnvironment::SetGroundReflectOpacity(float opacity) {
    m_ground->GetSettings().SetViewportRenderGroundReflectOpacity(opacity);
}

bool CLitRendererEnvironment::IsGroundReflectBlurOn() const {
    return m_ground->GetSettings().GetViewportRenderGroundReflectBlur();
}

float CLitRendererEnvironment::GetGroundAlpha() const {
    return m_ground->GetSettings().GetViewportRenderGroundAlpha();
}

void CLitRendererEnvironment::SetGroundAlpha(float alpha) {
    m_ground->GetSettings().SetViewportRenderGroundAlpha(alpha);
}

QString CLitRendererEnvironment::GetGroundTexture() const {
    return m_ground->GetSettings().GetViewportRenderGroundTexture();
}

void CLitRendererEnvironment::SetGroundTexture(const QString& path) {
    // Goes through the ground rather than straight to its settings as the other setters do, so a
    // new path should be set here and not in the property set.
    m_ground->SetTexturePath(path);
}
