#pragma once

#include "engine/scene/tree/LitModifiable.h"
#include "engine/scene/tree/LitUntold.h"

class CLitPropertyMap;

/// An object as it was: its values, those at rest, and what no property tells.
class LitObjectState {
public:
    explicit LitObjectState(CLitModifiable& object);
    /// Of the values only those of the properties, whose ids ascend.
    LitObjectState(CLitModifiable& object, const std::vector<std::int32_t>& ids);
    LitObjectState(LitObjectState&& other) noexcept;
    LitObjectState& operator=(LitObjectState&& other) noexcept;
    ~LitObjectState();

    CLitModifiable& GetObject() const { return *m_object; }

    /// Also takes down the present values of these properties, whose ids ascend.
    void AddValues(const std::vector<std::int32_t>& ids);
    /// Forgets what is the same now. False when nothing is left.
    bool KeepDifferences();
    /// Of what is left, a person would notice something: a value that is also kept at rest now is
    /// none.
    bool HasEffect() const;
    /// The same value, whatever the properties are called.
    static bool HaveSameValue(const CLitProperty& value, const CLitProperty& other);
    /// Adds what a later state knows of other properties.
    void Merge(LitObjectState&& later);
    /// Forgets what no property tells.
    void DropUntold() { m_untold.clear(); }

    /// Takes down the present values, also at rest, of the same properties, and nothing else.
    LitObjectState CapturePresent() const;
    /// Sets the values that are others now, and puts them into the map.
    void RestoreValues(CLitPropertyMap& map) const;
    void CollectIds(std::set<std::int32_t>& ids) const;
    const CLitProperty* FindValue(std::int32_t id) const;
    /// What an object has at rest for a property; null for nothing.
    using Neutral = std::pair<std::int32_t, LitRef<CLitProperty>>;
    /// What the object has at rest now, by id.
    std::vector<Neutral> ListNeutral() const;
    /// After the values
    /// @{
    /// `others`, which ListNeutral has returned, holds what is at rest for the other properties.
    void RestoreNeutral(const std::vector<Neutral>& others) const;
    void RestoreUntold();
    /// @}

    std::size_t GetMemoryUsage() const;

private:
    using Values = std::vector<LitRef<CLitProperty>>;

    LitObjectState() = default;
    void TakeRest();

    LitRef<CLitModifiable> m_object;
    // By id.
    Values m_values;
    std::vector<Neutral> m_neutral;
    LitUntoldList m_untold;
    bool m_bWhole = true;
    bool m_bTouched = false;
};
