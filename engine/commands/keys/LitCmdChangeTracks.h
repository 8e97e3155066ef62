#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/scene/tree/LitModifiable.h"

#include <map>

class CLitKeyframer;

/// Replaces whole tracks of objects. An empty track removes the one that the object has.
class CLitCmdChangeTracks : public CLitCommand {
public:
    explicit CLitCmdChangeTracks(CLitKeyframer* keyframer);
    ~CLitCmdChangeTracks() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeTracks); }

    /// The first track for an object and a property counts. Null is ignored.
    void AddTrack(const LitRef<CLitTrack>& track);
    /// A copy of the object's track, or a new one without keys; null when the object has no such
    /// property.
    static LitRef<CLitTrack> GetOrCopyTrack(CLitModifiable& object, std::int32_t propertyId);
    void RemovePropertyTracks(const CLitModifiableSet& objects, std::int32_t propertyId);
    /// Moves all keys by a number of frames. Of those that would come before frame 0, the last one
    /// stays there.
    /// @{
    void ShiftTracks(const std::vector<CLitTrack*>& tracks, std::int32_t offset);
    void ShiftObjectTracks(const CLitModifiableSet& objects, std::int32_t offset);
    /// @}
    bool IsEmpty() const { return m_target.empty(); }

    bool Apply() override;
    bool Swap() override;
    void Capture() override;

private:
    /// By object and property id. Tracks don't keep their objects alive; the keys do.
    using Tracks = std::map<std::pair<LitRef<CLitModifiable>, std::int32_t>, LitRef<CLitTrack>>;

    LitRef<CLitKeyframer> m_keyframer;
    Tracks m_target;
    Tracks m_before;
};

/// The same as an edit of keys.
class CLitCmdChangeKeys : public CLitCmdChangeTracks {
public:
    using CLitCmdChangeTracks::CLitCmdChangeTracks;

    void SaveXml(const platform::XmlElement& parent) const override;
};
