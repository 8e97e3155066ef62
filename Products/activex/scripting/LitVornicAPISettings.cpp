/*
 * Lets scripts read and change the camera, viewport, digger, ground and compass as property text.
 * Small finders lead from the document to each object and give null as soon as a step is missing;
 * that null is handed on to PropertyText and ApplyPropertyText, so both have to accept it. The
 * camera has one property renamed on the way out and back again on the way in. The digger's
 * renderer can also be read and set as a plain number.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/lens/LitDigger.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropEnum.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitScriptObjects.h"
#include "Products/activex/scripting/LitScriptTexts.h"

static const platform::MemberRegistrar<CLitVornicAPI> s_settingsMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(179, "SetCamera", &Api::SetCamera, "strDefCamera");
    table.method(180, "GetCamera", &Api::GetCamera);
    table.method(189, "SetViewport", &Api::SetViewport, "strDefViewport");
    table.method(190, "GetViewport", &Api::GetViewport);
    table.method(191, "SetDigger", &Api::SetDigger, "strDefDigger");
    table.method(192, "GetDigger", &Api::GetDigger);
    table.method(218, "SetDiggerRenderer", &Api::SetDiggerRenderer, "DigRenderer");
    table.method(219, "GetDiggerRenderer", &Api::GetDiggerRenderer);
    table.method(262, "SetCompass", &Api::SetCompass, "strDefCompass");
    table.method(263, "GetCompass", &Api::GetCompass);
    table.method(264, "SetGround", &Api::SetGround, "strDefGround");
    table.method(265, "GetGround", &Api::GetGround);
});

namespace {

constexpr QStringView DIGGER_RENDERER = u"Digger.Renderer";

CLitViewport* FindViewport(const CLitVornic* core) {
    return core ? core->GetCurrentViewport() : nullptr;
}

// The camera is only tested for; what scripts read and change is the navigator. A viewport without
// a camera gives null.
CLitNavigator* FindCamera(const CLitVornic* core) {
    const CLitViewport* const viewport = FindViewport(core);
    return viewport && viewport->GetCamera() ? viewport->GetNavigator() : nullptr;
}

/// Made when it is first asked for.
CLitDigger* FindDigger(const CLitVornic* core) {
    // As asking makes the digger, even a script that only reads its properties or its renderer can
    // bring it into being.
    CLitViewport* const viewport = FindViewport(core);
    return viewport ? viewport->GetDigger() : nullptr;
}

// Null without a document or environment, and also where the ground is no CLitModifiable, as the
// cast then fails.
CLitModifiable* FindGround(const CLitVornic* core) {
    const CLitIEnvironment* const environment =
        core ? core->GetSceneManager()->GetEnvironment() : nullptr;
    return environment ? dynamic_cast<CLitModifiable*>(environment->GetGroundObject()) : nullptr;
}

CLitModifiable* FindCompass(const CLitVornic* core) {
    return core ? dynamic_cast<CLitModifiable*>(core->GetSceneManager()->GetCompassObject())
                : nullptr;
}

// Scripts know the place of the camera by a name of its own.
constexpr QLatin1StringView OWN_LOCATION("Actor.Location");
// Both are replaced as plain text wherever they occur. Neither name contains the other, so a text
// that already uses the wanted one passes through unchanged.
constexpr QLatin1StringView SCRIPT_LOCATION("Navigator.Camera.Location");

} // namespace

QString CLitVornicAPI::GetCamera() const {
    return PropertyText(FindCamera(m_pVornic)).replace(OWN_LOCATION, SCRIPT_LOCATION);
}

bool CLitVornicAPI::SetCamera(const QString& properties) {
    // The text is read first, so that the name is replaced in what was read and not in the raw
    // argument. The other setters have nothing to replace and pass their argument on directly.
    const QString text = ReadScriptText(*this, properties).toText();
    return ApplyPropertyText(FindCamera(m_pVornic),
                             QString(text).replace(SCRIPT_LOCATION, OWN_LOCATION));
}

QString CLitVornicAPI::GetViewport() const { return PropertyText(FindViewport(m_pVornic)); }

bool CLitVornicAPI::SetViewport(const QString& properties) {
    return ApplyPropertyText(FindViewport(m_pVornic), properties);
}

QString CLitVornicAPI::GetDigger() const { return PropertyText(FindDigger(m_pVornic)); }

bool CLitVornicAPI::SetDigger(const QString& properties) {
    return ApplyPropertyText(FindDigger(m_pVornic), properties);
}

QString CLitVornicAPI::GetGround() const { return PropertyText(FindGround(m_pVornic)); }

bool CLitVornicAPI::SetGround(const QString& properties) {
    return ApplyPropertyText(FindGround(m_pVornic), properties);
}

QString CLitVornicAPI::GetCompass() const { return PropertyText(FindCompass(m_pVornic)); }

bool CLitVornicAPI::SetCompass(const QString& properties) {
    return ApplyPropertyText(FindCompass(m_pVornic), properties);
}

// Gives -1 without a digger or without the property, since 0 is itself a renderer that can be set.
std::int32_t CLitVornicAPI::GetDiggerRenderer() const {
    const CLitDigger* const digger = FindDigger(m_pVornic);
    const LitRef<CLitPropertySet> values = digger ? digger->CreatePropertySet() : nullptr;
    const auto* const renderer = values ? values->Find<CLitPropEnum>(DIGGER_RENDERER) : nullptr;
    return renderer ? std::int32_t(renderer->GetValue()) : -1;
}

bool CLitVornicAPI::SetDiggerRenderer(std::int32_t renderer) {
    CLitDigger* const digger = FindDigger(m_pVornic);
    // The cast also turns away negative numbers: -1 becomes 4294967295, far above the count. So
    // the -1 of GetDiggerRenderer can't be handed back.
    if (!digger || std::uint32_t(renderer) >= CLitDigger::RENDERER_COUNT) return false;
    const auto value = LitMake<CLitPropEnum>(DIGGER_RENDERER);
    value->SetValue(std::uint32_t(renderer));
    // A digger was found, so there is a document too and m_pVornic needs no further check. The
    // change goes through a command, as it does for other properties.
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    command->GetMap().SetProperty(digger, value);
    PushChange(*m_pVornic, command);
    return true;
}
