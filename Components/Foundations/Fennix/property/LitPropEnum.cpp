#include "Fennix/property/LitPropEnum.h"

#include "platform/Texts.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <utility>

namespace {

constexpr int kNone = 10628;

using Nodes = std::vector<CLitNode<QString>>;

bool isSame(const Nodes& nodes, const Nodes& others) {
    return std::ranges::equal(nodes, others, [](const auto& node, const auto& other) {
        return node.name == other.name && node.isGroup == other.isGroup &&
               isSame(node.children, other.children);
    });
}

/// Thousands of objects in a row offer the same few choices, and then share them. The lists serve
/// all threads: what each thread has of its own is registered with the loader of libraries, for
/// which the first document would wait while the graphics driver loads.
struct KnownChoices {
    mutable std::mutex mutex; // guards the others
    std::array<std::pair<Nodes, CLitPropEnum::Items>, 4> lists;
    std::size_t oldest = 0;
};

KnownChoices& knownChoices() {
    // Stays until the process is gone: a host may end while a player is at work.
    static KnownChoices& known = *new KnownChoices;
    return known;
}

} // namespace

std::size_t CLitPropEnum::GetMemoryUsage() const {
    std::size_t size = CLitPropNumerical::GetMemoryUsage() +
                       std::size_t(m_Items.size()) * (sizeof(std::uint32_t) + sizeof(Item));
    for (const Item& item : m_Items)
        size += std::size_t(item.label.capacity()) * sizeof(QChar);
    return size;
}

CLitPropEnum& CLitPropEnum::CopyEnum(const CLitPropEnum& source) {
    CopyFrom(source);
    m_Items = source.m_Items;
    m_bDynamicItems = source.m_bDynamicItems;
    return *this;
}

bool CLitPropEnum::IsSameEnum(const CLitPropEnum& other) const {
    return IsSameValue(other) && m_bDynamicItems == other.m_bDynamicItems &&
           m_Items == other.m_Items;
}

void CLitPropEnum::AddItemById(std::uint32_t value, std::int32_t labelId, std::int32_t image,
                               bool isSelectable, bool isBold) {
    m_Items.insert(value, {labelId, {}, image, isSelectable, isBold});
}

void CLitPropEnum::AddItem(std::uint32_t value, const QString& label, std::int32_t image,
                           bool isSelectable, bool isBold) {
    m_Items.insert(value, {-1, label, image, isSelectable, isBold});
}

void CLitPropEnum::AddItemsFromTree(const std::vector<CLitNode<QString>>& nodes) {
    const bool isFirst = m_Items.isEmpty();
    if (isFirst && !nodes.empty()) {
        const KnownChoices& known = knownChoices();
        const std::scoped_lock lock(known.mutex);
        for (const auto& [knownNodes, items] : known.lists)
            if (isSame(nodes, knownNodes)) {
                m_Items = items;
                return;
            }
    }
    std::uint32_t next = 0;
    for (const CLitNode<QString>& node : nodes)
        AddNode(node, next);
    if (!isFirst) return;
    KnownChoices& known = knownChoices();
    const std::scoped_lock lock(known.mutex);
    known.lists[known.oldest++ % known.lists.size()] = {nodes, m_Items};
}

void CLitPropEnum::AddNode(const CLitNode<QString>& node, std::uint32_t& next) {
    const bool isGroup = node.isGroup || !node.children.empty();
    AddItem(next++, node.name, -1, !isGroup, isGroup);
    for (const CLitNode<QString>& child : node.children)
        AddNode(child, next);
    if (isGroup && node.children.empty())
        AddItem(next++, u'(' + platform::text(kNone) + u')', -1, false);
}

QString CLitPropEnum::GetValueDisplayText() const {
    const Item item = GetItem();
    return item.labelId == -1 ? item.label : platform::text(item.labelId);
}
