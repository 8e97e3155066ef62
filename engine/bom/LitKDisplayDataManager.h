#pragma once

#include "engine/bom/LitColumnTreeList.h"
#include "engine/document/core/LitVornicHandler.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitIObsTreePropSet.h"
#include "Fennix/object/LitManager.h"

/// The layout of the document's assembly tree: its columns and its sort order.
class CLitKDisplayDataManager : public CLitManager,
                                public CLitColumnTreeList,
                                public CLitDispatcher<CLitIObsTreePropSet>,
                                public CLitVornicHandler {
public:
    /// Starts from the user's default layout, else from the installation's.
    CLitKDisplayDataManager();

    std::size_t GetObjectSize() const override { return sizeof(CLitKDisplayDataManager); }

    /// The tree shows the columns of the list beside its own.
    LIT_DECLARE_SETTING(Flag, MultiColumn)
    /// Parts and views are listed by name, not in the document's order.
    /// @{
    LIT_DECLARE_SETTING(Flag, AlphabeticSort)
    LIT_DECLARE_SETTING(Flag, ViewsAlphabeticSort)
    /// @}
    /// Width of the tree's own column, in pixels.
    LIT_DECLARE_SETTING(Number, TreeColumnWidth)
};
