/*
 * Sets the shared loading version from a file's root element for as long as a scope lives, and
 * stamps the roots of new documents; nested scopes must end in reverse order, as each puts back
 * what it found.
 */
#include "engine/storage/readers/LitDocumentVersion.h"

#include "engine/document/core/LitVornic.h"
#include "Fennix/forms/LitReadingState.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/services/LitAppInfo.h"

LitDocumentVersionScope::LitDocumentVersionScope(const platform::XmlElement& root, CLitVornic* core)
    : m_pCore(core), m_dFormer(LoadingDocumentVersion()) {
    const double version = ParseDoubleAnyLocale(XmlGetAttribute(root, "Version"));
    LoadingDocumentVersion() = version;
    if (!m_pCore) return;
    m_dFormerOfCore = m_pCore->GetDocumentVersion();
    m_pCore->SetDocumentVersion(version);
}

LitDocumentVersionScope::~LitDocumentVersionScope() {
    LoadingDocumentVersion() = m_dFormer;
    // After Keep() the pointer is null, so the core stays at the file's version, while the loading
    // version is put back all the same.
    if (m_pCore) m_pCore->SetDocumentVersion(m_dFormerOfCore);
}

void LitWriteDocumentVersion(const platform::XmlElement& root) {
    XmlSetAttribute(root, "Version", FormatFixed(LIT_DOCUMENT_VERSION, 6));
    XmlSetAttribute(root, "VersionTrellane", CLitAppInfo::Instance().GetVersion());
}

platform::XmlElement LitMakeDocumentRoot(const platform::XmlDocument& document, const char* name) {
    // XML allows the declaration only at the very start, so it is appended before the root.
    const platform::XmlElement declaration = document.root().appendInstruction("xml");
    XmlSetAttribute(declaration, "version", "1.0");
    XmlSetAttribute(declaration, "encoding", "UTF-8");
    XmlSetAttribute(declaration, "standalone", "yes");
    const platform::XmlElement root = document.root().appendElement(name);
    LitWriteDocumentVersion(root);
    return root;
}
