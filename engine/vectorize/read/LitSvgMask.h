#pragma once

#include "engine/render/images/LitImage.h"
#include "engine/vectorize/LitVectorElement.h"

#include <map>

/// Photos of converted pages have their opacity in a second picture, the mask, that lies where they
/// do.
class CLitSvgMasks {
public:
    /// Where the mask is such a picture, and the group shows nothing but a photo below it, the
    /// photo becomes transparent by the darkness of the mask. Does nothing else.
    void Apply(CLitVectorGroup& group, const CLitVectorElement& mask);

private:
    /// By photo and mask, since a page may show them often.
    std::map<std::pair<const CLitImage*, const CLitImage*>, LitRef<CLitImage>> m_masked;
};
