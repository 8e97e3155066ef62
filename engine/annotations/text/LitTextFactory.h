#pragma once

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
