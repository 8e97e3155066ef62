/*
 * Shows a line of text as textured glyphs. The string and its height live in an
 * sglTexturedTextSet, not in the component; the setters pass values on and mark the bound dirty,
 * and computeBound asks the text set for the resulting width. Colour, fade and the correction for
 * mirrored groups are worked out anew at each draw, because they depend on the current matrix. The
 * font comes from the shared pool, so the components share its atlas.
 */
#include "engine/actors/pmi/LitDrawText3DTexture.h"

#include "engine/actors/pmi/LitPmiFade.h"
#include "engine/actors/pmi/LitPoolFonts.h"
#include "engine/factories/LitDrawComponentFactory.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/text/sglTexturedTextSet.h"
#include "sgl/texture/sglTexture2D.h"

#include <GL/gl.h>

namespace {

// The description is the same at each call, so the pool answers with the same font. Glyphs are
// made at this one height and scaled by the text set, so another text size needs no new font.
sglRef<sglTextureFont> GetText3DFont() {
    constexpr std::uint8_t FIXED_PITCH = 1;
    return CLitPoolFonts::Instance().GetTextureFont(
        CLitLogFont({.height = 64,
                     .weight = 400,
                     .pitchAndFamily = FIXED_PITCH,
                     .faceName = QStringLiteral("DejaVu Sans Mono")}));
}

/// Nobody could read the text of a mirrored group. In the mirror image on the ground, whose camera
/// is mirrored too, it belongs so.
bool IsDrawnMirrored(const CLitCamera& camera) {
    // The modelview matrix contains both the camera and the placement. A mirrored group under an
    // ordinary camera differs from the camera alone and gives true; a mirrored camera turns both
    // sides of the comparison, so an ordinary group gives false there.
    sglMatrixf matrix;
    glGetFloatv(GL_MODELVIEW_MATRIX, matrix.data());
    return CLitFrame::IsMirrored(matrix) !=
           CLitFrame::IsMirrored(CLitFrame(camera.GetNode()).GetMatrix());
}

const LitPropertyTable<CLitDrawText3DTexture>& GetText3DProperties() {
    static const auto properties = [] {
        using Self = CLitDrawText3DTexture;
        constexpr std::int32_t LABEL_TEXT = 11025, LABEL_SIZE = 11353, GROUP_TEXT = 21;
        LitPropertyTable<Self> table;
        table.AddMaker(u"Draw.Location", &Self::MakeLocationModifier);
        table.Add(MakePropertyPrototype<CLitPropString>(
                      u"Text.String", {LABEL_TEXT, GROUP_TEXT, 0xFFFF, LIT_PROP_VISIBLE}),
                  &Self::GetText, &Self::SetText);
        table.Add(MakePropertyPrototype<CLitPropNumerical<float>>(
                      u"Text3D.Size", {LABEL_SIZE, GROUP_TEXT, 0xFFFF, LIT_PROP_VISIBLE}),
                  &Self::GetSize, &Self::SetSize);
        return table;
    }();
    return properties;
}

const LitComponentRegistrar s_text3DRegistrar("CLitDrawText3DTexture",
                                              [](CLitActor&) -> LitRef<CLitDrawComponent> {
                                                  return LitMake<CLitDrawText3DTexture>();
                                              });

} // namespace

CLitDrawText3DTexture::CLitDrawText3DTexture()
    : m_textSet(sglMake<sglTexturedTextSet>(GetText3DFont())) {
    // The draw code reads the pass and the matrix each time, which a display list would record
    // only once.
    setDisplayListEnabled(false);
    // The atlas is put in as a statelet too, so the text set has to exist by now; that is why the
    // initialiser list makes it.
    setStatelets(0, {NoCullingStatelet(), LightingStatelet(false), TransparencyStatelet(),
                     OnTopStatelet(), m_textSet->getFont()->getAtlas()});
}

// The header only declares sglTexturedTextSet. The destructor releases the reference to it and so
// stands here, where the type is complete.
CLitDrawText3DTexture::~CLitDrawText3DTexture() = default;

CLitDrawText3DTexture* CLitDrawText3DTexture::Clone() const {
    // The constructor gives the copy a text set of its own, so later changes to one text don't
    // show in the other.
    auto* const copy = new CLitDrawText3DTexture;
    copy->SetText(GetText());
    copy->SetSize(GetSize());
    copy->CopyFrom(*this);
    return copy;
}

void CLitDrawText3DTexture::GetModifiers(CLitModifierList& list, bool all) {
    GetText3DProperties().Append(*this, list, all);
}

QString CLitDrawText3DTexture::GetText() const {
    return QString::fromStdString(m_textSet->getText());
}

void CLitDrawText3DTexture::SetText(const QString& text) {
    // The text set is given UTF-8, which is what toStdString makes and what fromStdString in
    // GetText expects.
    m_textSet->setText(text.toStdString());
    setDirty(SGL_DIRTY_BOUND);
}

float CLitDrawText3DTexture::GetSize() const { return m_textSet->getHeight(); }

void CLitDrawText3DTexture::SetSize(float size) {
    m_textSet->setHeight(size);
    setDirty(SGL_DIRTY_BOUND);
}

void CLitDrawText3DTexture::computeBound() {
    // A flat box from the origin: a width of 30 and a size of 5 reach to (30, 5, 0) before the
    // placement is applied. Mirrored drawing fills the same box, so it needs no case of its own.
    CLitBBox box({}, {m_textSet->getWidth(), GetSize(), 0});
    box.Transform(m_location.GetFrame().GetMatrix());
    m_bound = box;
    clearBoundDirty();
}

void CLitDrawText3DTexture::drawImpl(const sglTexCoordList&) {
    const CLitDC& dc = CLitDC::GetCurrent();
    if (dc.m_nPass != LIT_PASS_ORDINARY || !dc.GetViewport()) return;
    // Pushed before the mirror test, so that the text's own placement counts in it. The matching
    // glPopMatrix is at the end, so a return in between would leave the matrix stack unbalanced.
    m_location.GetFrame().PushGLMatrix();
    if (IsDrawnMirrored(*dc.GetViewport()->GetCamera())) {
        // GL applies the later call first, so x becomes width - x: with a width of 30, 0 goes to
        // 30 and 30 to 0. The text is turned round within its own place instead of jumping to the
        // other side of its origin.
        glTranslatef(m_textSet->getWidth(), 0, 0);
        glScalef(-1, 1, 1);
    }
    const auto share = [](std::uint8_t byte) { return float(byte) / 255; };
    // The fade needs the matrix with the placement in it. The mirroring above leaves the Z axis
    // alone and so doesn't affect it.
    m_textSet->setColor({share(m_color.m_nRed), share(m_color.m_nGreen), share(m_color.m_nBlue),
                         FadePmiAlpha(share(m_color.m_nAlpha))});
    glPushAttrib(GL_POLYGON_BIT);
    // The glyphs are pictures on polygons.
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    m_textSet->draw({});
    glPopAttrib();
    glPopMatrix();
}
