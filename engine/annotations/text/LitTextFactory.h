#pragma once

#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/factories/LitAnnotationFactory.h"

/// Gives a text the components that its element holds beside its label.
void LoadTextComponents(CLitActor& text, const platform::XmlElement& element,
                        CLitLoadContext& context);

/// The factory of a text whose label is of that class.
template <class Actor, class Drawable>
class CLitTextFactoryOf : public CLitAnnotationFactoryOf<Actor, Drawable> {
protected:
    // After the values: setting the label's position moves the components.
    void Complete(CLitActor& actor, const platform::XmlElement& element,
                  CLitLoadContext& context) override {
        LoadTextComponents(actor, element, context);
    }
};

template <class Actor, class Drawable>
using LitTextRegistrar = LitFactoryRegistrar<CLitTextFactoryOf<Actor, Drawable>>;

/// The factory of a text that the user pulls further leaders out of.
template <class Actor>
class CLitLeadersFactoryOf : public CLitTextFactoryOf<Actor, CLitDrawTextToCofG> {
protected:
    void Complete(CLitActor& actor, const platform::XmlElement& element,
                  CLitLoadContext& context) override {
        CLitTextFactoryOf<Actor, CLitDrawTextToCofG>::Complete(actor, element, context);
        dynamic_cast<Actor&>(actor).ShowCrosshair();
    }
};

template <class Actor>
using LitLeadersRegistrar = LitFactoryRegistrar<CLitLeadersFactoryOf<Actor>>;
