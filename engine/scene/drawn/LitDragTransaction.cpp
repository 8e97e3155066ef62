/*
 * Snapshots chosen properties of an actor when a drag starts and works out at its end which of
 * them differ. Begin or BeginAll fills m_ids, and TakeBefore reads the matching values into
 * m_before, whose presence marks the transaction as active. The later steps visit the same ids:
 * CollectChanges compares the live values with the snapshot, and Restore applies it.
 */
#include "engine/scene/drawn/LitDragTransaction.h"

#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitVisitModifiers.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>

LitDragTransaction::LitDragTransaction(CLitActor& actor) : m_actor(actor) {}

LitDragTransaction::~LitDragTransaction() = default;

void LitDragTransaction::Begin(std::initializer_list<QStringView> keys) {
    m_ids.clear();
    for (const QStringView key : keys)
        m_ids.push_back(CLitPropIDServer::Instance().GetID(key));
    for (const auto& [id, anchor] : m_actor.GetAnchorMap())
        if (anchor->m_bSaved) m_ids.push_back(CLitPropAnchor::GetIDOf(id));
    TakeBefore();
}

void LitDragTransaction::BeginAll() {
    m_ids.clear();
    std::vector<CLitProperty*> values;
    const LitRef<CLitPropertySet> all = m_actor.CreatePropertySet();
    all->GetProperties(values);
    for (const CLitProperty* const value : values)
        if (value->ShouldSave()) m_ids.push_back(value->GetID());
    TakeBefore();
}

void LitDragTransaction::TakeBefore() {
    std::ranges::sort(m_ids);
    m_before = LitMake<CLitPropertySet>();
    LitVisitModifiers(m_actor, m_ids, true, [this](const CLitIModifier& modifier) {
        m_before->SetProperty(modifier.GetProperty());
    });
}

LitRef<CLitPropertySet> LitDragTransaction::CollectChanges() const {
    const auto changes = LitMake<CLitPropertySet>();
    LitVisitModifiers(m_actor, m_ids, true, [&](const CLitIModifier& modifier) {
        CLitProperty* const present = modifier.GetProperty();
        // If a drag covers two properties and takes one of them from 3 to 5, the set receives just
        // that one, with the value 5.
        if (!present->IsEqual(m_before->FindProperty(modifier.GetPropertyID())))
            changes->SetProperty(present);
    });
    return changes;
}

void LitDragTransaction::Restore() {
    if (!IsActive()) return;
    // All of them: one setter may change what another has set.
    LitVisitModifiers(m_actor, m_ids, true, [this](CLitIModifier& modifier) {
        modifier.Apply(m_before->FindProperty(modifier.GetPropertyID()));
    });
}

void LitDragTransaction::Cancel() {
    Restore();
    m_before.reset();
}

void LitDragTransaction::CommitTo(CLitPropertyMap& changes) {
    if (!IsActive()) return;
    std::vector<CLitProperty*> values;
    // This must come before Cancel: once the old values are back, nothing would differ from the
    // snapshot.
    const LitRef<CLitPropertySet> changed = CollectChanges();
    changed->GetProperties(values);
    for (CLitProperty* value : values) {
        value->SetChanged(true);
        changes.SetProperty(&m_actor, value);
    }
    Cancel();
}

void LitDragTransaction::Commit() {
    CLitVornic* const core = m_actor.GetVornic();
    // With no document or command manager to take the step, the drag is taken back.
    if (!core || !core->GetCommandManager()) return Cancel();
    const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    CommitTo(command->GetMap());
    // CommitTo has already put the old values back, so the command meets them when it is pushed.
    // The map is also empty when no drag was active.
    if (!command->GetMap().IsEmpty()) core->GetCommandManager()->PushCommand(command);
}
