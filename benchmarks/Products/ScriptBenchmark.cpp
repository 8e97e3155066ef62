// A property of ten thousand parts, changed by a script and by the command itself.

#include "benchmarks/engine/GeneratedDocument.h"
#include "benchmarks/engine/GzipFloor.h"
#include "benchmarks/support/Bench.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "Fennix/property/LitPropString.h"
#include "Products/activex/scripting/LitVornicAPI.h"

namespace {

constexpr int PARTS = 10'000;

class ScriptedCore {
public:
    // Runs when the members below are built, so m_core already holds its parts. The count makes
    // sure that PushCommand changes all 10,000.
    ScriptedCore() {
        m_core->GetSceneManager()->GetActorsByClassName(QStringLiteral("CLitActorMesh"), m_parts);
        bench::require(m_parts.size() == PARTS, "parts are missing");
    }

    // Drops what earlier calls of PushCommand left, so that the history doesn't grow from run to
    // run.
    void Prepare() { m_core->GetCommandManager()->ClearHistory(); }

    void RunScript() {
        bench::require(
            m_api.SetPropertySet(m_selection, QStringLiteral("<CLitPropertySet><Actor.BomId "
                                                             "Value=\"7\"/></CLitPropertySet>")),
            "the script changes nothing");
    }

    // Each part gets a value object of its own, but all go into one map, so a single command
    // carries 10,000 changes.
    void PushCommand() {
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        for (CLitActor* const part : m_parts) {
            const auto value = LitMake<CLitPropString>(u"Actor.BomId");
            value->SetValue(QStringLiteral("7"));
            command->GetMap().SetProperty(part, value);
        }
        m_core->GetCommandManager()->PushCommand(command);
    }

private:
    // m_api needs m_core and m_selection needs m_api, so this order must stay. Asking for the
    // selection here keeps that search out of RunScript.
    const LitRef<CLitVornic> m_core = bench::makeDocument(PARTS);
    CLitVornicAPI m_api{m_core.get()};
    const QString m_selection = m_api.GetAllActorsByType(QStringLiteral("CLitActorMesh"));
    LitActorList m_parts;
};

// The lambdas share one core, and their copies of the pointer keep it alive.
const bench::Benchmark s_scriptProperties("script.properties", 2, [] {
    const auto core = std::make_shared<ScriptedCore>();
    return bench::Comparison{[core] { core->RunScript(); }, [core] { core->PushCommand(); },
                             [core] { core->Prepare(); }};
});

} // namespace
