#pragma once

#include "engine/vectorize/LitVectorElement.h"

/// Reads a file into a vector drawing. One reader serves one load.
class CLitVectorImageLoader {
public:
    virtual ~CLitVectorImageLoader() = default;

    /// Null on failure; a message has then told the user why.
    virtual LitRef<CLitVectorGroup> Load(const QString& path) = 0;
};

/// Every CGM file is an empty drawing; it isn't opened.
class CLitVectorImageLoaderCGM : public CLitVectorImageLoader {
public:
    LitRef<CLitVectorGroup> Load(const QString& /*path*/) override {
        return LitMake<CLitVectorGroup>();
    }
};
