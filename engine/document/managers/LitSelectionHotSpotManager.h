#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "engine/document/core/LitVornicHandler.h"
#include "Fennix/object/LitManager.h"

#include <vector>

class CLitSelectionHotSpot;

/// The hot spots of a document, in the order in which they came. The object server knows them by
/// name, and stores them.
class CLitSelectionHotSpotManager : public CLitManager, public CLitVornicHandler {
public:
    using HotSpot = LitForwardRef<CLitSelectionHotSpot>;

    std::size_t GetObjectSize() const override { return sizeof(CLitSelectionHotSpotManager); }

    /// Null and what is there already are ignored.
    void Add(const HotSpot& hotSpot);
    void Remove(const CLitSelectionHotSpot* hotSpot);
    void Clear();
    const std::vector<HotSpot>& GetHotSpots() const { return m_hotSpots; }

private:
    void Register(const HotSpot& hotSpot, bool on);

    std::vector<HotSpot> m_hotSpots;
};
