#pragma once

#include "engine/commands/edit/LitCmdChangeProperties.h"
#include "engine/commands/history/LitEditRecord.h"
#include "engine/selection/LitPropertyMap.h"

#include <memory>

class CLitModifiable;
class CLitSelection;

/// Sets values of properties of any number of objects. Also of use without history: fill it and
/// call Apply.
class CLitCmdChangePropertyMap : public CLitCmdChangeProperties {
public:
    explicit CLitCmdChangePropertyMap(CLitPropertyManager* manager = nullptr);
    ~CLitCmdChangePropertyMap() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangePropertyMap); }
    std::size_t GetMemoryUsage() const override;

    /// The values to be set, to be filled by the caller.
    CLitPropertyMap& GetMap() { return *m_target; }
    const CLitPropertyMap& GetMap() const { return *m_target; }
    /// Copies the values.
    void SetMap(const CLitPropertyMap& map) { m_target->Assign(map); }
    /// These set the neutral values of objects, with a filter those that it holds too.
    /// @{
    void SetFromSelection(const CLitSelection& selection);
    void SetFromSelectionFiltered(const CLitSelection& selection, const CLitPropertySet& filter);
    void SetFromObjects(const std::set<LitRef<CLitModifiable>>& objects);
    /// @}

    /// The camera, the lens and the render mode: nothing else depends on them.
    bool KeepsRedo() const override { return !IsEdit(); }
    /// A button may do anything.
    bool IsIndependent() const override;
    bool Apply() override;
    /// It has changed something, or pressed a button, which may do what no property tells. What it
    /// has pushed isn't looked at.
    bool HasEffect() const;
    /// What it has set, and what has followed from that.
    void CollectChanged(LitValueIds& ids) const;
    bool Swap() override;
    void Capture() override;

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

protected:
    /// Gives the objects the values of the map.
    virtual void SetValues(CLitPropertyManager& manager);

private:
    LitValue<CLitPropertyMap> m_target;
    LitValue<CLitPropertyMap> m_before;
    // Null until the command is captured.
    std::unique_ptr<LitEditRecord> m_record;
    bool m_bSwapped = false;
};

/// Gives the objects that the property manager shows the values of one set.
class CLitCmdChangePropertySet : public CLitCmdChangePropertyMap {
public:
    using CLitCmdChangePropertyMap::CLitCmdChangePropertyMap;

    void SetFromPropertySet(const CLitPropertySet& values);

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;
};
