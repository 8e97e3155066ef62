#pragma once

#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/paper/LitPaperOutputManager.h"

/// The factory of a 2D object. Old documents hold its lengths in parts of the paper, so the
/// paper's size is published before its values are read.
template <class Actor, class Drawable>
class CLitWidgetFactoryOf : public CLitAnnotationFactoryOf<Actor, Drawable> {
protected:
    void Prepare(CLitActor&, const platform::XmlElement&, CLitLoadContext&) override {
        if (const CLitPaperOutputManager* const paper = this->GetVornic()->GetPaperOutputManager())
            paper->PublishPaperSize();
    }
};

template <class Actor, class Drawable>
using LitWidgetRegistrar = LitFactoryRegistrar<CLitWidgetFactoryOf<Actor, Drawable>>;
