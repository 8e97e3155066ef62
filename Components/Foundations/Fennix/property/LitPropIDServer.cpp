#include "Fennix/property/LitPropIDServer.h"

#include "platform/Xml.h"

#include <charconv>
#include <cstdio>

namespace {

// They have ids 1 to 371 in this order. Sets walk their members, and thus write them, in it.
constexpr const char16_t* s_builtInNames[] = {u"Actor.Alpha",
                                              u"Actor.Angle",
                                              u"Actor.BomId",
                                              u"Actor.ChordalError",
                                              u"Actor.Circle.Background",
                                              u"Actor.Color",
                                              u"Actor.DisplayValue",
                                              u"Actor.Emission",
                                              u"Actor.Env.Effect",
                                              u"Actor.Env.Effect.Intensity",
                                              u"Actor.Env.Map.Path",
                                              u"Actor.Flat",
                                              u"Actor.Frame",
                                              u"Actor.Frame1",
                                              u"Actor.Frame2",
                                              u"Actor.GeometryType",
                                              u"Actor.Gradient",
                                              u"Actor.InertiaAxes",
                                              u"Actor.Interpolator.Location",
                                              u"Actor.IssuedFrom",
                                              u"Actor.Length1",
                                              u"Actor.Length2",
                                              u"Actor.Location",
                                              u"Actor.MiddleSymbol",
                                              u"Actor.Name",
                                              u"Actor.OnShow",
                                              u"Actor.Outline.Color",
                                              u"Actor.Outline.Width",
                                              u"Actor.PathCenter",
                                              u"Actor.PostSymbol",
                                              u"Actor.PreSymbol",
                                              u"Actor.Prop.Area",
                                              u"Actor.Prop.BboxVolume",
                                              u"Actor.Prop.Volume",
                                              u"Actor.Pulse",
                                              u"Actor.Pulse.Color",
                                              u"Actor.Radius",
                                              u"Actor.Radius1",
                                              u"Actor.Radius2",
                                              u"Actor.Shininess",
                                              u"Actor.Step",
                                              u"Actor.Thickness",
                                              u"Actor.Time.Func",
                                              u"Actor.ToolTip",
                                              u"ActorArrow.Bg.Opacity",
                                              u"ActorArrow.Border",
                                              u"ActorArrow.Border.Color",
                                              u"ActorArrow.Border.Opacity",
                                              u"ActorArrow.Border.Type",
                                              u"ActorArrow.Border.Width",
                                              u"ActorArrow.Extremity",
                                              u"ActorComposite.PmiType",
                                              u"ActorComposite.Scale",
                                              u"ActorComposite.UserScale",
                                              u"ActorCurve.Border",
                                              u"ActorCurve.Border.Color",
                                              u"ActorCurve.Border.Opacity",
                                              u"ActorCurve.Border.Type",
                                              u"ActorCurve.Border.Width",
                                              u"ActorCurve.Extremity.End",
                                              u"ActorCurve.Extremity.Size",
                                              u"ActorCurve.Extremity.Start",
                                              u"ActorCurve.Line.Color",
                                              u"ActorCurve.Line.Opacity",
                                              u"ActorCurve.Line.Type",
                                              u"ActorCurve.Line.Width",
                                              u"ActorCurve.Motif.Choice.1",
                                              u"ActorCurve.Motif.Choice.2",
                                              u"ActorCurve.Motif.Choice.3",
                                              u"ActorCurve.Motif.Choice.4",
                                              u"ActorCurve.Line.Type.Interface",
                                              u"ActorCurve.BackLine.Type.Interface",
                                              u"ActorCurve.Motif.Size",
                                              u"ActorCurve.Motif.Space",
                                              u"ActorCurve.Width",
                                              u"ActorCurvePath.AxeOrder",
                                              u"ActorCurvePath.Full",
                                              u"ActorCurvePath.Mode",
                                              u"ActorPoint.Style",
                                              u"ActorPoint.Width",
                                              u"Agreement",
                                              u"AgreementMode",
                                              u"Anchor",
                                              u"Anchor2D",
                                              u"AntiAliasingType",
                                              u"AntiAliasingJitteringFactor",
                                              u"SplitVideoFiles",
                                              u"AntiAliasingNbPass",
                                              u"AntiAliasingOnIdle",
                                              u"Attach.Border",
                                              u"Attach.Border.Color",
                                              u"Attach.Border.Opacity",
                                              u"Attach.Border.Type",
                                              u"Attach.Border.Width",
                                              u"AutoFadePmi",
                                              u"AutoSave",
                                              u"AutoSaveInterval",
                                              u"Billboard",
                                              u"Cache.Modifiers",
                                              u"Cache.ViewsImages",
                                              u"Camera.Clip.Far",
                                              u"Camera.Clip.Near",
                                              u"CameraFpsMin",
                                              u"CameraFreeRotation",
                                              u"CameraInertia",
                                              u"CameraModeVolatile",
                                              u"CameraPerspectiveDefault",
                                              u"CameraSmoothThreshold",
                                              u"CameraSmoothTime",
                                              u"CapturesAutoHtmlSession",
                                              u"CapturesAutoImageName",
                                              u"CapturesImageInlayDate",
                                              u"CapturesImageInlayHour",
                                              u"CapturesImageInlayUserName",
                                              u"CapturesUserComments",
                                              u"TRVDefaultEnvironment",
                                              u"CleanInterval",
                                              u"CurvesHighLighting",
                                              u"CuttingPlane.AutoFlip",
                                              u"CuttingPlane.Axis",
                                              u"CuttingPlane.Capping",
                                              u"CuttingPlane.Capping.Color",
                                              u"CuttingPlane.CutAlpha0",
                                              u"CuttingPlane.CuttingLineColor",
                                              u"CuttingPlane.CuttingLineShow",
                                              u"CuttingPlane.CuttingLineThickness",
                                              u"CuttingPlane.Depth",
                                              u"CuttingPlane.Enable",
                                              u"CuttingPlane.Hatch",
                                              u"CuttingPlane.Offset",
                                              u"CuttingPlane.Offset.Ref",
                                              u"CuttingPlane.SpaceBackAlpha",
                                              u"CuttingPlane.SpaceFrontAlpha",
                                              u"DataPath.PathFolderDataPath",
                                              u"DataPath.PathFolderDataPathInstall",
                                              u"DataPath.ResolutionType",
                                              u"DataPath.ResolveRelativePath",
                                              u"Digger.COIOn",
                                              u"Digger.COIPos",
                                              u"Digger.Depth",
                                              u"Digger.LightOn",
                                              u"Digger.LightPos",
                                              u"Digger.Lock",
                                              u"Digger.Position",
                                              u"Digger.Radius",
                                              u"Digger.Renderer",
                                              u"Draw.Billboard",
                                              u"Draw.Location",
                                              u"Gizmo.Angle",
                                              u"Gizmo.Distance",
                                              u"Gizmos",
                                              u"GizmosSize",
                                              u"HardwareSupport.AuxBuffer",
                                              u"HardwareSupport.DIBOffScreen",
                                              u"HardwareSupport.OGL",
                                              u"HardwareSupport.Advanced",
                                              u"HardwareSupport.SilhouetteShader",
                                              u"HardwareSupport.DedicatedDepthBuffer",
                                              u"HardwareSupport.OGL.DisplayLists",
                                              u"HardwareSupport.PBuffer",
                                              u"HardwareSupport.PBuffer.Static",
                                              u"HardwareSupport.ResetDisplay",
                                              u"HardwareSupport.SwapDIB",
                                              u"HasSignature",
                                              u"HighLighting",
                                              u"ImageIntensityFactor",
                                              u"Inspector.Enabled",
                                              u"InstallLangID",
                                              u"IOChecksumVerification",
                                              u"IOCheckTesselation",
                                              u"IOProERemoveRevisionNumber",
                                              u"IOTK5FullyShatteredInCacheMode",
                                              u"IOGenerateUnicodeOBJ",
                                              u"IOPellowUseMorvamodeler",
                                              u"IOImportMassProperties",
                                              u"IOImportNoPick",
                                              u"IOOpenVRKFileIfExist",
                                              u"IOPreview",
                                              u"IOSaveCurrentView",
                                              u"IOVRKAlwaysGenerated",
                                              u"IOU3dQualityOutput",
                                              u"IOUseLOD",
                                              u"JPGQuality",
                                              u"KinematicLink.Axis",
                                              u"KinematicLink.BoundariesActivation",
                                              u"KinematicLink.Build",
                                              u"KinematicLink.DOF0MaxValue",
                                              u"KinematicLink.DOF0MinValue",
                                              u"KinematicLink.DOF1MaxValue",
                                              u"KinematicLink.DOF1MinValue",
                                              u"KinematicLink.DOF2MaxValue",
                                              u"KinematicLink.DOF2MinValue",
                                              u"KinematicLink.DOF3MaxValue",
                                              u"KinematicLink.DOF3MinValue",
                                              u"KinematicLink.DOF4MaxValue",
                                              u"KinematicLink.DOF4MinValue",
                                              u"KinematicLink.DOF5MaxValue",
                                              u"KinematicLink.DOF5MinValue",
                                              u"KinematicLink.Type",
                                              u"Language",
                                              u"Length",
                                              u"Line.Width",
                                              u"Link",
                                              u"Link.Resource.Pack",
                                              u"Look",
                                              u"MaxUndo",
                                              u"Modifiable.ClassName",
                                              u"MouseSensitivity",
                                              u"MouseButtonRight",
                                              u"MouseButtonMiddle",
                                              u"Navigator.Camera.Fov",
                                              u"Navigator.Camera.Height",
                                              u"Navigator.Camera.Proj.Persp",
                                              u"Navigator.Camera.Vertical",
                                              u"Navigator.Fly.Speed",
                                              u"OutlineComputeSharedEdgesOnLoading",
                                              u"VectorImage.KeepAspectRatio",
                                              u"Panel.Height",
                                              u"Panel.Width",
                                              u"VectorImage.Filepath",
                                              u"PathFolderBin",
                                              u"PathFolderCache",
                                              u"PathFolderFilters",
                                              u"PathFolderGUI",
                                              u"PathFolderHtml",
                                              u"PathFolderStudio",
                                              u"PathFolderInstall",
                                              u"PathFolderInstallExplorer",
                                              u"PathFolderMaps",
                                              u"PathFolderStyles",
                                              u"PathFolderThumnails",
                                              u"PathFolderUser",
                                              u"PathFolderVectorization",
                                              u"PathFolderWork",
                                              u"PathParasolid",
                                              u"Style.FamiliesDefaultStyle",
                                              u"PickingDepth",
                                              u"PicturePath",
                                              u"PlaySound",
                                              u"Projection.Axis",
                                              u"Quotation.Coordonnee.ListCS",
                                              u"Quotation.Coordonnee.NetGUID",
                                              u"RefreshProgressUI",
                                              u"Scale.X",
                                              u"Scale.Y",
                                              u"Scale.Z",
                                              u"SelectionHiddenEdges",
                                              u"SettingsActivePage",
                                              u"SimplificationMethod",
                                              u"CreateAsChildIfPossible",
                                              u"CrossHighlighting",
                                              u"IOSaveVrkGeomAs",
                                              u"SpreadViewportMode",
                                              u"StatsDisplay",
                                              u"Text.Alignment",
                                              u"Text.Attach.Line.Color",
                                              u"Text.Attach.Line.Type",
                                              u"Text.Attach.Line.Alpha",
                                              u"Text.Attach.Line.Width",
                                              u"Text.Attach.Line.Show",
                                              u"Text.Attach.Type",
                                              u"Text.AutoShow",
                                              u"Text.Bk",
                                              u"Text.Bk.Opacity",
                                              u"Text.Border.Color",
                                              u"Text.Border.Opacity",
                                              u"Text.Border.Type",
                                              u"Text.Border.Width",
                                              u"Text.Callout2D",
                                              u"Text.CalloutAlignment",
                                              u"Text.DrawAnchor",
                                              u"Text.DrawMPStyle",
                                              u"Text.Font",
                                              u"Text.Foreground.Color",
                                              u"Text.Halo",
                                              u"Text.Height",
                                              u"Text.Label.Line.Color",
                                              u"Text.Label.Line.Opacity",
                                              u"Text.Label.Line.Show",
                                              u"Text.Label.Line.Type",
                                              u"Text.LineWidth",
                                              u"Text.MiddleString",
                                              u"Text.Position",
                                              u"Text.Position.Center",
                                              u"Text.Position.Middle",
                                              u"Text.PostString",
                                              u"Text.PreString",
                                              u"Text.ShowAxisVertice",
                                              u"Text.ShowConstruction",
                                              u"Text.ShowInertiaAxes",
                                              u"Text.ShowText",
                                              u"Text.StayOnTop",
                                              u"Text.String",
                                              u"Text3D.Size",
                                              u"Texture.Activation",
                                              u"Texture.Map.Path",
                                              u"Texture.Blending.Mode",
                                              u"Texture.Border.Mode",
                                              u"Texture.Frame.2D",
                                              u"Texture.Projection.Mode",
                                              u"Texture.Frame.Gen",
                                              u"Texture.Image.Fill.Mode",
                                              u"Texture.Image.Path",
                                              u"Texture.Image.Repeat.Height",
                                              u"Texture.Image.Repeat.Width",
                                              u"Texture.Mask",
                                              u"Texture.Mode",
                                              u"Texture.Rotation",
                                              u"Texture.Translation",
                                              u"Texture.Transparency",
                                              u"Texture.UV.Ratio",
                                              u"Texture.UV.Scale",
                                              u"TreeEnsureVisible",
                                              u"TypeSettings",
                                              u"View.User1",
                                              u"View.User2",
                                              u"View.User3",
                                              u"View.User4",
                                              u"Viewport.Bk.Alpha",
                                              u"Viewport.Bk.Color",
                                              u"Viewport.Render.GhostAlpha",
                                              u"Viewport.Bk.Image.FillMode",
                                              u"Viewport.Bk.Image.Path",
                                              u"Viewport.BkDynamicGradient",
                                              u"Viewport.BkFoot.Color",
                                              u"Viewport.BkGradient",
                                              u"Viewport.Camera.Fov",
                                              u"Viewport.Lights.Diffuse",
                                              u"Viewport.Lights.Specular",
                                              u"Viewport.Lock.Highlighting",
                                              u"Viewport.Lock.Pan",
                                              u"Viewport.Lock.Rotation",
                                              u"Viewport.Lock.Selection",
                                              u"Viewport.Lock.Zoom",
                                              u"Viewport.MotionBlur",
                                              u"Viewport.Publication.Aspect",
                                              u"Viewport.Publication.Format",
                                              u"Viewport.Publication.Nc.Color",
                                              u"Viewport.Render.BackCulling",
                                              u"Viewport.Render.GroundGrid",
                                              u"Viewport.Render.GroundShadows",
                                              u"Viewport.Render.GroundShadowsNbPass",
                                              u"Viewport.Render.Light0.Pos",
                                              u"Viewport.Render.Light1.Pos",
                                              u"Viewport.Render.Light2.Pos",
                                              u"Viewport.Render.Lighting.Mode",
                                              u"Viewport.Render.Lighting.Static",
                                              u"Viewport.Render.Mode",
                                              u"Viewport.Render.Shader",
                                              u"ViewScale",
                                              u"Widget.Arrow",
                                              u"Widget.Arrow.Origin",
                                              u"Widget.Background",
                                              u"Widget.Depth",
                                              u"Widget.Freeze",
                                              u"Widget.FreezeInPlayer",
                                              u"Widget.KeepAspectRatio",
                                              u"Widget.Relative",
                                              u"ActorArea.Shape",
                                              u"Widget.Shape",
                                              u"Widget.Left",
                                              u"Widget.Top",
                                              u"Widget.Height",
                                              u"Widget.Width",
                                              u"Ground.LocalLocation",
                                              u"Ground.Auto.Size",
                                              u"Ground.Auto.Center",
                                              u"Ground.Auto.Height",
                                              u"Ground.Auto.Fit",
                                              u"Ground.Diameter",
                                              u"MergeKeepDraws"};

constexpr QStringView s_anchorPrefix = u"Anchor.";

// The number at the start of the text, if it starts with one.
std::optional<std::int32_t> ParseNumber(QStringView text) {
    const QByteArray digits = text.trimmed().toLatin1();
    const char* first = digits.constData();
    if (*first == '+' && first[1] != '-') ++first;
    std::int32_t number = 0;
    if (std::from_chars(first, digits.constEnd(), number).ec != std::errc()) return std::nullopt;
    return number;
}

// Fits a column of the table.
QByteArray ToColumn(const QString& text) {
    return text.size() > 20 ? text.left(20).toUtf8() : text.leftJustified(21).toUtf8();
}

} // namespace

struct CLitPropIDServer::Entry {
    explicit Entry(const QString& name) : m_xmlName(name) {}

    platform::XmlName m_xmlName;
    QString m_label;
    std::optional<std::int32_t> m_anchorNumber;
};

CLitPropIDServer& CLitPropIDServer::Instance() {
    // Never destroyed: properties of other process-wide objects outlive any order of ends.
    static CLitPropIDServer* server = [] {
        auto* made = new CLitPropIDServer;
        made->AddRef(1);
        s_pXmlNames = &made->m_xmlNames;
        return made;
    }();
    return *server;
}

CLitPropIDServer::CLitPropIDServer() {
    AddEntry(0);
    for (const char16_t* name : s_builtInNames)
        GetID(name);
}

CLitPropIDServer::~CLitPropIDServer() = default;

std::int32_t CLitPropIDServer::GetID(QStringView name) {
    const std::int32_t id = CLitStringIDServer::GetID(name);
    if (std::size_t(id) < m_entries.size()) return id;
    AddEntry(id);
    if (name.startsWith(s_anchorPrefix))
        m_entries.back()->m_anchorNumber = ParseNumber(name.mid(s_anchorPrefix.size()));
    return id;
}

void CLitPropIDServer::AddEntry(std::int32_t id) {
    m_entries.push_back(std::make_unique<Entry>(GetString(id)));
    m_xmlNames.push_back(&m_entries.back()->m_xmlName);
}

const QString& CLitPropIDServer::GetString(std::int32_t id) const {
    static const QString s_unknown = QStringLiteral("Unknown");
    return id == 0 ? s_unknown : CLitStringIDServer::GetString(id);
}

const platform::XmlName& CLitPropIDServer::GetUnknownXmlName() {
    return *Instance().m_xmlNames.front();
}

const QString& CLitPropIDServer::GetLabel(std::int32_t id) const {
    return m_entries[HasLabel(id) ? std::size_t(id) : 0]->m_label;
}

void CLitPropIDServer::SetLabel(std::int32_t id, const QString& text) {
    if (HasLabel(id)) m_entries[std::size_t(id)]->m_label = text;
}

bool CLitPropIDServer::HasLabel(std::int32_t id) const { return id != 0 && IsValidID(id); }

std::optional<std::int32_t> CLitPropIDServer::GetAnchorIndex(std::int32_t id) const {
    return IsValidID(id) ? m_entries[std::size_t(id)]->m_anchorNumber : std::nullopt;
}

void CLitPropIDServer::Dump() const {
    for (std::int32_t id = 0; id < GetCount(); ++id)
        std::printf("[%4d, %s, %s]\n", id, ToColumn(GetString(id)).constData(),
                    ToColumn(GetLabel(id)).constData());
}
