/*
 * Makes drawable components by class name. Registrars at namespace scope fill a table of makers;
 * CreateComponent looks the class up there, lets the new component read its element, and hands it
 * to both the geode and the actor. Its neutral values and tracks are read only after that, and the
 * neutral values are applied last.
 */
#include "engine/factories/LitDrawComponentFactory.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitDrawComponent.h"
#include "engine/selection/LitVisitModifiers.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropertySet.h"
#include "sgl/nodes/sglGeode.h"

#include <QHash>

static QHash<QString, LitComponentRegistrar::Maker>& GetMakers() {
    // Registrars in other sources run during static construction, in an order that isn't fixed
    // between sources, so the table is made by the first call that needs it.
    static QHash<QString, LitComponentRegistrar::Maker> makers;
    return makers;
}

LitComponentRegistrar::LitComponentRegistrar(const char* className, Maker maker) {
    GetMakers().insert(QLatin1String(className), maker);
}

bool CLitDrawComponentFactory::CreateComponent(const platform::XmlElement& element,
                                               const QString& className, CLitActor* actor,
                                               sglGeode* geode, CLitLoadContext& context) {
    auto* const composite = dynamic_cast<CLitIComposite*>(actor);
    const LitComponentRegistrar::Maker maker = GetMakers().value(className);
    // For a class that nobody has registered, value() gives a null maker. All three tests come
    // before the maker runs, so a refusal leaves the geode and the actor as they were.
    if (!composite || !geode || !maker) return false;
    const LitRef<CLitDrawComponent> component = maker(*actor);
    component->ReadXml(element);
    component->SetName(XmlGetAttribute(element, "Ident"));
    component->m_bEnabled = true;
    component->SetVornic(actor->GetVornic());
    geode->addGeometry(component.get());
    composite->AddComponent(component.get());

    CLitVornic* const core = actor->GetVornic();
    const CLitPropertyContext surroundings{core ? core->GetObjGlobalServer() : nullptr,
                                           component.get(), &context};
    component->LoadNeutral(element, surroundings);
    component->LoadTracks(element, surroundings, core ? core->GetKeyframer() : nullptr);
    LitApplyNeutralValues(*component);
    return true;
}
