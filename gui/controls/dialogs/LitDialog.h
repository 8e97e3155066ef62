#pragma once

#include "gui/controls/dialogs/LitControlIds.h"
#include "gui/controls/dialogs/LitDlgHelpHandler.h"
#include "gui/controls/frame/LitCommandTarget.h"
#include "gui/controls/frame/LitPageHandler.h"
#include "gui/controls/frame/LitSmartUpdateUI.h"

#include <QDialog>
#include <QDialogButtonBox>

class CLitCommands;

/// Opens a window beside the others, with the keyboard, or closes it.
void ToggleWindow(QWidget& window);

/// Base of the program's dialogs. A derived dialog makes its controls in OnInitDialog, which runs
/// before the first showing. Closing only hides: a modeless dialog comes back with its contents.
///
/// The template id names the dialog's help topic and its texts (GetText).
class CLitDialog : public QDialog,
                   public CLitPageHandler,
                   public CLitDlgHelpHandler,
                   public CLitSmartUpdateUI,
                   public CLitCommandTarget {
public:
    /// Without a parent it stands before the active window.
    explicit CLitDialog(int templateId, QWidget* parent = nullptr);

    /// Returns LIT_ID_OK or LIT_ID_CANCEL.
    virtual int DoModal();
    void Create() override;
    bool HasControls() const { return m_bCreated; }
    void Activate() override { UpdateData(false); }
    void Deactivate() override { UpdateData(true); }
    /// From the controls to the members, or back. False when a control holds nothing valid.
    bool UpdateData(bool save) { return !m_bCreated || DoDataExchange(save); }

    std::uint32_t GetHelpId() const override { return std::uint32_t(m_nTemplateId); }
    /// Of a control in the resources ("12020.12022 Enter the name"); 0 is the caption.
    QString GetText(int control) const;
    /// For menus and toolbars of the dialog, whose commands go to its own table.
    CLitCommands& GetCommands();

    /// Under this name the window remembers its place and size.
    void SetStateName(const QString& name) { m_strStateName = name; }
    const QString& GetStateName() const { return m_strStateName; }

    void setVisible(bool visible) override;
    void accept() override;
    void reject() override;

    /// The control that gets the focus at every showing; 0 for none.
    int m_nInitialFocusId = 0;
    /// OK and Cancel only hide the window, without exchanging data.
    bool m_bHideOnClose = false;
    /// Nothing closes the dialog.
    bool m_bLockClose = false;
    /// OK does nothing.
    bool m_bBlockOK = false;

protected:
    virtual void OnInitDialog() {}
    /// From the event loop, once after OnInitDialog.
    virtual void OnPostInitDialog() {}
    /// Whenever the program waits for events while the dialog is visible.
    virtual void OnIdleUpdate() {}
    virtual bool DoDataExchange(bool /*save*/) { return true; }
    /// These close the dialog.
    /// @{
    virtual void OnOK();
    virtual void OnCancel();
    /// @}

    /// OK, Cancel and Help are numbered and connected.
    QDialogButtonBox* CreateButtons(QDialogButtonBox::StandardButtons buttons = {
                                        QDialogButtonBox::Ok | QDialogButtonBox::Cancel});

    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    int m_nTemplateId;
    QString m_strStateName;
    bool m_bCreated = false;
    CLitCommands* m_pCommands = nullptr; // a child
    QMetaObject::Connection m_idle;
};
