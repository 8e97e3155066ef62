#pragma once

/// All of OpenGL's state, and its projection and modelview matrices, come back when it ends.
/// Meanwhile it draws into a target of that size: plainly, with identity matrices and without any
/// test, blending, texture or clip plane.
class LitPlainGLState {
public:
    LitPlainGLState(int width, int height);
    ~LitPlainGLState();
    LitPlainGLState(const LitPlainGLState&) = delete;
    LitPlainGLState& operator=(const LitPlainGLState&) = delete;
};
