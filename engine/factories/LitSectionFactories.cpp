/*
 * Supplies the factories for the sections of a document: property definitions, settings of
 * managers, the object tree, lists and the keyframer. They make no objects themselves; they pass
 * the element to a manager of the document or its children to other factories. m_bAsDocument
 * decides how much a load may change: the document itself sets managers and frame rate, while a
 * part that joins it leaves these alone. Scenarios come in through LoadScenario, where
 * IsReadingDocument draws a similar line.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/scenario/LitScenarioReader.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitXmlLog.h"

#include <array>

using platform::XmlElement;

namespace {

/// "PropertyDefinitions": the user's own kinds of properties, which may lie in a file.
class CLitMetaPropDefinitionsFactory : public CLitKObjFactory {
public:
    bool Create(const XmlElement& element, LitCreatedObjects&, bool,
                CLitLoadContext& context) override {
        CLitKPropertyManager* const definitions = m_pVornic->GetPropertyManager();
        const CLitIOManager* const io = m_pVornic->GetIOManager();
        if (!definitions) return false;
        QString path;
        const QString reference = XmlGetAttribute(element, "FileName");
        CLitURI resolved;
        bool isFoundInDataPath = false;
        // A reference that can't be resolved leaves `path` empty; definitions that stand in the
        // element itself are still read below.
        if (!reference.isEmpty() && io &&
            io->ResolvePath(CLitURI(reference), LIT_PATH_META_PROPERTY, resolved,
                            isFoundInDataPath)) {
            // A part that joins must not change how the document refers to its own file.
            if (context.m_bAsDocument) definitions->SetKeepFileName(isFoundInDataPath);
            path = resolved.ToString();
            platform::XmlDocument file;
            // The root of the file becomes a child of the element, so the code below reads
            // definitions from a file and those written in place in the same way. If loading
            // fails, nothing is appended, and the check below notices it.
            if (file.load(ToSystemPath(path))) element.appendCopy(file.documentElement());
        }
        // Without them no object gets its values.
        if (!reference.isEmpty() && !XmlSelectNode(element, "MetaProperties")) {
            // A document that has no path yet is reported under the path being loaded.
            const QString document = m_pVornic->GetDocumentPath();
            LitReportMissedFile(*m_pVornic, document.isEmpty() ? context.m_path : document,
                                reference);
        }
        // Definitions of a joining part are also handed m_otherDefinitions, the map in which
        // LitTranslateUserValues later looks up what the part meant by a name.
        return context.m_bAsDocument
                   ? definitions->ReadDefinitionsXml(element, path)
                   : definitions->AddDefinitionsXml(element, context.m_otherDefinitions);
    }
};

// Constructing the registrar is what makes the factory known. The class is local to this place, so
// other code reaches it only through the element's name.
const LitFactoryRegistrar<CLitMetaPropDefinitionsFactory> s_definitions{"PropertyDefinitions"};

/// The settings of a manager. Those of a part of the document aren't the document's.
class CLitManagerFactory : public CLitKObjFactory {
public:
    bool Create(const XmlElement& element, LitCreatedObjects&, bool,
                CLitLoadContext& context) override {
        // For a part this is true without reading anything: skipping its settings is no failure.
        // For the document, the result tells whether there is a manager of that "Type".
        return !context.m_bAsDocument || LoadScenario(element, context);
    }
    bool Resolve(const XmlElement& element, CLitLoadContext& context) override {
        CLitLoadOnDemandManager* const demand = m_pVornic->GetLoadOnDemandManager();
        // Only the names from a joining part are added here, and in the second pass, after the
        // objects of the first have come to be.
        if (demand && !context.m_bAsDocument)
            demand->GetContentNames().AddNames(element, *m_pVornic->GetObjGlobalServer(), context);
        return true;
    }
    // Unlike Create, this doesn't ask m_bAsDocument, so settings in a scenario reach the manager
    // whichever way the load runs.
    bool LoadScenario(const XmlElement& element, CLitLoadContext&) override {
        CLitManager* const manager = m_pVornic->FindManager(XmlGetAttribute(element, "Type"));
        if (manager) manager->ReadXml(element);
        return manager;
    }
};

const LitFactoryRegistrar<CLitManagerFactory> s_managers{"CLitManager"};

/// "CLitServerModifiable": the assembly tree and the registered objects.
class CLitServerModifiableFactory : public CLitKObjFactory {
public:
    bool Create(const XmlElement& element, LitCreatedObjects& created, bool attach,
                CLitLoadContext& context) override {
        // The section has no object of its own: its children go straight to the group that the
        // context names. LoadChildren reports nothing back, so the result is true even if a child
        // couldn't be made.
        LoadChildren(element, context.m_pParentGroup, created, attach, context);
        return true;
    }
    bool LoadScenario(const XmlElement& element, CLitLoadContext& context) override {
        // These describe the whole document: only its own scenario may change them.
        constexpr std::array<std::string_view, 7> DOCUMENT_OBJECTS{
            "CLitViewport",       "CLitView",        "CLitBOMInfo",    "CLitSelectionHotSpot",
            "CLitVectorImageBOM", "CLitActorGround", "CLitCameraActor"};
        LitScenarioReader* const reader = context.m_pScenario;
        const CLitAObjGlobalServer* const server = m_pVornic->GetObjGlobalServer();
        // Without a scenario reader there is nothing to do, which counts as success.
        if (!reader || !server) return true;
        for (const XmlElement& child : element) {
            CLitKObjFactory* const factory =
                child.isElement() ? server->FindFactory(child.baseName()) : nullptr;
            // Text between elements and elements without a factory are passed over, so one unknown
            // entry doesn't stop the rest.
            if (!factory) continue;
            // Ordinary objects are found by their "NetGuid". The listed ones go directly to their
            // factory, and only for the document's own scenario. From another document's scenario,
            // a "CLitView" is dropped, and so is the camera with the "Ident" "CameraActorId"; a
            // camera with any other "Ident" is loaded under that name.
            if (std::ranges::find(DOCUMENT_OBJECTS, child.rawName()) == DOCUMENT_OBJECTS.end())
                reader->LoadServerObject(XmlGetAttribute(child, "NetGuid"), *factory, child,
                                         context);
            else if (reader->IsReadingDocument())
                factory->LoadScenario(child, context);
            // Other cameras than the document's own have numbers.
            else if (const QString name = XmlGetAttribute(child, "Ident");
                     child.rawName() == "CLitCameraActor" && name != u"CameraActorId")
                reader->LoadServerObject(name, *factory, child, context);
        }
        return true;
    }
};

const LitFactoryRegistrar<CLitServerModifiableFactory> s_modifiables{"CLitServerModifiable"};

/// Views, selections, hot spots.
class CLitListFactory : public CLitKObjFactory {
public:
    bool Create(const XmlElement& element, LitCreatedObjects& created, bool attach,
                CLitLoadContext& context) override {
        LoadChildren(element, context.m_pParentGroup, created, attach, context);
        return true;
    }
};

const LitFactoryRegistrar<CLitListFactory> s_lists{"CLitList"};

/// Frame rate and markers.
class CLitKeyframerFactory : public CLitKObjFactory {
public:
    bool Create(const XmlElement& element, LitCreatedObjects&, bool,
                CLitLoadContext& context) override {
        // A part gets false and leaves the keyframer untouched.
        return context.m_bAsDocument && Read(element);
    }
    bool LoadScenario(const XmlElement& element, CLitLoadContext& context) override {
        // True without reading when the scenario belongs to another document, whose frame rate and
        // markers must not replace those in use.
        return !context.m_pScenario || !context.m_pScenario->IsReadingDocument() || Read(element);
    }

private:
    // False stands both for a document without a keyframer and for an element that it couldn't
    // read.
    bool Read(const XmlElement& element) {
        CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
        return keyframer && keyframer->ReadXml(element);
    }
};

// Both element names lead to the same factory.
const LitFactoryRegistrar<CLitKeyframerFactory> s_keyframer{"CLitKKeyframer", "CLitKeyframer"};

} // namespace
