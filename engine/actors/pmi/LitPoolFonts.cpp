/*
 * Hands out texture fonts by description, making a font at its first request and keeping it until
 * the Qt application shuts down.
 */
#include "engine/actors/pmi/LitPoolFonts.h"

#include "platform/GlyphFont.h"
#include "sgl/text/sglTextureFont.h"
#include "sgl/texture/sglTexture2D.h"

#include <QCoreApplication>
#include <QFont>

CLitPoolFonts& CLitPoolFonts::Instance() {
    static CLitPoolFonts pool;
    // Fonts and textures can't outlive the application.
    [[maybe_unused]] static const bool registered =
        (qAddPostRoutine([] { pool.ReleaseAll(); }), true);
    return pool;
}

sglRef<sglTextureFont> CLitPoolFonts::GetTextureFont(const CLitLogFont& font) {
    // Equal descriptions share one font and so one atlas.
    for (const auto& [description, known] : m_entries)
        if (description == font) return known;
    const auto made =
        sglMake<sglTextureFont>(std::make_shared<platform::GlyphFont>(font.ToFont()), U'.');
    made->getAtlas()->setAutoMipmap(true);
    // This filter reads the mipmap levels, so it depends on the automatic mipmaps switched on
    // above.
    made->getAtlas()->setMinFilter(GL_LINEAR_MIPMAP_LINEAR);
    m_entries.emplace_back(font, made);
    return made;
}

// Drops the pool's references only; a font still referenced elsewhere lives on.
void CLitPoolFonts::ReleaseAll() { m_entries.clear(); }
