/*
 * Puts a single orientation figure into a document, draws it over the viewports, and answers the
 * pointer and property requests that concern it. The visible state sits in m_figure, which
 * drawing, hit testing, dragging and the properties share. A changed setting arrives in
 * SetSetting. During editing it goes to the current viewport's navigator as a command; otherwise
 * ApplyProperty writes it into the figure. Dragging changes the figure as a preview, and the end
 * of the drag hands the new position over as an ordinary setting.
 */
#include "engine/actors/axes/LitActorCompass.h"

#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitDocumentSetUp.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/passes/overlays/LitOverlayStep.h"
#include "engine/passes/overlays/LitToolTip.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/storage/package/LitVRKLoader.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "sgl/io/LitDBRoot.h"
#include "sgl/io/sglModelFile.h"

#include <cmath>
#include <utility>

namespace {

// The name and the tips start from the same number, because DrawHover adds the handle's value to
// it: a handle of value 2 takes text 72412. The numbers up to 72413 are therefore taken by the
// tips, and a new text can't go there.
enum CompassText : int {
    TEXT_COMPASS_SIZE = 11663,
    TEXT_COMPASS_GEOMETRY = 11665,
    TEXT_COMPASS = 72410,
    /// The tool tips of the three planes follow in the order of their handles.
    TEXT_COMPASS_TIPS = 72410,
    TEXT_COMPASS_FIXED = 72414,
    TEXT_COMPASS_PIXELS = 72415,
    TEXT_COMPASS_SENSITIVE = 72416,
    TEXT_COMPASS_RESET = 72417,
    TEXT_COMPASS_NOT_PRODUCT = 72418
};

constexpr std::int32_t COMPASS_SIZE_GROUP = 59;

// Does nothing when the scene already has a compass, so a second call can't replace it. The
// neutral set is captured before the scene gets the compass, as KeepNeutralValues gives up without
// one.
void CreateCompass(CLitVornic& core) {
    CLitSceneManager* const scene = core.GetSceneManager();
    if (!scene || scene->GetCompass()) return;
    const auto compass = LitMake<CLitActorCompass>(&core);
    compass->SetDisplayName(platform::text(TEXT_COMPASS));
    compass->CaptureNeutralSet();
    scene->SetCompass(compass);
}

// Draws in screen mode alone; in other modes the compass is left out of the picture.
void DrawCompassOverlay(CLitRenderer& renderer) {
    const CLitActorCompass* const compass = renderer.GetSceneManager()->GetCompass();
    if (compass && compass->GetVisibilityMode() == LIT_MODE_SHOWN &&
        CLitDC::GetCurrent().GetMode() == LitDrawMode::LIT_SCREEN)
        compass->GetDrawCompass().Draw(*renderer.GetViewport());
}

/// Loads the element, which other programs write, into the compass that the document has.
class CLitActorCompassFactory : public CLitKObjFactory {
public:
    // Makes no new object: it returns the compass that the scene holds, or null without a
    // document, scene or compass. When the context isn't loading the element as a document, the
    // values are passed over, but the compass is still returned.
    bool Create(const platform::XmlElement& element, LitCreatedObjects&, bool,
                CLitLoadContext& context) override {
        const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
        CLitActorCompass* const compass = scene ? scene->GetCompass() : nullptr;
        if (compass && context.m_bAsDocument) {
            LoadValues(element, *compass, context);
            // Has to follow LoadValues, so that the navigator receives what the element said and
            // not the values from before.
            compass->KeepNeutralValues();
        }
        return compass;
    }
};

// Constructing these three statics does the registering; nothing else here refers to them.
const LitFactoryRegistrar<CLitActorCompassFactory> s_compassFactory{"CLitActorCompass"};
const LitDocumentSetUpRegistrar s_compassSetUp(&CreateCompass);
const LitOverlayRegistrar s_compassOverlay(LitOverlayStep::LIT_COMPASS, &DrawCompassOverlay);

/// What follows "Compass." in the key, which may be the compass's own or a navigator's.
QString GetCompassSetting(const CLitProperty& property) {
    // Takes all that follows the first separator: "Compass.Size" and "Navigator.Compass.Size" both
    // give "Size". A name without "Compass." gives an empty string, which matches no setting.
    return property.GetName().section(QStringLiteral("Compass."), 1);
}

/// Calls `visit` with the member of the figure that the property stands for, if any.
template <class Figure, class Visit>
void VisitCompassSetting(Figure& figure, const CLitProperty& property, Visit visit) {
    // Reading and applying share this one table, so a new member of the figure needs one line here
    // for both. `visit` is compiled for the type of each member and must accept them all. The
    // spellings have to match the keys that GetModifiers and Reset use, "SensitifMode" included.
    const QString setting = GetCompassSetting(property);
    if (setting == u"SensitifMode") visit(figure.m_bSensitive);
    if (setting == u"AbsoluteSize") visit(figure.m_bAbsoluteSize);
    if (setting == u"SizePixel") visit(figure.m_nSizePixel);
    if (setting == u"Size") visit(figure.m_fSize);
    if (setting == u"Translation") visit(figure.m_vPosition);
    if (setting == u"Frame.Alignment") visit(figure.m_frAxes);
}

/// The setting as the navigator has it; null for what it doesn't keep.
LitRef<CLitProperty> MakeKept(const CLitProperty& setting, CLitNavigator& navigator) {
    // Looks for the navigator's counterpart, for example "Navigator.Compass.Size" for
    // "Compass.Size". The navigator decides by this what can be kept; callers must expect null.
    const QString name = QStringLiteral("Navigator.Compass.") + GetCompassSetting(setting);
    const LitRef<CLitIModifier> modifier =
        navigator.FindModifier(CLitPropIDServer::Instance().GetID(name), true);
    if (!modifier) return nullptr;
    // The value comes from the clone, the base data from the navigator's own property. The result
    // can then be used with the navigator, as Keep does with its ID.
    const LitRef<CLitProperty> kept = LitClone(setting);
    kept->CopyBase(*modifier->GetProperty());
    kept->SetChanged(true);
    return kept;
}

/// Between the edges; to one of them that is near.
float SnapToEdges(float value, float low, float high) {
    // With edges at 0 and 0.9, 0.003 becomes 0, 0.896 becomes 0.9 and 0.5 stays. Values beyond an
    // edge end on it as well.
    constexpr float TOLERANCE = 0.005f;
    if (value < low + TOLERANCE) return low;
    return value > high - TOLERANCE ? high : value;
}

} // namespace

CLitActorCompass::CLitActorCompass(CLitVornic* core) : CLitActor(core) {
    // Once it has been hidden, views list it by this name; an unnamed entry would mean the root.
    SetName(QStringLiteral("CLitActorCompassId"));
    // The handle gets no position here. DrawAnchors finds it by this id and places it before each
    // drawing.
    const auto handle = LitMake<CLitAnchor2D>();
    handle->m_nId = ANCHOR;
    handle->m_nShape = LIT_ANCHOR_MOVE;
    handle->m_bDraggable = true;
    AddAnchor(handle.get());
}

// Pointer

CLitICompass::Handle CLitActorCompass::HitTest(const QPoint& point,
                                               const CLitViewport& viewport) const {
    // A hidden compass, or one that either switch of this viewport's renderer turns off, can't be
    // hit. Hover and DrawHover both rely on this test.
    const CLitRenderer::Switches& switches = viewport.GetRenderer().m_switches;
    if (GetVisibilityMode() != LIT_MODE_SHOWN || !switches.m_bCompass ||
        !switches.m_bCompassAllowed)
        return NOTHING;
    return m_figure.HitTest(point, viewport);
}

// No point means that the pointer is on no plane. Point and viewport are stored, and the overlay
// redrawn, just when the handle changes. Movement within one plane therefore costs no redraw and
// leaves the tool tip where it is. The result tells whether the pointer is on the compass.
bool CLitActorCompass::Hover(const std::optional<QPoint>& point, CLitViewport& viewport) {
    const Handle handle = point ? HitTest(*point, viewport) : NOTHING;
    if (handle != m_eHover) {
        m_eHover = handle;
        m_hoverPoint = point.value_or(QPoint());
        m_nHoverViewport = viewport.GetSerialNumber();
        viewport.Redraw(LIT_REDRAW_OVERLAY);
    }
    return handle != NOTHING;
}

// Draws in the viewport whose serial number Hover stored, and there repeats the hit test at the
// stored point.
void CLitActorCompass::DrawHover(const CLitViewport& viewport) const {
    // The camera may have turned under a pointer at rest.
    if (m_eHover == NOTHING || m_nHoverViewport != viewport.GetSerialNumber() ||
        HitTest(m_hoverPoint, viewport) != m_eHover)
        return;
    m_figure.DrawHighlight(viewport, m_eHover);
    CLitToolTip tip(platform::text(TEXT_COMPASS_TIPS + int(m_eHover)));
    tip.m_offset = {50, 50};
    tip.Paint(viewport, m_hoverPoint);
}

// Properties

void CLitActorCompass::ReadProperty(CLitProperty& property) const {
    // The property's type has to fit the member: a float such as the size reaches only a
    // CLitProp<float>. With another type the cast gives null and the property keeps its value.
    const auto give = [&]<class Value>(const Value& value) {
        if (auto* const typed = dynamic_cast<CLitProp<Value>*>(&property)) typed->SetValue(value);
    };
    VisitCompassSetting(m_figure, property, give);
    const QString setting = GetCompassSetting(property);
    // Visibility belongs to the actor and not to the figure, so VisitCompassSetting doesn't know
    // it.
    if (setting == u"Visibility") give(GetVisibilityMode() == LIT_MODE_SHOWN);
    // The path is recognized by the property's type, whatever its name.
    if (auto* const path = dynamic_cast<CLitPropPath*>(&property)) path->SetValue(m_strGeomPath);
}

// Writes the value at once and pushes no command. It is the end of the way for settings from
// SetSetting outside editing, and for those that Keep finds no place for in the navigator.
void CLitActorCompass::ApplyProperty(const CLitProperty& property) {
    const auto take = [&]<class Value>(Value& value) {
        if (const auto* const typed = dynamic_cast<const CLitProp<Value>*>(&property))
            value = typed->GetValue();
    };
    VisitCompassSetting(m_figure, property, take);
    if (const auto* const path = dynamic_cast<const CLitPropPath*>(&property))
        SetGeomPath(path->GetValue());
    CLitViewportManager* const viewports = m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    // The mode is set through the viewport manager and not on the actor directly. Without a
    // manager the setting has no effect, and a property that isn't a bool counts as shown.
    if (viewports && GetCompassSetting(property) == u"Visibility") {
        bool shown = true;
        take(shown);
        viewports->ApplyVisibilityMode(this, shown ? LIT_MODE_SHOWN : LIT_MODE_HIDDEN);
    }
}

// The navigator depends on the viewport that is current at the moment of the call. Null, without a
// document or viewport, tells callers that there is nowhere to keep a setting.
CLitNavigator* CLitActorCompass::GetNavigator() const {
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    return viewport ? viewport->GetNavigator() : nullptr;
}

// Applies it, too.
void CLitActorCompass::Keep(const CLitProperty& setting) {
    // A setting that the navigator has no counterpart for is applied directly, without a command.
    // Past this check m_pVornic can't be null, as GetNavigator needs it to find a navigator.
    CLitNavigator* const navigator = GetNavigator();
    const LitRef<CLitProperty> value = navigator ? MakeKept(setting, *navigator) : nullptr;
    if (!value) return ApplyProperty(setting);
    // Views follow the value at rest.
    if (!navigator->HasNeutralProperty(value->GetID()))
        navigator->AddNeutralProperty(value->GetID());
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    command->GetMap().SetProperty(navigator, value);
    m_pVornic->GetCommandManager()->PushCommand(command);
}

// Goes to Keep without asking, as SetSetting does, whether the document is being edited.
void CLitActorCompass::KeepVisibility(bool shown) {
    const auto visibility = LitMake<CLitProp<bool>>(u"Compass.Visibility");
    visibility->SetValue(shown);
    Keep(*visibility);
}

// Hands each setting of the neutral set to the navigator, skipping those it has no counterpart
// for. The values are written directly, so this leaves no command behind.
void CLitActorCompass::KeepNeutralValues() {
    CLitNavigator* const navigator = GetNavigator();
    if (!navigator || !GetNeutralSet()) return;
    std::vector<CLitProperty*> settings;
    GetNeutralSet()->GetProperties(settings);
    for (const CLitProperty* const setting : settings)
        if (const LitRef<CLitProperty> value = MakeKept(*setting, *navigator)) {
            // The navigator's own element may come later, and say nothing of it.
            value->SetFlag(LIT_PROP_SAVE_WITH_NEUTRAL, true);
            navigator->SetNeutralValue(value.get());
        }
}

// The modifiers and Reset end up here. Only in a document that is being edited does the change go
// through Keep; at other times, or without a document, it is applied directly and pushes no
// command.
void CLitActorCompass::SetSetting(CLitProperty* property) {
    if (!property) return;
    if (m_pVornic && LitIsEditing(*m_pVornic))
        Keep(*property);
    else
        ApplyProperty(*property);
}

// Builds new properties on each call and fills them with the present values, so a caller holds a
// snapshot. Changes come back through the bound SetSetting. The base class isn't asked, so an
// actor's usual modifiers don't get into the list from here.
void CLitActorCompass::GetModifiers(CLitModifierList& list, bool /*all*/) {
    const auto prepare = [](const auto& property, CompassText label) {
        property->SetLabelId(label);
        property->SetVisible(false);
        property->SetAnimatable(false);
        return property;
    };
    // Reading the present value into the property is no change by the user, so the changed mark is
    // cleared after ReadProperty and not before.
    const auto offer = [&](const LitRef<CLitProperty>& property, std::int32_t group, bool enabled) {
        ReadProperty(*property);
        property->ResetChanged();
        property->SetGroup(group);
        if (!enabled) property->SetMarks(LIT_PROP_READ_ONLY);
        list.push_back(LitBind<&CLitActorCompass::SetSetting>(this, property));
    };
    // Just one of the two sizes can be edited at a time: the pixels when the size is absolute,
    // otherwise the relative size from 0 to 1. The other is offered read-only.
    const bool absolute = m_figure.m_bAbsoluteSize;
    offer(prepare(LitMake<CLitProp<bool>>(u"Compass.AbsoluteSize"), TEXT_COMPASS_FIXED),
          COMPASS_SIZE_GROUP, true);
    offer(prepare(LitMake<CLitPropNumerical<std::int32_t>>(u"Compass.SizePixel"),
                  TEXT_COMPASS_PIXELS),
          COMPASS_SIZE_GROUP, absolute);
    const auto size = LitMake<CLitPropNumerical<float>>(u"Compass.Size");
    size->SetRange(0, 1, true);
    offer(prepare(size, TEXT_COMPASS_SIZE), COMPASS_SIZE_GROUP, !absolute);
    // Can be edited only while the planes are shown; a geometry path makes it read-only.
    offer(prepare(LitMake<CLitProp<bool>>(u"Compass.SensitifMode"), TEXT_COMPASS_SENSITIVE), 0,
          m_strGeomPath.isEmpty());
    const auto path = prepare(LitMake<CLitPropPath>(u"Compass.GeomPath"), TEXT_COMPASS_GEOMETRY);
    path->SetSave(false);
    offer(path, 0, true);
    // Doesn't go through `offer`, since an action has no value to read from the figure, and it is
    // bound to Reset instead of SetSetting.
    const auto reset = prepare(LitMake<CLitPropAction>(u"Compass.Reset"), TEXT_COMPASS_RESET);
    reset->SetSave(false);
    list.push_back(LitBind<&CLitActorCompass::Reset>(this, reset));
}

LitRef<CLitIModifier> CLitActorCompass::FindModifier(std::int32_t id, bool all) {
    return CLitModifiable::FindModifier(id, all);
}

// Runs only when the action's value is set. Each default passes through SetSetting by itself and
// so follows the same route as a change by hand. Geometry, sensitivity and visibility stay as they
// are.
void CLitActorCompass::Reset(CLitPropAction* action) {
    if (!action || !action->GetValue()) return;
    const auto set = [this](const auto& property, const auto& value) {
        property->SetValue(value);
        SetSetting(property.get());
    };
    set(LitMake<CLitPropNumerical<float>>(u"Compass.Size"), CLitDrawCompass::DEFAULT_SIZE);
    set(LitMake<CLitPropNumerical<std::int32_t>>(u"Compass.SizePixel"),
        CLitDrawCompass::DEFAULT_PIXELS);
    set(LitMake<CLitProp<bool>>(u"Compass.AbsoluteSize"), false);
    set(LitMake<CLitPropVect>(u"Compass.Translation"), sglVec3f());
}

void CLitActorCompass::SetGeomPath(const QString& path) {
    CLitIOManager* const io = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    // An unchanged path is normally ignored. While geometry is awaited it gets through, so that
    // setting the same path again can load a file that has arrived since.
    if (!io || (path == m_strGeomPath && !m_bAwaitsGeometry)) return;
    // In a package it would replace the product's geometry.
    if (CLitIO::GetFileName(path).toLower() == u"product.vrkgeom")
        return platform::tell(platform::text(TEXT_COMPASS_NOT_PRODUCT));
    // Stored only after the refusal above, so a refused file leaves the former path and geometry
    // in place.
    m_strGeomPath = path;
    io->FetchResources({path});
    static const std::int32_t s_nPath = CLitPropIDServer::Instance().GetID(u"Compass.GeomPath");
    m_bAwaitsGeometry = LitAwaitPicture(*io, path, *this, s_nPath);
    // An empty path drops the custom geometry. A file that can't be found leaves the geometry as
    // it was, while a file that yields no model sets it to null.
    if (path.isEmpty())
        m_figure.m_pCustomGeometry = nullptr;
    else if (const QString file = LitFindPicture(*io, path, LIT_MISSING_IGNORED);
             IsExistingFile(file))
        m_figure.m_pCustomGeometry = LoadGeometry(file);
}

// Not through the scene manager: that would load a document or its views into the open one.
sglRef<sglNode> CLitActorCompass::LoadGeometry(const QString& file) const {
    // The engine's two geometry extensions, compared in lower case, go to the package loader;
    // every other file goes to the general model reader.
    const QString extension = CLitIO::GetExtension(file).toLower();
    if (extension != GetGeometryExtension() && extension != GetShortGeometryExtension())
        return sglReadModelFile(ToSystemPath(file).toStdString());
    // The returned reference to the root is made before `model` goes out of scope and deletes the
    // loaded object. Null means that nothing could be loaded.
    const std::unique_ptr<CLitDBRoot> model = CLitVRKLoader().Load(file);
    return model ? model->GetRoot() : nullptr;
}

// Lists the path as it was set, not the local file that was found for it.
void CLitActorCompass::CollectFileReferences(std::set<QString>& files) const {
    CLitActor::CollectFileReferences(files);
    if (!m_strGeomPath.isEmpty()) files.insert(m_strGeomPath);
}

// Handle

// In the middle of the square's lower edge.
void CLitActorCompass::DrawAnchors(CLitDC* dc) {
    const CLitViewport* const viewport = dc ? dc->GetViewport() : nullptr;
    CLitAnchor* const handle = FindAnchor(ANCHOR);
    if (!viewport || !handle || GetVisibilityMode() != LIT_MODE_SHOWN) return;
    const QRect square = m_figure.GetSquare(*viewport);
    // Worked out again at each drawing, so the handle follows the square when the window or the
    // size changes. top() + height() is the edge itself: for top 10 and height 100 it is 110,
    // where QRect::bottom() would give 109.
    const int middle = square.left() + square.width() / 2;
    handle->SetOriginXYZ(float(middle), float(square.top() + square.height()), 0);
    CLitActor::DrawAnchors(dc);
}

// Turns the handle's pixels into fractions of the viewport. In one of 1000 by 500 with a side of
// 100, x runs from -0.9 (handle at 50, left edge) to 0 (handle at 950, right edge). y runs from 0
// (handle at 100, top) to 0.8 (handle at 500, bottom). An empty viewport is turned away first, as
// its size is the divisor.
void CLitActorCompass::SetPositionFromAnchor(const CLitAnchor& anchor) {
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    if (anchor.m_nId != ANCHOR || !viewport || viewport->GetSize().isEmpty()) return;
    const auto width = float(viewport->GetSize().width());
    const auto height = float(viewport->GetSize().height());
    const auto side = float(m_figure.GetPixelSize(*viewport));
    const sglVec3f at = anchor.GetOrigin();
    m_figure.m_vPosition = {
        SnapToEdges((at.x - (width - std::floor(side / 2))) / width, side / width - 1, 0),
        SnapToEdges((at.y - side) / height, 0, 1 - side / height), 0};
}

bool CLitActorCompass::OnAnchorDragStart(CLitAnchor* anchor) {
    // Both the end and the abort of a drag return to this position. A null anchor refuses the
    // drag.
    m_vDragStart = m_figure.m_vPosition;
    return anchor;
}

void CLitActorCompass::OnAnchorDrag(CLitAnchor* anchor) {
    if (anchor) SetPositionFromAnchor(*anchor);
}

// Pixels would lead elsewhere once the window has another size.
void CLitActorCompass::OnAnchorDragEnd(CLitAnchor* anchor) {
    if (!anchor || !GetNavigator()) return;
    SetPositionFromAnchor(*anchor);
    const auto position = LitMake<CLitPropVect>(u"Compass.Translation");
    // The figure goes back to where the drag began, and the property carries the new position.
    // Dragged from -0.9 to 0, the figure is at -0.9 again when Keep receives 0, so the lasting
    // move comes from the setting and not from the preview.
    position->SetValue(std::exchange(m_figure.m_vPosition, m_vDragStart));
    Keep(*position);
}

// Restoring the figure is enough, because during the drag nothing else has been told of the
// position.
void CLitActorCompass::AbortAnchorDrag() { m_figure.m_vPosition = m_vDragStart; }
