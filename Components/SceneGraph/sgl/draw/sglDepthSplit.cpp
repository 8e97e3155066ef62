/*
 * Separates what is drawn by a stored depth, with the fixed-function pipeline alone. The
 * constructor binds the depths to the last texture unit, lays them over the viewport with
 * generated coordinates and turns each comparison into alpha, so that the alpha test can drop the
 * pixels that fail. After that keepBehind chooses the side and setOn suspends or resumes the test.
 * The constructor, the destructor and both methods leave unit 0 active.
 */
#include "sgl/draw/sglDepthSplit.h"

#include "sgl/draw/sglCapabilities.h"
#include "sgl/draw/sglEntryPoints.h"
#include "sgl/sglMatrix.h"

sglDepthTarget* sgl::s_depth_target = nullptr;

namespace {

constexpr GLenum COORDINATES[] = {GL_S, GL_T, GL_R, GL_Q};

GLenum unitOfDepths() { return GLenum(GL_TEXTURE0 + sglDepthSplit::getUnit()); }

/// From the eye's coordinates to the texture's, whose third is the depth.
sglMatrixf matrixToTexture() {
    sglMatrixf projection;
    glGetFloatv(GL_PROJECTION_MATRIX, projection.data());
    float area[4], size[2];
    glGetFloatv(GL_VIEWPORT, area);
    // The size is that of the texture bound to the active unit, so the constructor has to bind it
    // before it calls this.
    glGetTexLevelParameterfv(GL_TEXTURE_2D, 0, GL_TEXTURE_WIDTH, &size[0]);
    glGetTexLevelParameterfv(GL_TEXTURE_2D, 0, GL_TEXTURE_HEIGHT, &size[1]);
    sglMatrixf toTexture;
    // From -1..1 to the part of the texture that the viewport covers. With a viewport 800 wide at
    // 0 and a texture 1024 wide, scale and offset are both 0.390625, so -1 becomes 0 and 1 becomes
    // 0.78125.
    for (int axis = 0; axis < 2; ++axis) {
        toTexture[5 * axis] = area[2 + axis] / size[axis] / 2;
        toTexture[12 + axis] = (area[axis] + area[2 + axis] / 2) / size[axis];
    }
    toTexture[10] = 0.5f;
    // A surface drawn again at a stored depth of 0.5 is compared as 0.499996, so small rounding
    // differences don't put it behind itself.
    toTexture[14] = 0.5f - sglDepthSplit::TOLERANCE;
    return toTexture * projection;
}

} // namespace

bool sglDepthSplit::isSupported() {
    constexpr int UNITS_OF_OTHERS = 3;
    // The pointer is tested first, and a last unit of 3 means at least four units.
    return sgl::glActiveTexture && getUnit() >= UNITS_OF_OTHERS && sgl::s_depth_texture &&
           sgl::s_shadow && sgl::s_texenv_combine;
}

// The last one: materials don't get so far.
int sglDepthSplit::getUnit() {
    // Asked only once, so the first call needs a current context.
    static const int s_unit = [] {
        GLint count = 1;
        glGetIntegerv(GL_MAX_TEXTURE_UNITS, &count);
        return count - 1;
    }();
    return s_unit;
}

sglDepthSplit::sglDepthSplit(unsigned depths) {
    sgl::glActiveTexture(unitOfDepths());
    glBindTexture(GL_TEXTURE_2D, depths);
    constexpr int PARAMETERS[][2] = {{GL_TEXTURE_MIN_FILTER, GL_NEAREST},
                                     {GL_TEXTURE_MAG_FILTER, GL_NEAREST},
                                     {GL_TEXTURE_COMPARE_MODE, GL_COMPARE_R_TO_TEXTURE},
                                     {GL_DEPTH_TEXTURE_MODE, GL_ALPHA}};
    for (const auto& [name, value] : PARAMETERS)
        glTexParameteri(GL_TEXTURE_2D, GLenum(name), value);

    const sglMatrixf toTexture = matrixToTexture();
    glMatrixMode(GL_TEXTURE);
    glLoadIdentity();
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
    // OpenGL multiplies eye planes by the inverse of the current model-view matrix. With the
    // identity they stay in eye coordinates, whatever transform is set.
    glLoadIdentity();
    for (int row = 0; row < 4; ++row) {
        const float plane[] = {toTexture[row], toTexture[4 + row], toTexture[8 + row],
                               toTexture[12 + row]};
        glTexGeni(COORDINATES[row], GL_TEXTURE_GEN_MODE, GL_EYE_LINEAR);
        glTexGenfv(COORDINATES[row], GL_EYE_PLANE, plane);
        glEnable(GLenum(GL_TEXTURE_GEN_S + row));
    }
    glPopMatrix();

    // Colours stay; the opacity is lost where the comparison fails.
    constexpr int COMBINATION[][2] = {
        {GL_TEXTURE_ENV_MODE, GL_COMBINE}, {GL_COMBINE_RGB, GL_REPLACE},
        {GL_SOURCE0_RGB, GL_PREVIOUS},     {GL_OPERAND0_RGB, GL_SRC_COLOR},
        {GL_COMBINE_ALPHA, GL_MODULATE},   {GL_SOURCE0_ALPHA, GL_PREVIOUS},
        {GL_OPERAND0_ALPHA, GL_SRC_ALPHA}, {GL_SOURCE1_ALPHA, GL_TEXTURE},
        {GL_OPERAND1_ALPHA, GL_SRC_ALPHA}};
    for (const auto& [name, value] : COMBINATION)
        glTexEnvi(GL_TEXTURE_ENV, GLenum(name), value);
    sgl::glActiveTexture(GL_TEXTURE0);
    glAlphaFunc(GL_GREATER, 0);
    setOn(true);
}

sglDepthSplit::~sglDepthSplit() {
    setOn(false);
    sgl::glActiveTexture(unitOfDepths());
    glBindTexture(GL_TEXTURE_2D, 0);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    for (int row = 0; row < 4; ++row)
        glDisable(GLenum(GL_TEXTURE_GEN_S + row));
    sgl::glActiveTexture(GL_TEXTURE0);
}

void sglDepthSplit::keepBehind(bool behind) {
    sgl::glActiveTexture(unitOfDepths());
    // Equal depths belong to the side that is not behind. The function is stored in the texture,
    // and the constructor doesn't set it.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC, behind ? GL_GREATER : GL_LEQUAL);
    sgl::glActiveTexture(GL_TEXTURE0);
}

void sglDepthSplit::setOn(bool on) {
    s_active = on;
    sgl::glActiveTexture(unitOfDepths());
    on ? glEnable(GL_TEXTURE_2D) : glDisable(GL_TEXTURE_2D);
    sgl::glActiveTexture(GL_TEXTURE0);
    on ? glEnable(GL_ALPHA_TEST) : glDisable(GL_ALPHA_TEST);
}
