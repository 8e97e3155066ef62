/*
 * Takes one viewport through its frame: `updateScene`, then `cull`, then `draw`, each of which
 * does nothing until scene, platform and camera are set. `cull` leaves the view matrix and the
 * collected scene for `draw`, so it has to come first. Both add up their times, which `draw`
 * reports with the other statistics once an interval has passed.
 */
#include "sgl/draw/sglView.h"

#include "sgl/draw/sglCapabilities.h"
#include "sgl/sgl.h"
#include "sgl/text/sglBitmapFont.h"

#include <algorithm>
#include <cstdio>
#include <iostream>

namespace {

constexpr double REPORT_INTERVAL = 2; // seconds

sglFrustum<float> toFloat(const sglFrustum<double>& frustum) {
    sglFrustum<float> result;
    result.count = frustum.count;
    for (int i = 0; i < frustum.count; ++i)
        result.planes[i] = sglVec4f(frustum.planes[i]);
    return result;
}

} // namespace

void sglView::setViewport(int x, int y, int width, int height) {
    m_x = x;
    m_y = y;
    m_width = width;
    m_height = height;
}

void sglView::getViewport(int& x, int& y, int& width, int& height) const {
    x = m_x;
    y = m_y;
    width = m_width;
    height = m_height;
}

void sglView::setClearColor(float red, float green, float blue, float alpha) {
    m_clearColor = {red, green, blue, alpha};
}

void sglView::setSceneAndPlatform(sglScene* scene, sglViewPlatform* platform) {
    setScene(scene);
    setViewPlatform(platform);
}

void sglView::setOverrideStatelets(sglScene::Statelets statelets) {
    m_overrides = std::move(statelets);
}

void sglView::setPreDrawCallback(PreDrawCallback callback, void* userData) {
    m_preDraw = callback;
    m_preDrawData = userData;
}

bool sglView::isComplete() const { return m_scene && m_platform && m_platform->getCamera(); }

void sglView::updateScene() {
    if (isComplete()) m_scene->nextFrame();
}

void sglView::cull() {
    if (!isComplete()) return;
    // Frames are counted here, but `draw` turns the count into a rate.
    ++m_frameCount;
    const sglTimeStamp start = sglTimeStamp::now();
    m_platform->getViewMatrix(m_viewMatrix);
    m_scene->cull(m_cull, m_viewMatrix, toFloat(m_platform->getCamera()->getFrustum()),
                  m_overrides);
    m_cullTime += (sglTimeStamp::now() - start).toSeconds();
}

void sglView::draw() {
    if (!isComplete()) return;
    const sglTimeStamp start = sglTimeStamp::now();
    glViewport(m_x, m_y, m_width, m_height);
    const auto [x, y, width, height] = m_scissor.value_or(std::array{m_x, m_y, m_width, m_height});
    glScissor(x, y, width, height);
    // Unlike drawing, glClear heeds the scissor rectangle and not the viewport, so this keeps
    // clearing within the view.
    glEnable(GL_SCISSOR_TEST);
    glClearColor(m_clearColor.x, m_clearColor.y, m_clearColor.z, m_clearColor.w);
    glClearDepth(1);
    m_platform->getCamera()->apply();
    // The callback finds the matrix of the last `cull` loaded and can draw in the coordinates of
    // the scene.
    if (m_preDraw) {
        glMatrixMode(GL_MODELVIEW);
        glLoadMatrixf(m_viewMatrix.data());
        m_preDraw(m_preDrawData);
    }
    m_cull.draw();
    if (m_statistics) {
        m_statistics->frames += 1;
        const auto lights = float(m_cull.getLightProcessor().getNumLights());
        m_statistics->lightsDesired += lights;
        // With 12 lights in the scene and 8 in the driver, 12 are desired and 8 used.
        m_statistics->lightsUsed += std::min(lights, float(sgl::s_num_lights));
        m_cull.getPool().accumulateStatistics(*m_statistics);
    }

    const sglTimeStamp end = sglTimeStamp::now();
    // OpenGL may queue commands, so this is the time to issue them, not necessarily to finish
    // them.
    m_drawTime += (end - start).toSeconds();
    const double elapsed = (end - m_lastReport).toSeconds();
    if (elapsed > REPORT_INTERVAL) {
        if (m_statistics) reportStatistics();
        // 150 frames in 2.5 seconds give 60. The rate shown stays the same until the next interval
        // ends.
        m_frameRate = m_frameCount / elapsed;
        m_frameCount = 0;
        m_lastReport = end;
    }
    if (m_showFrameRate) drawFrameRate();
    // Errors stay recorded until asked for, so this one may stem from any earlier call, the
    // callback's included.
    if (const GLenum error = glGetError(); error != GL_NO_ERROR)
        std::cerr << "glGetError() = 0x" << std::hex << error << std::dec << std::endl;
}

void sglView::setStatisticsMode(bool on) {
    m_statistics = on ? std::optional(sglFrameStats()) : std::nullopt;
    // Times add up even while statistics are off, so they start afresh together with the interval.
    m_cullTime = m_drawTime = 0;
    m_frameCount = 0;
    m_lastReport = sglTimeStamp::now();
}

void sglView::reportStatistics() {
    // Needs statistics that are on. `draw` has counted its frame by now, so the divisor is at
    // least 1, and the division has to come before `reset`.
    std::cerr << "avg. cull time: " << m_cullTime / m_statistics->frames << '\n'
              << "avg. draw time: " << m_drawTime / m_statistics->frames << '\n';
    m_statistics->average();
    m_statistics->print(std::cerr, {});
    m_statistics->reset();
    m_cullTime = m_drawTime = 0;
}

void sglView::drawFrameRate() const {
    const sglBitmapFont* font = sgl::getDefaultBitmapFont();
    if (!font) return;
    char text[64];
    std::snprintf(text, sizeof text, "framerate = %.2f", m_frameRate);

    glDisable(GL_DEPTH_TEST);
    glMatrixMode(GL_PROJECTION);
    glPushMatrix();
    glLoadIdentity();
    // One unit is one pixel, with the origin at the lower left corner of the viewport.
    glOrtho(0, m_width, 0, m_height, -1, 1);
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    glEnable(GL_BLEND);
    // glRasterPos takes over the color current at its call, so the color has to be set before it.
    glColor3f(1, 1, 0.5f);
    glRasterPos3f(1, 1, 0);
    font->draw(text);
    glDisable(GL_BLEND);
    glMatrixMode(GL_PROJECTION);
    glPopMatrix();
    glMatrixMode(GL_MODELVIEW);
    glEnable(GL_DEPTH_TEST);
}
