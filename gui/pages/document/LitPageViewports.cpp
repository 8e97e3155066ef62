/*
 * Carries the viewport settings between the page's rows, a property set and the document. Rows
 * bound to a property name are handled by LoadRows and SaveRows, while the user's views are parsed
 * from and formatted to one text each. Reading starts from the stored settings and lays the live
 * state of scene, renderer and navigator over them. Writing sends changed values through change
 * objects, or sets them directly in the managers, and ends with a single redraw. Visibility of the
 * ground and of the BOM table also goes into the views and the animation.
 */
#include "gui/pages/document/LitPageViewports.h"

#include "engine/actors/ground/LitActorGround.h"
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeActorView.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/images/LitChosenPicture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/viewport/LitGhostOpacity.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "engine/views/navigation/LitPropVertical.h"
#include "Fennix/property/LitPropEnum.h"
#include "gui/pages/document/LitViewportChange.h"
#include "gui/pages/LitEnumLabels.h"
#include "gui/pages/LitPageRegistrar.h"

#include <cmath>
#include <numbers>

namespace {

constexpr int VIEWPORTS_DIALOG = 13800, VIEWPORTS_ICON = 13626;
constexpr std::uint8_t OUTLINE_ALPHA = 128;
/// Radians; a smaller change isn't worth new outlines.
constexpr float OUTLINE_ANGLE_TOLERANCE = 0.01f;

const CLitPageRegistrar s_viewportsPage(
    LitPropertiesPlace::Viewport, LitPageKey::Viewports,
    CLitPageRegistrar::Make<CLitPageViewports, LIT_PAGES_DOCUMENT | LIT_PAGES_DEFAULTS>);

/// Now, in the shown view and in the animation.
void ShowForGood(CLitVornic& core, CLitActor* actor, bool on) {
    // A document without the actor is left as it is.
    if (!actor) return;
    const auto now = LitMake<CLitCmdChangeVisibility>(core.GetViewportManager());
    now->SetActorVisibility(actor, on ? LIT_MODE_SHOWN : LIT_MODE_HIDDEN);
    core.GetCommandManager()->PushCommand(now);

    // The first command changes only what is visible now. This one records the same in the view
    // and in the state at rest, so that returning to either doesn't bring the former visibility
    // back.
    const auto later = LitMake<CLitCmdChangeActorView>(core.GetViewportManager());
    CLitView* const view = core.GetCurrentView();
    // A view that hasn't applied the visibility of objects has no say in it, and so isn't changed.
    if (view && view->m_applied.m_bObject && view->m_applied.m_bVisibility)
        later->SetShown(*actor, *view, on);
    later->SetShownAtRest(*actor, on);
    if (!later->IsEmpty()) core.GetCommandManager()->PushCommand(later);
}

} // namespace

CLitPageViewports::CLitPageViewports() : CLitPagePropertiesBase(VIEWPORTS_DIALOG) {
    SetPageIconId(VIEWPORTS_ICON);
    platform::FilePrompt images;
    CLitIO::GetImageFilter(images.filter);
    // The outline angle is held in radians and shown in degrees: 180 / pi turns 0.5236 into 30.
    // The check for one colour is the inverse of OutlineColorPerActor, so ticking it stores false
    // and opens the colour for editing. The texture's key is repeated in OnChange and in
    // WriteGround, and has to be the same in each place.
    AddRows({
        Row::Heading(ID_GENERAL_HEADING),
        Row::Check(ID_BOM_TABLE, "Widget.BOM.Visible"),
        Row::Check(ID_BACK_CULLING, "BackCulling").Beside(),
        Row::Check(ID_GROUND, "Viewport.Render.GroundGrid"),
        Row::Path(ID_TEXTURE, "Viewport.Rennder.GroundTexture", ID_BROWSE_TEXTURE, images)
            .Beside()
            .EnabledBy(ID_GROUND)
            .OnChange([this] { TakeFileAnew(QStringLiteral("Viewport.Rennder.GroundTexture")); }),
        Row::Slider(ID_GHOST_OPACITY, "GhostAlpha", 0, 128),
        Row::Heading(ID_OUTLINE_HEADING),
        Row::Slider(ID_OUTLINE_ANGLE, "OutlineAngle", 0, 180)
            .Scaled(180 / std::numbers::pi)
            .ExactUntilMoved(),
        Row::Check(ID_ONE_OUTLINE_COLOR, "OutlineColorPerActor").Inverted(),
        Row::Colour(ID_OUTLINE_COLOR, "OutlineColor").Beside().EnabledBy(ID_ONE_OUTLINE_COLOR),
        Row::Heading(ID_VERTICAL_HEADING),
        Row::Radios(ID_VERTICAL, "Vertical", GetEnumItems(u"Vertical")),
        Row::Heading(ID_VIEWS_HEADING),
    });
    // The later views borrow the labels of the first one's controls. Their rows carry no property
    // name, which is why LoadFromProperties and SaveToProperties handle them by hand.
    const ViewControls& first = VIEW_CONTROLS[0];
    const QString degrees = QStringLiteral("Deg");
    for (const ViewControls& view : VIEW_CONTROLS)
        AddRows({
            Row::Text(view.m_nName),
            Row::Real(view.m_nTheta).Unit(degrees).Beside().Labelled(GetText(first.m_nTheta)),
            Row::Real(view.m_nPhi).Unit(degrees).Beside().Labelled(GetText(first.m_nPhi)),
            Row::Check(view.m_nOrtho).Beside().Labelled(GetText(first.m_nOrtho)),
        });
}

void CLitPageViewports::LoadFromProperties(const CLitVornicPropertiesBase& set) {
    // The user's views count from 1 and the array from 0, so VIEW_CONTROLS[0] shows view 1 and
    // VIEW_CONTROLS[3] shows view 4.
    for (int number = 1; const ViewControls& controls : VIEW_CONTROLS) {
        const LitCameraView view = set.ParseCameraView(set.GetViewUser(number++));
        SetValue(controls.m_nName, view.name);
        SetValue(controls.m_nTheta, double(view.theta));
        SetValue(controls.m_nPhi, double(view.phi));
        SetValue(controls.m_nOrtho, view.isOrthographic);
    }
    LoadRows(set);
}

LitCameraView CLitPageViewports::GetShownView(const ViewControls& controls) const {
    // The values must stand in the order name, theta, phi, orthographic; theta and phi are both
    // floats, and swapping them would still compile.
    return {GetValue(controls.m_nName).toString(), GetValue(controls.m_nTheta).toFloat(),
            GetValue(controls.m_nPhi).toFloat(), GetValue(controls.m_nOrtho).toBool()};
}

void CLitPageViewports::SaveToProperties(CLitVornicPropertiesBase& set) {
    SaveRows(set);
    for (int number = 1; const ViewControls& controls : VIEW_CONTROLS) {
        // The stored text is parsed and formatted like the shown one before they are compared. A
        // view that is merely written differently thus keeps its text, and only a real edit
        // replaces it.
        const QString shown = set.FormatCameraView(GetShownView(controls));
        if (shown != set.FormatCameraView(set.ParseCameraView(set.GetViewUser(number))))
            set.SetViewUser(number, shown);
        ++number;
    }
}

void CLitPageViewports::ReadFromDocument(CLitVornicProperties& set) {
    const CLitVornic& core = *GetVornic();
    // These are the fallback. What follows overwrites them where there is something live to ask;
    // without a BOM table or a current viewport the stored values remain.
    CopyEditedProperties(*core.GetViewportSettings(), set);
    for (int number = 1; number <= int(std::size(VIEW_CONTROLS)); ++number)
        set.SetViewUser(number, core.GetViewportSettings()->GetViewUser(number));
    if (const CLitActor* const table = FindBomTable(&core))
        set.SetWidgetBOMVisible(table->GetVisibilityMode() == LIT_MODE_SHOWN);
    set.SetViewportRenderGroundTexture(core.GetSceneManager()->GetGroundTexture());
    if (const CLitViewport* const viewport = core.GetCurrentViewport()) {
        set.SetViewportRenderGroundGrid(viewport->GetRenderer().IsGroundVisible());
        // The renderer keeps the opposite: drawing both sides means no culling.
        set.SetBackCulling(!viewport->GetRenderer().IsTwoSided());
        // Axes of the navigator's own come before its vertical mode, which isn't asked for when
        // they exist.
        if (const CLitNavigator* const navigator = viewport->GetNavigator())
            set.SetVertical(navigator->GetOwnAxes() ? CLitPropVertical::OWN
                                                    : std::uint32_t(navigator->GetVerticalMode()));
    }
}

void CLitPageViewports::WriteToDocument(const CLitVornicProperties& set) {
    CLitVornic& core = *GetVornic();
    WriteGround(set);
    WriteOutlines(set);
    core.GetViewportSettings()->SetGhostAlpha(set.GetGhostAlpha());
    for (int number = 1; number <= int(std::size(VIEW_CONTROLS)); ++number)
        core.GetViewportSettings()->SetViewUser(number, set.GetViewUser(number));

    // IsChanged is asked with the page's names, but the change takes those of the viewport:
    // "BackCulling" goes out as "Viewport.Render.BackCulling". A setting that hasn't changed stays
    // out of it.
    LitViewportChange change;
    if (IsChanged(set, u"BackCulling"))
        change.Set<CLitProp<bool>>(u"Viewport.Render.BackCulling", set.GetBackCulling());
    if (IsChanged(set, u"Vertical"))
        change.Set<CLitPropEnum>(u"Navigator.Camera.Vertical", set.GetVertical());
    change.Push(core);
    // Follows SetGhostAlpha above, since it has to find the new value in place.
    LitUpdateGhostOpacity(*core.GetViewportManager());
    if (IsChanged(set, u"Widget.BOM.Visible"))
        ShowForGood(core, FindBomTable(&core), set.GetWidgetBOMVisible());
    core.RedrawAll();
}

void CLitPageViewports::WriteGround(const CLitVornicProperties& set) {
    CLitVornic& core = *GetVornic();
    LitGroundChange change(core);
    constexpr QStringView texture = u"Viewport.Rennder.GroundTexture";
    QString picture = set.GetViewportRenderGroundTexture();
    if (IsChanged(set, texture) && LitTakesPicture(core, picture)) {
        // The given set is const and holds the path from the page. The clone carries the path as
        // it stands after LitTakesPicture, which may differ. If the picture isn't taken, the
        // ground keeps its texture.
        const LitRef<CLitVornicPropertiesBase> taken = set.Clone();
        taken->SetViewportRenderGroundTexture(picture);
        change.Set(texture, *taken);
    }
    // Done for an unchanged path too, so that new content under the old name is loaded.
    core.GetTextureManager()->RefreshImage(
        LitFindPicture(*core.GetIOManager(), picture, LIT_MISSING_IGNORED));
    constexpr QStringView grid = u"Viewport.Render.GroundGrid";
    const bool isToggled = IsChanged(set, grid);
    if (isToggled) change.Set(grid, set);
    change.Push();
    // The change has been pushed by now, so the texture and the grid come before the visibility of
    // the environment in the order of steps.
    if (isToggled)
        ShowForGood(core, core.GetSceneManager()->GetEnvironmentActor(),
                    set.GetViewportRenderGroundGrid());
}

void CLitPageViewports::WriteOutlines(const CLitVornicProperties& set) {
    CLitSceneManager& scene = *GetVornic()->GetSceneManager();
    CLitViewportManager& viewports = *GetVornic()->GetViewportManager();
    viewports.SetOutlineColorPerActor(set.GetOutlineColorPerActor());
    // Switching between one colour and a colour per part also sets the colour, even if the colour
    // itself is the same as before.
    if (IsChanged(set, u"OutlineColor") || IsChanged(set, u"OutlineColorPerActor")) {
        CLitColor color = set.GetOutlineColor();
        // The page's alpha is replaced by 128 of 255. Scene and viewports get the same colour and
        // have to agree.
        color.m_nAlpha = OUTLINE_ALPHA;
        scene.SetOutlineColor(color);
        viewports.SetOutlineColor(color);
    }
    if (!IsChanged(set, u"OutlineAngle")) return;
    // The difference must be taken before the setters overwrite the former angle. The tolerance is
    // about 0.57 degrees: going from 30 to 30.5 degrees changes 0.0087 radians and only stores the
    // angle, while going to 31 changes 0.0175 and rebuilds the outlines.
    const float change = std::abs(set.GetOutlineAngle() - viewports.GetOutlineAngle());
    scene.SetOutlineAngle(set.GetOutlineAngle());
    viewports.SetOutlineAngle(set.GetOutlineAngle());
    if (change > OUTLINE_ANGLE_TOLERANCE) RebuildOutlines(*GetVornic());
}
