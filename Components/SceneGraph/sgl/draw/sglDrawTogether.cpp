/*
 * Keeps at most one postponed draw call for all lists, and nested lists restore the outer one when
 * they end.
 */
#include "sgl/draw/sglDrawTogether.h"

#include "sgl/geosets/sglDrawable.h"

#include <utility>

sglDrawTogether::sglDrawTogether() : m_outer(s_innermost) {
    flush();
    s_innermost = this;
}

sglDrawTogether::~sglDrawTogether() {
    flush();
    s_innermost = m_outer;
}

void sglDrawTogether::begin(const sglDrawable& next, bool sameState) {
    // Another state or class ends the batch, while the old state is still set.
    if (s_draw && !(sameState && m_class && *m_class == typeid(next))) flush();
    m_drawable = &next;
    m_class = &typeid(next);
}

void sglDrawTogether::flush() {
    // Cleared before the call, so a nested flush finds nothing.
    if (s_draw) std::exchange(s_draw, nullptr)();
}

bool sglDrawTogether::mayPutOff(const sglDrawable& drawable) {
    return s_innermost && s_innermost->m_drawable == &drawable;
}
