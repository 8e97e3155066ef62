#pragma once

#include "engine/bom/LitColumnTreeList.h"
#include "engine/settings/document/LitBOMManagerPropSet.h"
#include "engine/settings/profiles/LitProfileManager.h"
#include "Fennix/object/LitIObsBOMSort.h"

#include <map>

class CLitBOMInfo;
class CLitBOMItem;

/// Keys of the columns that every bill of materials can have.
/// @{
inline constexpr QStringView LIT_BOM_DESCRIPTION = u"Bom.Description";
inline constexpr QStringView LIT_BOM_QUANTITY = u"Bom.Quantity";
inline constexpr QStringView LIT_BOM_ID = u"Actor.BomId";
/// @}

/// Everything of a bill of materials but its lines: the texts of the lines, the columns, the sort
/// order, the filter, and the generation settings as profiles. The settings are all members of one
/// property set, which is the manager's section of the document.
class CLitBOMManager : public virtual CLitProfileManager,
                       public CLitColumnTreeList,
                       public CLitDispatcher<CLitIObsBOMSort>,
                       public CLitBOMManagerPropSet {
public:
    /// Lines by BOM identifier.
    using ItemMap = std::map<QString, LitRef<CLitBOMItem>>;

    CLitBOMManager();
    ~CLitBOMManager() override;

    using CLitDispatcher<CLitIObsBOMSort>::AddObserver;
    using CLitDispatcher<CLitIObsBOMSort>::RemoveObserver;
    using CLitProfileManager::AddObserver;
    using CLitProfileManager::RemoveObserver;

    CLitBOMInfo& GetBOMInfo() const { return *m_pBOMInfo; }

    /// Adds the document's lines to the map; parts without an identifier form the line "".
    virtual void CollectItems(ItemMap& items) const = 0;

    /// The key of the column that orders the lines.
    LIT_DECLARE_SETTING(Text, SortPropertyName)
    bool IsSortAscending() const;
    void SetSortAscending(bool ascending);
    virtual void SetSort(const QString& key, bool ascending);

protected:
    /// For the constructor of the most derived class, which builds the profile manager.
    /// @{
    static constexpr int TITLE_ID = 10618;
    static QString GetProfileExtension() { return QStringLiteral(".vrkBOMSet"); }
    /// @}

    LitRef<CLitProfileProperties> NewSet() const override;

private:
    LitRef<CLitBOMInfo> m_pBOMInfo;
};
