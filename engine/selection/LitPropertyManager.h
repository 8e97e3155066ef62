#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/selection/LitIObsProperties.h"
#include "engine/selection/LitIObsSelection.h"
#include "Fennix/LitDispatcher.h"
#include "Fennix/LitMetaPropertyManager.h"
#include "Fennix/LitPropertySet.h"

#include <utility>
#include <vector>

class CLitIModifier;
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
    /// Gathers what the objects of the selection have in common. Null is ignored.
    void OnSelectionChanged(CLitObject* sender, CLitSelection* selection) override;
    void OnTimeChanged(CLitObject* sender, float time) override;
    /// Gathers anew from the same objects.
    void RefreshSelection();
    void Clear();
    /// One property for all objects; it isn't marked changed where their values differ. Of several
    /// objects only what can be set for all of them at once.
    CLitPropertySet& GetShownProperties();
    /// One for each object and shown property.
    const std::vector<LitRef<CLitIModifier>>& GetShownModifiers() const { return m_shown; }
    bool IsShown(const CLitModifiable* object) const;
    std::int32_t GetSelectedCount() const { return m_nSelectedCount; }
    /// @}

    /// Gives the objects those properties of the map that are marked changed. Undoable changes come
    /// here through CLitCmdChangePropertyMap.
    void ApplyPropertyMap(CLitPropertyMap& map);

    /// A live edit: keeps the shown values, and gives them back. States stack.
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

private:
    class Shown;

    void ApplyToObject(CLitModifiable& object, CLitPropertySet& values);

    std::vector<LitRef<CLitIModifier>> m_shown;
    std::vector<std::vector<LitRef<CLitIModifier>>> m_states;
    LitValue<CLitPropertySet> m_shownProperties;
    std::int32_t m_nSelectedCount = 0;
    bool m_bShownValid = true;
    bool m_bRestoring = false;
};
