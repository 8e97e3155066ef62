#pragma once

#include <cstddef>
#include <type_traits>

/// Classes of managers in the order in which a core builds them; their places count from 0.
template <class... Managers>
struct LitManagerOrder {
    static constexpr std::size_t SIZE = sizeof...(Managers);

    template <class Manager>
    static constexpr std::size_t PLACE = [] {
        static_assert((std::is_same_v<Manager, Managers> || ...), "a core has no such manager");
        std::size_t place = 0;
        (void)((std::is_same_v<Manager, Managers> || (++place, false)) || ...);
        return place;
    }();
};

template <class Manager, class Interface>
struct LitImplements {
    static Manager* FindManager(std::type_identity<Interface>);

    template <class Slot, class Built>
    static constexpr bool HOLDS =
        !std::is_same_v<Slot, Manager> || std::is_base_of_v<Interface, Built>;
};

/// A table of LitImplements: which manager stands behind which interface.
template <class... Rows>
struct LitImplementers : Rows... {
    using Rows::FindManager...;

    template <class Interface>
    using ManagerOf = std::remove_pointer_t<decltype(FindManager(std::type_identity<Interface>()))>;

    /// True when `Built` derives from every interface that is listed for the manager `Slot`.
    template <class Slot, class Built>
    static constexpr bool HOLDS = (Rows::template HOLDS<Slot, Built> && ...);
};
