/*
 * Keeps the two textures of an actor, the picture on its surface and the reflections, in step with
 * its drawables and carries out changes to their settings. SetTextureMapPath resolves a path,
 * fetches the picture and sees to a projection; SetTexture and ApplyTexture then lay it on, either
 * as one texture or, in the imported mode, as the layers that the geometry names. Settings such as
 * scale go through ChangeTexture. Several setters call ChangeProperty, which leads back into other
 * setters. The state they share sits in m_textures, made when first needed.
 */
#include "engine/scene/actor/LitActorTextures.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrameTex.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/services/LitAppInfo.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "sgl/draw/sglCapabilities.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglAlphaTest.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/texture/sglTexEnv.h"
#include "sgl/texture/sglTexGen.h"
#include "sgl/texture/sglTextureMatrix.h"

#include <QFileInfo>
#include <QScopeGuard>

#include <utility>

namespace {

/// Places among an actor's textures.
enum TextureId : unsigned { SURFACE, ENVIRONMENT };

constexpr int TEXT_IMPORTED_TEXTURE_LOST = 10719;

std::int32_t GetFrameId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Texture.Frame.Gen");
    return s_nId;
}

std::int32_t GetMapPathId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Texture.Map.Path");
    return s_nId;
}

std::int32_t GetEnvMapPathId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.Env.Map.Path");
    return s_nId;
}

LitRef<CLitProperty> MakePath(std::int32_t id, const QString& path) {
    const auto property = LitMake<CLitPropPath>(id);
    property->SetValue(path);
    return property;
}

LitRef<CLitProperty> MakeFrame(const CLitFrameTex& frame) {
    const auto property = LitMake<CLitProp<CLitFrameTex>>(GetFrameId());
    property->SetValue(frame);
    return property;
}

sglRef<sglTexEnv> MakeEnvironment(GLenum mode) {
    const auto environment = sglMake<sglTexEnv>();
    environment->setMode(mode);
    return environment;
}

// The whole slider leads from 26 times as many pictures to none; its middle shows one.
float GetScale(float position) {
    // Too little to be seen, but enough to keep the ratio of height and width.
    constexpr float NONE = 1e-9f;
    // Position 0 gives 26, 46 gives 3, 50 gives 1 and 75 gives 0.5; both branches meet at 50.
    // Exactly 0 comes out at 100 alone and is replaced, because a U scale of 0 would lose the
    // ratio.
    const float scale = position <= 50 ? (50 - position) * 0.5f + 1 : 1 - (position - 50) / 50;
    return scale == 0 ? NONE : scale;
}

// Its middle keeps the proportions of the picture.
float GetRatio(float position) { return position <= 50 ? position / 50 : (position - 50) / 5 + 1; }

float GetRatio(const CLitTexture& texture) {
    return texture.GetScaleU() > 0 ? texture.GetScaleV() / texture.GetScaleU() : 1;
}

/// A texture like the layer of the material, for the unit of that number.
LitRef<CLitTexture> MakeImported(CLitTextureManager& textures, const QString& path,
                                 const sglMaterial::TextureLayer& layer, int unit,
                                 const CLitTexture& over) {
    LitRef<CLitTexture> texture = textures.GetTexture(path, layer.transparent);
    if (!texture) return nullptr;
    constexpr int generated = 1;
    texture->SetUnit(unit);
    texture->SetWrapMode(layer.wrap);
    // A generated layer takes its coordinates from a sphere map, so it reflects; the others keep
    // the coordinates of the geometry and get the layer's own mode.
    if (layer.mapping == generated) {
        const auto generation = sglMake<sglTexGen>();
        generation->setMode(GL_S, GL_SPHERE_MAP);
        generation->setMode(GL_T, GL_SPHERE_MAP);
        texture->SetTexGen(generation);
    } else {
        texture->SetTexEnv(MakeEnvironment(GLenum(layer.mode)));
    }
    texture->SetOnSolid(!layer.alphaTest);
    // With GL_GREATER and 0 a fully transparent texel is dropped and leaves no trace in the depth
    // buffer.
    if (layer.alphaTest) texture->SetAlphaTest(sglMake<sglAlphaTest>(GL_GREATER, 0.0f));
    const sglTextureMatrix* const moved = over.GetTextureMatrix();
    // The move and scale set on the actor are joined with the layer's own matrix, so these
    // settings work for imported layers too.
    const sglMatrixf matrix = moved ? moved->getMatrix() * layer.matrix : layer.matrix;
    const auto statelet = sglMake<sglTextureMatrix>();
    statelet->setMatrix(&matrix);
    texture->SetTextureMatrix(statelet);
    return texture;
}

/// The geometry has textures, and none of them is the picture.
bool HasOtherPictures(const std::vector<sglRef<sglDrawable>>& drawables, const QString& path) {
    // Folders and upper or lower case don't count: maps/Wood.PNG and wood.png are the same
    // picture. One match settles it; geometry without layers gives false as well.
    const QString name = CLitIO::GetFileName(path);
    bool hasSome = false;
    for (const auto& drawable : drawables) {
        const sglMaterial* const material = FindMaterial(*drawable);
        for (int i = 0, count = material ? material->getTextureCount() : 0; i < count; ++i) {
            const QString other = QString::fromStdString(material->textureLayers[i].name);
            if (CLitIO::GetFileName(other).compare(name, Qt::CaseInsensitive) == 0) return false;
            hasSome = true;
        }
    }
    return hasSome;
}

/// With one texture unit an actor shows only one of its textures: the reflections where they cover
/// the surface, else the texture on it.
void ShareTextureUnit(const CLitActor& actor, const std::vector<sglRef<sglDrawable>>& drawables) {
    if (sgl::s_num_texture_units > 1) return;
    // Called after other textures have been laid on or taken off, for the one laid on last keeps
    // the only unit.
    const CLitTexture* const surface = actor.IsSurfaceCovered() ? nullptr : actor.GetShownTexture();
    // The layers of the geometry are on it already.
    if (surface && actor.GetTextureFrame().GetProjectionMode() == LIT_PROJECTION_IMPORTED) return;
    if (const CLitTexture* const shown = surface ? surface : actor.GetTexture(ENVIRONMENT))
        shown->ApplyToList(drawables);
}

} // namespace

CLitActor::Textures& CLitActor::NeedTextures() {
    if (!m_textures) m_textures = std::make_unique<Textures>();
    return *m_textures;
}

CLitTexture* CLitActor::GetTexture(unsigned id) const {
    return m_textures && id < m_textures->m_textures.size() ? m_textures->m_textures[id].get()
                                                            : nullptr;
}

// A texture may be there without a picture, as after SetTextureMapPath with an empty path; it then
// keeps the settings for the next picture.
CLitTexture* CLitActor::GetShownTexture() const {
    CLitTexture* const texture = GetTexture(SURFACE);
    return texture && texture->GetImage() ? texture : nullptr;
}

bool CLitActor::IsSurfaceCovered() const {
    switch (GetEnvEffect()) {
    case LIT_ENV_CHROMIC:
    case LIT_ENV_GLASS:
    case LIT_ENV_GOLD:
    case LIT_ENV_ALUMINUM:
    case LIT_ENV_SATIN:
        return true;
    default:
        return false;
    }
}

bool CLitActor::IsTextureTransparent() const {
    const CLitTexture* const texture = GetShownTexture();
    // In decal mode the alpha of the picture mixes it with the surface colour and leaves the alpha
    // of the surface alone, so nothing shows through.
    return texture && texture->IsTransparent() && texture->GetImage()->GetFormat() == GL_RGBA &&
           texture->GetTexEnv() && texture->GetTexEnv()->getMode() != GL_DECAL;
}

void CLitActor::SetTexture(CLitTexture* texture) {
    // The unit of the texture chooses its place. No texture becomes a number past the last place,
    // and a negative unit a huge unsigned one, so one comparison turns both away.
    const unsigned id = texture ? unsigned(texture->GetUnit()) : ENVIRONMENT + 1;
    if (id > ENVIRONMENT || GetTexture(id) == texture) return;
    NeedTextures().m_textures[id] = texture;
    if (id == SURFACE) texture->SetOnSolid(!ForcesTransparency());
    // Without a picture the texture is merely stored; ChangeTexture relies on that to hold
    // settings for a picture to come.
    if (texture->GetImage()) ApplyTexture(texture);
}

void CLitActor::ApplyTexture(CLitTexture* texture) {
    // Callers may pass GetShownTexture() unchecked: null ends the call, as does a texture without
    // environment or picture.
    if (!texture || !texture->GetTexEnv() || !texture->GetImage()) return;
    const bool onSurface = texture->GetUnit() == SURFACE;
    if (onSurface && GetTextureFrame().GetProjectionMode() == LIT_PROJECTION_IMPORTED) {
        if (IsMesh()) LoadImportedTextures(texture);
    } else {
        // The layers share units with the picture and the reflections, so they come off before the
        // picture goes on. A new environment texture leaves them in place.
        if (onSurface) RemoveImportedTextures();
        texture->ApplyToList(m_drawables);
        ShareTextureUnit(*this, m_drawables);
    }

    // Pictures may have transparent places.
    CLitMaterial material;
    UpdateRenderStates(GetMaterial(material));
}

void CLitActor::RemoveTexture(unsigned id) {
    CLitTexture* const texture = GetTexture(id);
    if (!texture) return;
    for (const auto& drawable : m_drawables)
        texture->RemoveFrom(drawable.get());
    // Has to follow the loop: the reference dropped may be the last one, which leaves the local
    // pointer dangling.
    m_textures->m_textures[id].reset();
    CLitMaterial material;
    UpdateRenderStates(GetMaterial(material));
    ShareTextureUnit(*this, m_drawables);
    // A second layer has its place again.
    if (!m_textures->m_imported.empty()) ApplyTexture(GetShownTexture());
}

void CLitActor::RemoveImportedTextures() {
    if (!m_textures || m_textures->m_imported.empty()) return;
    for (const auto& imported : std::exchange(m_textures->m_imported, {}))
        for (const auto& drawable : m_drawables)
            imported->RemoveFrom(drawable.get());
    // A second layer lay in its place.
    if (const CLitTexture* const environment = GetTexture(ENVIRONMENT))
        environment->ApplyToList(m_drawables);
}

void CLitActor::ClearTextures() {
    // RemoveTexture doesn't empty the list of imported layers, so they are taken off separately.
    RemoveImportedTextures();
    RemoveTexture(SURFACE);
    RemoveTexture(ENVIRONMENT);
}

void CLitActor::RefreshTextures() {
    if (CLitTexture* const environment = GetTexture(ENVIRONMENT)) ApplyTexture(environment);
    if (CLitTexture* const texture = GetShownTexture(); texture && !HasTexturedGeometry())
        ApplyTexture(texture);
    // Even an unchanged frame is placed again, since its origin follows from the bound and new
    // geometry needs its coordinates generated. The copy keeps the argument apart from the stored
    // frame that gets overwritten.
    if (m_textures) PlaceTextureFrame(CLitFrameTex(m_textures->m_frame));
}

// Replaces the actor's picture by the layers that its geometry names. The texture passed in isn't
// shown itself: it lends its folder for the search and its matrix. Equal layers of several
// drawables share one texture.
void CLitActor::LoadImportedTextures(CLitTexture* texture) {
    CLitTextureManager* const textures = m_pVornic ? m_pVornic->GetTextureManager() : nullptr;
    if (!texture || !textures) return;
    RemoveImportedTextures();
    for (const auto& drawable : m_drawables)
        texture->RemoveFrom(drawable.get());
    std::vector<LitRef<CLitTexture>>& imported = NeedTextures().m_imported;

    struct Known {
        const sglMaterial::TextureLayer* m_pLayer;
        int m_nUnit;
        LitRef<CLitTexture> m_texture;
        // Compares everything that MakeImported reads from a layer. A field used there and left
        // out here would give two different layers one texture.
        bool IsFor(const sglMaterial::TextureLayer& layer, int unit) const {
            return m_nUnit == unit && m_pLayer->name == layer.name &&
                   m_pLayer->mapping == layer.mapping && m_pLayer->mode == layer.mode &&
                   m_pLayer->wrap == layer.wrap && m_pLayer->matrix == layer.matrix &&
                   m_pLayer->alphaTest == layer.alphaTest &&
                   m_pLayer->transparent == layer.transparent;
        }
    };
    std::vector<Known> known;
    std::vector<sglRef<sglMaterial>> materials; // they hold the layers
    const QString folder = CLitIO::GetFolder(texture->GetImagePath());
    const CLitIOManager* const files = m_pVornic->GetIOManager();
    // Where the file search finds nothing, the layer's picture is expected beside the actor's own:
    // maps/oak.png with the actor's picture /work/a.png becomes /work/oak.png.
    const auto find = [&](const std::string& name) {
        const QString file = QString::fromStdString(name);
        const QString found = files ? files->FindResourceFile(file) : QString();
        return found.isEmpty() ? folder + u'/' + CLitIO::GetFileName(file) : found;
    };
    for (const auto& drawable : m_drawables) {
        const sglRef<sglMaterial> material(FindMaterial(*drawable));
        const int layers = material ? material->getTextureCount() : 0;
        if (layers) materials.push_back(material);
        for (int unit = 0; unit < layers; ++unit) {
            const sglMaterial::TextureLayer& layer = material->textureLayers[unit];
            auto place = std::find_if(known.begin(), known.end(),
                                      [&](const Known& k) { return k.IsFor(layer, unit); });
            if (place == known.end()) {
                // A layer whose picture can't be had is noted too, with a null texture, so later
                // drawables don't try it again.
                known.push_back({&layer, unit,
                                 MakeImported(*textures, find(layer.name), layer, unit, *texture)});
                place = std::prev(known.end());
                if (place->m_texture) imported.push_back(place->m_texture);
            }
            // Reflections take the place of a second layer.
            if (place->m_texture && !(unit == ENVIRONMENT && GetTexture(ENVIRONMENT)))
                place->m_texture->ApplyTo(drawable.get());
        }
    }
}

// Then the usual values hold already.
bool CLitActor::HasNoTextures() const { return !GetTexture(SURFACE) && !HasTexturedGeometry(); }

void CLitActor::KeepNeutral(std::int32_t id) {
    if (!GetTrack(id) && !HasNeutralProperty(id)) AddNeutralProperty(id);
}

// The texture on the actor, made when there is none yet, as the change leaves it.
template <class Change>
void CLitActor::ChangeTexture(Change change) {
    if (CLitTexture* const texture = GetTexture(SURFACE)) {
        change(*texture);
        if (texture->GetImage()) ApplyTexture(texture);
        return;
    }
    CLitTextureManager* const textures = m_pVornic ? m_pVornic->GetTextureManager() : nullptr;
    // Made without a picture, so that settings chosen before the first picture aren't lost. The
    // change runs before SetTexture stores it.
    const auto texture = LitMake<CLitTexture>(textures);
    // As for an actor without a texture.
    texture->SetTexEnv(MakeEnvironment(GL_MODULATE));
    change(*texture);
    SetTexture(texture.get());
}

// Switches by changing the map path property, so SetTextureMapPath does the work either way. Off
// means an empty path, on the last known one or else TexCheck.bmp.
void CLitActor::SetTextureActivation(CLitProp<bool>* property) {
    if (!property || !m_pVornic || property->GetValue() == bool(GetShownTexture())) return;
    static const std::int32_t s_hidden = CLitPropIDServer::Instance().GetID(u"Texture.Map.Hidden");
    if (!property->GetValue()) {
        // The path is read before it is emptied, and while editing it is put aside under the
        // hidden property.
        const LitRef<CLitProperty> shown = GetPropertyById(GetMapPathId());
        if (const auto* const path = dynamic_cast<const CLitPropPath*>(shown.get());
            path && LitIsEditing(*m_pVornic))
            ChangeProperty(MakePath(s_hidden, path->GetValue()), false);
        return ChangeProperty(MakePath(GetMapPathId(), {}), false);
    }

    KeepNeutral(GetMapPathId());
    QString path = NeedTextures().m_defaultMapPath;
    if (path.isEmpty()) path = CLitTextureManager::GetMapPath(QStringLiteral("TexCheck.bmp"));
    ChangeProperty(MakePath(GetMapPathId(), path), false);
    // Once the picture is shown, the hidden path has done its duty; its setter ignores the empty
    // value, so m_defaultMapPath stays.
    if (HasNeutralProperty(s_hidden)) ChangeProperty(MakePath(s_hidden, {}), false);
}

// Needs m_pVornic, which callers have to check first. Without a file manager the path goes through
// as given.
QString CLitActor::ResolveTexturePath(const QString& path) const {
    const CLitIOManager* const files = m_pVornic->GetIOManager();
    return files ? LitFindPicture(*files, path, LIT_MISSING_IGNORED) : path;
}

// Shows another picture on the surface. An empty path takes the picture off and keeps the texture
// with its settings; a path that can't be loaded leaves the present picture, unless the file is
// awaited. Otherwise the projection and the geometry are prepared first and the picture follows,
// because ApplyTexture decides by the projection mode what to lay on.
void CLitActor::SetTextureMapPath(CLitPropPath* property) {
    if (!property || !m_pVornic) return;
    const QString given = property->GetValue();
    const CLitIOManager* const files = m_pVornic->GetIOManager();
    const bool isAwaited = files && LitAwaitPicture(*files, given, *this, GetMapPathId());
    const QString path = ResolveTexturePath(given);
    // One that was missing until now lies as it was laid on when it was named.
    const bool isLate = !given.isEmpty() && m_textures && m_textures->m_givenMapPath == given &&
                        m_textures->m_foundMapPath.isEmpty();
    // Runs on every way out below, after the picture has been set, cleared or refused, so the
    // found path is that of the picture really shown. isLate has to be worked out before, as it
    // reads the names of the previous call.
    const auto remember = qScopeGuard([&] {
        const CLitTexture* const shown = GetShownTexture();
        const QString found = shown ? shown->GetImagePath() : QString();
        // In the place of a picture a missing one isn't taken, unless it is still to come.
        if ((!found.isEmpty() && found != path && !isAwaited) || (given.isEmpty() && !m_textures))
            return;
        NeedTextures().m_givenMapPath = given;
        m_textures->m_foundMapPath = found;
    });
    CLitTexture* texture = GetTexture(SURFACE);
    if (path.isEmpty()) {
        if (!texture || !texture->GetImage()) return;
        RemoveImportedTextures();
        for (const auto& drawable : m_drawables)
            texture->RemoveFrom(drawable.get());
        texture->ClearImage();
        ShareTextureUnit(*this, m_drawables);
        CLitMaterial material;
        return UpdateRenderStates(GetMaterial(material));
    }

    CLitTextureManager* const textures = m_pVornic->GetTextureManager();
    if (!textures) return;
    const bool exists = QFileInfo(path).isFile();
    const bool isOther = texture && texture->GetImagePath() != path;
    // With no texture yet, nothing is fetched: GetTexture does that further down. The same path is
    // asked for again only while editing.
    const LitRef<CLitImage> image = isOther || (texture && LitIsEditing(*m_pVornic))
                                        ? textures->GetImage(path, texture->IsTransparent())
                                        : nullptr;
    if (!image && !isAwaited && isOther && texture->GetImage()) return;
    // Only a file that exists is remembered for switching on again.
    if (exists) NeedTextures().m_defaultMapPath = path;
    KeepNeutral(GetFrameId());
    if (m_geode) {
        // Geometry that another file holds goes on to name what the actor was given first.
        const bool isBehind = !GetSourceFile().isEmpty() && HasOtherPictures(m_drawables, path);
        // The names in the geometry follow when the picture replaces another one, or when geometry
        // from another file still names something else. KeepLayers comes first, as SetTextureName
        // overwrites the names that it has to keep.
        if (exists && (isOther ? !texture->GetImagePath().isEmpty() : isBehind)) {
            OwnLook::KeepLayers(*this, GetMapPathId());
            CLitOptimizer::SetTextureName(GetGeometryGeode(), path);
        }
        // A projection once chosen stays when pictures change; one is made only where there is
        // none.
        if (GetTextureFrame().GetProjectionMode() == LIT_PROJECTION_NONE && !IsSpecialActor() &&
            !isLate)
            ProjectTexture();
    }

    if (!texture) {
        const LitRef<CLitTexture> made = textures->GetTexture(path);
        SetTexture(made.get());
    } else if (texture->SetImage(image)) {
        // ApplyTexture does nothing for a texture without an environment.
        if (!texture->GetTexEnv()) texture->SetTexEnv(MakeEnvironment(GL_MODULATE));
        ApplyTexture(texture);
    }
}

// A first texture faces the viewer.
void CLitActor::ProjectTexture() {
    // Geometry that brings its own layers starts in the imported mode and keeps its coordinates;
    // other geometry is projected.
    const bool imported = HasTexturedGeometry();
    const CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
    CLitFrame camera;
    if (viewports && viewports->GetCameraFrame(camera)) {
        CLitFrame local;
        // The camera stands in world coordinates, the frame in the actor's, hence the inverse of
        // the actor's world matrix.
        local.SetMatrix(GetWorldFrame().GetInverseMatrix() * camera.GetMatrix());
        return ChangeProperty(
            MakeFrame({local, imported ? LIT_PROJECTION_IMPORTED : LIT_PROJECTION_PLANAR}), false);
    }
    CLitFrame center;
    // Without a camera there is no viewer to face, so a sphere round the middle of the bound is
    // used.
    center.SetOrigin(GetBound().GetCenter());
    ChangeProperty(
        MakeFrame({center, imported ? LIT_PROJECTION_IMPORTED : LIT_PROJECTION_SPHERICAL}), false);
}

void CLitActor::SetTextureProjectionMode(CLitPropEnum* property) {
    const std::int32_t mode = property ? std::int32_t(property->GetValue()) : 0;
    if (mode == LIT_PROJECTION_NONE || !m_pVornic || !m_geode) return;
    // An undo leads to a state that has had the layers.
    const CLitCommandManager* const history = m_pVornic->GetCommandManager();
    const bool undoing = history && history->IsUndoing();
    // Leaving the imported layers destroys them in the geometry. An undo skips this, and a redo
    // counts as agreed, so neither asks.
    if (mode != LIT_PROJECTION_IMPORTED && HasTexturedGeometry() && !undoing) {
        const CLitAppInfo& program = CLitAppInfo::Instance();
        const bool isAgreed = history && history->IsRedoing();
        if (!isAgreed &&
            (program.GetKind() == CLitAppInfo::LIT_APP_PLAYER || program.IsAuthoringProduct())) {
            platform::Prompt question;
            question.text = platform::text(TEXT_IMPORTED_TEXTURE_LOST);
            question.buttons = platform::PromptButtons::OkCancel;
            question.icon = platform::PromptIcon::Question;
            question.rememberAs = QStringLiteral("UserTextureWillBeLost");
            if (platform::ask(question) != platform::PromptAnswer::Ok) return;
        }
        // The geode may be shared, and the others must keep their layers when this actor's are
        // reset.
        MakeGeometryUnique();
        CLitOptimizer::ResetTextureLayers(GetGeometryGeode());
        RemoveImportedTextures();
        // Copies may come without texture coordinates.
        if (mode == GetTextureFrame().GetProjectionMode()) PlaceTextureFrame(GetTextureFrame());
        // Not ApplyTexture: the stored mode may still be the imported one, and it would then take
        // the picture off to load layers that are gone.
        if (CLitTexture* const texture = GetShownTexture()) texture->ApplyToList(m_drawables);
    }
    if (mode == GetTextureFrame().GetProjectionMode()) return;
    KeepNeutral(GetFrameId());
    CLitFrameTex frame = GetTextureFrame();
    frame.SetProjectionMode(mode);
    ChangeProperty(MakeFrame(frame), false);
}

void CLitActor::SetTextureBlendingMode(CLitProp<bool>* property) {
    // Blending is what holds without a texture, so no empty one is made for it.
    if (!property || (property->GetValue() && HasNoTextures())) return;
    const GLenum mode = property->GetValue() ? GL_MODULATE : GL_DECAL;
    OwnLook::KeepLayers(*this, property->GetNameID());
    // The layers change before ChangeTexture, whose ApplyTexture builds the imported textures from
    // them. The setters of wrap and transparency keep the same order.
    if (HasTexturedGeometry()) CLitOptimizer::SetTextureEnvMode(GetGeometryGeode(), int(mode));
    ChangeTexture([&](CLitTexture& texture) { texture.SetTexEnv(MakeEnvironment(mode)); });
}

void CLitActor::SetTextureBorderMode(CLitProp<bool>* property) {
    if (!property) return;
    const std::int32_t wrap = property->GetValue() ? 0 : 1;
    const CLitTexture* const present = GetTexture(SURFACE);
    // A missing texture counts as wrap 0, so setting the usual value makes none.
    if (wrap == (present ? present->GetWrapMode() : 0)) return;
    OwnLook::KeepLayers(*this, property->GetNameID());
    if (HasTexturedGeometry()) CLitOptimizer::SetTextureWrap(GetGeometryGeode(), wrap);
    ChangeTexture([&](CLitTexture& texture) { texture.SetWrapMode(wrap); });
}

void CLitActor::SetTextureTransparency(CLitProp<bool>* property) {
    if (!property || !IsUpdateEnabled()) return;
    const bool on = property->GetValue();
    const CLitTexture* const present = GetTexture(SURFACE);
    if (on == (present && present->IsTransparent())) return;
    OwnLook::KeepLayers(*this, property->GetNameID());
    if (HasTexturedGeometry()) CLitOptimizer::SetTextureTransparency(GetGeometryGeode(), on);
    ChangeTexture([&](CLitTexture& texture) { texture.SetTransparent(on); });
}

void CLitActor::SetTextureUVScale(CLitPropNumerical<float>* property) {
    if (!property) return;
    const float scale = GetScale(property->GetValue());
    const CLitTexture* const present = GetTexture(SURFACE);
    if (scale == (present ? present->GetScaleU() : 1)) return;
    ChangeTexture([&](CLitTexture& texture) {
        // Read before U changes: with U 1 and V 2 a new scale of 3 has to give V 6.
        const float ratio = GetRatio(texture);
        texture.SetScaleU(scale);
        texture.SetScaleV(ratio * scale);
    });
}

void CLitActor::SetTextureUVRatio(CLitPropNumerical<float>* property) {
    if (!property) return;
    const float ratio = GetRatio(property->GetValue());
    const CLitTexture* const present = GetTexture(SURFACE);
    if (ratio == (present ? GetRatio(*present) : 1)) return;
    // U stays and V follows: U 3 with the slider at 55 is a ratio of 2 and gives V 6.
    ChangeTexture([&](CLitTexture& texture) { texture.SetScaleV(texture.GetScaleU() * ratio); });
}

void CLitActor::SetTextureFrame2D(CLitProp<CLitFrame>* property) {
    if (!property) return;
    const CLitFrame& frame = property->GetValue();
    const CLitTexture* const present = GetTexture(SURFACE);
    if (frame == (present ? present->GetFrame() : CLitFrame())) return;
    ChangeTexture([&](CLitTexture& texture) { texture.SetFrame(frame); });
}

void CLitActor::SetEnvMapPath(CLitPropPath* property) {
    CLitTexture* const texture = GetTexture(ENVIRONMENT);
    CLitTextureManager* const textures = m_pVornic ? m_pVornic->GetTextureManager() : nullptr;
    // Without an environment texture there is no place for the picture, and none is made.
    if (!property || !texture || !textures || !IsUpdateEnabled()) return;
    QString path = property->GetValue();
    // Whoever takes the picture away gets the usual one back.
    if (path.isEmpty() && LitIsEditing(*m_pVornic) && !m_pVornic->IsChangingView())
        path = textures->GetUsualPicture(*texture);
    const CLitIOManager* const files = m_pVornic->GetIOManager();
    const QString present = texture->GetImagePath();
    const bool isOutdated = texture->GetImage() && texture->GetImage()->IsOutdated();
    // An outdated picture is loaded again even under the same path.
    if (!isOutdated && (path == present || (files && files->FindResourceFile(path) == present)))
        return;

    const LitRef<CLitImage> image = textures->LoadImage(path, false);
    if (!image) return;
    // The document is saved with what is seen, whatever has become of the file by then.
    textures->RefreshImage(image->GetPath());
    // The manager gets a copy, because the next step writes the effect's opacity into the alpha of
    // this image.
    if (!textures->FindImage(image->GetPath())) textures->AddImage(LitClone(*image), false);
    if (const float opacity = CLitTextureManager::GetEffectOpacity(GetEnvEffect()); opacity != 0)
        image->SetAlphaFromLuminance(opacity);
    // The setters of the others end up here again.
    static bool s_bSharing = false;
    // Only the outermost call gathers the sharers; those reached through ChangeProperty find the
    // flag set, change their own texture and return without spreading further.
    const std::vector<CLitActor*> sharers =
        s_bSharing ? std::vector<CLitActor*>() : ListEnvMapSharers(*texture);
    texture->AnnounceChange();
    for (CLitActor* const actor : sharers)
        actor->AnnounceChange();
    // Has to come before SetImage, which replaces the image that the statelet is looked up by.
    textures->RemoveImageStatelet(texture->GetImage());
    texture->SetImage(image);
    if (std::exchange(s_bSharing, true)) return;
    ApplyTexture(texture);
    for (CLitActor* const actor : sharers) {
        // One picture has one value at rest.
        if (!actor->HasNeutralProperty(GetEnvMapPathId()))
            actor->SetNeutralValue(GetNeutralProperty(GetEnvMapPathId()));
        if (actor != this) actor->ChangeProperty(MakePath(GetEnvMapPathId(), path), false);
        actor->KeepNeutral(GetEnvMapPathId());
        if (actor != this && actor->GetTexture(ENVIRONMENT) == texture)
            actor->ApplyTexture(texture);
    }
    s_bSharing = false;
}

// All actors with the same effect mirror the same picture, also those whose geometry comes later.
std::vector<CLitActor*> CLitActor::ListEnvMapSharers(const CLitTexture& texture) const {
    static const std::int32_t s_nEffect = CLitPropIDServer::Instance().GetID(u"Actor.Env.Effect");
    // An animated effect counts by its value at time 0, so an actor that shows another effect for
    // the moment still belongs to its group.
    const auto getFirstEffect = [](const CLitActor& actor) {
        const CLitTrack* const track = actor.GetTrack(s_nEffect);
        const CLitProperty* const key =
            track && track->GetKeyMap() ? track->GetKeyMap()->GetValueAt(0) : nullptr;
        const auto* const effect = dynamic_cast<const CLitPropEnum*>(key);
        return effect ? std::int32_t(effect->GetValue()) : actor.GetEnvEffect();
    };
    std::vector<CLitActor*> actors;
    if (CLitSceneManager* const scene = m_pVornic->GetSceneManager()) scene->GetAllActors(actors);
    std::erase_if(actors, [&](const CLitActor* actor) {
        // Some effects have one texture between them.
        return actor->GetTexture(ENVIRONMENT) != &texture &&
               getFirstEffect(*actor) != GetEnvEffect();
    });
    return actors;
}

void CLitActor::CollectFileReference(std::set<QString>& files, const CLitProperty* property) const {
    CLitKAssyGroup::CollectFileReference(files, property);
    const auto* const effect = dynamic_cast<const CLitPropEnum*>(property);
    if (!effect || effect->GetName() != u"Actor.Env.Effect") return;
    CLitTextureManager* const textures = m_pVornic ? m_pVornic->GetTextureManager() : nullptr;
    // The effect named by the property may not be the present one, as in a track, so its picture
    // is asked of the manager and not read from the actor.
    const auto texture =
        textures ? textures->GetEffectTexture(std::int32_t(effect->GetValue())) : nullptr;
    if (texture && !texture->GetImagePath().isEmpty()) files.insert(texture->GetImagePath());
}

void CLitActor::CollectFileReferences(std::set<QString>& files) const {
    CLitKAssyGroup::CollectFileReferences(files);
    const auto add = [&files](const sglMaterial* material) {
        for (int layer = 0; material && layer < material->getTextureCount(); ++layer)
            files.insert(QString::fromStdString(material->textureLayers[layer].name));
    };
    for (const auto& drawable : m_drawables)
        add(FindMaterial(*drawable));
    // Where the actor has layers of its own, the pictures named at rest are collected as well;
    // m_ownMaterials is read only after this check.
    if (!OwnLook::HasOtherLayers(*this)) return;
    for (const OwnMaterials::Entry& entry : m_ownMaterials->m_entries)
        add(entry.m_layersAtRest.get());
}
