// Colouring ten thousand parts in a step that can be undone, and without one.

#include "benchmarks/engine/GeneratedDocument.h"
#include "benchmarks/support/Bench.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "Fennix/property/LitPropColor.h"

#include <memory>

namespace {

constexpr int PARTS = 10'000;

// The document, its actors and the last tone, shared by both sides of the comparison.
struct ColouredDocument {
    ColouredDocument() { m_core->GetSceneManager()->GetAllActors(m_actors); }

    LitRef<CLitCmdChangePropertyMap> MakeCommand() {
        // Moves on with each command, so that none sets the colour the one before it has set.
        // After 255 it wraps to 0.
        m_nTone = std::uint8_t(m_nTone + 1);
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        for (CLitActor* const actor : m_actors) {
            const auto color = LitMake<CLitPropColor>(u"Actor.Color");
            color->SetValue(CLitColor(m_nTone, 0, 0));
            command->GetMap().SetProperty(actor, color);
        }
        return command;
    }

    const LitRef<CLitVornic> m_core = bench::makeDocument(PARTS);
    LitActorList m_actors;
    std::uint8_t m_nTone = 0;
};

const bench::Benchmark s_colour("edit.colour", 5, [] {
    const auto document = std::make_shared<ColouredDocument>();
    // Both sides build a whole command, with one property for each actor, so that cost is in both
    // times. What remains between them is pushing the command to the manager against applying it
    // directly.
    return bench::Comparison{
        [document] { document->m_core->GetCommandManager()->PushCommand(document->MakeCommand()); },
        [document] { document->MakeCommand()->Apply(); }};
});

} // namespace
