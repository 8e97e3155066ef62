/*
 * Brings the look of a mesh part from its properties to its drawables: material, outlines,
 * reflections and render style, while the hatch values are only stored. The setters ignore null,
 * and those whose work is costly also a value that is there already. Changes of the material pass
 * through ChangeKeptMaterial first, since an illustration may have put the actor's own one aside.
 * Instances share their geometry, so a new outline angle is handed on to all of them. Pipes are
 * measured here as well, by the rings of their mesh.
 */
#include "engine/scene/drawn/LitActorMesh.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitPipeRings.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/outline/LitPolylines.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglColorMask.h"
#include "sgl/state/sglMaterial.h"

#include <algorithm>

namespace {

constexpr std::int32_t CUSTOM_RENDER_MODE = 11;
constexpr unsigned ENVIRONMENT_TEXTURE = 1;

/// A part with such reflections has no picture on it.
bool TakesPicture(std::int32_t effect) {
    return effect == LIT_ENV_CHROMIC || effect == LIT_ENV_GLASS;
}

LitPipeRings GetRings(const CLitActor& actor) {
    const LitDrawableList& drawables = actor.GetDrawables();
    // Anything but a pipe with a single drawable gets empty rings, for which GetCurveLength
    // answers -1.
    const bool isPipe = actor.GetGeometryType() == LIT_GEOMETRY_PIPE && drawables.size() == 1;
    return LitPipeRings(isPipe ? drawables.front().get() : nullptr);
}

// The one that its geometry came with.
CLitMaterial GetOwnMaterial(const CLitActor& actor) {
    // Not used by name, but it has to live until the material has been read.
    const CLitActor::OwnLook look(actor);
    CLitMaterial material;
    return actor.GetMaterial(material);
}

/// An illustration shows other materials than the actors' own, which are kept aside meanwhile.
/// False when it doesn't show this one at all.
template <class T>
bool ChangeKeptMaterial(const CLitActor& actor, T CLitMaterial::*member, const T& value) {
    // Without a kept material the caller goes on to the drawables. With one, the value is stored
    // there, so that it isn't lost when the illustration ends, and the drawables follow only in
    // the colour illustration.
    CLitMaterial* const kept = actor.CLitDraw::GetMaterial();
    if (!kept) return true;
    kept->*member = value;
    const CLitViewportManager* const viewports = actor.GetVornic()->GetViewportManager();
    return viewports && viewports->GetModeOfParts() == LIT_RENDER_COLOR_ILLUSTRATION;
}

} // namespace

CLitActorMesh::CLitActorMesh(CLitVornic* core) : CLitActor(core) { StorePriority(0); }

// What a copy takes over is decided in CopyFrom alone; the constructor only sets up an actor of
// the same core.
CLitActorMesh::CLitActorMesh(const CLitActorMesh& other) : CLitActorMesh(other.GetVornic()) {
    CLitActorMesh::CopyFrom(other);
}

CLitActorMesh* CLitActorMesh::Clone() const { return new CLitActorMesh(*this); }

// Of every drawable. Loading gives each part the values that its geometry has already.
void CLitActorMesh::ChangeMaterial(float CLitMaterial::*member, float value) {
    if (!ChangeKeptMaterial(*this, member, value)) return;
    CLitMaterial material;
    const auto hasIt = [=](const auto& drawable) {
        const auto* const present = FindMaterial(*drawable);
        return present && CLitMaterial(*present).*member == value;
    };
    // The actor's material alone doesn't tell, since single drawables may differ from it. A
    // drawable without a material counts as one that lacks the value, so the update is made.
    if (GetMaterial(material).*member == value && std::ranges::all_of(GetDrawables(), hasIt))
        return;
    // The call above has filled the material with the present values, so only this member changes.
    material.*member = value;
    UpdateRenderStates(material);
}

void CLitActorMesh::SetEmission(CLitPropNumerical<float>* property) {
    if (property) ChangeMaterial(&CLitMaterial::m_fEmission, property->GetValue());
}

void CLitActorMesh::SetShininess(CLitPropNumerical<float>* property) {
    if (property) ChangeMaterial(&CLitMaterial::m_fShininess, property->GetValue());
}

void CLitActorMesh::SetOutlineWidth(CLitPropNumerical<float>* property) {
    if (!property || property->GetValue() == GetOutlineWidth()) return;
    // Stored first, because the lines below read it back through GetOutlineWidth.
    SetOutlineWidth(property->GetValue());
    // With the usual width, as with the usual colour, silhouettes are the geometry's again.
    const bool usual = GetOutlineWidth() == 1;
    // A width of 3 gives the material a line width of 3.5, while a width of 1 gives back the one
    // that the geometry came with.
    ChangeMaterial(&CLitMaterial::m_fLineWidth,
                   usual ? GetOwnMaterial(*this).m_fLineWidth : GetOutlineWidth() + 0.5f);
}

void CLitActorMesh::SetOutlineColor(CLitPropColor* property) {
    if (!property) return;
    CLitColor color = property->GetValue();
    // The alpha of the property doesn't count. The outline keeps its own, and a colour that
    // differs in nothing else ends at the comparison below.
    color.m_nAlpha = GetOutlineColor().m_nAlpha;
    if (color == GetOutlineColor()) return;
    SetOutlineColor(color);
    // The actor keeps the colour as it was chosen. Only the material gets the geometry's own line
    // colour when the choice equals the viewport's.
    if (color.IsEqualRGB(CLitViewportPropSet::Of(m_pVornic).GetOutlineColor()))
        color = GetOwnMaterial(*this).m_lineColor;
    if (!ChangeKeptMaterial(*this, &CLitMaterial::m_lineColor, color)) return;
    CLitMaterial material;
    GetMaterial(material).m_lineColor = color;
    UpdateRenderStates(material);
}

// Instances have one angle, so one of them tells. Ten thousand bolts that a document gives theirs
// one by one don't go through each other.
bool CLitActorMesh::IsLastToChangeAngle() const {
    const CLitObjGlobalServer* const server = GetObjectServer();
    const auto isOther = [this](CLitAssyGroup& user) {
        return user.AsActor() && user.AsActor() != this;
    };
    // Has to be asked after this actor has stored its new angle, with which the other one's is
    // compared. Without a server or another user the answer is false, and the caller goes through
    // all instances.
    const auto other = server ? server->FindGeometryUser(GetGeometryGeode(), isOther) : nullptr;
    return other && other->AsActor()->GetOutlineAngle() == GetOutlineAngle();
}

void CLitActorMesh::SetOutlineAngle(CLitPropNumerical<float>* property) {
    if (!property || property->GetValue() == GetOutlineAngle()) return;
    SetOutlineAngle(property->GetValue());
    // The command below calls this setter of the others.
    static bool s_bSharing = false;
    // The others only store their angle and return; the call that began the change takes care of
    // the drawables of all.
    if (s_bSharing) return;
    s_bSharing = true;

    // Read before the loop below detaches the drawables. Every instance gets this actor's state
    // back at the end.
    const bool attached = IsOutlineAttached();
    const std::int32_t mode = GetOutlineMode();
    const std::vector<LitRef<CLitActor>> instances =
        IsLastToChangeAngle() ? std::vector{LitRef<CLitActor>(this)} : GetGeometryInstances();
    // All instances are detached and lose their representation before the angle is handed round,
    // and are attached again only after it. Otherwise some would be attached while others still
    // have the old angle.
    for (const auto& instance : instances) {
        instance->AttachDrawables(false, mode);
        instance->ClearRepresentation();
    }
    if (instances.size() > 1 && m_pVornic && m_pVornic->GetPropertyManager()) {
        // Documents bring the keys of each instance.
        const CLitCommandManager* const history = m_pVornic->GetCommandManager();
        // While a command is executed or undone, the guard gets no keyframer. Otherwise it gets
        // the real one, so that handing the angle round leaves no keys of its own.
        const bool edited = history && (history->IsExecuting() || history->IsUndoing());
        const LitUntrackedChange untracked(edited ? nullptr : m_pVornic->GetKeyframer(), false);
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
        // A copy is marked as changed, so the caller's property stays as it is.
        const auto angle = LitClone(*property);
        angle->SetChanged(true);
        for (const auto& instance : instances)
            if (instance != this) command->GetMap().SetProperty(instance.get(), angle);
        command->Apply();
    }
    for (const auto& instance : instances)
        instance->AttachDrawables(attached, mode);
    s_bSharing = false;
}

void CLitActorMesh::SetHatchPlane(CLitPropNumerical<std::uint32_t>* property) {
    if (property) m_nHatchPlane = property->GetValue();
}

void CLitActorMesh::SetHatchColor(CLitPropColor* property) {
    if (property) m_clrHatch = property->GetValue();
}

void CLitActorMesh::SetHatchThickness(CLitPropUChar* property) {
    if (property) m_byHatchThickness = property->GetValue();
}

void CLitActorMesh::SetHatchAngle(CLitPropNumerical<std::uint32_t>* property) {
    if (property) m_nHatchAngle = property->GetValue();
}

void CLitActorMesh::SetLayerOpacity(CLitPropUChar* property) {
    // A value that comes while updates are disabled is dropped, not kept for later.
    if (property && IsUpdateEnabled()) m_byLayerOpacity = property->GetValue();
}

void CLitActorMesh::SetEnvEffect(CLitPropEnum* property) {
    if (!property || !m_pVornic || std::int32_t(property->GetValue()) == m_eEnvEffect) return;
    // Asked before the effect changes: the picture is brought back only on the way from such a
    // reflection to an effect that leaves room for it.
    const bool tookPicture = TakesPicture(m_eEnvEffect);
    m_eEnvEffect = std::int32_t(property->GetValue());
    CLitTextureManager* const textures = m_pVornic->GetTextureManager();
    if (const auto texture = textures ? textures->GetEffectTexture(m_eEnvEffect) : nullptr)
        SetTexture(texture.get());
    else
        RemoveTexture(ENVIRONMENT_TEXTURE);
    // Comes after the texture of the new effect is set, because it compares that texture's picture
    // with the usual one.
    KeepEffectPicture();

    if (!TakesPicture(m_eEnvEffect)) {
        if (tookPicture) BringPictureBack();
    } else {
        SetTextureActivation(LitMake<CLitProp<bool>>(u"Texture.Activation").get());
    }
    // Glass is transparent whatever the opacity.
    const auto alpha = LitMake<CLitPropUChar>(u"Actor.Alpha");
    // The opacity doesn't change. Setting the same value again lets SetAlpha take the new effect
    // into account, so m_eEnvEffect must be set by now.
    alpha->SetValue(GetAlpha());
    SetAlpha(alpha.get());
}

// The picture is kept at rest, while the effect may be animated: only whoever chooses another
// effect gets another picture.
void CLitActorMesh::KeepEffectPicture() {
    static const std::int32_t s_nPicture =
        CLitPropIDServer::Instance().GetID(u"Actor.Env.Map.Path");
    const CLitTexture* const texture = GetTexture(ENVIRONMENT_TEXTURE);
    if (m_eEnvEffect == LIT_ENV_NONE || !texture) return;
    const bool isKept = HasNeutralProperty(s_nPicture);
    // Outside editing, as when an animation changes the effect, the kept picture takes the place
    // of the one that came with the effect's texture.
    if (!LitIsEditing(*m_pVornic)) {
        if (isKept) ResetToNeutral(s_nPicture);
        return;
    }
    // Another part may have brought a picture of its own.
    const CLitTextureManager& textures = *m_pVornic->GetTextureManager();
    // A picture that is kept already is renewed even when the new one is the usual one. Otherwise
    // the old picture would come back with the next change of effect outside editing.
    if (isKept || texture->GetImagePath() != textures.GetUsualPicture(*texture))
        AddNeutralProperty(s_nPicture);
}

// Where only the effect is animated, a part without it looks as it does at rest.
void CLitActorMesh::BringPictureBack() {
    static const std::int32_t s_nPath = CLitPropIDServer::Instance().GetID(u"Texture.Map.Path");
    const CLitKeyframer* const keyframer = m_pVornic->GetKeyframer();
    const CLitTrack* const track = GetTrack(s_nPath);
    // A path with keys of its own gets its picture from them, and outside a change of time the
    // picture is left to whoever changes it.
    if (keyframer && keyframer->IsChangingTime() && (!track || track->IsEmpty()) &&
        HasNeutralProperty(s_nPath))
        ResetToNeutral(s_nPath);
}

void CLitActorMesh::SetRenderingFromProperty(CLitPropEnum* property) {
    if (property && m_pVornic && std::int32_t(property->GetValue()) != m_eRendering)
        ApplyRendering(std::int32_t(property->GetValue()));
}

void CLitActorMesh::ApplyRendering(std::int32_t style) {
    if (!m_pVornic) return;
    // Stored before the mode is checked, so a style chosen while the viewport shows another mode
    // isn't lost.
    m_eRendering = style;
    const CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
    if (!viewports || viewports->GetModeOfParts() != CUSTOM_RENDER_MODE) return;
    // A number outside the known styles stays stored but changes nothing on the drawables.
    if (style < LIT_RENDERING_SMOOTH || style > LIT_RENDERING_SILHOUETTE) return;
    if (style == LIT_RENDERING_SMOOTH)
        AttachDrawables(false, GetOutlineMode());
    else if (const CLitViewport* const viewport = viewports->GetCurrentViewport())
        viewport->GetRenderer().InvalidateCustomMode();
    // Relies on the order of the styles: those before LIT_RENDERING_FLAT_TECHNICAL are lit, that
    // one and all after it are not.
    SetLightingEnabled(style < LIT_RENDERING_FLAT_TECHNICAL);
    SetColorWritesEnabled(style != LIT_RENDERING_SILHOUETTE);
}

void CLitActorMesh::SetLightingEnabled(bool on) { OwnLook::SetLightingEnabled(*this, on); }

void CLitActorMesh::SetColorWritesEnabled(bool on) {
    // One mask serves all actors. It shuts off the four colour channels but not depth, so a
    // silhouette can still hide what lies behind it.
    static const sglRef<sglStatelet> s_mask = sglMake<sglColorMask>(false, false, false, false);
    for (const auto& drawable : GetDrawables())
        if (on)
            RemoveStatelets(*drawable, sglStateletType::ColorMask);
        else
            ReplaceStatelet(*drawable, s_mask);
}

bool CLitActorMesh::IsHatchByActorInUse() const {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene) return false;
    const LitActorList& special = scene->GetActors(LitActorCategory::LIT_SPECIAL);
    return std::any_of(special.begin(), special.end(), [](CLitActor* actor) {
        if (!actor->IsCuttingPlane()) return false;
        // The id is looked up once, through a property made only for that.
        static const std::int32_t s_nId =
            LitMake<CLitProp<bool>>(u"CuttingPlane.HatchByActor")->GetID();
        const LitRef<CLitProperty> property = actor->GetPropertyById(s_nId);
        // A plane without the property gives null here and counts as one that has it switched off.
        const auto* const hatch = dynamic_cast<const CLitProp<bool>*>(property.get());
        return hatch && hatch->GetValue();
    });
}

float CLitActorMesh::GetCurveLength() const {
    const LitPipeRings rings = GetRings(*this);
    if (!rings) return -1.0f;
    const std::vector<LitCircle> circles = rings.FitCircles();
    const CLitFrame& frame = GetWorldFrame();
    // Adds up the steps from each ring's centre to the next: (0, 0, 0), (0, 0, 3) and (0, 4, 3)
    // give 3 + 4 = 7. The steps are taken to the world first, so the scale of the part counts.
    // Fewer than two circles give 0.
    float length = 0;
    for (std::size_t i = 1; i < circles.size(); ++i)
        length += frame.VectorToGlobal(circles[i].m_center - circles[i - 1].m_center).length();
    return length;
}

bool CLitActorMesh::GetCurveMidPoint(sglVec3f& point) const {
    const std::vector<sglVec3f> seam = GetRings(*this).GetSeam();
    const CLitFrame& frame = GetWorldFrame();
    // The middle is sought in the world, because uneven scaling shifts it. A seam (0, 0, 0), (4,
    // 0, 0), (4, 2, 0) has its middle at x = 3. With x doubled the world lengths are 8 and 2, half
    // of them is 5, and that is x = 2.5 in the part.
    LitSegments segments;
    for (std::size_t i = 1; i < seam.size(); ++i)
        segments.push_back({frame.PointToGlobal(seam[i - 1]), frame.PointToGlobal(seam[i])});
    const std::optional<sglVec3f> middle = FindMiddle(segments);
    // Without a middle, as for a part that is no pipe, the caller's point stays as it was.
    if (middle) point = frame.PointToLocal(*middle);
    return middle.has_value();
}
