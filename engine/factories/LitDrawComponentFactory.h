#pragma once

#include "Fennix/object/LitRef.h"

class CLitActor;
class CLitDrawComponent;
class CLitLoadContext;
class QString;
class sglGeode;
namespace platform {
class XmlElement;
}

/// An actor that is made of several drawable components, which its element holds.
class CLitIComposite {
public:
    /// Keeps the component.
    virtual void AddComponent(CLitDrawComponent* component) = 0;

protected:
    ~CLitIComposite() = default;
};

/// Makes the drawable components of actors from their elements.
class CLitDrawComponentFactory {
public:
    /// Puts the component into the geode and the actor's list. False, and nothing is made, for a
    /// class that is no component, without a geode, and for an actor without components.
    static bool CreateComponent(const platform::XmlElement& element, const QString& className,
                                CLitActor* actor, sglGeode* geode, CLitLoadContext& context);
};

/// Makes a component known by its class name. The function makes an empty one for its actor; it
/// reads what it is made of in CLitDrawComponent::ReadXml. At namespace scope in the component's
/// source:
///
///     const LitComponentRegistrar s_registrar("CLitDrawExtremity", [](CLitActor&) { ... });
struct LitComponentRegistrar {
    using Maker = LitRef<CLitDrawComponent> (*)(CLitActor& actor);
    LitComponentRegistrar(const char* className, Maker maker);
};
