#pragma once

#include "sgl/draw/sglCull.h"
#include "sgl/draw/sglFrameStats.h"
#include "sgl/nodes/sglScene.h"
#include "sgl/nodes/sglViewPlatform.h"

#include <array>
#include <optional>

/// Draws a scene, as a view platform sees it, into a rectangle of the current frame buffer.
/// A picture takes `updateScene`, `cull` and `draw`, in this order and with one context current;
/// each does nothing without scene or platform. Clearing the buffers is the caller's business.
class sglView {
public:
    /// Called before anything is drawn, with the view's matrix loaded.
    using PreDrawCallback = void (*)(void* userData);

    sglView() = default;
    sglView(const sglView&) = delete;
    sglView& operator=(const sglView&) = delete;

    void setViewport(int x, int y, int width, int height);
    void getViewport(int& x, int& y, int& width, int& height) const;
    /// Limits drawing to x, y, width and height in the frame buffer; empty for the whole viewport.
    void setScissor(const std::optional<std::array<int, 4>>& box) { m_scissor = box; }
    void setClearColor(float red, float green, float blue, float alpha);

    void setScene(sglScene* scene) { m_scene = scene; }
    /// Not held: whoever owns the platform takes it away before it goes.
    void setViewPlatform(sglViewPlatform* platform) { m_platform = platform; }
    void setSceneAndPlatform(sglScene* scene, sglViewPlatform* platform);

    /// State that nothing in the scene can change.
    void setOverrideStatelets(sglScene::Statelets statelets);
    const sglScene::Statelets& getOverrideStatelets() const { return m_overrides; }
    void setPreDrawCallback(PreDrawCallback callback, void* userData);
    /// Shows the frame rate in the lower left corner.
    void setFrameRateOverlay(bool on) { m_showFrameRate = on; }
    /// Counts what is drawn, and writes the averages to the standard error every two seconds.
    void setStatisticsMode(bool on);
    /// Since the last report; null outside of statistics mode.
    const sglFrameStats* getStatistics() const { return m_statistics ? &*m_statistics : nullptr; }

    void updateScene();
    void cull();
    void draw();

    /// The root's coordinates to the eye's, as of the last cull.
    const sglMatrixf& getViewMatrix() const { return m_viewMatrix; }
    sglCull<float>& getCull() { return m_cull; }

private:
    bool isComplete() const;
    void drawFrameRate() const;
    void reportStatistics();

    sglVec4f m_clearColor{0, 0, 0, 1};
    int m_x = 0, m_y = 0, m_width = 640, m_height = 480;
    std::optional<std::array<int, 4>> m_scissor;
    sglRef<sglScene> m_scene;
    sglViewPlatform* m_platform = nullptr;
    sglMatrixf m_viewMatrix;
    sglCull<float> m_cull;
    sglScene::Statelets m_overrides;
    PreDrawCallback m_preDraw = nullptr;
    void* m_preDrawData = nullptr;

    sglTimeStamp m_lastReport = sglTimeStamp::now();
    unsigned m_frameCount = 0; ///< since the last report
    double m_cullTime = 0;     ///< in seconds, since the view was made or last reported
    double m_drawTime = 0;
    double m_frameRate = 0; ///< culls a second, renewed every two seconds
    bool m_showFrameRate = false;
    std::optional<sglFrameStats> m_statistics;
};
