/*
 * Keeps a project's settings and version history together and moves both between memory and one
 * XML file. Settings and history are written under a single root element and read back from it in
 * the same order. Copying and resetting handle the history separately, because it is an object of
 * its own.
 */
#include "engine/storage/io/LitProjectSet.h"

#include "engine/settings/preferences/LitSetting.h"
#include "engine/storage/io/LitFileReplace.h"
#include "engine/storage/readers/LitDocumentVersion.h"
#include "platform/SafeFile.h"
#include "platform/Xml.h"

#include <QSaveFile>

#define LIT_PROJECT_SETTING(name)                                                                  \
    LIT_DEFINE_SETTING(CLitProjectSet, Text, name, #name, LIT_NO_GROUP, {})
LIT_PROJECT_SETTING(ProductRoot)
LIT_PROJECT_SETTING(ScenarioRoot)
LIT_PROJECT_SETTING(ViewRoot)

CLitProjectSet::CLitProjectSet() { ResetToDefaults(); }

CLitProjectSet::CLitProjectSet(const CLitProjectSet& other)
    : CLitObject(),
      CLitPropertySet(),
      CLitProfileProperties(),
      CLitProjectPropSet(),
      m_history(LitClone(other.GetVersionHistory())) {
    CopyFrom(other);
}

LitRef<CLitProjectSet>& CLitProjectSet::Pending() {
    static LitRef<CLitProjectSet> pending;
    return pending;
}

void CLitProjectSet::ResetToDefaults() {
    Merge(*LitMake<CLitProjectPropSet>());
    SetProductRoot({});
    SetScenarioRoot({});
    SetViewRoot({});
    m_history->Clear();
}

bool CLitProjectSet::LoadFile(const QString& path) {
    platform::XmlDocument document;
    if (!document.load(path)) return false;
    const platform::XmlElement root = document.documentElement();
    // Nothing has been changed up to here, so a wrong root leaves the set as it was.
    if (root.name() != u"CLitProjectSet") return false;
    const LitDocumentVersionScope version(root);
    ReadXml(root);
    m_history->ReadXml(root);
    return true;
}

bool CLitProjectSet::SaveFile(const QString& path,
                              const std::function<bool()>& replaceNamed) const {
    platform::XmlDocument document;
    const platform::XmlElement root = document.root().appendElement("CLitProjectSet");
    LitWriteDocumentVersion(root);
    WriteXml(root);
    m_history->WriteXml(root);
    const QByteArray content = document.toUtf8();
    const QString target = FollowLink(path);
    QSaveFile file(platform::passingPath(target, {}));
    // The order of the operands matters: the project is completely written and flushed before
    // replaceNamed touches other files, and its own file is replaced last. When a step fails,
    // QSaveFile drops the uncommitted content on destruction.
    return !IsWriteProtected(target) && file.open(QFile::WriteOnly) &&
           file.write(content) == content.size() && FlushToDisk(file) && replaceNamed() &&
           CommitFile(file, target);
}
