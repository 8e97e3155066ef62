#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/bom/LitBOMCell.h"
#include "engine/bom/LitBOMManager.h"
#include "engine/document/core/LitIBOM.h"
#include "engine/document/scenemanager/LitIObsSceneManager.h"
#include "engine/selection/LitFamily.h"
#include "engine/selection/LitIObsProperties.h"
#include "engine/settings/profiles/LitKProfileManager.h"
#include "engine/viewport/LitIObsViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/object/LitIObsTreePropSet.h"
#include "Fennix/values/LitIObsUnit.h"

#include <QHash>

#include <optional>

class CLitVectorImageBOM;

/// Bits of "BOM.Filter".
enum LitBOMFilter : std::uint32_t { LIT_BOM_VISIBLE_ONLY = 1 };

/// A document's bill of materials: parts with the same "Actor.BomId" form one line. The pane, the
/// table on the paper and the callouts all take their lines, texts and quantities from here.
class CLitKBOMManager : public CLitBOMManager,
                        public CLitKProfileManager,
                        public CLitDispatcher<CLitIObsTreePropSet>,
                        public CLitIObsProperties,
                        public CLitIObsViewportManager,
                        public CLitIObsSceneManager,
                        public CLitIObsKeyframer,
                        public CLitIObsUnit,
                        public CLitIBOM,
                        public CLitIBOMInfoOwner {
public:
    using ItemList = std::vector<LitRef<CLitBOMItem>>;

    CLitKBOMManager();
    ~CLitKBOMManager() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKBOMManager); }

    /// Creates the table on the sheet.
    void SetVornic(CLitVornic* core) override;
    /// Null without a document.
    CLitVectorImageBOM* GetBOMImage() const { return m_pBOMImage.get(); }

    using CLitBOMManager::AddObserver;
    using CLitBOMManager::RemoveObserver;
    using CLitDispatcher<CLitIObsTreePropSet>::AddObserver;
    using CLitDispatcher<CLitIObsTreePropSet>::RemoveObserver;

    /// Lines. The members of each are in the order of the assembly tree.
    /// @{
    void CollectItems(ItemMap& items) const override;
    /// In the order in which they are shown; `skipEmpty` leaves out parts without an identifier.
    ItemList GetSortedItems(bool skipEmpty = true) const;
    /// The number of parts with that identifier, from a cache.
    std::int32_t GetQuantity(const QString& bomId) const;
    void SetSort(const QString& key, bool ascending) override;
    /// Renames a line by one undoable command; false when the name stays the same.
    bool RenameItem(const QString& bomId, const QString& description);
    /// Adds to a command's values those that give the part's whole line another identifier, and its
    /// texts with it. A line that has this identifier already takes that of the part's line, so
    /// that the two stay apart. The new identifier isn't empty.
    void RenumberLine(CLitKAssyGroup& part, const QString& bomId, CLitPropertyMap& map);
    /// For a command that gives parts other identifiers. Texts belong to the parts that were on the
    /// line when they were typed: a part that comes to others remembers its own, unless it has none
    /// and is called like them. A line on which only such parts are shows what they remember unless
    /// parts of other names still show it elsewhere. One that moves as a whole keeps its texts.
    void TakeTextsAlong(CLitPropertyMap& map);
    /// Parts that aren't loaded yet may be on any line.
    bool AwaitsParts() const;
    /// @}

    /// Filter: masks of LitBOMFilter
    /// @{
    bool HasFilterFlag(std::uint32_t mask) const { return GetBOMFilter() & mask; }
    void SetFilterFlags(std::uint32_t set, std::uint32_t clear);
    void ToggleFilterFlag(std::uint32_t mask);
    /// @}

    /// Cells; the line may be null
    /// @{
    static QString GetItemBomId(const CLitBOMItem* item);
    /// The name given to the line, else the name of its first part.
    QString GetItemDescription(const CLitBOMItem* item) const;
    QString GetLineDescription(const CLitKAssyGroup& firstPart) const;
    /// Where the parts differ the cell is empty, or with `commonRoot` the prefix of all texts.
    CLitBOMCell GetCell(const CLitBOMItem* item, const QString& key, bool commonRoot) const;
    /// Both append one cell for each column that has a key.
    /// @{
    void FillHeaderCells(CLitListBOMCell& cells) const;
    void FillRowCells(const CLitBOMItem* item, CLitListBOMCell& cells) const;
    /// @}
    /// @}

    /// Columns
    /// @{
    /// The caption; empty for a property that no part can have.
    QString GetColumnLabel(const CLitColumnTreePropSet& column) const;
    /// Empty too when the layout has no such column.
    QString GetColumnLabel(QStringView key) const;
    /// The caption of a column that shows this key and has no label of its own.
    QString GetKeyLabel(const QString& key) const;
    /// One property of every kind that parts can have.
    const CLitPropertySet& GetPropertyCatalogue() const;
    /// Takes the user's default layout, else the installation's, else three built-in columns.
    void ResetColumns();
    /// A section without columns gets the default layout.
    void ReadXml(const platform::XmlElement& element) override;
    /// @}

    /// Whoever keeps a picture of the table builds it again when this number has changed.
    /// @{
    std::uint32_t GetTableRevision() const;
    void InvalidateTable() { ++m_nTableRevision; }
    /// @}

    void RegisterWithObjectServer(CLitObjGlobalServer& server) override;
    void UpdateImageDepth() override;
    void NotifyColumnsAndSort() override;
    CLitModifiable* GetBOMInfoObject() override;
    void AddMissingLines(CLitPropertySet& values) override;

    void OnPropertiesChanged(CLitObject* sender, CLitPropertyMap* changes) override;
    void OnVisibilityChanged(CLitObject* sender, const std::vector<CLitActor*>& actors) override;
    void OnViewApplied(CLitObject* sender, const CLitView& view) override;
    void OnActorsAdded(CLitObject* sender, const std::vector<CLitActor*>& actors) override;
    void OnActorsRemoved(CLitObject* sender, const std::vector<CLitActor*>& actors,
                         const std::set<CLitKAssyGroup*>& groups) override;
    void OnTimeChanged(CLitObject* sender, float time) override;
    void OnPlayEnd(CLitObject* sender, float time) override;
    void OnTracksChanged(CLitObject* sender, const std::vector<CLitTrack*>& tracks) override;
    void OnUnitChanged(CLitObject* sender, CLitUnit* unit) override;

private:
    /// The groups and parts that pass the filter, in the order of the tree.
    std::vector<CLitKAssyGroup*> ListCountedGroups(bool skipEmpty) const;
    void CollectItems(ItemMap& items, bool skipEmpty) const;
    /// Lines have gained or lost parts.
    void InvalidateLines();
    bool HasColumnPropertyChanged(const CLitPropertyMap& changes) const;

    LitRef<CLitVectorImageBOM> m_pBOMImage;
    mutable LitRef<CLitPropertySet> m_pPropertyCatalogue;
    // By identifier; unset until somebody asks.
    mutable std::optional<QHash<QString, std::int32_t>> m_Quantities;
    // What the versions of structure and visibility came to when they were counted.
    mutable std::uint32_t m_nCountedVersion = 0;
    std::uint32_t m_nTableRevision = 0;
    // A layout file is being read, which mustn't start another reset.
    bool m_bResettingColumns = false;
};

/// Whether the common-root option makes sense for a column that shows this property.
bool CanUseCommonRoot(const CLitVornic* core, const CLitProperty* property);
