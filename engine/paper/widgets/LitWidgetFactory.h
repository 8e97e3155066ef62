#pragma once

#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/paper/LitPaperOutputManager.h"

/// Images that are made from now on get higher numbers than the one in this image's name.
void NoteImageNumber(const CLitActor& image);

/// The factory of a 2D object, or of an image in the scene. Old documents hold its lengths in parts
/// of the paper, so the paper's size is published before its values are read. An actor that has the
/// method ReadAttributes gets its element afterwards.
template <class Actor, class Drawable>
class CLitWidgetFactoryOf : public CLitAnnotationFactoryOf<Actor, Drawable> {
protected:
    void Prepare(CLitActor&, const platform::XmlElement&, CLitLoadContext&) override {
        if (const CLitPaperOutputManager* const paper = this->GetVornic()->GetPaperOutputManager())
            paper->PublishPaperSize();
    }
    void Complete(CLitActor& actor, const platform::XmlElement& element,
                  CLitLoadContext&) override {
        NoteImageNumber(actor);
        if constexpr (requires(Actor & own) { own.ReadAttributes(element); })
            static_cast<Actor&>(actor).ReadAttributes(element);
    }
};

template <class Actor, class Drawable>
using LitWidgetRegistrar = LitFactoryRegistrar<CLitWidgetFactoryOf<Actor, Drawable>>;
