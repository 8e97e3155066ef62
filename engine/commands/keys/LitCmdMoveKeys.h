#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/scene/tree/LitModifiable.h"

class CLitKey;
class CLitKeyframer;
class CLitKeyMap;
class CLitPropertyMap;
class CLitScenario;

/// Sets and removes keys, and makes the tracks that they need.
class CLitCmdMoveKeys : public CLitCommand {
public:
    explicit CLitCmdMoveKeys(const LitRef<CLitKeyframer>& keyframer);
    ~CLitCmdMoveKeys() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdMoveKeys); }

    /// Keys for the values of a map; those that can't be animated are set at frame 0. The values
    /// are shared, not copied. The last one for a property and a frame counts.
    void SetKeys(std::int32_t time, const CLitPropertyMap& values);
    /// -1 for the present frame.
    void SetKeysAt(const CLitPropertyMap& values, std::int32_t time);
    /// Keys for everything that is saved of the objects, as it is now.
    void KeyObjects(std::int32_t time, const CLitModifiableSet& objects);
    /// Removes the keys that the other command has set.
    void RemoveKeysOf(const CLitCmdMoveKeys& other);
    bool IsEmpty() const { return m_target.empty(); }
    /// The objects stay as the shown view has them. Otherwise they get the values of their tracks.
    void SetLeavingView(bool on) { m_bLeavesView = on; }

    bool IsIndependent() const override { return true; }
    bool Apply() override;
    bool Swap() override;
    void Capture() override;

protected:
    CLitKeyframer* GetKeyframer() const { return m_keyframer.get(); }

private:
    struct Edit {
        LitRef<CLitTrack> m_track;
        std::int32_t m_nTime;
        /// Null removes the key.
        LitRef<CLitProperty> m_value;
    };
    using Edits = std::vector<Edit>;
    using Origins = std::map<LitRef<CLitTrack>, CLitScenario*>;

    static void EnsureTrack(CLitModifiable& object, std::int32_t propertyId);

    LitRef<CLitKeyframer> m_keyframer;
    Edits m_target;
    Edits m_before;
    // A track that isn't in the map belongs to the document itself.
    Origins m_targetOrigins;
    Origins m_beforeOrigins;
    bool m_bLeavesView = false;
};

/// The one that records what the user changes.
class CLitKCmdMoveKeys : public CLitCmdMoveKeys {
public:
    using CLitCmdMoveKeys::CLitCmdMoveKeys;

    std::size_t GetObjectSize() const override { return sizeof(CLitKCmdMoveKeys); }
};
