#pragma once

/// Lends the renderer a depth buffer of its own beside the picture that it draws.
class sglDepthTarget {
public:
    virtual ~sglDepthTarget() = default;
    /// What is drawn goes to the depth buffer, which is empty and as large as the picture, until
    /// `end`. False when there is none.
    virtual bool begin() = 0;
    /// The texture that holds the depths.
    virtual unsigned end() = 0;
};

/// While this lives, what is drawn keeps only the pixels that lie behind the depths of a texture,
/// or only the others. The context is set up for a picture of that size. Programs have to see to it
/// by themselves: the comparison's result is the texture's alpha.
class sglDepthSplit {
public:
    explicit sglDepthSplit(unsigned depths);
    ~sglDepthSplit();
    sglDepthSplit(const sglDepthSplit&) = delete;
    sglDepthSplit& operator=(const sglDepthSplit&) = delete;

    static bool isSupported();
    /// Where the texture is bound.
    static int getUnit();
    /// Whether one is in force.
    static bool isActive() { return s_active; }
    void keepBehind(bool behind);
    /// Off, everything is kept.
    void setOn(bool on);

    /// What a depth has to be less by than the texture's to lie before it: it comes out a little
    /// different on its two ways.
    static constexpr float TOLERANCE = 4e-6f;

private:
    static inline bool s_active = false;
};

namespace sgl {

/// Null where surfaces that one can see through are only sorted as wholes.
extern sglDepthTarget* s_depth_target;

} // namespace sgl
