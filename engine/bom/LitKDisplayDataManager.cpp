/*
 * Registers the manager of the assembly tree's layout and gives it its starting values: fixed ones
 * and the user's preference first, then the first default layout file that exists.
 */
#include "engine/bom/LitKDisplayDataManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitSetting.h"

#include <QFileInfo>

static const LitManagerRegistrar<CLitKDisplayDataManager> s_displayDataRegistrar;

// The key is joined to the prefix as one literal: "Views.AlphabeticSort" becomes
// "DisplayData.AssemblyTree.Views.AlphabeticSort".
#define LIT_TREE_SETTING(kind, name, key)                                                          \
    LIT_DEFINE_SETTING(CLitKDisplayDataManager, kind, name, "DisplayData.AssemblyTree." key,       \
                       LIT_NO_GROUP)

LIT_TREE_SETTING(Flag, MultiColumn, "MultiColumn")
LIT_TREE_SETTING(Flag, AlphabeticSort, "AlphabeticSort")
LIT_TREE_SETTING(Flag, ViewsAlphabeticSort, "Views.AlphabeticSort")
LIT_TREE_SETTING(Number, TreeColumnWidth, "ColumnWidth")

CLitKDisplayDataManager::CLitKDisplayDataManager()
    : CLitColumnTreeList(QStringLiteral("_TreeDefault")) {
    // Set before a file is loaded, so that they hold when no default file exists.
    SetMultiColumn(false);
    SetAlphabeticSort(false);
    SetViewsAlphabeticSort(CLitPreferences::GetInstance().GetAssemblyTreeViewsAlphabeticalSort());
    SetTreeColumnWidth(150);
    for (const QString& file : GetDefaultFiles()) {
        if (!QFileInfo(file).isFile()) continue;
        LoadFromXmlFile(file);
        break;
    }
}
