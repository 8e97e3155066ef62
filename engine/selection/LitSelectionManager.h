#pragma once

#include "engine/selection/LitIObsSelection.h"
#include "engine/selection/LitSelection.h"
#include "engine/storage/io/LitFList.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitManager.h"

class CLitFamily;

/// What is selected in a document, and its selection groups: a family for each kind of object, then
/// the sets that people made.
class CLitSelectionManager : public CLitDispatcher<CLitIObsSelection>, public CLitManager {
public:
    CLitSelectionManager();
    ~CLitSelectionManager() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitSelectionManager); }

    /// Always the same object.
    CLitSelection* GetSelection() { return &*m_selection; }
    const CLitSelection* GetSelection() const { return &*m_selection; }
    /// Copies the given selection into the current one and tells what left and what entered. False,
    /// and nobody hears anything, when both are equal.
    virtual bool SetSelection(const CLitSelection& selection);

    CLitFList<CLitSelection>& GetGroups() { return *m_groups; }
    const CLitFList<CLitSelection>& GetGroups() const { return *m_groups; }
    /// Null when there is none.
    CLitFamily* FindFamily(std::int32_t kind) const;
    /// By the name that users see; null when there is none.
    CLitSelection* FindGroupByName(const QString& name) const;

    /// Whoever adds a group to the document or takes one out calls these.
    /// @{
    virtual void OnSelectionGroupAdded(CLitSelection* /*group*/) {}
    virtual void OnSelectionGroupRemoved(CLitSelection* /*group*/) {}
    /// @}
    /// Takes out what the user doesn't want to select.
    virtual void FilterSelection(CLitSelection& /*selection*/) const {}
    /// After a change of the settings by which selections are shown.
    virtual void NotifyDisplayChanged();

private:
    LitValue<CLitSelection> m_selection;
    LitValue<CLitFList<CLitSelection>> m_groups;
};
