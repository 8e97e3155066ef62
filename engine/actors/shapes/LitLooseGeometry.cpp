/*
 * Finds the geometry that a PMI, point or redline element refers to, even when the load has put
 * geometry off. In that case the first such element walks the whole document, gathers the
 * identifiers still missing and reads them from the geometry file in one go. Later elements find
 * the file marked as read and go straight to the lookup.
 */
#include "engine/actors/shapes/LitLooseGeometry.h"

#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitActorFactory.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/storage/geometryfile/LitGeometryFile.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/package/LitVRKLoader.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitXml.h"
#include "platform/Xml.h"
#include "sgl/nodes/sglGeode.h"

#include <QFileInfo>
#include <QString>

#include <string_view>
#include <utility>
#include <vector>

namespace {

bool HasLooseGeometry(std::string_view elementName) {
    return elementName == "CLitActorCompositePmi" || elementName == "CLitActorComposite" ||
           elementName == "CLitActorPoint" || elementName == "CLitRedline";
}

/// What the document's PMI, points and old redlines need of its own geometry file, and hasn't been
/// read yet.
CLitVRKLoader::Identifiers ListLooseGeometry(const CLitAObjGlobalServer& server,
                                             const platform::XmlDocument& document,
                                             const QString& sourceFile) {
    CLitVRKLoader::Identifiers identifiers;
    // An explicit stack replaces recursion, so deeply nested documents can't exhaust the call
    // stack. The order of visits doesn't matter, as the result is a set of identifiers.
    std::vector<platform::XmlElement> pending{document.root()};
    while (!pending.empty()) {
        const platform::XmlElement element = pending.back();
        pending.pop_back();
        pending.insert(pending.end(), element.begin(), element.end());
        if (!HasLooseGeometry(element.rawName())) continue;
        const auto [identifier, file] =
            SplitGeometryReference(XmlGetAttribute(element, "IdentGeom"));
        // References that name a file of their own are left out, and so are nodes the server
        // already has.
        if (file.isEmpty() && !identifier.isEmpty() &&
            !server.FindGeometryNode(identifier, &sourceFile))
            identifiers.insert(identifier);
    }
    return identifiers;
}

/// The first one that needs the file reads it for all.
void ReadLooseGeometry(CLitVornic& core, const platform::XmlDocument& document,
                       CLitLoadContext& context) {
    const CLitIOManager* const io = core.GetIOManager();
    // No text names the document's own file.
    if (!io || std::exchange(context.m_otherGeometryFiles[QString()].m_bRead, true)) return;
    const QString& sourceFile = context.m_geometryFile;
    const QString path = sourceFile.isEmpty() ? io->GetGeometryFile() : sourceFile;
    // The file is already marked as read at this point, so an empty list or a missing file isn't
    // tried again for the next element.
    const CLitVRKLoader::Identifiers wanted =
        ListLooseGeometry(*core.GetObjGlobalServer(), document, sourceFile);
    if (!wanted.empty() && QFileInfo(path).isFile())
        LitReadGeometryFile(core, path, sourceFile, &wanted);
}

} // namespace

sglRef<sglGeode> LitLoadLooseGeometry(CLitVornic& core, const platform::XmlElement& element,
                                      CLitLoadContext& context) {
    const QString geometry = XmlGetAttribute(element, "IdentGeom");
    if (geometry.isEmpty()) return nullptr;
    // Only an explicit false means that geometry was put off; an unset value counts as wanted and
    // needs no extra read.
    if (!context.m_isGeometryWanted.value_or(true))
        ReadLooseGeometry(core, element.document(), context);
    return CLitActorFactory::LoadLooseGeometry(core, geometry, context);
}
