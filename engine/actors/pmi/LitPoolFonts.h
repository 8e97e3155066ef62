#pragma once

#include "Fennix/values/LitLogFont.h"
#include "sgl/base/sglRef.h"

#include <vector>

class sglTextureFont;

/// One texture font for each font description. All GL contexts share their textures, so one pool
/// serves all documents; for the user-interface thread only.
class CLitPoolFonts {
public:
    static CLitPoolFonts& Instance();

    /// Characters that the font lacks are drawn as dots.
    sglRef<sglTextureFont> GetTextureFont(const CLitLogFont& font);
    /// Texts keep the fonts that they have.
    void ReleaseAll();

private:
    std::vector<std::pair<CLitLogFont, sglRef<sglTextureFont>>> m_entries;
};
