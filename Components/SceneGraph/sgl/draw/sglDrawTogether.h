#pragma once

#include <typeinfo>

class sglDrawable;

/// Lives on the stack while a list of drawables is drawn. A small drawable may then put off what it
/// has to draw, for the next ones of its class to add theirs and for one call to draw it all.
class sglDrawTogether {
public:
    sglDrawTogether();
    ~sglDrawTogether();
    sglDrawTogether(const sglDrawTogether&) = delete;
    sglDrawTogether& operator=(const sglDrawTogether&) = delete;

    /// @name For who draws the list
    /// @{
    /// To be called before each drawable, and before the state that it needs is set.
    void begin(const sglDrawable& next, bool sameState);
    /// Draws what was put off. To be called before anything else is drawn.
    static void flush();
    /// @}

    /// @name For drawables
    /// @{
    /// Not for one that another draws as a part of itself.
    static bool mayPutOff(const sglDrawable& drawable);
    /// `draw` will be called once. Until then OpenGL's state is the one that the list began the
    /// drawable with, but for the model-view matrix.
    static void putOff(void (*draw)()) { s_draw = draw; }
    /// @}

private:
    static inline sglDrawTogether* s_innermost = nullptr;
    static inline void (*s_draw)() = nullptr;

    sglDrawTogether* const m_outer;
    const sglDrawable* m_drawable = nullptr;
    const std::type_info* m_class = nullptr;
};
