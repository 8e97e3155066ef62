#pragma once

#include "engine/commands/history/LitCommand.h"
#include "Fennix/object/LitRef.h"

#include <QString>

#include <vector>

class CLitKeyframer;
class CLitMarker;

/// Takes markers off the timeline and names them anew.
class CLitCmdChangeMarkers : public CLitCommand {
public:
    explicit CLitCmdChangeMarkers(const LitRef<CLitKeyframer>& keyframer);
    ~CLitCmdChangeMarkers() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeMarkers); }

    /// Both frames count.
    void RemoveMarkers(std::int32_t first, std::int32_t last);
    /// These ignore null.
    /// @{
    void RemoveMarker(const CLitMarker* marker);
    void RenameMarker(const CLitMarker* marker, const QString& label);
    /// @}

    bool Apply() override;
    bool Swap() override;
    void Capture() override;

private:
    struct Edit {
        std::int32_t m_nTime;
        /// Null when there is none at that frame.
        LitRef<CLitMarker> m_marker;
    };

    LitRef<CLitKeyframer> m_keyframer;
    std::vector<Edit> m_target;
    std::vector<Edit> m_before;
};
