#pragma once

#include "gui/controls/dialogs/LitControlIds.h"
#include "gui/controls/dialogs/LitDlgHelpHandler.h"
#include "gui/controls/frame/LitPageHandler.h"

#include <QIcon>
#include <QWidget>

/// A page of a settings dialog. It has no controls until it is first shown.
///
/// The template id names the page's help topic and its texts (GetText).
class CLitPropertyPage : public QWidget, public CLitPageHandler, public CLitDlgHelpHandler {
public:
    /// Without a caption id the title is the page's text 0.
    explicit CLitPropertyPage(int templateId, int captionId = 0);

    QString GetPageTitle() const { return windowTitle(); }
    void SetPageTitle(const QString& title) { setWindowTitle(title); }
    void SetPageTitleId(int text);
    /// Null without one.
    const QIcon& GetPageIcon() const { return m_icon; }
    void SetPageIconId(int picture);

    /// Of a control in the resources: "13875.13870 Write normals".
    QString GetText(int control) const;
    std::uint32_t GetHelpId() const override { return std::uint32_t(m_nTemplateId); }

    void Create() override;
    bool HasControls() const { return m_bCreated; }
    void Activate() override { OnSetActive(); }
    void Deactivate() override { OnKillActive(); }

    /// Cleared while the page is read only to look at its values: it then shows no message and
    /// changes nothing but the set that it is given.
    bool m_bReportErrors = true;

protected:
    /// Makes the controls.
    virtual void OnInitDialog() {}
    virtual void OnSetActive() {}
    virtual void OnKillActive() {}

private:
    int m_nTemplateId;
    QIcon m_icon;
    bool m_bCreated = false;
};
