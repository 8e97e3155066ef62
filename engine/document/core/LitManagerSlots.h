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
