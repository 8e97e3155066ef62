#pragma once

#include "sgl/state/sglStatelet.h"

#include <atomic>
#include <span>
#include <vector>

/// An unchanging list of statelets. Equal lists are one object with one small number, so that
/// whoever works out what a list means for drawing does so once, not for every drawable.
class sglStateletList {
public:
    using Statelets = std::vector<sglRef<sglStatelet>>;

    /// The one list that holds these statelets in this order.
    static sglRef<const sglStateletList> intern(Statelets statelets);

    sglStateletList(const sglStateletList&) = delete;
    sglStateletList& operator=(const sglStateletList&) = delete;

    const Statelets& get() const { return m_statelets; }
    auto begin() const { return m_statelets.begin(); }
    auto end() const { return m_statelets.end(); }
    std::size_t size() const { return m_statelets.size(); }
    bool empty() const { return m_statelets.empty(); }

    /// Index into tables that hold something for every list in use. Numbers of lists that are gone
    /// come back into use: compare the serial number before trusting what such a table holds.
    unsigned getIndex() const { return m_index; }
    /// Never the same for two lists.
    std::uint64_t getSerial() const { return m_serial; }

    void addRef() const { m_refCount.fetch_add(1, std::memory_order_relaxed); }
    void release() const;

private:
    sglStateletList(Statelets statelets, unsigned index, std::uint64_t serial);
    ~sglStateletList() = default;

    const Statelets m_statelets;
    const unsigned m_index;
    const std::uint64_t m_serial;
    mutable std::atomic<unsigned> m_refCount{0};
};
