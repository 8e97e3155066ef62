#pragma once

#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/paper/LitPaperOutputManager.h"

/// Images that are made from now on get higher numbers than the one in this image's name.
void NoteImageNumber(const CLitActor& image);

/// The factory of a 2D object, or of an image in the scene. Old documents hold its lengths in parts
/// of the paper, so the paper's size is published before its values are read.
template <class Actor, class Drawable>
class CLitWidgetFactoryOf : public CLitAnnotationFactoryOf<Actor, Drawable> {
protected:
    void Prepare(CLitActor&, const platform::XmlElement&, CLitLoadContext&) override {
        if (const CLitPaperOutputManager* const paper = this->GetVornic()->GetPaperOutputManager())
            paper->PublishPaperSize();
    }
    void Complete(CLitActor& actor, const platform::XmlElement&, CLitLoadContext&) override {
        NoteImageNumber(actor);
    }
};

template <class Actor, class Drawable>
using LitWidgetRegistrar = LitFactoryRegistrar<CLitWidgetFactoryOf<Actor, Drawable>>;
