#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropNumerical.h"
#include "platform/Input.h"

#include <QGuiApplication>

// Camera moves as steps to undo.

CLitNavigator::Move::Move(CLitNavigator& navigator)
    : m_navigator(&navigator), m_bKeptGliding(navigator.m_bKeepGliding) {
    navigator.RecordMove();
    m_start = navigator.GetView();
    if (QGuiApplication::keyboardModifiers() & (Qt::ControlModifier | Qt::ShiftModifier))
        navigator.m_bKeepGliding = true;
}

CLitNavigator::Move::~Move() {
    m_navigator->m_bKeepGliding = m_bKeptGliding;
    m_navigator->m_start.reset();
    if (m_navigator->m_pViewport && platform::takeEscape()) {
        m_navigator->SetView(m_start);
        m_navigator->m_pViewport->Redraw();
    }
    m_navigator->Record(m_start);
}

void CLitNavigator::RecordMove() {
    CancelInteraction();
    if (m_start) Record(*std::exchange(m_start, {}));
}

void CLitNavigator::Record(const View& start) {
    CLitVornic* const core = m_pViewport ? m_pViewport->GetVornic() : nullptr;
    if (!core || !core->GetCommandManager() || !m_camera) return;
    const View end = GetView();
    if (end.LooksLike(start)) return;
    m_bLook |= end.m_bPerspective == start.m_bPerspective;
    if (m_bCameraActorLinked)
        return CLitUICommands(m_pViewport, core).StoreCameraInCameraActor(false);

    const auto values = LitMake<CLitPropertySet>();
    CLitModifierList modifiers;
    // Another kind of projection takes the place of what the former one showed.
    AppendCameraModifiers(modifiers, start.m_bPerspective != end.m_bPerspective);
    modifiers.push_back(MakeFlySpeedModifier());
    for (const LitRef<CLitIModifier>& modifier : modifiers) {
        modifier->GetProperty()->SetChanged(true);
        values->SetProperty(modifier->GetProperty());
    }
    const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    command->GetMap().SetObjectSet(this, values);
    command->SetEdit(false);

    // The command takes down where the camera was, then brings it to where it is. Nobody sees it.
    SetView(start);
    CenterTarget();
    CLitKKeyframer* const keyframer = core->GetKeyframer();
    const bool recording = keyframer && keyframer->IsAutoKey();
    if (keyframer) keyframer->SetAutoKey(true);
    core->GetCommandManager()->PushCommand(command);
    if (keyframer) keyframer->SetAutoKey(recording);
    SetView(end); // with the pivot of a drag that goes on
}
