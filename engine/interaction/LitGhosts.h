#pragma once

#include "engine/geometry/mesh/LitMaterial.h"
#include "Fennix/object/LitRef.h"

#include <vector>

class CLitActor;
class CLitSensor;

/// Actors that are drawn grey and translucent for the moment, the latest last. This is no change of
/// the document: each gets its look back when it leaves the list.
class LitGhosts {
public:
    LitGhosts();
    ~LitGhosts();

    /// Nothing happens to an actor that is a ghost already.
    void Add(CLitActor& actor, std::uint8_t alpha);
    void Remove(const CLitActor& actor);
    void Clear();

    bool IsEmpty() const { return m_entries.empty(); }
    bool Contains(const CLitSensor* sensor) const;
    std::vector<CLitActor*> GetActors() const;

private:
    struct Entry {
        LitRef<CLitActor> m_actor;
        CLitMaterial m_material;
        bool m_bOutlined;
    };

    std::vector<Entry> m_entries;
};
