/*
 * Makes a document of the converted tree and puts it on disk, in two stages. WriteDocument
 * finishes the tree and builds the XML in memory: history, settings, property definitions,
 * objects, viewport and exploded view. WriteFiles then saves this XML and the scene's geometry, as
 * a package or as files side by side. Both work on the same core, and the first stage sets there
 * how geometry is stored, so it has to run before the second. The former files are replaced last,
 * once everything new is written and m_mayReplace has agreed.
 */
#include "Products/cadhost/LitBkDocumentWriter.h"

#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileSet.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/storage/readers/LitDocumentVersion.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/values/LitUnitManager.h"
#include "platform/Texts.h"
#include "platform/Xml.h"
#include "Products/cadhost/conversion/LitCmdCompareAndCloneActors.h"
#include "Products/cadhost/LitSmartVornic.h"
#include "sgl/io/LitDBRoot.h"

#include <QTemporaryDir>

#include <algorithm>
#include <cmath>
#include <utility>

using platform::XmlElement;

namespace {

constexpr int TEXT_SAVING = 83307;

// The CAD program's box is in metres and the document in millimetres: 0.25 becomes 250.
constexpr float MILLIMETRES = 1000;

XmlElement AddSection(const XmlElement& root, const char* type) {
    const XmlElement section = root.appendElement("Server");
    section.setAttribute("Type", type);
    return section;
}

/// Numbers of the setting "Navigator.Camera.Vertical". Without a clear direction it is the last.
enum VerticalAxis : std::uint32_t { X_UP, Y_UP, Z_UP, X_DOWN, Y_DOWN, Z_DOWN };

// An axis must be strictly longer than both others to win. (0.1, -0.9, 0.3) gives Y_DOWN; (0.7,
// 0.7, 0) has no winner, falls through to Z and gives Z_DOWN, as 0 isn't above 0.
VerticalAxis GetVerticalAxis(const sglVec3f& up) {
    const float x = std::abs(up.x), y = std::abs(up.y), z = std::abs(up.z);
    if (x > y && x > z) return up.x > 0 ? X_UP : X_DOWN;
    if (y > x && y > z) return up.y > 0 ? Y_UP : Y_DOWN;
    return up.z > 0 ? Z_UP : Z_DOWN;
}

// Numbers 0 to 2 and 3 to 5 of the orientation are the first two directions of the frame; the rest
// isn't needed. Without an orientation the default frame is returned.
CLitFrame GetViewFrame(const platform::cad::View& view) {
    const auto axes = view.orientation();
    if (!axes) return {};
    const auto row = [&](std::size_t first) {
        return sglVec3f(float((*axes)[first]), float((*axes)[first + 1]),
                        float((*axes)[first + 2]));
    };
    return {{}, row(0), row(3)};
}

// Range and factor belong together and are both set. The rest of the unit comes from a fresh
// manager, not from the user's settings.
CLitUnit GetMillimetres() {
    CLitUnit millimetres = LitMake<CLitUnitManager>()->GetLengthUnit();
    millimetres.m_nRange = CLitUnit::LIT_UNIT_MILLIMETER;
    millimetres.SetRangeLitToSI(CLitUnit::LIT_UNIT_MILLIMETER);
    return millimetres;
}

/// Files side by side instead of a package.
bool IsPlain(const QString& path) { return CLitIO::GetExtension(path).toLower() == u"vrkxml"; }

/// The animation and views that lie beside a document belong to what is replaced: they would put
/// the new parts in the former places.
bool EmptyFilesBeside(const QString& target, LitFileSet& files) {
    const std::pair<QString, const char*> kinds[] = {{GetScenarioExtension(false), "ScenarioVRK"},
                                                     {GetViewsExtension(false), "ViewsVRK"}};
    return std::ranges::all_of(kinds, [&](const auto& kind) {
        // Only files that exist are replaced by empty ones; a missing one isn't created.
        const QString file = LitFindBeside(CLitIO::RemoveExtension(target) + u'.' + kind.first);
        if (file.isEmpty()) return true;
        platform::XmlDocument empty;
        LitMakeDocumentRoot(empty, kind.second);
        // Written to the place that the set provides, so the former file stays until WriteFiles
        // commits.
        return bool(empty.save(files.Add(CLitIO::GetFileName(file))));
    });
}

/// The geometry is stored as the user wants that of new documents.
void TakeStorageSettings(const CLitVornic& core) {
    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    CLitIOManager& io = *core.GetIOManager();
    io.SetIOCompressionBits(defaults.GetIOCompressionBits());
    io.SetIOWriteNormals(defaults.GetIOWriteNormals());
    io.SetIOReduceAccuracy(defaults.GetIOReduceAccuracy());
    // The step counts in the unit of length, which is that of the CAD program here.
    const CLitUnit millimetres = GetMillimetres();
    // Set before the step, which is stored as a bare number and read in this unit.
    core.GetUnitManager()->SetLengthUnit(millimetres);
    // The preference counts in the user's own unit, so it is converted back from that and then to
    // millimetres: 0.01 cm becomes 0.1.
    const double step = defaults.GetLengthUnit().ConvertBack(defaults.GetIOReduceAccuracyValue());
    io.SetIOReduceAccuracyValue(float(millimetres.ConvertValue(step)));
}

} // namespace

std::unique_ptr<CLitDBRoot> CLitBkDocumentWriter::WriteDocument(CLitKAssyRoot& root) {
    m_task.ShowStatus(platform::text(TEXT_SAVING));
    std::vector<CLitAssyNode*> nodes;
    root.CollectNodes(nodes);
    for (CLitAssyNode* const node : nodes)
        if (CLitAssyGroup* const group = node->AsGroup())
            m_core.GetObjGlobalServer()->RegisterObject({}, group);
    // Done before anything is saved, so that the XML here and the geometry in WriteFiles describe
    // the same actors.
    CLitCmdCompareAndCloneActors shareGeometry(m_core);
    shareGeometry.AddActors(nodes);
    shareGeometry.Apply();
    m_core.GetSceneManager()->InvalidateCategories();

    const auto document = std::make_shared<platform::XmlDocument>();
    const XmlElement element = LitMakeDocumentRoot(*document, "DocumentVRK");
    const LitBkOptions& options = m_task.m_options;
    CLitSaveContext context(std::uint32_t(options.m_nIdentifierType), {}, true,
                            !options.m_bFullyShattered, false, false);
    // Has to precede WriteSettings, which writes the history and expects that there is one.
    AddHistory();
    element.setAttribute("FileIdent", m_core.GetIOManager()->GetFileIdent());
    // Has to precede WriteSettings too, which may write the state of the same manager.
    TakeStorageSettings(m_core);
    WriteSettings(element, context);
    m_core.GetPropertyManager()->WriteDefinitionsXml(element);
    // The tree, the navigator and the viewport share this section.
    const XmlElement objects = AddSection(element, "CLitServerModifiable");
    root.SaveXML(objects, &context);
    WriteViewport(objects, context);
    if (CLitView* const view = m_task.m_explodedView.get()) {
        const std::vector views{view};
        m_core.GetViewportManager()->SaveViews(element, &context, &views);
    }

    auto result = std::make_unique<CLitDBRoot>();
    result->m_pDocument = document;
    return result;
}

// EnsureCurrentEntry leaves an entry at the end of the list, so back() has one to refer to. Later
// exports recognize their own documents by this comment, so its text must stay the one that
// HasOthersWork looks for.
void CLitBkDocumentWriter::AddHistory() {
    CLitIOManager& io = *m_core.GetIOManager();
    if (!io.GetVersionHistory()) io.SetVersionHistory(LitMake<CLitVersionHistoryList>());
    io.GetVersionHistory()->EnsureCurrentEntry();
    io.GetVersionHistory()->m_entries.back()->SetComment(
        platform::text(TEXT_EXPORTED, {m_task.m_hostRevision}));
}

void CLitBkDocumentWriter::WriteSettings(const XmlElement& document, CLitSaveContext& context) {
    CLitIOManager& io = *m_core.GetIOManager();
    const XmlElement storage = AddSection(document, "CLitIOManager");
    if (m_task.m_options.m_bFromConverter) {
        // What it has been told holds for its conversions, not for the document.
        io.GetVersionHistory()->WriteXml(storage);
    } else {
        m_task.m_options.Store(io);
        io.WriteXml(storage, &context);
    }

    // A manager of its own, made just to be written: the document counts in millimetres whatever
    // the user prefers.
    const auto units = LitMake<CLitUnitManager>();
    units->SetLengthUnit(GetMillimetres());
    units->WriteXml(AddSection(document, "CLitUnitManager"));
}

void CLitBkDocumentWriter::WriteViewport(const XmlElement& objects, CLitSaveContext& context) {
    VerticalAxis vertical = Y_UP;
    const platform::cad::View* const view =
        m_task.m_pDocument ? m_task.m_pDocument->activeView() : nullptr;
    // A box of zeros means that the size isn't known. The radius would be 0, and with it the
    // distance and both clipping planes, so no camera is written and the vertical axis stays Y_UP.
    if (view && m_task.m_box != platform::cad::Box{}) {
        const CLitFrame frame = GetViewFrame(*view);
        vertical = GetVerticalAxis(frame.GetYAxis());
        PlaceCamera(frame, view->isPerspective());
        // The camera just placed becomes the neutral value of each camera property before the
        // navigator is saved. PlaceCamera must therefore have run.
        if (CLitNavigator* const navigator = m_core.GetCurrentViewport()->GetNavigator()) {
            CLitModifierList modifiers;
            navigator->AppendCameraModifiers(modifiers, false);
            for (const LitRef<CLitIModifier>& modifier : modifiers)
                navigator->SetNeutralValue(modifier->GetProperty());
            navigator->SaveXML(objects, &context);
        }
    }

    const XmlElement element = objects.appendElement("CLitViewport");
    element.setAttribute("Ident", CLitIO::NewIdString());
    element.setAttribute("IdentView", "0");
    // These properties exist only to be written: the values go into the file without touching the
    // core's own viewport.
    const XmlElement values = element.appendElement("Neutral");
    const auto axis = LitMake<CLitPropEnum>(u"Navigator.Camera.Vertical");
    axis->SetValue(vertical);
    axis->WriteXml(values);
    const auto lighting = LitMake<CLitProp<bool>>(u"Viewport.Render.Lighting.Static");
    lighting->SetValue(false);
    lighting->WriteXml(values);
}

/// Sees the whole model from where the CAD program's view does.
void CLitBkDocumentWriter::PlaceCamera(CLitFrame frame, bool perspective) {
    const platform::cad::Box& box = m_task.m_box;
    const sglVec3f minimum{float(box[0]), float(box[1]), float(box[2])};
    const sglVec3f maximum{float(box[3]), float(box[4]), float(box[5])};
    // Halving and the change to millimetres are one factor. A box from (0, 0, 0) to (0.3, 0.4, 0)
    // has its centre at (150, 200, 0), a diagonal of 0.5 and so a radius of 250.
    const sglVec3f centre = (minimum + maximum) * (MILLIMETRES / 2);
    const float radius = (maximum - minimum).length() * (MILLIMETRES / 2);
    // The sphere around the box then reaches from 2 to 4 radii before the camera, which are the
    // clipping planes below: 500 and 1000 for a radius of 250.
    const float distance = 3 * radius;

    const auto camera = LitMake<CLitCamera>(&m_core, perspective);
    // Only the origin changes, so the camera looks in the direction of the CAD program's view.
    frame.SetOrigin(centre + frame.GetZAxis() * distance);
    camera->SetFrame(frame);
    camera->SetTargetDistance(distance);
    // 45 degrees in radians. From 3 radii away the sphere takes up about 39 degrees, so it fits
    // with a small margin.
    constexpr double FIELD_OF_VIEW = 0.7853981633974483;
    if (perspective)
        camera->SetPerspective(
            {.fieldOfView = FIELD_OF_VIEW, .aspect = 1, .near = 2.0 * radius, .far = 4.0 * radius});
    else
        camera->SetOrthoSizeAndApply(2 * radius, 2 * radius, 4 * radius);
    // WriteViewport reads the camera back from this navigator.
    m_core.GetCurrentViewport()->GetNavigator()->SetCamera(camera, false);
}

// "Gear" and "Gear.blkprt" become "Gear.vrk" and "Gear.blkprt.vrk"; "Gear.VRK" stays as it is.
// Callers that check or read the former document must use this result, not the path they were
// given.
QString CLitBkDocumentWriter::GetTarget(const QString& path) {
    const bool isNamed = IsPlain(path) || CLitIO::GetExtension(path).toLower() == u"vrk";
    return isNamed ? path : path + QStringLiteral(".vrk");
}

bool CLitBkDocumentWriter::WriteFiles(const QString& path, const CLitDBRoot& document) {
    CLitSceneManager& scene = *m_core.GetSceneManager();
    const QString target = GetTarget(path);
    if (!CLitIO::CreateFolder(CLitIO::GetFolder(target), true)) return false;
    if (IsPlain(target)) {
        LitFileSet files(target);
        // The geometry has the document's title: "Gear.vrkXml" gets "Gear.vrkGeom".
        const QString geometry = CLitIO::GetFileTitle(target) + QStringLiteral(".vrkGeom");
        // The order matters: the first failure ends the chain before Commit. m_mayReplace comes
        // right before it because it compares the former document with its earlier state and may
        // copy it, which should happen as late as possible.
        return document.m_pDocument->save(files.Add(CLitIO::GetFileName(target))) &&
               scene.SaveGeometryFile(target, files.Add(geometry), true) &&
               EmptyFilesBeside(target, files) && m_task.m_mayReplace() && files.Commit();
    }

    // Holds the two entries until the writer has packed them, and is deleted on return.
    const QTemporaryDir folder;
    const QString xml = folder.filePath(QString::fromUtf16(LIT_ENTRY_XML));
    const QString geometry = folder.filePath(QString::fromUtf16(LIT_ENTRY_GEOMETRY));
    CLitVRKWriter writer;
    writer.SetPassword(m_task.m_password);
    // The writer asks this itself before it replaces the target, so the package needs no call of
    // m_mayReplace in the chain below.
    writer.SetMayReplace([this](const auto&) { return m_task.m_mayReplace(); });
    // The folder is checked first, since the entries can't be saved without it. The target isn't
    // touched before both entries are complete.
    return folder.isValid() && document.m_pDocument->save(xml) &&
           scene.SaveGeometryFile(target, geometry, true) &&
           writer.Write(target, geometry, xml, {});
}
