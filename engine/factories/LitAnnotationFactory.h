#pragma once

#include "engine/factories/LitFactoryRegistrar.h"
#include "sgl/base/sglRef.h"

class CLitActor;
class CLitVornic;
class sglDrawable;

/// Makes actors that consist of one drawable: texts, measurements, lights, coordinate systems and
/// the like. They hang under the scene's "Collaborations" and find their anchors when everything
/// else is there.
///
/// What needs nothing beyond that is registered with its two classes alone:
///
///     const LitAnnotationRegistrar<CLitGrid, CLitDrawGrid> s_registrar{"CLitGrid"};
class CLitAnnotationFactory : public CLitKObjFactory {
public:
    bool Create(const platform::XmlElement& element, LitCreatedObjects& created, bool attach,
                CLitLoadContext& context) override;
    bool Resolve(const platform::XmlElement& element, CLitLoadContext& context) override;
    LitRef<CLitModifiable> CreateSample() override;

protected:
    /// Null when the document wants no such actor; nothing is made then.
    virtual LitRef<CLitActor> CreateActor(CLitVornic& core) = 0;
    /// Null for actors without a node.
    virtual sglRef<sglDrawable> CreateDrawable(CLitActor& actor) = 0;
    /// The actor has its name and its node, but no values yet: for handles, components and
    /// conversions of older documents.
    virtual void Prepare(CLitActor& /*actor*/, const platform::XmlElement& /*element*/,
                         CLitLoadContext& /*context*/) {}
    /// The actor has its values.
    virtual void Complete(CLitActor& /*actor*/, const platform::XmlElement& /*element*/,
                          CLitLoadContext& /*context*/) {}
};

/// The factory of an actor that is constructed with the core. A drawable that wants its core or its
/// actor (SetOwner) gets them.
template <class Actor, class Drawable>
class CLitAnnotationFactoryOf : public CLitAnnotationFactory {
protected:
    LitRef<CLitActor> CreateActor(CLitVornic& core) override { return LitMake<Actor>(&core); }
    sglRef<sglDrawable> CreateDrawable(CLitActor& actor) override {
        const auto drawable = sglMake<Drawable>();
        if constexpr (requires { drawable->SetVornic(GetVornic()); })
            drawable->SetVornic(GetVornic());
        if constexpr (requires { drawable->SetOwner(static_cast<Actor*>(&actor)); })
            drawable->SetOwner(static_cast<Actor*>(&actor));
        return drawable;
    }
};

template <class Actor, class Drawable>
using LitAnnotationRegistrar = LitFactoryRegistrar<CLitAnnotationFactoryOf<Actor, Drawable>>;
