#pragma once

#include "gui/controls/sheets/LitStackedDataWnd.h"

#include <QFrame>
#include <QIcon>

#include <memory>
#include <set>

class CLitComboBox;
class CLitGradientStatic;
class QTreeWidget;

/// The names under which an administrator locks pages. Several pages may share one.
enum class LitPageKey {
    None = -1,
    Security,
    Signature,
    Viewports,
    ViewportsBackground,
    Selection,
    ImageQuality,
    Input,
    FeatureFilter,
    Update,
    Output,
    Animation,
    ImageOutput,
    History,
    Exchange,
    Project,
    PaperOutput,
    Units,
    Advanced,
    General,
    Camera,
    Navigation,
    HardwareSupport,
    ApplicationPaths,
    DataPaths,
    /// No page: the list of profiles.
    Profiles
};

/// Pages of settings beside a list of their names, under a header. It fills a CLitTreePropSheet or
/// lies in a file dialog. Its owner sets the options, adds pages and then calls Create.
class CLitTreePropSheetCtrl : public QFrame {
public:
    enum Control { ID_TREE = 101, ID_PROFILES = 102 };

    explicit CLitTreePropSheetCtrl(QWidget* parent = nullptr);
    ~CLitTreePropSheetCtrl() override;

    /// Options
    /// @{
    bool m_bShowHeader = true;
    bool m_bShowProfileSelector = false;
    bool m_bShowPageCaption = true;
    bool m_bShowFrame = false;
    /// Under the state name of the dialog around it.
    bool m_bRememberActivePage = false;
    QIcon m_headerIcon;
    QString m_strHeaderTitle;
    QSize m_sImageSize{16, 16};
    void SetTitle(int text);
    void SetTreeWidth(int width) { m_nTreeWidth = width; }
    /// A file dialog says whether the options apply to the chosen type of file.
    std::function<bool()> m_canApplyOptions;
    /// @}

    /// Before Create, or from AddPages. Ignores null.
    void AddPage(std::unique_ptr<CLitPageData> page, LitPageKey key = LitPageKey::None);
    /// Builds the window, loads all pages and shows one.
    void Create();
    /// False keeps the dialog open.
    virtual bool Apply();

    CLitStackedDataWnd& GetPages() const { return *m_pPages; }
    /// The first one with that key; null for none.
    CLitPageData* FindPage(LitPageKey key) const;
    void SelectPage(const CLitPageData& page) { m_pPages->ShowPageData(page); }
    void SelectPageAt(int index) { m_pPages->ShowPane(index); }
    /// Pages that aren't shown are neither listed nor applied.
    void SetPagesShown(LitPageKey key, bool shown);
    /// The administrator has locked it.
    bool IsPageDisabled(const CLitPageData& page) const;

protected:
    virtual void AddPages() {}
    /// Before the pages load their values.
    virtual void OnPagesAdded() {}
    /// The names of keys, separated by ";".
    virtual QString GetDisabledPageKeys() const { return {}; }
    virtual void FillProfiles() {}
    /// The user has chosen a profile.
    virtual void OnProfileChanged() {}
    /// The user has changed something on a page.
    virtual void OnPageEdited(CLitPageData& /*page*/) {}
    /// Null without the selector.
    CLitComboBox* GetProfileCombo() const { return m_pProfileCombo; }

    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    /// The keys that turn pages work wherever in the window the focus is. The wheel scrolls the
    /// page and changes only the control that has the focus.
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    QWidget* CreateHeader();
    QWidget* CreateTree();
    QLayout* CreatePageArea();
    void ReadDisabledKeys();
    bool IsPageShown(int index) const { return !m_hiddenKeys.contains(m_keys[index]); }
    void RebuildTree();
    void OnPageChanged(int index);
    /// Widens the window where the page has longer texts, as in some languages.
    void MakeRoom();

    int m_nTreeWidth = 150;
    // Children; null where an option leaves one out.
    CLitStackedDataWnd* m_pPages;
    QTreeWidget* m_pTree = nullptr;
    CLitGradientStatic* m_pPageCaption = nullptr;
    CLitComboBox* m_pProfileCombo = nullptr;
    /// By the index of the page.
    std::vector<LitPageKey> m_keys;
    std::set<LitPageKey> m_disabledKeys;
    std::set<LitPageKey> m_hiddenKeys;
};
