/*
 * Builds composite actors from their XML elements: an actor is created empty, Prepare fills a new
 * geode with the components that its child elements describe, and for PMI items Complete attaches
 * the associated faces. The static registrars at the end make the factories known by class name
 * when the program starts.
 */
#include "engine/actors/pmi/LitActorCompositeKinds.h"
#include "engine/actors/shapes/LitLooseGeometry.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "platform/Xml.h"
#include "sgl/nodes/sglGeode.h"

namespace {

/// The actor's geode holds the components that its element lists.
template <class Actor>
class CLitCompositeFactory : public CLitAnnotationFactory {
protected:
    LitRef<CLitActor> CreateActor(CLitVornic& core) override { return LitMake<Actor>(&core); }
    // No drawable of its own, since all geometry comes from the components that Prepare creates.
    sglRef<sglDrawable> CreateDrawable(CLitActor&) override { return nullptr; }
    void Prepare(CLitActor& actor, const platform::XmlElement& element,
                 CLitLoadContext& context) override {
        const sglRef<sglGeode> geode = MakeAnnotationGeode(nullptr);
        // Text and comment nodes between the elements are skipped; the name of each element
        // selects the component class.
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
        // Without loose geometry the actor simply has no faces to light up. The cast below holds
        // because CreateActor of this factory makes exactly that class.
        if (const sglRef<sglGeode> faces = LitLoadLooseGeometry(*m_pVornic, element, context))
            static_cast<CLitActorCompositePmi&>(actor).SetAssociatedGeometry(faces.get());
    }
};

const LitFactoryRegistrar<CLitCompositeFactory<CLitActorCompositeIntersect>> s_intersectFactory{
    "CLitActorCompositeIntersect"};
const LitFactoryRegistrar<CLitActorCompositePmiFactory> s_pmiFactory{"CLitActorCompositePmi",
                                                                     "CLitActorComposite"};

} // namespace
