#pragma once

#include "engine/selection/LitIObsProperties.h"
#include "engine/selection/LitSelection.h"
#include "gui/controls/dialogs/LitDialog.h"
#include "gui/controls/frame/LitIObsPropList.h"
#include "gui/controls/frame/LitIObsUIEvent.h"
#include "gui/panels/properties/LitPropertyPreview.h"

class CLitLinesEdit;
class QCheckBox;
class QLabel;
class QPushButton;

/// Edits the string of the selected texts, or the tool tip of the selected actors, and inserts
/// references to properties of other objects: "$(owner#key)". It is modeless and follows the
/// selection. What is typed shows at once, and becomes one step of the history when the focus goes;
/// Escape takes it back.
class CLitDlgInputLinkedText : public CLitDialog,
                               public CLitIObsUIEvent,
                               public CLitIObsPropList,
                               public CLitIObsProperties {
public:
    enum Control { ID_NEW_LINE = 13765, ID_HINT = 13992, ID_EDIT = 13993, ID_INSERT = 14473 };

    explicit CLitDlgInputLinkedText(QWidget* frame);

    void OnVornicSwitch(bool after, CLitVornic* core) override;
    void OnShownPropertiesChanged(CLitObject* sender) override;
    void OnPropListSelectionChanged() override;
    void Update(std::uint32_t hint) override;

protected:
    void OnInitDialog() override;
    void OnIdleUpdate() override;
    void keyPressEvent(QKeyEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void Load();
    void EnableControls();
    LitRef<CLitCmdChangePropertyMap> MakeChange() const;
    void Commit();

    /// Between these the selection is the object whose property is looked for.
    /// @{
    void StartInsertion();
    void StopInsertion();
    /// @}
    bool IsToolActive() const;
    void Select(const CLitSelection::ObjectSet& objects);
    QString NameOwner(const CLitModifiable& owner) const;
    void Insert(const QString& reference);

    // Children.
    CLitLinesEdit* m_pEdit = nullptr;
    QPushButton* m_pInsert = nullptr;
    QLabel* m_pHint = nullptr;
    QCheckBox* m_pNewLine = nullptr;

    /// Whose string is edited, and the key of that property; empty when there is none.
    CLitSelection::ObjectSet m_objects;
    QString m_strKey;
    /// The text that the objects had before the edit.
    QString m_strLoaded;
    LitPropertyPreview m_typing;
    bool m_bReadOnly = false;
    bool m_bInserting = false;
};
