#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/selection/LitIObsProperties.h"
#include "engine/selection/LitIObsSelection.h"
#include "Fennix/meta/LitMetaPropertyManager.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/property/LitPropertySet.h"

#include <set>
#include <utility>
#include <vector>

class CLitModifiable;
class CLitPropertyMap;
class CLitUnitManager;

/// How the property grid shows one group of properties.
struct LitPropertyGroup {
    QString m_caption;
    std::int32_t m_nOrder;
};

/// The model behind the property grid: gathers the properties that the selected objects have in
/// common, gives edited ones back to the objects, and can take a live edit back.
class CLitPropertyManager : public CLitDispatcher<CLitIObsProperties>,
                            public CLitIObsSelection,
                            public CLitIObsKeyframer,
                            public CLitMetaPropertyManager {
public:
    CLitPropertyManager();
    ~CLitPropertyManager() override;

    using CLitDispatcher<CLitIObsProperties>::AddObserver;
    using CLitDispatcher<CLitIObsProperties>::RemoveObserver;
    using CLitDispatcher<CLitIObsMetaProperties>::AddObserver;
    using CLitDispatcher<CLitIObsMetaProperties>::RemoveObserver;
    template <class... Parameters, class... Arguments>
    void Send(void (CLitIObsProperties::*handler)(Parameters...), Arguments&&... arguments) {
        CLitDispatcher<CLitIObsProperties>::Send(handler, std::forward<Arguments>(arguments)...);
    }
    template <class... Parameters, class... Arguments>
    void Send(void (CLitIObsMetaProperties::*handler)(Parameters...), Arguments&&... arguments) {
        CLitDispatcher<CLitIObsMetaProperties>::Send(handler,
                                                     std::forward<Arguments>(arguments)...);
    }

    std::size_t GetObjectSize() const override { return sizeof(CLitPropertyManager); }

    /// Shown properties
    /// @{
    /// Shows the objects of the selection. Null is ignored.
    void OnSelectionChanged(CLitObject* sender, CLitSelection* selection) override;
    void OnTimeChanged(CLitObject* sender, float time) override;
    void OnPlayEnd(CLitObject* sender, float time) override;
    /// The objects have other values or other properties: observers ask again.
    void RefreshSelection();
    void Clear();
    /// Properties that all shown objects have in common, collected on demand. Beside parts, lamps
    /// and axes don't count: they come with an assembly, and share none. The set isn't marked
    /// changed where values differ. Of several objects only what can be set for all of them at
    /// once.
    CLitPropertySet& GetShownProperties();
    const std::set<LitRef<CLitModifiable>>& GetShownObjects() const { return m_objects; }
    /// Those whose property is shown and edited: a group that is selected with all of its parts is
    /// placed, stretched and linked as a whole, not each part for itself. What CAD says of a part
    /// is the part's, not that of its selected solid.
    const std::set<LitRef<CLitModifiable>>& GetObjectsOf(std::int32_t id);
    /// Of the properties that are offered for all shown objects, ascending.
    const std::vector<std::int32_t>& GetShownIds();
    /// The object is shown, with one property at least.
    bool IsShown(CLitModifiable* object);
    std::int32_t GetSelectedCount() const { return std::int32_t(m_objects.size()); }
    /// @}

    /// Gives the objects those properties of the map that are marked changed; the others leave the
    /// map. Undoable changes come here through CLitCmdChangePropertyMap.
    void ApplyPropertyMap(CLitPropertyMap& map);
    /// Some setter is at work.
    bool IsApplying() const { return m_nApplying > 0; }

    /// A live edit: RestoreState takes back what was applied since SaveState. In pairs that may
    /// nest.
    /// @{
    void SaveState();
    void RestoreState();
    /// @}

    /// A group that nobody knows has no caption and comes last.
    static LitPropertyGroup GetGroupInfo(std::int32_t group);

    /// The text that a linked text shows for an object's property: in the user's units when there
    /// is a unit manager. A name with a blank stands for "Actor.Name".
    static QString GetLinkedPropertyText(const CLitModifiable* object, const QString& name,
                                         const CLitUnitManager* units);

    /// Callers set these around their calls and put them back
    /// @{
    /// The grid makes all its items anew.
    bool m_bForcedRebuild = false;
    bool m_bRefreshSuspended = false;
    /// @}

protected:
    /// What is shown while nothing is selected; null for nothing.
    virtual CLitModifiable* FindUnselected() const { return nullptr; }

private:
    void Gather();
    void GatherPlacement();
    void GatherMetaProperties();
    void ShowOf(std::set<LitRef<CLitModifiable>> owners, std::vector<std::int32_t> ids);
    void ApplyToObject(CLitModifiable& object, CLitPropertySet& values);
    void KeepState(CLitModifiable& object, const std::vector<std::int32_t>& ids);

    std::set<LitRef<CLitModifiable>> m_objects;
    // Those that have the properties in common.
    std::set<LitRef<CLitModifiable>> m_members;
    // Groups that are shown in place of their parts, and the properties for which they are,
    // ascending.
    struct Owners {
        std::set<LitRef<CLitModifiable>> m_objects;
        std::vector<std::int32_t> m_ids;
    };
    std::vector<Owners> m_owners;
    std::vector<std::int32_t> m_ids;
    LitValue<CLitPropertySet> m_properties;
    bool m_bGathered = true;
    // Former values of what live edits have changed.
    std::vector<LitRef<CLitPropertyMap>> m_states;
    bool m_bRestoring = false;
    std::int32_t m_nApplying = 0;
    bool m_bRefreshNeeded = false;
};
