/*
 * Keeps a list of folders for each kind of file and completes the lists from common ones. Reset
 * empties all lists, and the XML readers clear them before reading; each then calls
 * MergeCommonLists. That method passes folders on in steps, from the global list to the profile
 * list and from there to the single kinds of profile, so its order matters. Folders already in a
 * list aren't added again.
 */
#include "engine/settings/preferences/LitDataPathSet.h"

#include "engine/storage/io/LitIO.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/services/LitXmlLog.h"

#include "platform/Texts.h"

#include <algorithm>

namespace {

using ListProperty = CLitPropertyList<CLitPropDataPath>;

// One row of the table below, whose index is the kind plus 1, as the kinds start at -1:
// LIT_PATH_PROFILE, 12, is row 13. A new kind needs its row at the same place as in the enum.
struct Kind {
    const char16_t* key;
    std::int32_t labelId;
};

// From LIT_PATH_GLOBAL to LIT_PATH_OTHER.
constexpr Kind KINDS[] = {
    {u"DataPath.CommonGlobalList", 10601},
    {u"DataPath.StyleList", 10606},
    {u"DataPath.VectoList", 10607},
    {u"DataPath.FilterList", 10608},
    {u"DataPath.HiResList", 10609},
    {u"DataPath.ClashList", 10610},
    {u"DataPath.ClashRTList", 10622},
    {u"DataPath.SimplificationList", 10613},
    {u"DataPath.BOMList", 10619},
    {u"DataPath.Profiles.ViewList", 10605},
    {u"DataPath.Profiles.VideoCamera", 10641},
    {u"DataPath.Profiles.PublishHTML", 10720},
    {u"DataPath.Profiles.Publication", 10732},
    {u"DataPath.CommonProfileList", 10617},
    {u"DataPath.ProductList", 10602},
    {u"DataPath.ScenarioList", 10603},
    {u"DataPath.GeometryList", 10604},
    {u"DataPath.ViewList", 10605},
    {u"DataPath.TextureList", 10636},
    {u"DataPath.LinkList", 10611},
    {u"DataPath.MetaPropertyList", 10614},
    {u"DataPath.Others", 10612},
};

void AppendWhenAbsent(CLitDataPathList& list, const CLitPropDataPath& entry) {
    // Only the folder is compared, not the name of the entry. The clone gives each list an entry
    // of its own, so changing it in one list leaves the others alone.
    if (std::ranges::none_of(list, [&entry](const LitRef<CLitPropDataPath>& known) {
            return known->GetValue() == entry.GetValue();
        }))
        list.AddUnique(LitClone(entry));
}

void AppendWhenAbsent(ListProperty* target, const CLitDataPathList& entries) {
    // A list can be absent after reading with pruning; it isn't made anew here.
    if (!target) return;
    for (const LitRef<CLitPropDataPath>& entry : entries)
        AppendWhenAbsent(target->GetList(), *entry);
}

LitRef<CLitPropDataPath> MakeEntry(int position, const QString& folder) {
    auto entry = LitMake<CLitPropDataPath>(QStringLiteral("Path%1").arg(position));
    entry->SetValue(folder);
    return entry;
}

QString WithoutSlash(QString folder) {
    // Removes one slash at most: "C:/Data/" becomes "C:/Data".
    if (folder.endsWith('/')) folder.chop(1);
    return folder;
}

} // namespace

LitDataPathKindInfo GetDataPathKindInfo(std::int32_t kind) {
    // The result carries the corrected kind, too: 99 comes back as 20.
    if (kind < LIT_PATH_GLOBAL || kind > LIT_PATH_OTHER) kind = LIT_PATH_OTHER;
    const Kind& info = KINDS[kind - LIT_PATH_GLOBAL];
    return {kind, QString::fromUtf16(info.key), info.labelId};
}

QString GetDataPathKey(std::int32_t kind) { return GetDataPathKindInfo(kind).key; }

QString GetDataPathLabel(std::int32_t kind) {
    const LitDataPathKindInfo info = GetDataPathKindInfo(kind);
    // A label without a text falls back to the key, so the user still sees something.
    return platform::hasText(info.labelId) ? platform::text(info.labelId) : info.key;
}

CLitDataPathSet& CLitDataPathSet::GetInstance() {
    static LitValue<CLitDataPathSet> set;
    return *set;
}

CLitDataPathSet::CLitDataPathSet() { Reset(); }
CLitDataPathSet::~CLitDataPathSet() = default;

ListProperty* CLitDataPathSet::GetList(std::int32_t kind) const {
    return Find<ListProperty>(GetDataPathKey(kind));
}

void CLitDataPathSet::SetList(std::int32_t kind, const CLitDataPathList& list) {
    LitRef<ListProperty> property(GetList(kind));
    // An existing property is reused; only a missing list gets a new one.
    if (!property) property = LitMake<ListProperty>(GetDataPathKey(kind));
    property->SetValue(list);
    SetProperty(property);
}

CLitDataPathList CLitDataPathSet::CopyCommonGlobalList() const {
    const ListProperty* const list = GetList(LIT_PATH_GLOBAL);
    return list ? list->GetValue() : CLitDataPathList();
}
CLitDataPathList CLitDataPathSet::CopyCommonProfileList() const {
    const ListProperty* const list = GetList(LIT_PATH_PROFILE);
    return list ? list->GetValue() : CLitDataPathList();
}

void CLitDataPathSet::ClearLists() {
    std::vector<CLitProperty*> properties;
    GetProperties(properties);
    for (CLitProperty* property : properties)
        if (auto* const list = dynamic_cast<ListProperty*>(property)) list->GetList().Clear();
}

void CLitDataPathSet::Reset() {
    // Only Reset drops the extra folders; ClearLists and the readers keep them.
    m_extraFolders.clear();
    for (std::int32_t kind = LIT_PATH_GLOBAL; kind <= LIT_PATH_OTHER; ++kind)
        SetList(kind, {});
    // The global list is empty by now, so the profile list gets just the user's two folders, each
    // kind of profile gets the same two, and textures get the pictures folder.
    MergeCommonLists();
}

void CLitDataPathSet::MergeCommonLists() {
    const CLitDataPathList global = CopyCommonGlobalList();
    // Starts at the profile list. The kinds before it receive the global folders by way of that
    // list, further down.
    for (std::int32_t kind = LIT_PATH_PROFILE; kind <= LIT_PATH_OTHER; ++kind)
        AppendWhenAbsent(GetList(kind), global);

    if (ListProperty* const profiles = GetList(LIT_PATH_PROFILE)) {
        const QString user = CLitIO::GetSpecialFolder();
        // The name is appended directly, so the user's folder has to end with a slash.
        AppendWhenAbsent(profiles->GetList(), *MakeEntry(0, user + QStringLiteral("Profiles")));
        AppendWhenAbsent(profiles->GetList(), *MakeEntry(1, WithoutSlash(user)));
    }
    // Copied only now, when the list holds the global folders and the user's own; an earlier copy
    // would keep them from the kinds of profile.
    const CLitDataPathList common = CopyCommonProfileList();
    for (std::int32_t kind = LIT_PATH_STYLE; kind < LIT_PATH_PROFILE; ++kind)
        AppendWhenAbsent(GetList(kind), common);

    if (ListProperty* const textures = GetList(LIT_PATH_TEXTURE))
        AppendWhenAbsent(textures->GetList(),
                         *MakeEntry(0, WithoutSlash(CLitIO::GetPicturesFolder())));
}

void CLitDataPathSet::LoadFile(const QString& path, bool prune) {
    CLitXmlLog::Instance().WriteMessage(
        QStringLiteral("Loading datapath file from '%1'\n").arg(path));
    LoadFromXmlFile(path, prune);
}

void CLitDataPathSet::ReadXml(const platform::XmlElement& element) {
    // Folders from before would otherwise remain in front of those that are read.
    ClearLists();
    CLitProfileProperties::ReadXml(element);
    // After the reading, so that the file's own folders come first in the search and the common
    // ones follow.
    MergeCommonLists();
}

void CLitDataPathSet::ReadXmlAndPrune(const platform::XmlElement& element,
                                      const CLitPropertyContext& context) {
    ClearLists();
    CLitProfileProperties::ReadXmlAndPrune(element, context);
    // Lists that pruning has removed stay away, as merging passes over them.
    MergeCommonLists();
}
