#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/camera/LitDrawCameraActor.h"
#include "Fennix/forms/LitXml.h"

namespace {

/// The document has its own camera from the start: its element only has values for it.
class CLitCameraActorFactory : public CLitAnnotationFactory {
public:
    bool Create(const platform::XmlElement& element, LitCreatedObjects& created, bool attach,
                CLitLoadContext& context) override {
        return FindOwnCamera(element) ||
               CLitAnnotationFactory::Create(element, created, attach, context);
    }
    // When the objects are there on which eye and target may ride.
    bool Resolve(const platform::XmlElement& element, CLitLoadContext& context) override {
        CLitCameraActor* camera = FindOwnCamera(element);
        // What is only inserted doesn't change how the document is seen.
        if (camera && !context.m_bAsDocument && !context.m_pScenario) return true;
        if (!camera) camera = dynamic_cast<CLitCameraActor*>(FindObject(element, context));
        if (!camera) return false;
        LoadValues(element, *camera, context);
        return true;
    }
    bool LoadScenario(const platform::XmlElement& element, CLitLoadContext& context) override {
        return Resolve(element, context);
    }

protected:
    // Viewports know cameras by their numbers: those of another document get free ones.
    void Prepare(CLitActor& camera, const platform::XmlElement&,
                 CLitLoadContext& context) override {
        if (context.m_bAsDocument || context.m_path.isEmpty()) return;
        const CLitAObjGlobalServer& server = *m_pVornic->GetObjGlobalServer();
        const bool isInside = !context.m_identifierPrefix.isEmpty();
        const QString name = camera.GetName();
        QString free = name;
        // A document that is merged with this one has its names among this one's own already.
        for (int i = 1;
             server.FindModifiable(free) || (server.IsOwnName(free) && (isInside || free != name));
             ++i)
            free = CLitCameraActor::NAME.toString() + QString::number(i);
        context.m_names[name] = free;
        if (!isInside && free != name) context.m_nodeNames[name] = free;
        camera.SetName(free);
    }
    LitRef<CLitActor> CreateActor(CLitVornic& core) override {
        const auto camera = LitMake<CLitCameraActor>(&core);
        camera->CreateDefaultAnchors();
        return camera;
    }
    sglRef<sglDrawable> CreateDrawable(CLitActor& actor) override {
        return sglMake<CLitDrawCameraActor>(static_cast<CLitCameraActor*>(&actor));
    }

private:
    CLitCameraActor* FindOwnCamera(const platform::XmlElement& element) const {
        if (!m_pVornic || XmlGetAttribute(element, "Ident") != CLitCameraActor::NAME)
            return nullptr;
        const CLitViewportManager* const manager = m_pVornic->GetViewportManager();
        return manager ? manager->GetCameraActor() : nullptr;
    }
};

const LitFactoryRegistrar<CLitCameraActorFactory> s_factory{"CLitCameraActor"};

} // namespace
