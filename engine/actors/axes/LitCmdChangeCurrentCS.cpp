/*
 * Puts the identifier of a coordinate system into a property of the current viewport and records
 * that in the command's property map. The viewport is looked up when SetCurrentCS is called, not
 * when the command is made.
 */
#include "engine/actors/axes/LitCmdChangeCurrentCS.h"

#include "engine/actors/axes/LitCS.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropString.h"

CLitCmdChangeCurrentCS::CLitCmdChangeCurrentCS(CLitViewportManager& viewports)
    : CLitCmdChangePropertyMap(viewports.GetVornic()->GetPropertyManager()),
      m_viewportManager(&viewports) {}

CLitCmdChangeCurrentCS::~CLitCmdChangeCurrentCS() = default;

void CLitCmdChangeCurrentCS::SetCurrentCS(const CLitCS* system) {
    constexpr std::int32_t LABEL = 11475;
    CLitViewport* const viewport = m_viewportManager->GetCurrentViewport();
    if (!viewport) return;
    const auto ident = MakePropertyPrototype<CLitPropString>(
        u"Quotation.Coordonnee.NetGUID",
        {.m_nLabel = LABEL, .m_nOff = LIT_PROP_ANIMATABLE | LIT_PROP_VISIBLE});
    // No system gives an empty identifier, which is still entered in the map, so clearing is
    // recorded like any other choice.
    ident->SetValue(system ? system->GetIdent() : QString());
    ident->SetChanged(true);
    GetMap().SetProperty(viewport, ident);
}
