#pragma once

#include "engine/commands/history/LitCommand.h"
#include "Fennix/object/LitRef.h"

#include <QString>

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <vector>

class CLitKeyframer;
class CLitMarker;
class CLitModifiable;
class CLitView;
class CLitVornic;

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
    /// Links know markers by their labels: one that is taken gets a number, and a marker that they
    /// lead to doesn't become nameless.
    void RenameMarker(const CLitMarker* marker, const QString& label);
    /// @}
    bool IsEmpty() const { return m_target.empty(); }

    bool Apply() override;
    bool Swap() override;
    void Capture() override;

private:
    struct Edit {
        std::int32_t m_nTime;
        /// Null when there is none at that frame.
        LitRef<CLitMarker> m_marker;
    };

    /// Where the document has a link.
    struct LinkPlace {
        static constexpr std::int32_t AT_REST = -2, NOW = -1;

        LitRef<CLitModifiable> m_object;
        /// Whose record it is in, or null.
        LitRef<CLitView> m_view;
        /// The frame of a key, or one of the above.
        std::int32_t m_nTime;

        auto operator<=>(const LinkPlace&) const = default;
    };

    /// Null when the keyframer is no document's.
    const CLitVornic* GetVornic() const;
    bool IsLinked(const CLitMarker& marker) const;
    static std::set<LinkPlace> Redirect(const CLitVornic& core, const QString& from,
                                        const std::optional<QString>& to,
                                        const std::set<LinkPlace>* places = nullptr);

    LitRef<CLitKeyframer> m_keyframer;
    std::vector<Edit> m_target;
    std::vector<Edit> m_before;
    /// By the time of the marker that they have gone with.
    std::map<std::int32_t, std::set<LinkPlace>> m_links;
};
