/*
 * Builds the list of statelets that puts one picture on geometry, and swaps it into drawables in
 * place of whatever textured the same unit. Setters store a statelet through Replace, which
 * empties the cached list, and the next ApplyTo builds it again and shares it between drawables.
 * The picture's own statelet comes from the manager, chosen by image and by the ground that
 * GetGround derives from wrap mode, environment and transparency. Whatever changes the ground must
 * therefore pass through SetImage again.
 */
#include "engine/render/images/LitTexture.h"

#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/tree/LitUntold.h"
#include "platform/Xml.h"
#include "sgl/sgl.h"
#include "sgl/state/sglAlphaTest.h"
#include "sgl/texture/sglMultiTextureStatelet.h"
#include "sgl/texture/sglTexEnv.h"
#include "sgl/texture/sglTexGen.h"
#include "sgl/texture/sglTexture2D.h"
#include "sgl/texture/sglTextureMatrix.h"

namespace {

// The unit that a statelet of a drawable textures; -1 for all that has nothing to do with textures.
int GetUnitOf(const sglStatelet& statelet) {
    // GetStatelets wraps statelets for units other than 0 only, so a bare texturing statelet
    // counts as unit 0.
    if (const auto* const wrapper = dynamic_cast<const sglMultiTextureStatelet*>(&statelet))
        return int(wrapper->getUnit());
    return dynamic_cast<const sglTexturingStatelet*>(&statelet) ? 0 : -1;
}

/// Clamped at the edge, a picture would smear its last pixels over the rest of the surface.
int GetPictureWrapMode(std::int32_t mode) {
    constexpr int REPEAT = 0, CLAMP_TO_BORDER = 3;
    return mode == 0 ? REPEAT : CLAMP_TO_BORDER;
}

} // namespace

// The manager may be null. SetImage then keeps the picture but makes no texture statelet for it.
CLitTexture::CLitTexture(CLitTextureManager* manager, std::int32_t unit)
    : m_pManager(manager), m_nUnit(unit) {
    constexpr std::uint8_t textureKind = 1;
    SetKind(textureKind);
}

CLitTexture::~CLitTexture() = default;

std::size_t CLitTexture::GetMemoryUsage() const {
    return CLitModifiable::GetMemoryUsage() + m_drawables.size() * sizeof(sglDrawable*) +
           m_frame.GetMemoryUsage();
}

void CLitTexture::SaveXML(const platform::XmlElement&, CLitSaveContext*) {}

/// Its picture.
class CLitTexture::Untold final : public LitUntold {
public:
    // The reference keeps the former picture alive until it is restored. The texture itself is
    // held by plain reference and must outlive this record.
    explicit Untold(CLitTexture& texture) : m_texture(texture), m_image(texture.m_image) {}

    bool IsPresent() const override {
        return m_texture.GetImagePath() == (m_image ? m_image->GetPath() : QString());
    }
    // SetImage refuses null only, so a record taken without a picture ends in ClearImage.
    void Restore() override {
        if (!m_texture.SetImage(m_image)) m_texture.ClearImage();
    }
    std::size_t GetMemoryUsage() const override { return sizeof(Untold); }

private:
    CLitTexture& m_texture;
    const LitRef<CLitImage> m_image;
};

void CLitTexture::AppendUntold(LitUntoldList& list) {
    list.push_back(std::make_unique<Untold>(*this));
}

// Also called with the picture already held, to exchange the statelet after the ground has
// changed. Drawables keep the old statelet until the texture is applied again.
bool CLitTexture::SetImage(const LitRef<CLitImage>& image) {
    if (!image) return false;
    m_image = image;
    if (m_pManager) SetTextureStatelet(m_pManager->GetTextureStatelet(image, GetGround()));
    return true;
}

// ApplyTo does nothing without an image, so drawables keep showing the picture until RemoveFrom is
// called.
void CLitTexture::ClearImage() {
    if (m_pManager && m_image) SetTextureStatelet(nullptr);
    m_image.reset();
}

QString CLitTexture::GetImagePath() const { return m_image ? m_image->GetPath() : QString(); }

bool CLitTexture::SetImagePath(const QString& name) {
    if (m_image && m_image->GetPath() == name) return true;
    // An unknown name yields a null image, which SetImage rejects before it touches anything.
    return m_pManager && SetImage(m_pManager->GetImage(name, m_bTransparent));
}

void CLitTexture::SetTransparent(bool on) {
    if (on == m_bTransparent) return;
    // Must come before SetImage, because GetGround reads the flag: on a solid surface with
    // GL_MODULATE, turning it on changes m_bWhite from true to false.
    m_bTransparent = on;
    if (!m_pManager || !m_image) return;
    SetImage(m_pManager->GetImage(m_image->GetPath(), on));
    Reapply();
}

template <class Statelet>
void CLitTexture::Replace(sglRef<Statelet>& member, const sglRef<Statelet>& statelet) {
    // Clearing the list marks it as stale. A setter that assigned its member directly would leave
    // drawables with the former statelet.
    member = statelet;
    m_statelets.clear();
}

void CLitTexture::SetTextureStatelet(const sglRef<sglTexturingStatelet>& texture) {
    Replace(m_texture, texture);
    // The cast gives null for a null or other kind of statelet, which then has no wrap mode to
    // set.
    if (auto* const picture = dynamic_cast<sglTexture2D*>(texture.get()))
        picture->setWrapMode(GetPictureWrapMode(m_nWrapMode));
}

// With wrap mode 1, GL_DECAL gives LIT_CLEAR, since zero opacity leaves the surface colour, and
// GL_MODULATE gives LIT_WHITE, since multiplying by white does the same. Without an environment
// GL_MODULATE is assumed.
LitPictureGround CLitTexture::GetGround() const {
    const GLenum mode = m_texEnv ? m_texEnv->getMode() : GL_MODULATE;
    LitPictureGround ground;
    if (m_nWrapMode != 0)
        ground.m_around = mode == GL_DECAL ? LitPictureSurroundings::LIT_CLEAR
                                           : LitPictureSurroundings::LIT_WHITE;
    ground.m_bWhite = m_bOnSolid && !m_bTransparent && mode == GL_MODULATE;
    return ground;
}

void CLitTexture::SetTexEnv(const sglRef<sglTexEnv>& environment) {
    const LitPictureGround former = GetGround();
    Replace(m_texEnv, environment);
    // The manager keeps one statelet for each ground, so another is fetched only if the mode made
    // a difference, such as GL_MODULATE to GL_DECAL with wrap mode 1.
    if (m_image && GetGround() != former) SetImage(m_image);
}

void CLitTexture::SetOnSolid(bool on) {
    const LitPictureGround former = GetGround();
    m_bOnSolid = on;
    if (m_image && GetGround() != former) SetImage(m_image);
}

void CLitTexture::SetTexGen(const sglRef<sglTexGen>& generation) { Replace(m_texGen, generation); }

void CLitTexture::SetTextureMatrix(const sglRef<sglTextureMatrix>& matrix) {
    Replace(m_matrix, matrix);
}

void CLitTexture::SetAlphaTest(const sglRef<sglAlphaTest>& test) { Replace(m_alphaTest, test); }

void CLitTexture::SetWrapMode(std::int32_t mode) {
    if (mode == m_nWrapMode) return;
    m_nWrapMode = mode;
    // The manager's statelet belongs to the picture's other users too.
    if (m_pManager && m_image) {
        // The new mode is already stored, so this fetches the statelet for the new surroundings.
        // Drawables hold the former one until Reapply.
        SetImage(m_image);
        Reapply();
    } else if (auto* const picture = dynamic_cast<sglTexture2D*>(m_texture.get())) {
        picture->setWrapMode(GetPictureWrapMode(mode));
    }
}

void CLitTexture::SetScaleU(float scale) {
    if (scale == m_fScaleU) return;
    m_fScaleU = scale;
    UpdateTextureMatrix();
}

void CLitTexture::SetScaleV(float scale) {
    if (scale == m_fScaleV) return;
    m_fScaleV = scale;
    UpdateTextureMatrix();
}

void CLitTexture::SetFrame(const CLitFrame& frame) {
    if (frame == m_frame) return;
    m_frame = frame;
    UpdateTextureMatrix();
}

// The offsets keep the middle fixed. With scale 2 the offset is -0.5, so 0.5 stays 0.5 while 0 and
// 1 become -0.5 and 1.5, and a repeating picture appears twice across.
sglMatrixf CLitTexture::ComputeMatrix() const {
    sglMatrixf scale;
    scale[0] = m_fScaleU;
    scale[5] = m_fScaleV;
    scale[12] = 0.5f - 0.5f * m_fScaleU;
    scale[13] = 0.5f - 0.5f * m_fScaleV;
    return m_frame.GetInverseMatrix() * scale;
}

// Makes a new statelet instead of changing the old one, which drawables may still hold. They show
// the change after the next ApplyTo or Reapply.
void CLitTexture::UpdateTextureMatrix() {
    const auto matrix = sglMake<sglTextureMatrix>();
    const sglMatrixf value = ComputeMatrix();
    matrix->setMatrix(&value);
    SetTextureMatrix(matrix);
}

const std::vector<sglRef<sglStatelet>>& CLitTexture::GetStatelets() const {
    if (!m_statelets.empty()) return m_statelets;
    // With a single texture unit everything goes unwrapped to unit 0, even if m_nUnit is 1.
    const int unit = sgl::s_num_texture_units > 1 ? m_nUnit : 0;
    const auto add = [&](sglTexturingStatelet* statelet) {
        if (!statelet) return;
        if (unit)
            m_statelets.push_back(sglMake<sglMultiTextureStatelet>(statelet, unsigned(unit)));
        else
            m_statelets.emplace_back(statelet);
    };
    add(m_texture.get());
    add(m_texEnv.get());
    add(m_texGen.get());
    add(m_matrix.get());
    // The alpha test belongs to no unit, so it is never wrapped.
    if (m_alphaTest) m_statelets.push_back(m_alphaTest);
    return m_statelets;
}

// A drawable has one texture a unit.
bool CLitTexture::Replaces(const sglStatelet& statelet) const {
    // Having no unit, the alpha test is recognised by identity, and one that another texture added
    // stays.
    if (&statelet == m_alphaTest.get()) return true;
    const int unit = GetUnitOf(statelet);
    return unit != -1 && (unit == m_nUnit || sgl::s_num_texture_units < 2);
}

void CLitTexture::ApplyTo(sglDrawable* drawable) const {
    if (!drawable || !m_image) return;
    // The leading colons choose the free function; the member of the same name would hide it.
    sglStateletList::Statelets statelets = ::GetStatelets(*drawable);
    // Removing before appending keeps repeated calls from piling up statelets, while materials and
    // other units' textures stay.
    std::erase_if(statelets, [&](const auto& statelet) { return Replaces(*statelet); });
    const auto& own = GetStatelets();
    statelets.insert(statelets.end(), own.begin(), own.end());
    drawable->setStatelets(0, std::move(statelets));
}

void CLitTexture::ApplyToList(const std::vector<sglRef<sglDrawable>>& drawables) const {
    for (const auto& drawable : drawables)
        ApplyTo(drawable.get());
}

// Needs no image, so it also works after ClearImage. It takes away any texture on this unit, not
// just this one, and leaves the drawable alone if nothing matched.
void CLitTexture::RemoveFrom(sglDrawable* drawable) const {
    if (!drawable) return;
    sglStateletList::Statelets statelets = ::GetStatelets(*drawable);
    if (std::erase_if(statelets, [&](const auto& statelet) { return Replaces(*statelet); }))
        drawable->setStatelets(0, std::move(statelets));
}

// Adds to the drawables recorded before, each held once. Null is dropped here, so the set holds
// none.
void CLitTexture::RecordDrawables(const std::vector<sglDrawable*>& drawables) {
    m_drawables.insert(drawables.begin(), drawables.end());
    m_drawables.erase(nullptr);
}

// SetTransparent and SetWrapMode call this themselves; after a change of scale, frame or
// environment the caller has to.
void CLitTexture::Reapply() const {
    for (sglDrawable* drawable : m_drawables)
        ApplyTo(drawable);
}
