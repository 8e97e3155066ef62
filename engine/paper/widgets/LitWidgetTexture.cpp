/*
 * Holds one image as a texture and draws it over a rectangle or a convex part of it, tinted by the
 * current colour. SetImage only prepares the texture object; Draw binds and applies it, so it
 * needs a current GL context. With no usable image the same polygon is filled with the plain
 * colour.
 */
#include "engine/paper/widgets/LitWidgetTexture.h"

#include "engine/render/images/LitImage.h"
#include "sgl/state/sglStateCache.h"
#include "sgl/texture/sglTexture2D.h"

#include <QPolygonF>

#include <GL/gl.h>

// Defined here because the header only declares sglTexture2D, and releasing the reference needs
// the whole class.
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
    Draw(rect, {{rect.topLeft(), rect.topRight(), rect.bottomRight(), rect.bottomLeft()}});
}

void LitWidgetTexture::Draw(const QRectF& rect, const QPolygonF& part) const {
    if (m_texture && m_texture->isValid()) {
        m_texture->bind();
        sglStateCache cache;
        m_texture->apply(cache, 0);
        // Keeps linear filtering at the border from mixing in the opposite edge.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    }
    glBegin(GL_POLYGON);
    for (const QPointF& point : part) {
        // Flipped, since the first image row belongs at the bottom: y at the bottom gives 0, at
        // the top 1. The rectangle must have width and height.
        glTexCoord2d((point.x() - rect.left()) / rect.width(),
                     (rect.bottom() - point.y()) / rect.height());
        glVertex2d(point.x(), point.y());
    }
    glEnd();
    glDisable(GL_TEXTURE_2D);
}
