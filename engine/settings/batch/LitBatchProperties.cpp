#include "engine/settings/batch/LitBatchProperties.h"

#include "engine/settings/preferences/LitSetting.h"
#include "Fennix/services/LitAppInfo.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "platform/Xml.h"

#include <algorithm>

namespace {

constexpr int TEXT_JOB_NOT_SAVED = 77240, TEXT_JOB_NOT_LOADED = 77241;

/// By section.
constexpr const char* SECTION_ELEMENTS[] = {"Properties", "Translate", "Update", "GenerateImage"};

/// What a key stores of a value.
template <class Value>
Value Supported([[maybe_unused]] QStringView key, const Value& value) {
    if constexpr (std::is_same_v<Value, LitSettingValue::Count>)
        if (key == u"Batch.IOCompressionBits") return value <= 8 ? 8 : value <= 16 ? 16 : 32;
    return value;
}

} // namespace

#define LIT_BATCH_SETTING(kind, name, key, section, group, initial)                                \
    LitSettingValue::kind CLitBatchProperties::Get##name() const {                                 \
        return LitSetting<LitSettingProperty::kind>(u"" key, group).Get(*m_sections[section]);     \
    }                                                                                              \
    void CLitBatchProperties::Set##name(const LitSettingValue::kind& value) {                      \
        LitSetting<LitSettingProperty::kind>(u"" key, group)                                       \
            .Set(*m_sections[section], Supported(u"" key, value));                                 \
    }
#include "engine/settings/batch/LitBatchProperties.def"

CLitBatchProperties::CLitBatchProperties() : m_version(CLitAppInfo::Instance().GetVersion()) {
    CLitBatchProperties::SetDefaults();
}

void CLitBatchProperties::SetDefaults() {
#define LIT_BATCH_SETTING(kind, name, key, section, group, initial) Set##name(initial);
#include "engine/settings/batch/LitBatchProperties.def"
    m_bRecursive = true;
}

void CLitBatchProperties::Clear() {
    for (LitValue<CLitPropertySet>& section : m_sections)
        section->RemoveAll();
    m_featureFilter.Clear();
    m_files.clear();
}

void CLitBatchProperties::Assign(const CLitBatchProperties& source) {
    if (&source == this) return;
    Clear();
    for (int section = 0; section < SECTIONS; ++section)
        m_sections[section]->Assign(*source.m_sections[section]);
    m_files = source.m_files;
    m_featureFilter = source.m_featureFilter;
    m_bRecursive = source.m_bRecursive;
}

bool CLitBatchProperties::IsEqual(const CLitBatchProperties& other) const {
    const auto isSame = [](const auto& a, const auto& b) { return a->IsEqual(*b); };
    return std::ranges::equal(m_sections, other.m_sections, isSame) && m_files == other.m_files &&
           m_bRecursive == other.m_bRecursive;
}

bool CLitBatchProperties::Save(const QString& path, bool withFileList) const {
    const platform::XmlDocument document;
    const platform::XmlElement root = document.root().appendElement("TrellaneBatch");
    root.setAttribute("Version", CLitAppInfo::Instance().GetVersion());
    WriteSections(root);
    if (withFileList && !(m_files.isEmpty() && m_bRecursive)) WriteFileList(root);
    if (document.save(path)) return true;
    platform::tell(platform::text(TEXT_JOB_NOT_SAVED));
    return false;
}

void CLitBatchProperties::WriteSections(const platform::XmlElement& root) const {
    for (int section = 0; section < SECTIONS; ++section) {
        if (section == IMAGE) WriteOwnSections(root);
        const platform::XmlElement element = root.appendElement(SECTION_ELEMENTS[section]);
        m_sections[section]->WriteXml(element);
        if (section == PROPERTIES) m_featureFilter.WriteXml(element);
    }
}

void CLitBatchProperties::WriteFileList(const platform::XmlElement& parent) const {
    const platform::XmlElement list = parent.appendElement("ListFiles");
    list.setAttribute("Recursive", m_bRecursive ? "1" : "0");
    for (const QString& file : m_files)
        list.appendElement("File").setText(file);
}

bool CLitBatchProperties::Load(const QString& path) {
    platform::XmlDocument document;
    if (!document.load(path) || !document.documentElement()) {
        platform::tell(platform::text(TEXT_JOB_NOT_LOADED));
        return false;
    }
    const platform::XmlElement root = document.documentElement();
    m_version = root.attribute("Version");
    if (m_version.isEmpty()) m_version = root.attribute("VersionTrellanePublish");
    ReadSections(root);
    if (const platform::XmlElement list = root.child("ListFiles")) ReadFileList(list);
    return true;
}

void CLitBatchProperties::ReadSections(const platform::XmlElement& root) {
    for (int section = 0; section < SECTIONS; ++section) {
        const platform::XmlElement element = root.child(SECTION_ELEMENTS[section]);
        if (!element) continue;
        m_sections[section]->ReadXml(element);
        if (section == PROPERTIES) m_featureFilter.ReadXml(element);
    }
}

void CLitBatchProperties::ReadFileList(const platform::XmlElement& list) {
    m_bRecursive = list.attribute("Recursive") != u"0";
    m_files.clear();
    for (const platform::XmlElement& file : list)
        if (file.isElement()) m_files << file.text();
}
