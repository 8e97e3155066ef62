#include "engine/actors/pmi/LitActorCompositeKinds.h"
#include "engine/factories/LitActorFactory.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "Fennix/forms/LitXml.h"
#include "sgl/nodes/sglGeode.h"

namespace {

/// The actor's geode holds the components that its element lists.
template <class Actor>
class CLitCompositeFactory : public CLitAnnotationFactory {
protected:
    LitRef<CLitActor> CreateActor(CLitVornic& core) override { return LitMake<Actor>(&core); }
    sglRef<sglDrawable> CreateDrawable(CLitActor&) override { return nullptr; }
    void Prepare(CLitActor& actor, const platform::XmlElement& element,
                 CLitLoadContext& context) override {
        const sglRef<sglGeode> geode = MakeAnnotationGeode(nullptr);
        for (const platform::XmlElement& child : element)
            if (child.isElement())
                CLitDrawComponentFactory::CreateComponent(child, child.name(), &actor, geode.get(),
                                                          context);
        actor.SetGeode(geode.get());
    }
};

class CLitActorCompositePmiFactory : public CLitCompositeFactory<CLitActorCompositePmi> {
protected:
    void Complete(CLitActor& actor, const platform::XmlElement& element,
                  CLitLoadContext& context) override {
        const QString geometry = XmlGetAttribute(element, "IdentGeom");
        if (!geometry.isEmpty() && CLitActorFactory::IsGeometryWanted(*m_pVornic, context))
            static_cast<CLitActorCompositePmi&>(actor).SetAssociatedGeometry(
                CLitActorFactory::LoadLooseGeometry(*m_pVornic, geometry, context).get());
    }
};

const LitFactoryRegistrar<CLitCompositeFactory<CLitActorCompositeIntersect>> s_intersectFactory{
    "CLitActorCompositeIntersect"};
const LitFactoryRegistrar<CLitActorCompositePmiFactory> s_pmiFactory{"CLitActorCompositePmi",
                                                                     "CLitActorComposite"};

} // namespace
