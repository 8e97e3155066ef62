/*
 * Keeps property definitions in a map by name and moves them between memory, a document's XML and
 * a definitions file that several documents may share. Definitions that are read go through Store,
 * which tells the observers but doesn't count them as edits. AddDefinition and RemoveDefinition
 * also note the name in m_edited, and that set decides which elements WriteDefinitionsXml touches
 * in the shared file. The first section read with a root element fixes the file name and path that
 * later writes start from.
 */
#include "Fennix/meta/LitMetaPropertyManager.h"

#include "Fennix/forms/LitXml.h"
#include "Fennix/net/LitURI.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <vector>

using platform::XmlDocument;
using platform::XmlElement;

namespace {

constexpr const char* rootName = "MetaProperties";
constexpr int cannotSaveText = 70350;

/// A document may name any path: only a file of definitions is replaced, and a new one is only made
/// in the document's own folder. Gets what the file holds now.
bool mayWrite(const QString& path, const QString& documentPath, XmlDocument& file) {
    // For an existing file, load leaves its content in `file`, which the writer then edits.
    // Otherwise an empty root is made there for the writer to fill. False sends the definitions
    // into the document instead.
    if (PathExists(path))
        return file.load(ToSystemPath(path)) && file.documentElement().rawName() == rootName;
    XmlAppendElement(file.root(), rootName);
    // "./defs.xml" passes; "../defs.xml" doesn't, because its second character is a dot.
    const QString way = CLitURI(path).MakeRelative(CLitURI(documentPath));
    return way.startsWith(u"./") || way.startsWith(u".\\");
}

std::vector<LitRef<CLitMetaPropertyDef>> readDefinitions(const XmlElement& root) {
    std::vector<LitRef<CLitMetaPropertyDef>> definitions;
    for (const XmlElement& child : root) {
        if (!child.isElement()) continue;
        definitions.push_back(LitMake<CLitMetaPropertyDef>(u"Meta"));
        definitions.back()->ReadXml(child);
    }
    return definitions;
}

} // namespace

struct CLitMetaPropertyManager::ExternalFile {
    QString m_name;
    QString m_path;
};

CLitMetaPropertyManager::CLitMetaPropertyManager() = default;

CLitMetaPropertyManager::~CLitMetaPropertyManager() = default;

bool CLitMetaPropertyManager::AddDefinition(const LitRef<CLitMetaPropertyDef>& definition) {
    if (!definition) return false;
    // Noted by name, so that the next write drops the shared file's old element and puts this
    // definition there.
    m_edited.insert(definition->GetName());
    Store(definition);
    return true;
}

// Leaves m_edited alone, so that merely reading definitions doesn't make the next write change the
// shared file. The definition mustn't be null.
void CLitMetaPropertyManager::Store(const LitRef<CLitMetaPropertyDef>& definition) {
    m_definitions[definition->GetName()] = definition;
    Send(&CLitIObsMetaProperties::OnDefinitionAdded, this, definition.get());
}

CLitMetaPropertyDef* CLitMetaPropertyManager::FindDefinition(const QString& name) const {
    const auto found = m_definitions.find(name);
    return found == m_definitions.end() ? nullptr : found->second.get();
}

bool CLitMetaPropertyManager::RemoveDefinition(const QString& name) {
    const auto found = m_definitions.find(name);
    if (found == m_definitions.end()) return false;
    // This reference keeps the definition alive after the erase, because the observers still get a
    // pointer to it.
    const LitRef<CLitMetaPropertyDef> definition = found->second;
    m_definitions.erase(found);
    m_edited.insert(name);
    Send(&CLitIObsMetaProperties::OnDefinitionRemoved, this, definition.get());
    return true;
}

// Yields the name to put into the document and the path to save to. While no path is known, the
// name is resolved against the document's folder. Otherwise a relative name is made anew for the
// document being written, so that one saved elsewhere still leads to the same file.
CLitMetaPropertyManager::ExternalFile
CLitMetaPropertyManager::GetExternalFile(const QString& documentPath) const {
    ExternalFile file{m_externalFileName, m_externalFilePath};
    if (m_externalFilePath.isEmpty())
        file.m_path = ResolveURIText(m_externalFileName, CLitURI(documentPath).GetFolder(false));
    else if (!m_bKeepFileName && CLitURI(m_externalFileName).IsRelative())
        file.m_name = CLitURI(m_externalFilePath).MakeRelative(CLitURI(documentPath));
    return file;
}

void CLitMetaPropertyManager::WriteDefinitionsXml(const XmlElement& parent,
                                                  const QString& documentPath) const {
    if (!m_bEnabled) return;
    const auto appendSection = [&parent] {
        const XmlElement section = XmlAppendElement(parent, "Server");
        section.setAttribute("Type", "PropertyDefinitions");
        return section;
    };
    const XmlElement section = appendSection();
    const ExternalFile file = GetExternalFile(documentPath);
    XmlDocument document;
    // mayWrite comes last since it fills `document`, on which everything after this branch relies.
    // Inside the branch all definitions go into the document itself, and m_edited stays for a
    // later write.
    if (m_externalFileName.isEmpty() || documentPath.isEmpty() ||
        !mayWrite(file.m_path, documentPath, document)) {
        const XmlElement root = XmlAppendElement(section, rootName);
        for (const auto& [name, definition] : m_definitions)
            definition->WriteXml(root);
        return;
    }

    section.setAttribute("FileName", file.m_name);
    // Asked before the save, which creates the file: isShared needs the former answer afterwards
    // too.
    const bool isNew = !PathExists(file.m_path);
    const XmlElement shared = document.documentElement();
    // Names whose elements stay in the file as they are, even if the definition here differs.
    std::set<QString> present;
    for (const XmlElement& definition : shared.children("Meta")) {
        const QString name = definition.attribute("Name");
        if (m_edited.contains(name))
            definition.remove();
        else
            present.insert(name);
    }
    // Say the file holds A and B, this manager A, B and C, and only B was edited. A stays
    // untouched, B is removed and written anew, and C goes into the document's second section. A
    // new file takes all three.
    const auto isShared = [&](const QString& name) { return isNew || m_edited.contains(name); };
    for (const auto& [name, definition] : m_definitions)
        if (!present.contains(name) && isShared(name)) definition->WriteXml(shared);
    // An existing file without edits counts as saved and isn't written at all.
    const bool isSaved = (!isNew && m_edited.empty()) || document.save(ToSystemPath(file.m_path));

    // What the file lacks.
    XmlElement others;
    // After a failed save this also takes the edited definitions, so that the document still holds
    // them. m_edited is then kept, and the next write tries again.
    for (const auto& [name, definition] : m_definitions) {
        if (present.contains(name) || (isSaved && isShared(name))) continue;
        if (!others) others = XmlAppendElement(appendSection(), rootName);
        definition->WriteXml(others);
    }
    if (isSaved)
        m_edited.clear();
    else
        platform::tell(platform::text(cannotSaveText));
}

bool CLitMetaPropertyManager::ReadDefinitionsXml(const XmlElement& section,
                                                 const QString& filePath) {
    if (!m_bEnabled) return false;
    const XmlElement root = XmlSelectNode(section, rootName);
    // Even an empty file name settles this. A second section, which the writer appends without a
    // name, therefore can't wipe out the name from the first.
    if (root && !m_bFileNameRead) {
        m_externalFileName = XmlGetAttribute(section, "FileName");
        m_externalFilePath = filePath;
        m_bFileNameRead = true;
    }
    for (const LitRef<CLitMetaPropertyDef>& definition : readDefinitions(root))
        Store(definition);
    return true;
}

bool CLitMetaPropertyManager::AddDefinitionsXml(const XmlElement& section, Definitions& others) {
    if (!m_bEnabled) return false;
    for (const LitRef<CLitMetaPropertyDef>& definition :
         readDefinitions(XmlSelectNode(section, rootName))) {
        // A known definition of the same kind wins and the new one is dropped. If a name comes
        // twice in the section, the second is compared with the first, which has been stored by
        // then.
        const CLitMetaPropertyDef* const known = FindDefinition(definition->GetName());
        if (!known)
            Store(definition);
        else if (!known->IsSameKind(*definition))
            others[definition->GetName()] = definition;
    }
    return true;
}

void CLitMetaPropertyManager::CollectObjectMetaProperties(const XmlElement& object,
                                                          CLitPropertySet& properties) {
    if (!m_bEnabled) return;
    for (const XmlElement& child : object) {
        if (!child.rawName().starts_with("Meta.")) continue;
        CLitMetaPropertyDef* definition = FindDefinition(child.name());
        if (!definition) continue;
        // From here on the values of this property are stored scrambled.
        const bool isCrypted = XmlGetAttribute(child, "Crypted") == u"1";
        // Has to precede CreateProperty, which copies this flag from the definition into the
        // property.
        if (isCrypted) definition->SetFlag(LIT_PROP_ENCRYPTED, true);
        properties.AddProperty(LitFitToValue(definition->CreateProperty(), child));
    }
}
