#pragma once

#include <QStringView>

#include <cstddef>
#include <cstdint>
#include <vector>

class CLitAssyNode;

/// The nodes of a tree by name. Nodes of one name are chained through themselves, so that a name
/// costs two words here, however often it occurs.
class LitNodeNames {
public:
    /// The first of the nodes of that name, or null.
    CLitAssyNode* Find(QStringView name) const;
    void Add(CLitAssyNode* node, QStringView name);
    void Remove(CLitAssyNode* node, QStringView name);
    void Clear();

private:
    struct Slot {
        CLitAssyNode* m_pFirst = nullptr;
        std::size_t m_nHash = 0;
    };

    static std::size_t Hash(QStringView name);
    std::size_t FindSlot(QStringView name, std::size_t hash) const;
    void Grow();

    // Open addressing; the size is a power of two, at most half of it in use.
    std::vector<Slot> m_slots;
    std::size_t m_nCount = 0;
};
