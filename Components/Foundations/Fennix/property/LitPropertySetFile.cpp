/*
 * Moves a property set to and from an XML document. Loading hands the root element, whatever its
 * name, to ReadXml or ReadXmlAndPrune; saving lets WriteXml fill a root named by GetClassName.
 * File errors go to the XML log, and a failed save is also told to the user.
 */
#include "Fennix/property/LitPropertySet.h"

#include "Fennix/services/LitXmlLog.h"

#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "platform/Xml.h"

#include <QFileInfo>

namespace {

constexpr int TEXT_SAVE_FAILED = 10520;

void Log(const char* what, const QString& path, const platform::XmlResult& result) {
    CLitXmlLog::Instance().WriteMessage(
        QStringLiteral("*** ERROR *** %1 %2: %3").arg(QLatin1String(what), path, result.message()));
}

} // namespace

void CLitPropertySet::LoadFromXmlFile(const QString& pathOrText, bool prune) {
    platform::XmlDocument document;
    if (QFileInfo::exists(pathOrText)) {
        if (const platform::XmlResult result = document.load(pathOrText); !result) {
            // The owner's defaults hold.
            Log("loading", pathOrText, result);
            return;
        }
    } else if (!document.parse(pathOrText)) {
        // Text that doesn't parse is given up without a log entry, and the members stay as they
        // were.
        return;
    }
    const platform::XmlElement root = document.documentElement();
    if (!root) return;
    if (prune)
        ReadXmlAndPrune(root);
    else
        ReadXml(root);
}

bool CLitPropertySet::SaveToXmlFile(const QString& path) const {
    const platform::XmlDocument document;
    WriteXml(document.root().appendElement(GetClassName()));
    const platform::XmlResult result = document.save(path);
    if (result) return true;
    Log("saving", path, result);
    platform::tell(platform::text(TEXT_SAVE_FAILED) + QStringLiteral(" : ") + path);
    return false;
}
