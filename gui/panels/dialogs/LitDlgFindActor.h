#pragma once

#include "Fennix/meta/LitIObsMetaProperties.h"
#include "Fennix/property/LitPropertySet.h"
#include "gui/controls/dialogs/LitDialog.h"
#include "gui/controls/frame/LitIObsUIEvent.h"
#include "gui/panels/dialogs/LitActorSearch.h"

class CLitComboBox;
class CLitHistoryCombo;
class QGridLayout;

/// The modeless Search dialog: finds the objects of the frame's assembly tree by one of their
/// properties. What the user chooses goes into the interface's settings at once.
class CLitDlgFindActor : public CLitDialog, public CLitIObsUIEvent, public CLitIObsMetaProperties {
public:
    enum Control {
        ID_MATCH_CASE = 13765,
        ID_IGNORE_LEAVES = 14150,
        ID_NEXT = 14151,
        ID_PREVIOUS = 14152,
        ID_PROPERTY = 14153,
        ID_OPERATOR = 14154,
        ID_TEXT = 14155,
        ID_TEXT_LABEL = 14156,
        ID_PROPERTY_LABEL = 14157,
        ID_OPERATOR_LABEL = 14158,
        ID_SCOPE_LABEL = 14159,
        ID_SELECT = 14160,
        ID_SHOW = 14161,
        ID_IGNORE_NODES = 14162,
        ID_SCOPE = 14163,
        ID_ZOOM_FIT = 14164,
        ID_GHOST = 14165,
        ID_HIDE = 14166,
        ID_MATCHING = 14167,
        ID_NON_MATCHING = 14168,
        ID_SEARCH_ALL = 14191
    };

    explicit CLitDlgFindActor(QWidget* frame);

    /// These work while the dialog is hidden, too. The frame checks the document's rights.
    /// @{
    bool CanSearch();
    void Search(LitActorSearch::Way way);
    /// @}

    void Update(std::uint32_t hint) override;
    void OnVornicSwitch(bool after, CLitVornic* core) override;
    void OnDefinitionAdded(CLitObject*, CLitMetaPropertyDef*) override { RequestLists(); }
    void OnDefinitionRemoved(CLitObject*, CLitMetaPropertyDef*) override { RequestLists(); }
    void OnDefinitionChanged(CLitObject*, CLitMetaPropertyDef*) override { RequestLists(); }

protected:
    void OnInitDialog() override;
    void OnIdleUpdate() override { UpdateIfActive(); }
    void showEvent(QShowEvent* event) override;

private:
    void CreateCondition(QGridLayout& grid);
    void CreateOptions(QGridLayout& grid);
    void CreateSearchButtons(QGridLayout& grid);

    /// They are filled anew when the dialog is next shown, idle or used.
    void RequestLists() { SetUpdateMask(1); }
    void FillProperties();
    void AddPropertyItem(const LitRef<CLitProperty>& property);
    void FillOperators();
    void EnableButtons();
    /// Null while none is chosen.
    const CLitProperty* GetChosenProperty() const;

    // Children.
    CLitHistoryCombo* m_pText = nullptr;
    CLitComboBox* m_pProperties = nullptr;
    CLitComboBox* m_pOperators = nullptr;
    /// One of each that the list offers; its items hold their names.
    LitValue<CLitPropertySet> m_offered;
    LitActorSearch m_search;
    bool m_bSearching = false;
};
