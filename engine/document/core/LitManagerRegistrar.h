#pragma once

#include "engine/document/core/LitVornic.h"
#include "Fennix/object/LitObserve.h"

/// Functions of a manager's class that the document core calls without including its header.
struct LitManagerClass {
    std::size_t m_nPlace;
    /// Null for managers that a core doesn't build.
    void (*m_pCreate)(CLitVornic& core);
    /// Makes the object observe the manager, or no longer; null for managers without news.
    void (*m_pObserve)(CLitObject& manager, CLitObject& observer, bool on);

    static void Register(const LitManagerClass& manager);
};

/// Has every core build a manager of this class, in its place in the order of construction. One
/// stands at namespace scope in the manager's source:
///
///     const LitManagerRegistrar<CLitCommandManager, CLitIObsCommands> s_commandManagerRegistrar;
///
/// The second class is the interface of those whom the core registers with the manager. A class
/// derived from that of the slot is named third. The constructor gets the core if it takes one;
/// every CLitVornicHandler gets it as soon as the manager is in its slot.
template <class Manager, class Observer = void, class Built = Manager>
class LitManagerRegistrar {
    static_assert(LitManagerInterfaces::HOLDS<Manager, Built>,
                  "the manager lacks an interface that LitManagerInterfaces lists for it");
    static_assert(std::is_void_v<Observer> || std::is_base_of_v<CLitDispatcher<Observer>, Built>,
                  "the manager is no dispatcher for this kind of observer");

public:
    LitManagerRegistrar() {
        LitManagerClass::Register({LitManagers::PLACE<Manager>, &Create, GetObserve()});
    }

private:
    static void Create(CLitVornic& core) {
        if constexpr (std::constructible_from<Built, CLitVornic*>)
            core.SetManager<Manager>(LitMake<Built>(&core));
        else
            core.SetManager<Manager>(LitMake<Built>());
    }

    static constexpr auto GetObserve() -> void (*)(CLitObject&, CLitObject&, bool) {
        if constexpr (std::is_void_v<Observer>)
            return nullptr;
        else
            return [](CLitObject& manager, CLitObject& observer, bool on) {
                LitObserve(dynamic_cast<CLitDispatcher<Observer>*>(&manager),
                           dynamic_cast<Observer*>(&observer), on);
            };
    }
};
