/*
 * Builds a document's managers, connects them with each other and takes them apart again.
 * Registrars fill a static table with creating and connecting functions, which the constructor
 * runs in the order of places. A manager enters or leaves its slot through Install, which detaches
 * the old one and attaches the new one. Connections are looked up by place in fixed tables and
 * read from the slots, so they can only be undone while the manager is still in its slot.
 */
#include "engine/document/core/LitVornic.h"

#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitIBOM.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/managers/LitKFluxManager.h"
#include "engine/document/managers/LitKProcessManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"

namespace {

template <class Manager>
constexpr std::size_t PLACE = LitManagers::PLACE<Manager>;

/// These are built before any of them gets the core.
constexpr std::size_t MEMBER_COUNT = PLACE<CLitSelectionHotSpotManager> + 1;

/// Who hears whom.
struct Observation {
    // The one that sends the news; the other one listens.
    std::size_t m_nManager;
    std::size_t m_nObserver;
};
// Two managers that hear each other need a row for each direction, as the scene and viewport
// managers have. A row works only if the sender was registered with an observer interface.
constexpr Observation OBSERVATIONS[] = {
    {PLACE<CLitKSelectionManager>, PLACE<CLitKPropertyManager>},
    {PLACE<CLitKSelectionManager>, PLACE<CLitQueryManager>},
    {PLACE<CLitKSelectionManager>, PLACE<CLitLinkManager>},
    {PLACE<CLitKSelectionManager>, PLACE<CLitKinematicManager>},
    {PLACE<CLitKKeyframer>, PLACE<CLitKPropertyManager>},
    {PLACE<CLitKKeyframer>, PLACE<CLitViewportManager>},
    {PLACE<CLitKKeyframer>, PLACE<CLitKSelectionManager>},
    {PLACE<CLitKKeyframer>, PLACE<CLitKBOMManager>},
    {PLACE<CLitKKeyframer>, PLACE<CLitScenarioManager>},
    {PLACE<CLitKKeyframer>, PLACE<CLitSceneManager>},
    {PLACE<CLitKPropertyManager>, PLACE<CLitKKeyframer>},
    {PLACE<CLitKPropertyManager>, PLACE<CLitKBOMManager>},
    {PLACE<CLitKUnitManager>, PLACE<CLitKBOMManager>},
    {PLACE<CLitKPropertyManager>, PLACE<CLitSceneManager>},
    {PLACE<CLitCommandManager>, PLACE<CLitViewportManager>},
    {PLACE<CLitCommandManager>, PLACE<CLitKSelectionManager>},
    {PLACE<CLitQueryManager>, PLACE<CLitViewportManager>},
    {PLACE<CLitViewportManager>, PLACE<CLitKBOMManager>},
    {PLACE<CLitViewportManager>, PLACE<CLitSceneManager>},
    {PLACE<CLitSceneManager>, PLACE<CLitViewportManager>},
    {PLACE<CLitSceneManager>, PLACE<CLitKSelectionManager>},
    {PLACE<CLitSceneManager>, PLACE<CLitLinkManager>},
    {PLACE<CLitSceneManager>, PLACE<CLitKBOMManager>},
    {PLACE<CLitSceneManager>, PLACE<CLitKKeyframer>},
    {PLACE<CLitSceneManager>, PLACE<CLitPaperOutputManager>},
};
// These listen to the assembly root, which belongs to the scene manager, so they are connected
// anew when either they or the scene manager change.
constexpr std::size_t ASSY_OBSERVERS[] = {PLACE<CLitViewportManager>, PLACE<CLitKinematicManager>,
                                          PLACE<CLitScenarioManager>};

/// By their places; those that no folder has registered are empty.
std::array<LitManagerClass, LitManagers::SIZE>& GetManagerClasses() {
    // Local to the function, so that it exists as soon as the first registrar asks for it, in
    // whatever order the source files are initialized.
    static std::array<LitManagerClass, LitManagers::SIZE> classes{};
    return classes;
}

} // namespace

void LitManagerClass::Register(const LitManagerClass& manager) {
    // A later registration for the same place replaces the earlier one.
    GetManagerClasses()[manager.m_nPlace] = manager;
}

CLitVornic::CLitVornic() {
    // Whoever holds the core for a moment meanwhile must not delete it.
    AddRef();
    m_projectOptions = LitMake<CLitProjectPropSet>();
    m_projectOptions->CopyProjectOptions(CLitVornicPreferences::GetInstance());
    BuildManagers();
    // Only now, so that the preferences get to know a core whose managers are built.
    CLitPreferences::GetInstance().RegisterDocument(this);
    ReleaseRef();
}

CLitVornic::~CLitVornic() {
    // Managers may take and drop references to the core while they go; the count must not fall to
    // zero again in the meantime.
    AddRef();
    // The thread has to stop before the document that it works on is emptied.
    if (CLitSceneManager* scene = GetSceneManager()) scene->StopOutlineThread();
    CLitPreferences::GetInstance().UnregisterDocument(this);
    // Done while the managers are still in their slots.
    EmptyDocument();
    SetManager<CLitMagnetAligner>(nullptr);
    SetManager<CLitAssistantToolsRegistry>(nullptr);
    SetManager<CLitKStyleManager>(nullptr);
    SetErrorManager(nullptr);
    m_pUIManager = nullptr;
    m_statusBar = nullptr;
    // The test comes before the decrement, so the body sees the places from the one before the
    // object server down to MEMBER_COUNT. With the server at 20 and a count of 12, that is 19 to
    // 12. The server follows, and then the first group, last built first.
    for (std::size_t place = PLACE<CLitAObjGlobalServer>; place-- > MEMBER_COUNT;)
        Install(place, {});
    SetObjGlobalServer(nullptr);
    for (std::size_t place = MEMBER_COUNT; place-- > 0;)
        Install(place, {});
}

void CLitVornic::BuildManagers() {
    const auto& classes = GetManagerClasses();
    const auto build = [&](std::size_t place) {
        // A place without a creator stays empty, which is why managers are checked for null
        // throughout.
        if (classes[place].m_pCreate) classes[place].m_pCreate(*this);
    };
    // While this is set, Install only fills the slots. The first group is attached in the last
    // loop, when the later managers exist too.
    m_bBuildingMembers = true;
    for (std::size_t place = 0; place < MEMBER_COUNT; ++place)
        build(place);
    m_bBuildingMembers = false;
    if (CLitCommandManager* commands = GetCommandManager())
        commands->SetUndoLimit(CLitPreferences::GetInstance().GetMaxUndo());
    // These are attached as soon as they are installed. They find the first group in its slots,
    // though not yet connected to the core.
    for (std::size_t place = MEMBER_COUNT; place < classes.size(); ++place)
        build(place);
    for (std::size_t place = 0; place < MEMBER_COUNT; ++place)
        Attach(place);
}

void CLitVornic::Install(std::size_t place, const Slot& manager) {
    // Released only when the new manager is in its place: what goes with the old one may ask for
    // it.
    const Slot former = m_managers[place];
    // Installing the same manager again leaves its connections untouched.
    if (former.m_object == manager.m_object) return;
    if (place == PLACE<CLitSceneManager> && former.m_object) GetSceneManager()->StopOutlineThread();
    // Must come before the slot changes, since Detach finds the old manager and its assembly root
    // through it.
    Detach(place);
    m_managers[place] = manager;
    // A new scene manager takes over the assembly root of the old one. This comes before Attach,
    // which connects the observers to the root that it finds there.
    if (place == PLACE<CLitSceneManager> && manager.m_object && former.m_object)
        GetSceneManager()->SetAssyRoot(LitForwardRef<CLitKAssyRoot>(
            static_cast<CLitSceneManager*>(former.m_pManager)->GetAssyRoot()));
    if (!m_bBuildingMembers) Attach(place);

    // Somebody else keeps the old manager, perhaps for longer than the core lives.
    if (former.m_object && former.m_object->AddRef(0) > 1)
        if (auto* handler = dynamic_cast<CLitVornicHandler*>(former.m_object.get()))
            handler->SetVornic(nullptr);
}

void CLitVornic::Attach(std::size_t place) {
    CLitObject* const manager = m_managers[place].m_object.get();
    if (!manager) return;
    // A handler knows the core before any news can reach it through the connections made next.
    if (auto* handler = dynamic_cast<CLitVornicHandler*>(manager)) handler->SetVornic(this);
    Observe(place, true);
    if (place == PLACE<CLitKFluxManager>)
        GetFluxManager()->SetCommandFactory(std::make_unique<CLitKCommandInstanceFactory>());
    // Runs for whichever of the two arrives, so their order doesn't matter: commands that come
    // first get a null recorder, and the flux manager sets it when it comes.
    if (place == PLACE<CLitKFluxManager> || place == PLACE<CLitCommandManager>)
        if (CLitCommandManager* commands = GetCommandManager())
            commands->SetRecorder(GetFluxManager());

    auto* const server = dynamic_cast<CLitObjGlobalServer*>(GetObject<CLitAObjGlobalServer>());
    if (!server) return;
    const bool isServer = place == PLACE<CLitAObjGlobalServer>;
    // Likewise for the object server: the scene joins when the later of the two arrives, and a
    // replaced server gets the scene again.
    if (isServer || place == PLACE<CLitSceneManager>)
        if (CLitSceneManager* scene = GetSceneManager()) scene->JoinObjectServer(*server);
    if (isServer || place == PLACE<CLitKBOMManager>)
        if (auto* bom = GetInterface<CLitIBOM>()) bom->RegisterWithObjectServer(*server);
}

void CLitVornic::Detach(std::size_t place) {
    if (!m_managers[place].m_object) return;
    Observe(place, false);
    // The command manager stays behind and would otherwise keep pointing to a recorder that is
    // leaving.
    if (place == PLACE<CLitKFluxManager> && GetCommandManager())
        GetCommandManager()->SetRecorder(nullptr);
}

// Connects or disconnects one place in both of its roles. Pairs with an empty slot are passed over
// and made up for when the missing partner is attached.
void CLitVornic::Observe(std::size_t place, bool on) {
    const auto observe = [&](const Observation& observation) {
        CLitObject* const manager = m_managers[observation.m_nManager].m_object.get();
        CLitObject* const observer = m_managers[observation.m_nObserver].m_object.get();
        const auto connect = GetManagerClasses()[observation.m_nManager].m_pObserve;
        if (manager && observer && connect) connect(*manager, *observer, on);
    };
    // The query manager, for example, matches two rows: it hears the selection manager, and the
    // viewport manager hears it.
    for (const Observation& observation : OBSERVATIONS)
        if (observation.m_nManager == place || observation.m_nObserver == place)
            observe(observation);

    // Here the core itself is the sender, so this pair can't stand in the table.
    if (place == PLACE<CLitErrorManager>)
        LitObserve<CLitIObsError>(
            this, dynamic_cast<CLitIObsError*>(m_managers[place].m_object.get()), on);
    if (place == PLACE<CLitKinematicManager> || place == PLACE<CLitKProcessManager>) {
        auto* const process = GetInterface<CLitIProcessObject>();
        CLitKProcessManager* const processes = GetProcessManager();
        // Removed in either case and added back only when connecting, so that attaching both
        // managers in turn doesn't list the process twice.
        if (processes) processes->Remove(process);
        if (processes && process && on) processes->AddBack(process);
    }
    // A change of the scene manager concerns all three observers, a change of one observer only
    // itself.
    for (const std::size_t observer : ASSY_OBSERVERS)
        if (place == observer || place == PLACE<CLitSceneManager>) ObserveAssyRoot(observer, on);
}

void CLitVornic::ObserveAssyRoot(std::size_t place, bool on) {
    CLitSceneManager* const scene = GetSceneManager();
    LitObserve<CLitIObsAssy>(scene ? scene->GetAssyRoot() : nullptr,
                             dynamic_cast<CLitIObsAssy*>(m_managers[place].m_object.get()), on);
}
