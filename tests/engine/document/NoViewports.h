/*
 * Answers the viewport interface with nulls, -1 and empty bodies, so that code which needs such a
 * document can run in a test without drawing.
 */
#pragma once

#include "engine/document/LitIViewports.h"
#include "Fennix/LitObject.h"

/// A document without viewports that does nothing; a test may give it a current one.
struct NoViewports : CLitObject, CLitIViewports {
    CLitViewport* GetCurrentViewport() const override { return m_pCurrent; }
    CLitViewport* GetMainViewport() const override { return nullptr; }
    CLitViewport* GetFirstViewport() const override { return nullptr; }
    CLitViewport* GetPointerViewport() const override { return nullptr; }
    CLitViewportPropSet* GetSettings() override { return nullptr; }
    std::int32_t GetRenderMode() const override { return -1; }
    std::int32_t GetOutlineMode() const override { return -1; }
    bool AreMeshOutlinesShown() const override { return false; }
    void RedrawAll(int) override {}
    void RedrawCurrent(int) override {}
    void DrawAll() override {}
    // Null even for a valid size, so code under test has to cope with getting no picture.
    LitForwardRef<CLitBufferColor> CapturePicture(int, int) override { return nullptr; }
    void RefreshOutlines() override {}
    void PushRedrawLockAll(int) override {}
    void PopRedrawLockAll() override {}
    void ApplyVisibilityMode(CLitActor*, std::int32_t) override {}
    void AddActorsToVisibilitySets(const std::vector<CLitActor*>&) override {}
    void ClearVisibilitySets() override {}

    // Not owned: the test keeps the viewport alive for as long as it's set. The main, first and
    // pointer viewports stay null regardless.
    CLitViewport* m_pCurrent = nullptr;
};
