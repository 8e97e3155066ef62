#include "engine/scene/drawn/LitDrawHack.h"

CLitDrawHack::CLitDrawHack() {
    setDrawFunction([](sglDrawable& drawable, const sglTexCoordList& texCoords) {
        static_cast<CLitDrawHack&>(drawable).drawImpl(texCoords);
    });
    // What they draw depends on the view.
    setDisplayListEnabled(false);
}
