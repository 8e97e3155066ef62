#pragma once

#include "engine/commands/history/LitEditRecord.h"
#include "Fennix/object/LitRef.h"

#include <map>
#include <memory>

class CLitKeyframer;
class CLitModifiable;
class CLitPropertySet;

/// What a view or the user has given to objects outside the animation. Moving the time, or showing
/// an object, takes that away; commands keep it here for their undo.
class LitTouchedValues {
public:
    LitTouchedValues();
    LitTouchedValues(const LitTouchedValues&) = delete;
    LitTouchedValues& operator=(const LitTouchedValues&) = delete;
    ~LitTouchedValues();

    /// Begins anew, at the present frame.
    void Clear(const CLitKeyframer& keyframer);
    /// One that isn't touched is passed over.
    void Add(const CLitKeyframer& keyframer, CLitModifiable& object);
    void CaptureAll(const CLitKeyframer& keyframer);
    /// These are no longer put back.
    void Forget(const LitValueIds& ids);
    bool IsEmpty() const { return m_values.empty(); }
    /// Nothing happens when the timeline stands at another frame than it did then.
    /// @{
    void Restore(CLitKeyframer& keyframer, CLitModifiable& object) const;
    void RestoreAll(CLitKeyframer& keyframer) const;
    /// @}

    std::size_t GetMemoryUsage() const;

private:
    struct Entry;

    std::map<LitRef<CLitModifiable>, std::unique_ptr<Entry>> m_values;
    int m_nFrame = 0;
};

/// A command that keeps such values.
class LitTouchedHolder {
public:
    virtual LitTouchedValues& GetTouchedValues() = 0;

protected:
    ~LitTouchedHolder() = default;
};
