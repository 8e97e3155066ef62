#include "engine/paper/widgets/LitWidgetTexture.h"

#include "engine/render/images/LitImage.h"
#include "sgl/state/sglStateCache.h"
#include "sgl/texture/sglTexture2D.h"

#include <QRectF>

#include <GL/gl.h>

LitWidgetTexture::LitWidgetTexture() = default;
LitWidgetTexture::~LitWidgetTexture() = default;

void LitWidgetTexture::SetImage(const CLitImage* image) {
    m_texture = nullptr;
    if (!image || !image->HasPixels()) return;
    m_texture = sglMake<sglTexture2D>();
    m_texture->setImage(image->GetPixels(), image->GetFormat(), image->GetComponentType(),
                        int(image->GetWidth()), int(image->GetHeight()));
    m_texture->setAutoMipmap(true);
    m_texture->setMinFilter(GL_LINEAR_MIPMAP_LINEAR);
    m_texture->setMagFilter(GL_LINEAR);
}

void LitWidgetTexture::Draw(const QRectF& rect) const {
    if (m_texture && m_texture->isValid()) {
        m_texture->bind();
        sglStateCache cache;
        m_texture->apply(cache, 0);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    }
    const auto corner = [](float u, float v, const QPointF& point) {
        glTexCoord2f(u, v);
        glVertex2d(point.x(), point.y());
    };
    glBegin(GL_QUADS);
    corner(0, 1, rect.topLeft());
    corner(1, 1, rect.topRight());
    corner(1, 0, rect.bottomRight());
    corner(0, 0, rect.bottomLeft());
    glEnd();
    glDisable(GL_TEXTURE_2D);
}
