#include "engine/annotations/text/LitTextFactory.h"

#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "platform/Xml.h"

namespace {

class CLitTextMultiplePointsFactory
    : public CLitTextFactoryOf<CLitTextMultiplePoints, CLitDrawTextToCofG> {
protected:
    void Complete(CLitActor& actor, const platform::XmlElement& element,
                  CLitLoadContext& context) override {
        CLitTextFactoryOf::Complete(actor, element, context);
        dynamic_cast<CLitTextMultiplePoints&>(actor).ShowCrosshair();
    }
};

const LitTextRegistrar<CLitText, CLitDrawText> s_textRegistrar{"CLitText"};
const LitFactoryRegistrar<CLitTextMultiplePointsFactory> s_multiplePointsRegistrar{
    "CLitTextMultiplePoints"};

} // namespace

void LoadTextComponents(CLitActor& text, const platform::XmlElement& element,
                        CLitLoadContext& context) {
    bool any = false;
    for (const platform::XmlElement& child : element)
        if (child.isElement())
            any |= CLitDrawComponentFactory::CreateComponent(child, child.name(), &text,
                                                             text.GetGeometryGeode(), context);
    if (any) text.CollectDrawables();
}
