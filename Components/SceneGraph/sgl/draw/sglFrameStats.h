#pragma once

#include "sgl/draw/sglRenderStats.h"

#include <iosfwd>
#include <string>
#include <unordered_set>

class sglTexture;
struct sglDrawItem;

/// Drawing statistics of several frames: beside the geometry, the state that it was drawn in.
class sglFrameStats : public sglRenderStats {
public:
    /// `previous` is the item drawn before it; null for the first of a frame.
    void addItem(const sglDrawItem& item, const sglDrawItem* previous);
    /// Each texture counts once.
    void addTexture(sglTexture& texture);
    /// Makes all numbers those of one frame.
    void average();
    void reset() { *this = sglFrameStats(); }
    void print(std::ostream& stream, const std::string& indent) const;

    float frames = 0;
    float lightsUsed = 0, lightsDesired = 0;
    float transforms = 0, stateChanges = 0;
    float totalSets = 0, listedSets = 0, depthSortedSets = 0, occlusionTestedSets = 0,
          occludedSets = 0, litSets = 0, texturedSets = 0;
    /// Memory in bytes.
    float textures = 0, idealTextureMemory = 0, likelyTextureMemory = 0;
    float textStrings = 0;

private:
    std::unordered_set<const sglTexture*> m_texturesSeen;
};
