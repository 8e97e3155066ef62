#pragma once

#include "engine/factories/LitAnnotationFactory.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitXml.h"

/// Makes coordinate systems. The current one of a document that joins another one, or stands in it,
/// isn't current there: coordinates would be measured from elsewhere.
template <class System, class Drawable>
class CLitCSFactoryOf : public CLitAnnotationFactoryOf<System, Drawable> {
protected:
    void Prepare(CLitActor&, const platform::XmlElement& element,
                 CLitLoadContext& context) override {
        if (context.m_bAsDocument || context.m_path.isEmpty()) return;
        if (const platform::XmlElement current =
                XmlSelectNode(element, "Neutral").child("CoordinateSystem.Enabled"))
            XmlSetAttribute(current, "Value", 0);
    }
};
