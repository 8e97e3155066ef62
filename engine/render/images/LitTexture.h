#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "engine/scene/tree/LitModifiable.h"
#include "sgl/base/sglRef.h"
#include "sgl/sglMatrix.h"

#include <set>
#include <vector>

class CLitImage;
class CLitTextureManager;
struct LitPictureGround;
class sglAlphaTest;
class sglDrawable;
class sglStatelet;
class sglTexEnv;
class sglTexGen;
class sglTextureMatrix;
class sglTexturingStatelet;

/// A picture and how it lies on geometry. Changes show once the texture is applied again.
class CLitTexture : public CLitModifiable {
public:
    /// The manager must outlive the texture.
    explicit CLitTexture(CLitTextureManager* manager, std::int32_t unit = 0);
    ~CLitTexture() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitTexture); }
    std::size_t GetMemoryUsage() const override;

    /// Textures have no properties and no element of their own.
    /// @{
    void GetModifiers(CLitModifierList&, bool) override {}
    void SaveXML(const platform::XmlElement&, CLitSaveContext*) override;
    /// @}
    void AppendUntold(std::vector<std::unique_ptr<LitUntold>>& list) override;

    /// On which texture unit the picture lies, where there are several; also its place among the
    /// textures of an actor.
    std::int32_t GetUnit() const { return m_nUnit; }
    void SetUnit(std::int32_t unit) { m_nUnit = unit; }

    CLitImage* GetImage() const { return m_image.get(); }
    /// False for null, which changes nothing.
    bool SetImage(const LitRef<CLitImage>& image);
    void ClearImage();
    /// Empty without an image.
    QString GetImagePath() const;
    /// False when there is no such picture; the former one stays.
    bool SetImagePath(const QString& name);
    /// Pixels in the colour of the image's border become transparent.
    bool IsTransparent() const { return m_bTransparent; }
    void SetTransparent(bool on);
    /// For surfaces that nothing shows through: they keep their colour where the picture that
    /// multiplies it is clear. Elsewhere one sees through the clear places.
    void SetOnSolid(bool on);

    /// Statelets; null for none
    /// @{
    sglTexturingStatelet* GetTextureStatelet() const { return m_texture.get(); }
    void SetTextureStatelet(const sglRef<sglTexturingStatelet>& texture);
    sglTexEnv* GetTexEnv() const { return m_texEnv.get(); }
    void SetTexEnv(const sglRef<sglTexEnv>& environment);
    void SetTexGen(const sglRef<sglTexGen>& generation);
    sglTextureMatrix* GetTextureMatrix() const { return m_matrix.get(); }
    void SetTextureMatrix(const sglRef<sglTextureMatrix>& matrix);
    void SetAlphaTest(const sglRef<sglAlphaTest>& test);
    /// @}

    /// 0 repeats; with 1 the picture is there once, and the surface keeps its colour around it.
    std::int32_t GetWrapMode() const { return m_nWrapMode; }
    void SetWrapMode(std::int32_t mode);

    /// Texture coordinates are scaled about the middle of the picture and carried into the frame.
    /// @{
    float GetScaleU() const { return m_fScaleU; }
    void SetScaleU(float scale);
    float GetScaleV() const { return m_fScaleV; }
    void SetScaleV(float scale);
    const CLitFrame& GetFrame() const { return m_frame; }
    void SetFrame(const CLitFrame& frame);
    sglMatrixf ComputeMatrix() const;
    void UpdateTextureMatrix();
    /// @}

    /// In place of the former texture of the same unit. Nothing happens without an image, and null
    /// drawables are ignored.
    void ApplyTo(sglDrawable* drawable) const;
    void ApplyToList(const std::vector<sglRef<sglDrawable>>& drawables) const;
    void RemoveFrom(sglDrawable* drawable) const;
    /// Drawables that the texture is applied to again by itself. Their owner keeps them alive.
    /// @{
    void RecordDrawables(const std::vector<sglDrawable*>& drawables);
    void ClearDrawables() { m_drawables.clear(); }
    void Reapply() const;
    /// @}

private:
    class Untold;

    template <class Statelet>
    void Replace(sglRef<Statelet>& member, const sglRef<Statelet>& statelet);
    /// As drawables hold them. All drawables get the same ones, so that the renderer sees that they
    /// look alike.
    const std::vector<sglRef<sglStatelet>>& GetStatelets() const;
    LitPictureGround GetGround() const;
    bool Replaces(const sglStatelet& statelet) const;

    CLitTextureManager* m_pManager;
    LitRef<CLitImage> m_image;
    sglRef<sglTexturingStatelet> m_texture;
    sglRef<sglTexEnv> m_texEnv;
    sglRef<sglTexGen> m_texGen;
    sglRef<sglTextureMatrix> m_matrix;
    sglRef<sglAlphaTest> m_alphaTest;
    // Empty when one of them has changed.
    mutable std::vector<sglRef<sglStatelet>> m_statelets;
    std::set<sglDrawable*> m_drawables;
    CLitFrame m_frame;
    float m_fScaleU = 1.0f;
    float m_fScaleV = 1.0f;
    std::int32_t m_nUnit;
    std::int32_t m_nWrapMode = 0;
    bool m_bTransparent = false;
    bool m_bOnSolid = false;
};
