#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"
#include "Fennix/property/LitProperty.h"

#include <map>

class CLitInterpolator;

/// The value of a property at a whole frame.
class CLitKey : public CLitObject {
public:
    CLitKey() = default;
    CLitKey(std::int32_t time, const LitRef<CLitProperty>& value) : m_nTime(time), m_value(value) {}
    /// With a value of its own.
    CLitKey(const CLitKey& other);
    CLitKey& operator=(const CLitKey&) = delete;
    ~CLitKey() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKey); }
    std::size_t GetMemoryUsage() const override;
    CLitKey* Clone() const override { return new CLitKey(*this); }

    /// The same time and property; values aren't compared.
    bool IsEqual(const CLitKey& other) const;

    /// -1 for a key that was never placed.
    std::int32_t GetTime() const { return m_nTime; }
    void SetTime(std::int32_t time) { m_nTime = time; }
    CLitProperty* GetValue() const { return m_value.get(); }
    void SetValue(const LitRef<CLitProperty>& value) { m_value = value; }
    /// 0 without a value.
    std::int32_t GetPropertyId() const { return m_value ? m_value->GetID() : 0; }

    /// The value has been compared with the next key's, and whether they differ.
    bool m_bCompared = false;
    bool m_bDiffers = true;

private:
    std::int32_t m_nTime = -1;
    LitRef<CLitProperty> m_value;
};

/// The keys of one property by frame. Each has a value and a time of 0 or more.
class CLitKeyMap : public CLitObject {
public:
    using Keys = std::map<std::int32_t, LitRef<CLitKey>>;

    CLitKeyMap() = default;
    /// With keys of its own.
    CLitKeyMap(const CLitKeyMap& other);
    CLitKeyMap& operator=(const CLitKeyMap&) = delete;
    ~CLitKeyMap() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKeyMap); }
    std::size_t GetMemoryUsage() const override;
    CLitKeyMap* Clone() const override { return new CLitKeyMap(*this); }

    const Keys& GetKeys() const { return m_keys; }
    std::int32_t GetCount() const { return std::int32_t(m_keys.size()); }

    /// Takes the place of a key of the same time. False for a key without value, with a negative
    /// time or of another property than the first.
    bool AddKey(const LitRef<CLitKey>& key);
    bool AddKeyValue(std::int32_t time, const LitRef<CLitProperty>& value);
    bool RemoveKey(std::int32_t time);
    void Clear() { m_keys.clear(); }

    bool HasKey(std::int32_t time) const { return m_keys.count(time); }
    /// These answer null when there is no key at that very frame.
    CLitKey* FindKey(std::int32_t time) const;
    CLitProperty* GetValueAt(std::int32_t time) const;
    /// The first key when the time lies before it; null without keys.
    CLitKey* FindKeyAtOrBefore(std::int32_t time) const;
    /// The same as a place in GetKeys().
    Keys::const_iterator FindPlaceAtOrBefore(std::int32_t time) const;

    /// 0 without keys.
    std::int32_t GetFirstTime() const { return m_keys.empty() ? 0 : m_keys.begin()->first; }
    std::int32_t GetLastTime() const { return m_keys.empty() ? 0 : m_keys.rbegin()->first; }
    void GetRange(std::int32_t& first, std::int32_t& last) const {
        first = GetFirstTime();
        last = GetLastTime();
    }

    void SetComparedFlags(bool on);
    /// The usual one for the keys' values; may be null.
    LitRef<CLitInterpolator> CreateInterpolator() const;

private:
    Keys m_keys;
};
