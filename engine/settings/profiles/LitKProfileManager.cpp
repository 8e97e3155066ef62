/*
 * Searches several folders for the profile files of a document and fills the choices of properties
 * that can show another property's value. Listing and finding go through the same folders and the
 * same extensions, current and legacy. Listing gives cleaned absolute paths, which the base class
 * takes as the keys of its profiles.
 */
#include "engine/settings/profiles/LitKProfileManager.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/selection/LitPropertyManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/property/LitPropEnum.h"

#include "platform/Texts.h"

#include <QDir>

#include <algorithm>

namespace {

enum Text {
    TEXT_LEVEL = 10597,
    TEXT_PROPERTIES = 11392,
    TEXT_META_PROPERTIES = 11393,
    TEXT_PARENT_NAMES = 11394,
    TEXT_PARENT_NAME = 72601,
};

constexpr int PARENT_LEVELS = 10;

using Node = CLitNode<QString>;

// The entries are taken by value, so sorting them leaves the caller's list as it was.
Node MakeGroup(int title, QStringList entries) {
    std::ranges::sort(entries);
    Node group{platform::text(title), {}, true};
    for (const QString& entry : std::as_const(entries))
        group.children.push_back({entry, {}});
    return group;
}

/// The object's own text, then whatever can take its place. Files hold the words of the first
/// entry.
void FillChoices(CLitPropEnum& choices, const CLitPropertySet& set, const QString& ownText,
                 std::initializer_list<QStringView> standardKeys, const QStringList& definitions) {
    // The definitions of the managers and the set's own meta properties end up in one group, which
    // MakeGroup sorts as a whole.
    QStringList standard, meta = definitions;
    std::vector<CLitProperty*> properties;
    set.GetProperties(properties);
    // Hidden properties are skipped, and so are visible ones that are neither among the standard
    // keys nor named like a meta property.
    for (const CLitProperty* property : properties) {
        if (!property->IsVisible()) continue;
        const QString& key = property->GetName();
        if (std::ranges::find(standardKeys, QStringView(key)) != standardKeys.end())
            standard.append(property->GetLabelAndName());
        else if (IsMetaPropertyName(key))
            meta.append(property->GetLabelAndName());
    }
    Node parents{platform::text(TEXT_PARENT_NAMES), {}, true};
    // The level goes into both places of %2: with the words "A" and "B", level 3 reads "A 3 (B
    // 3)".
    for (int level = 1; level <= PARENT_LEVELS; ++level)
        parents.children.push_back({QStringLiteral("%1 %2 (%3 %2)")
                                        .arg(platform::text(TEXT_PARENT_NAME))
                                        .arg(level)
                                        .arg(platform::text(TEXT_LEVEL)),
                                    {}});
    choices.AddItemsFromTree({{ownText, {}},
                              MakeGroup(TEXT_PROPERTIES, standard),
                              MakeGroup(TEXT_META_PROPERTIES, meta),
                              parents});
}

} // namespace

CLitKProfileManager::~CLitKProfileManager() = default;

// The order is a priority for FindProfileFile, which takes the first match: a profile in the
// user's folder hides one of the same name in the installation.
QStringList CLitKProfileManager::GetSearchFolders() const {
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    QStringList folders = {preferences.GetPathFolderUser() + QStringLiteral("/Profiles"),
                           preferences.GetPathFolderInstall() + QStringLiteral("/Profiles")};
    if (!GetExtraFolder().isEmpty()) folders.append(GetExtraFolder());
    if (const auto* const list = GetDataPathSet().GetList(m_eKind))
        for (const LitRef<CLitPropDataPath>& entry : list->GetValue())
            folders.append(entry->GetValue());
    return folders;
}

QStringList CLitKProfileManager::ListProfileFiles() const {
    QStringList patterns;
    for (const QString& extension : QStringList(GetExtension()) + GetLegacyExtensions())
        patterns.append('*' + extension);
    QStringList files;
    for (const QString& folder : GetSearchFolders())
        for (const QFileInfo& file : QDir(folder).entryInfoList(patterns, QDir::Files))
            files.append(QDir::cleanPath(file.absoluteFilePath()));
    // A folder may be reached twice, for instance as a data path too. Cleaned paths make such
    // files compare equal, so each stays once. Files of the same name in different folders all
    // remain.
    std::ranges::sort(files);
    files.removeDuplicates();
    return files;
}

// Gives the path for a name without extension, or an empty string if there is none. The default
// profile has no file, so its name comes back unchanged and serves as its key.
QString CLitKProfileManager::FindProfileFile(const QString& name) const {
    if (name == GetDefaultProfileName()) return name;
    if (!GetDataPathSet().GetList(m_eKind)) return {};
    // The folder counts before the extension: a legacy file in the user's folder wins over one
    // with the current extension in the installation.
    for (const QString& folder : GetSearchFolders())
        for (const QString& extension : QStringList(GetExtension()) + GetLegacyExtensions())
            if (const QFileInfo file(folder + '/' + name + extension); file.isFile())
                return QDir::cleanPath(file.absoluteFilePath());
    return {};
}

// Needs the document, because its property manager adds definitions to those of this manager. A
// set may have either of the two linked properties, both or none; what it lacks is passed over.
void CLitKProfileManager::FillLinkedPropertyChoices(CLitPropertySet* set) {
    if (!set || !GetVornic()) return;
    QStringList definitions;
    const auto add = [&definitions](const CLitMetaPropertyManager& manager) {
        for (const auto& [name, definition] : manager.GetDefinitions())
            definitions.append(definition->GetLabelAndName());
    };
    add(*this);
    if (const CLitPropertyManager* const manager = GetVornic()->GetPropertyManager()) add(*manager);

    if (auto* const texts = set->Find<CLitPropEnum>(u"Text.LinkedProperty"))
        FillChoices(*texts, *set, QStringLiteral("Text String"),
                    {u"Actor.Name", u"Actor.ToolTip", u"Actor.Prop.Area", u"Actor.Prop.Volume",
                     u"Actor.Prop.BboxVolume", u"Actor.Alpha", u"Actor.BomId"},
                    definitions);
    if (auto* const toolTips = set->Find<CLitPropEnum>(u"Actor.LinkedToolTipProperty"))
        FillChoices(*toolTips, *set, QStringLiteral("Label String"),
                    {u"Actor.Name", u"Actor.Alpha"}, definitions);
}
