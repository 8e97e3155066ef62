/*
 * Supplies pictures and the textures made from them, and sees to it that equal requests share one
 * object. Images are kept by name, apart for plain and transparent use, and each image has one
 * sglTexture2D for each ground it is shown on. CLitTexture::SetImage comes back here for that
 * statelet. Environment maps for effects are built on first use from files that LoadBuiltInImage
 * searches for, and then kept for good under the address of their description. Those maps own
 * separate images, so changing their opacity leaves the kept pictures alone.
 */
#include "engine/render/images/LitTextureManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIOManager.h"
#include "platform/Folders.h"
#include "sgl/geosets/sglDataPtr.h"
#include "sgl/texture/sglTexEnv.h"
#include "sgl/texture/sglTexGen.h"
#include "sgl/texture/sglTexture2D.h"

#include <QFileInfo>
#include <QImage>

namespace {

// Of reflections, by their brightness.
constexpr float METAL_OPACITY = 0.3f;
// Brushed metal and glass plastic use this value too.
constexpr float PLASTIC_OPACITY = 0.8f;

const LitManagerRegistrar<CLitTextureManager> s_textureManagerRegistrar;

// Without an IO manager the name itself serves as the path. An empty path means that nothing was
// found.
bool LoadResource(const CLitVornic& core, const QString& name, CLitImage& image) {
    const CLitIOManager* const files = core.GetIOManager();
    const QString path = files ? files->FindResourceFile(name, LIT_MISSING_ERROR) : name;
    return !path.isEmpty() && image.LoadFile(path, false);
}

// For a white ground the picture is laid on white in a copy, since the kept image needs its
// opacity for other grounds. If that fails, the pixels go in as they are. An image without pixels
// leaves the texture untouched.
void GivePixels(const CLitImage& image, const LitPictureGround& ground, sglTexture2D& texture) {
    if (ground.m_bWhite && image.GetFormat() == GL_RGBA) {
        CLitImage shown(image);
        if (shown.LayOnWhite()) return GivePixels(shown, {}, texture);
    }
    if (image.HasPixels())
        texture.setImage(image.GetPixels(), image.GetFormat(), image.GetComponentType(),
                         int(image.GetWidth()), int(image.GetHeight()));
}

} // namespace

// Describes an environment map. Its address is the key in m_builtIn, so each description must be a
// static object that is never copied for a call.
struct CLitTextureManager::BuiltIn {
    const char* m_pFile;
    /// Opacity by brightness; 0 for an opaque picture.
    float m_fOpacity = 0;
    // GL_DECAL covers the surface according to the picture's opacity, whereas GL_MODULATE
    // multiplies the surface colour.
    GLenum m_nMode = GL_DECAL;
    // If set, a missing file means no texture; otherwise an empty image takes its place.
    bool m_bNeedsPicture = false;
};

CLitTextureManager::CLitTextureManager() = default;
CLitTextureManager::~CLitTextureManager() = default;

// Each call makes a new texture on unit 0, though the image and its statelet are shared. Setting
// the environment after the image fetches no second statelet, because GetGround assumes
// GL_MODULATE anyway.
LitRef<CLitTexture> CLitTextureManager::CreateTexture(const LitRef<CLitImage>& image) {
    if (!image) return nullptr;
    const auto texture = LitMake<CLitTexture>(this);
    texture->SetImage(image);
    const auto environment = sglMake<sglTexEnv>();
    environment->setMode(GL_MODULATE);
    texture->SetTexEnv(environment);
    return texture;
}

LitRef<CLitTexture> CLitTextureManager::GetTexture(const QString& name, bool transparent) {
    return CreateTexture(GetImage(name, transparent));
}

LitRef<CLitTexture> CLitTextureManager::GetBitmapResourceTexture(int id, bool transparent) {
    return CreateTexture(GetBitmapResourceImage(id, transparent));
}

// Callers asking for the same kind share one texture, so a change to it shows up for all of them.
// A failure isn't kept, and the next call searches for the file again.
LitRef<CLitTexture> CLitTextureManager::GetBuiltIn(const BuiltIn& kind) {
    const auto place = m_builtIn.find(&kind);
    if (place != m_builtIn.end()) return place->second.m_texture;

    LitRef<CLitImage> image = LoadBuiltInImage(QString::fromLatin1(kind.m_pFile));
    if (!image && kind.m_bNeedsPicture) return nullptr;
    // CLitTexture::ApplyTo ignores a texture without an image, so an empty one is needed for the
    // map to be applied at all.
    if (!image) image = LitMake<CLitImage>();
    // Has to happen before SetImage, which hands the pixels to the statelet. The image came from
    // LoadImage and is not shared, so metal can have 0.3 and plastic 0.8 from the same file.
    if (kind.m_fOpacity != 0) image->SetAlphaFromLuminance(kind.m_fOpacity);

    // Unit 1 leaves unit 0 to an ordinary picture, so that both can lie on a surface together.
    const auto texture = LitMake<CLitTexture>(this, 1);
    texture->SetImage(image);
    const auto environment = sglMake<sglTexEnv>();
    environment->setMode(kind.m_nMode);
    texture->SetTexEnv(environment);
    const auto generation = sglMake<sglTexGen>();
    // Sphere mapping derives the coordinates from normals and view direction, so the geometry
    // needs none of its own and the reflection moves as the view turns.
    generation->setMode(GL_S, GL_SPHERE_MAP);
    generation->setMode(GL_T, GL_SPHERE_MAP);
    texture->SetTexGen(generation);
    // The path is stored apart from the texture, so GetUsualPicture still gives the first picture
    // after the map has received another.
    m_builtIn[&kind] = {texture, texture->GetImagePath()};
    return texture;
}

// Compares addresses, so a texture that GetBuiltIn didn't make gives an empty string, even if it
// shows the same file.
QString CLitTextureManager::GetUsualPicture(const CLitTexture& environmentMap) const {
    for (const auto& [kind, map] : m_builtIn)
        if (map.m_texture == &environmentMap) return map.m_usualPicture;
    return {};
}

LitRef<CLitTexture> CLitTextureManager::GetReflectionTexture() {
    static const BuiltIn s_kind{.m_pFile = "Refl.jpg"};
    return GetBuiltIn(s_kind);
}

// The very same object as for chrome, not a copy.
LitRef<CLitTexture> CLitTextureManager::GetGlassTexture() { return GetReflectionTexture(); }

// Has its own description and thus its own texture, although the file is the same as for
// GetReflectionTexture.
LitRef<CLitTexture> CLitTextureManager::GetReflectionTextureModulated() {
    static const BuiltIn s_kind{.m_pFile = "Refl.jpg", .m_nMode = GL_MODULATE};
    return GetBuiltIn(s_kind);
}

LitRef<CLitTexture> CLitTextureManager::GetMetalTexture() {
    static const BuiltIn s_kind{.m_pFile = "Refl.jpg", .m_fOpacity = METAL_OPACITY};
    return GetBuiltIn(s_kind);
}

LitRef<CLitTexture> CLitTextureManager::GetPlasticTexture() {
    static const BuiltIn s_kind{.m_pFile = "Refl.jpg", .m_fOpacity = PLASTIC_OPACITY};
    return GetBuiltIn(s_kind);
}

LitRef<CLitTexture> CLitTextureManager::GetBrushedMetalTexture() {
    static const BuiltIn s_kind{
        .m_pFile = "MetalBrushed.jpg", .m_fOpacity = PLASTIC_OPACITY, .m_bNeedsPicture = true};
    return GetBuiltIn(s_kind);
}

LitRef<CLitTexture> CLitTextureManager::GetGoldTexture() {
    static const BuiltIn s_kind{.m_pFile = "Gold.jpg", .m_bNeedsPicture = true};
    return GetBuiltIn(s_kind);
}

LitRef<CLitTexture> CLitTextureManager::GetAluminiumTexture() {
    static const BuiltIn s_kind{.m_pFile = "Aluminium.jpg", .m_bNeedsPicture = true};
    return GetBuiltIn(s_kind);
}

LitRef<CLitTexture> CLitTextureManager::GetSatinTexture() {
    static const BuiltIn s_kind{.m_pFile = "Satin.jpg", .m_bNeedsPicture = true};
    return GetBuiltIn(s_kind);
}

// Null stands for an effect without a map as well as for one whose required picture is missing, so
// callers must check.
LitRef<CLitTexture> CLitTextureManager::GetEffectTexture(std::int32_t effect) {
    switch (effect) {
    case LIT_ENV_CHROMIC:
        return GetReflectionTexture();
    case LIT_ENV_GLASS:
        return GetGlassTexture();
    case LIT_ENV_CHROMIC_COLOR:
        return GetReflectionTextureModulated();
    case LIT_ENV_METAL:
        return GetMetalTexture();
    case LIT_ENV_BRUSHED_METAL:
        return GetBrushedMetalTexture();
    case LIT_ENV_PLASTIC:
    case LIT_ENV_GLASS_PLASTIC:
        return GetPlasticTexture();
    case LIT_ENV_GOLD:
        return GetGoldTexture();
    case LIT_ENV_ALUMINUM:
        return GetAluminiumTexture();
    case LIT_ENV_SATIN:
        return GetSatinTexture();
    default:
        return nullptr;
    }
}

// Repeats the m_fOpacity of the descriptions above and must be kept in step with them. Gold, for
// example, gives 0, which means an opaque picture.
float CLitTextureManager::GetEffectOpacity(std::int32_t effect) {
    if (effect == LIT_ENV_METAL) return METAL_OPACITY;
    return effect == LIT_ENV_BRUSHED_METAL || effect == LIT_ENV_PLASTIC ||
                   effect == LIT_ENV_GLASS_PLASTIC
               ? PLASTIC_OPACITY
               : 0;
}

void CLitTextureManager::MakeTransparent(CLitImage& image) {
    constexpr int softBorder = 4;
    // This order matters: feathering softens the edge of the opacity that removing the background
    // leaves.
    image.RemoveBackground();
    image.FeatherAlpha(softBorder);
}

// The loader runs only when the name isn't kept yet. Failed loads are not stored, so a file that
// appears later is found. The check of m_pVornic comes first because the loader of GetImage
// dereferences it.
template <class Load>
LitRef<CLitImage> CLitTextureManager::GetKept(const QString& name, bool transparent, Load load) {
    if (!m_pVornic) return nullptr;
    // The flag is the index: 0 for plain images, 1 for those with the background removed.
    Images& kept = m_images[transparent];
    const auto place = kept.find(name);
    if (place != kept.end()) return place->second;
    const auto image = LitMake<CLitImage>();
    if (!load(*image)) return nullptr;
    if (transparent) MakeTransparent(*image);
    return kept[name] = image;
}

LitRef<CLitImage> CLitTextureManager::GetImage(const QString& name, bool transparent) {
    return GetKept(name, transparent,
                   [&](CLitImage& image) { return LoadResource(*m_pVornic, name, image); });
}

// The new content is copied into the kept image instead of replacing it, so textures that hold the
// image stay connected. If loading fails, the old picture remains.
void CLitTextureManager::RefreshImage(const QString& path) {
    for (const bool transparent : {false, true}) {
        const auto kept = m_images[transparent].find(path);
        if (kept == m_images[transparent].end() || !kept->second->IsOutdated()) continue;
        // GetImage would only return the kept, outdated object.
        const LitRef<CLitImage> present = LoadImage(path, transparent);
        if (!present) continue;
        kept->second->CopyFrom(*present);
        if (const auto shown = m_statelets.find(kept->second.get()); shown != m_statelets.end())
            for (const auto& [ground, texture] : shown->second.m_textures)
                GivePixels(*kept->second, ground, *texture);
    }
}

LitRef<CLitImage> CLitTextureManager::GetBitmapResourceImage(int id, bool transparent) {
    // The number as text is the key, which FindImageById relies on.
    return GetKept(QString::number(id), transparent,
                   [&](CLitImage& image) { return image.LoadBitmapResource(id); });
}

LitRef<CLitImage> CLitTextureManager::GetJpgResourceImage(int id, bool transparent) {
    return GetKept(QString::number(id), transparent,
                   [&](CLitImage& image) { return image.LoadJpgResource(id); });
}

// The name decides: if an image is already kept under it, that one is returned and the bitmap is
// not looked at.
LitRef<CLitImage> CLitTextureManager::GetBitmapImage(const QImage& bitmap, const QString& name,
                                                     bool transparent) {
    return GetKept(name, transparent,
                   [&](CLitImage& image) { return image.LoadFromBitmap(bitmap, name); });
}

LitRef<CLitImage> CLitTextureManager::FindImageById(int id, bool transparent) const {
    const Images& kept = m_images[transparent];
    const auto place = kept.find(QString::number(id));
    return place == kept.end() ? nullptr : place->second;
}

// The plain image wins when both variants are kept. Nothing is loaded.
LitRef<CLitImage> CLitTextureManager::FindImage(const QString& name) const {
    for (const Images& kept : m_images)
        if (const auto place = kept.find(name); place != kept.end()) return place->second;
    return nullptr;
}

// Replaces an image kept under the same path; textures that hold the former one go on using it.
void CLitTextureManager::AddImage(const LitRef<CLitImage>& image, bool transparent) {
    if (image) m_images[transparent][image->GetPath()] = image;
}

// Gives a new image at each call and doesn't keep it, so the caller may change its pixels.
LitRef<CLitImage> CLitTextureManager::LoadImage(const QString& name, bool transparent) {
    if (!m_pVornic) return nullptr;
    const auto image = LitMake<CLitImage>();
    if (!LoadResource(*m_pVornic, name, *image)) return nullptr;
    if (transparent) MakeTransparent(*image);
    return image;
}

// The folder from the preferences goes first, so a file there hides the supplied one. The second
// path is returned without a check that it exists.
QString CLitTextureManager::GetMapPath(const QString& fileName) {
    const QString path = CLitPreferences::GetInstance().GetPathFolderMaps() + u'/' + fileName;
    return QFileInfo::exists(path)
               ? path
               : platform::resourcesFolder() + QStringLiteral("/maps/") + fileName;
}

// Tries the first data path if such paths are in use, then the map folders, then the document's
// folder. The first file that loads wins.
LitRef<CLitImage> CLitTextureManager::LoadBuiltInImage(const QString& fileName) {
    if (!m_pVornic) return nullptr;
    const CLitIOManager* const files = m_pVornic->GetIOManager();
    std::vector<QString> paths;
    if (files && files->AreDataPathsUsed())
        paths.push_back(files->CopyPathList().front() + u'/' + fileName);
    paths.push_back(GetMapPath(fileName));
    // A folder named after the document.
    paths.push_back(QFileInfo(m_pVornic->GetDocumentPath()).completeBaseName() + u'/' + fileName);
    for (const QString& path : paths)
        if (auto image = LoadImage(path, false)) return image;
    return nullptr;
}

bool CLitTextureManager::RemoveImage(const QString& name) {
    bool found = false;
    for (Images& kept : m_images) {
        const auto place = kept.find(name);
        if (place == kept.end()) continue;
        // Must precede the erasure, which invalidates the iterator.
        RemoveImageStatelet(place->second.get());
        kept.erase(place);
        found = true;
    }
    return found;
}

sglRef<sglTexture2D> CLitTextureManager::GetTextureStatelet(const LitRef<CLitImage>& image,
                                                            const LitPictureGround& ground) {
    if (!image) return nullptr;
    Statelet& entry = m_statelets[image.get()];
    // Holding the image keeps its address from being reused, which matters because the address is
    // the key.
    entry.m_image = image;
    sglRef<sglTexture2D>& texture = entry.m_textures[ground];
    if (texture) return texture;
    texture = sglMake<sglTexture2D>();
    GivePixels(*image, ground, *texture);
    if (ground.m_around == LitPictureSurroundings::LIT_CLEAR) {
        // The border needs an opacity channel even if the picture has none. White with opacity 0
        // then leaves the surface colour in GL_DECAL mode.
        texture->setInternalFormat(GL_RGBA);
        texture->setBorderColor({1, 1, 1, 0});
    }
    // The minifying filter below reads mipmap levels, and OpenGL treats a texture that lacks them
    // as incomplete.
    texture->setAutoMipmap(true);
    texture->setMinFilter(GL_LINEAR_MIPMAP_LINEAR);
    texture->setMagFilter(GL_LINEAR);
    return texture;
}

// Drops the statelets for all grounds along with the reference to the image. Textures already
// using one keep it through their own reference.
void CLitTextureManager::RemoveImageStatelet(const CLitImage* image) { m_statelets.erase(image); }
