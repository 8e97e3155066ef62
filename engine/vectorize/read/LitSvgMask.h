#pragma once

#include "engine/render/images/LitImage.h"
#include "engine/vectorize/LitVectorElement.h"

#include <map>

/// What is seen through a clip path or a mask, as triangles. Of a mask that fades by its
/// brightness, what is black hides all below it.
std::vector<sglVec3f> ListSeenTriangles(const CLitVectorElement& element, bool fades);

/// Photos of converted pages have their opacity in a second picture, the mask, that lies where they
/// do.
class CLitSvgMasks {
public:
    /// Where the mask is such a picture, and the group shows nothing but a photo below it, the
    /// photo becomes transparent by the darkness of the mask. Does nothing else.
    void Apply(CLitVectorGroup& group, const CLitVectorElement& mask);
    /// The opacity that a mask gives to what it is for, if it has one colour. 1 for all others.
    float GetLight(const CLitVectorElement& mask);

private:
    /// A page may use them often.
    std::map<const CLitVectorElement*, float> m_lights;
    /// By photo and mask, since a page may show them often.
    std::map<std::pair<const CLitImage*, const CLitImage*>, LitRef<CLitImage>> m_masked;
};
