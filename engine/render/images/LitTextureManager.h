#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "Fennix/object/LitManager.h"
#include "sgl/base/sglRef.h"

#include <QString>

#include <map>

class CLitImage;
class CLitTexture;
class QImage;
class sglTexture2D;

/// Kind of reflection on a surface ("Actor.Env.Effect").
enum LitEnvEffect : std::int32_t {
    LIT_ENV_NONE = 0,
    LIT_ENV_CHROMIC = 1,
    LIT_ENV_METAL = 2,
    LIT_ENV_BRUSHED_METAL = 3,
    LIT_ENV_PLASTIC = 4,
    LIT_ENV_GLASS = 5,
    LIT_ENV_GLASS_PLASTIC = 6,
    LIT_ENV_CHROMIC_COLOR = 7,
    LIT_ENV_GOLD = 8,
    LIT_ENV_ALUMINUM = 10,
    LIT_ENV_SATIN = 11
};

/// What lies around a picture on a surface: the same picture, white, which leaves the colours that
/// it multiplies, or nothing, for pictures that cover the surface's colour.
enum class LitPictureSurroundings { LIT_REPEATED, LIT_WHITE, LIT_CLEAR };

/// How a surface shows a picture.
struct LitPictureGround {
    LitPictureSurroundings m_around = LitPictureSurroundings::LIT_REPEATED;
    /// What is clear in the picture is white, too.
    bool m_bWhite = false;

    auto operator<=>(const LitPictureGround&) const = default;
};

/// Textures of a document. A picture is loaded once and goes to the graphics card once, however
/// many textures show it.
class CLitTextureManager : public CLitManager, public virtual CLitVornicHandler {
public:
    CLitTextureManager();
    ~CLitTextureManager() override;

    /// Textures, each a new one; null without the picture
    /// @{
    LitRef<CLitTexture> CreateTexture(const LitRef<CLitImage>& image);
    LitRef<CLitTexture> GetTexture(const QString& name, bool transparent = false);
    LitRef<CLitTexture> GetBitmapResourceTexture(int id, bool transparent = false);
    /// @}

    /// Environment maps, created on first use, one of each kind. Without their pictures, the first
    /// five have no pixels and the others are null.
    /// @{
    LitRef<CLitTexture> GetReflectionTexture();
    LitRef<CLitTexture> GetReflectionTextureModulated();
    LitRef<CLitTexture> GetGlassTexture();
    LitRef<CLitTexture> GetMetalTexture();
    LitRef<CLitTexture> GetPlasticTexture();
    LitRef<CLitTexture> GetBrushedMetalTexture();
    LitRef<CLitTexture> GetGoldTexture();
    LitRef<CLitTexture> GetAluminiumTexture();
    LitRef<CLitTexture> GetSatinTexture();
    /// By LitEnvEffect; null for none.
    LitRef<CLitTexture> GetEffectTexture(std::int32_t effect);
    /// How much of the brightness of its picture is opacity; 0 for an opaque one.
    static float GetEffectOpacity(std::int32_t effect);
    /// The picture that this one of them shows unless another is chosen.
    QString GetUsualPicture(const CLitTexture& environmentMap) const;
    /// @}

    /// Pictures, kept by name and by whether the colour of their border is transparent; null when
    /// they can't be loaded
    /// @{
    LitRef<CLitImage> GetImage(const QString& name, bool transparent = false);
    LitRef<CLitImage> GetBitmapResourceImage(int id, bool transparent = false);
    LitRef<CLitImage> GetJpgResourceImage(int id, bool transparent = false);
    LitRef<CLitImage> GetBitmapImage(const QImage& bitmap, const QString& name,
                                     bool transparent = false);
    /// Only what is kept.
    /// @{
    LitRef<CLitImage> FindImageById(int id, bool transparent = false) const;
    /// Without transparent parts, if it is kept so.
    LitRef<CLitImage> FindImage(const QString& name) const;
    /// @}
    /// Under its path, in place of the former one.
    void AddImage(const LitRef<CLitImage>& image, bool transparent);
    /// A new one each time.
    LitRef<CLitImage> LoadImage(const QString& name, bool transparent);
    /// A picture that comes with the program, in the user's folder for them or in the program's.
    static QString GetMapPath(const QString& fileName);
    /// Of such pictures, also of those that come with the document.
    LitRef<CLitImage> LoadBuiltInImage(const QString& fileName);
    /// False when it wasn't kept.
    bool RemoveImage(const QString& name);
    /// When the user has chosen the file: if it was written since, whoever shows it gets the new
    /// picture.
    void RefreshImage(const QString& path);
    /// @}

    /// OpenGL texture of an image, one for each kind of ground; null for null.
    sglRef<sglTexture2D> GetTextureStatelet(const LitRef<CLitImage>& image,
                                            const LitPictureGround& ground = {});
    /// Before the pixels of the picture change.
    void RemoveImageStatelet(const CLitImage* image);

private:
    using Images = std::map<QString, LitRef<CLitImage>>;
    /// One of the built-in textures.
    struct BuiltIn;
    struct EnvironmentMap {
        LitRef<CLitTexture> m_texture;
        QString m_usualPicture;
    };

    template <class Load>
    LitRef<CLitImage> GetKept(const QString& name, bool transparent, Load load);
    LitRef<CLitTexture> GetBuiltIn(const BuiltIn& kind);
    static void MakeTransparent(CLitImage& image);

    struct Statelet {
        LitRef<CLitImage> m_image;
        std::map<LitPictureGround, sglRef<sglTexture2D>> m_textures;
    };

    Images m_images[2]; // the second one those with transparent parts
    std::map<const CLitImage*, Statelet> m_statelets;
    std::map<const BuiltIn*, EnvironmentMap> m_builtIn;
};
