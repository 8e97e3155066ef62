#include "gui/pages/application/LitPageDataPathsSettings.h"

#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "gui/pages/LitEnumLabels.h"
#include "gui/pages/LitPageRegistrar.h"
#include "platform/Texts.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QTreeWidget>

#include <map>
#include <utility>

namespace {

constexpr int DATA_PATHS_DIALOG = 14311, DATA_PATHS_ICON = 14260;
constexpr int TEXT_PATH_COLUMN = 14230, TEXT_DESCRIPTION_COLUMN = 14229, TEXT_XML_FILTER = 76109;
constexpr int PATH_COLUMN_WIDTH = 350;

struct DataPathGroup {
    int m_nText;
    std::vector<std::int32_t> m_kinds;
};

std::vector<DataPathGroup> GetDataPathGroups() {
    std::vector<std::int32_t> profiles;
    for (std::int32_t kind = LIT_PATH_STYLE; kind < LIT_PATH_PROFILE; ++kind)
        profiles.push_back(kind);
    return {{10637, {LIT_PATH_GLOBAL, LIT_PATH_PROFILE}},
            {10638,
             {LIT_PATH_PRODUCT, LIT_PATH_SCENARIO, LIT_PATH_GEOMETRY, LIT_PATH_VIEW,
              LIT_PATH_META_PROPERTY, LIT_PATH_OTHER}},
            {10639, {LIT_PATH_TEXTURE, LIT_PATH_LINK}},
            {10640, profiles}};
}

/// The default file needn't exist, and nobody needs one: the built-in lists hold then.
bool CheckDataPathFile(const QString& file, bool report) {
    return file.isEmpty() || file == LitMake<CLitPreferences>()->GetDataPathFile() ||
           CLitPagePreferences::CheckSettingsFile(file, report);
}

const CLitPageRegistrar s_dataPathsPage(LitPreferencesPlace::DataPaths, LitPageKey::DataPaths,
                                        CLitPageRegistrar::Make<CLitPageDataPathsSettings>);

} // namespace

CLitPageDataPathsSettings::CLitPageDataPathsSettings()
    : CLitPagePreferences(DATA_PATHS_DIALOG),
      m_strUsedFile(CLitPreferences::GetInstance().GetDataPathFile()) {
    SetPageIconId(DATA_PATHS_ICON);
    AddRows({
        Row::Path(ID_FILE, "DataPath.PathFolderDataPath", ID_BROWSE,
                  {.filter = platform::text(TEXT_XML_FILTER) + QStringLiteral("|*.xml|")})
            .Via(&CLitPreferences::GetDataPathFile, &CLitPreferences::SetDataPathPathFolderDataPath)
            .OnChange([this] {
                // A name that is being typed waits until the field is left.
                if (!FindControl<QLineEdit>(*this, ID_FILE)->isModified()) ShowNamedFile();
            }),
        Row::Custom(ID_TREE, [this] { return CreateTree(); }).Grows().ReadOnly(),
        Row::Check(ID_RESOLVE, "DataPath.ResolveRelativePath"),
        Row::Choice(ID_RESOLUTION, "DataPath.ResolutionType",
                    GetEnumItems(u"DataPath.ResolutionType"))
            .Beside()
            .EnabledBy(ID_RESOLVE),
    });
}

QWidget* CLitPageDataPathsSettings::CreateTree() {
    m_pTree = new QTreeWidget;
    m_pTree->setHeaderLabels(
        {platform::text(TEXT_PATH_COLUMN), platform::text(TEXT_DESCRIPTION_COLUMN)});
    m_pTree->setColumnWidth(0, PATH_COLUMN_WIDTH);
    m_pTree->setTextElideMode(Qt::ElideMiddle);
    return m_pTree;
}

void CLitPageDataPathsSettings::OnInitDialog() {
    CLitPagePreferences::OnInitDialog();
    // The user may have left the field to cancel.
    connect(FindControl<QLineEdit>(*this, ID_FILE), &QLineEdit::editingFinished, m_pTree,
            [this] { ShowNamedFile(false); });
    ShowNamedFile();
}

void CLitPageDataPathsSettings::LoadFromPreferences(const CLitPreferences& preferences) {
    LoadRows(preferences);
    if (m_pTree) ShowNamedFile();
}

bool CLitPageDataPathsSettings::Validate(bool report) {
    const QString file = GetValue(ID_FILE).toString();
    return file == m_strUsedFile || CheckDataPathFile(file, report);
}

void CLitPageDataPathsSettings::SaveValues() {
    CLitPagePreferences::SaveValues();
    const QString file = CLitPreferences::GetInstance().GetDataPathFile();
    // What can't be read for the moment holds on.
    if (std::exchange(m_strUsedFile, file) != file || CheckSettingsFile(file, false))
        ReadUsedFile();
}

void CLitPageDataPathsSettings::ReadUsedFile() {
    CLitDataPathSet& paths = GetDataPathSet();
    const QStringList extraFolders = paths.GetExtraFolders();
    paths.Reset();
    paths.LoadFile(m_strUsedFile, false);
    paths.SetExtraFolders(extraFolders);
    m_shownFile.reset();
    if (m_pTree) ShowNamedFile();
}

void CLitPageDataPathsSettings::ShowNamedFile(bool report) {
    const QString file = GetValue(ID_FILE).toString();
    if (m_shownFile == file) return;
    m_shownFile = file;
    if (file == m_strUsedFile) return FillDataPathTree(GetDataPathSet());
    const auto paths = LitMake<CLitDataPathSet>();
    if (CheckDataPathFile(file, report)) paths->LoadFile(file, false);
    FillDataPathTree(*paths);
}

void CLitPageDataPathsSettings::FillDataPathTree(const CLitDataPathSet& paths) {
    m_pTree->clear();
    QFont bold = m_pTree->font();
    bold.setBold(true);
    for (const auto& [text, kinds] : GetDataPathGroups()) {
        auto* const group = new QTreeWidgetItem(m_pTree, {platform::text(text)});
        group->setFont(0, bold);
        std::map<QString, std::int32_t> byLabel;
        for (const std::int32_t kind : kinds)
            if (paths.GetList(kind)) byLabel[GetDataPathLabel(kind)] = kind;
        for (const auto& [label, kind] : byLabel) {
            auto* const list = new QTreeWidgetItem(group, {label});
            for (const auto& folder : paths.GetList(kind)->GetValue())
                if (folder)
                    new QTreeWidgetItem(list, {folder->GetValue(), folder->GetDescription()});
        }
    }
    m_pTree->expandAll();
}
