#pragma once

#include "engine/document/core/LitForwardRef.h"

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

class CLitModifiable;
class CLitProperty;

enum class LitSetter : std::uint8_t { UNKNOWN, USER, PAGE };

/// Whose the values are that objects have got since a view was shown. Undo and redo change nothing
/// here: a value that comes back is still that of whoever has set it.
class LitValueSetters {
public:
    /// An edit has just set the value that the object has now.
    void Note(const CLitModifiable& object, std::int32_t id, bool isByPage);
    /// Of the value that the object has now.
    LitSetter Find(const CLitModifiable& object, std::int32_t id) const;

private:
    struct Values {
        bool m_bByPage = false;
        /// Those that aren't a page's: what was there before it, and what the user has set.
        std::vector<LitForwardRef<CLitProperty>> m_others;
    };
    // The objects are only to be compared with: some may be gone.
    std::map<std::pair<const CLitModifiable*, std::int32_t>, Values> m_values;
};
