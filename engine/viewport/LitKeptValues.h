#pragma once

#include "engine/scene/tree/LitModifiable.h"

#include <map>

class CLitVornic;

/// Keeps the values that objects have while other times or views of the document are shown for a
/// moment, and puts them back when it goes: also those that no key and no view says, such as what
/// somebody is just typing.
class LitKeptValues {
public:
    /// Of everything that a view can change.
    explicit LitKeptValues(CLitVornic& core);
    /// Of objects whose keys or touched values another time would apply.
    LitKeptValues(CLitVornic& core, const CLitModifiableSet& objects);
    ~LitKeptValues();
    LitKeptValues(const LitKeptValues&) = delete;
    LitKeptValues& operator=(const LitKeptValues&) = delete;

    /// The property stays as it will be.
    void Forget(CLitModifiable& object, std::int32_t id);

private:
    void Keep(const LitRef<CLitModifiable>& object);

    CLitVornic& m_core;
    std::map<LitRef<CLitModifiable>, CLitPropertyIdMap> m_values;
    CLitModifiableSet m_touched;
};
