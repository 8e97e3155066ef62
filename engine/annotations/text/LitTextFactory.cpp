/*
 * Registers two text factories by class name, and turns the child elements of a text's element
 * into components in its geometry geode.
 */
#include "engine/annotations/text/LitTextFactory.h"

#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "platform/Xml.h"

namespace {

const LitTextRegistrar<CLitText, CLitDrawText> s_textRegistrar{"CLitText"};
const LitLeadersRegistrar<CLitTextMultiplePoints> s_multiplePointsRegistrar{
    "CLitTextMultiplePoints"};

} // namespace

void LoadTextComponents(CLitActor& text, const platform::XmlElement& element,
                        CLitLoadContext& context) {
    // Gathered with |= so that CreateComponent still runs for the children that follow the first
    // success.
    bool any = false;
    for (const platform::XmlElement& child : element)
        if (child.isElement())
            any |= CLitDrawComponentFactory::CreateComponent(child, child.name(), &text,
                                                             text.GetGeometryGeode(), context);
    if (any) text.CollectDrawables();
}
