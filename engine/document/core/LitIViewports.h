#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "sgl/sglVec.h"

#include <cstdint>
#include <optional>
#include <vector>

class CLitActor;
class CLitBufferColor;
class CLitFrame;
class CLitSaveContext;
class CLitView;
class CLitViewport;
class CLitViewportPropSet;
class QPoint;
class QString;
namespace platform {
class XmlElement;
}

/// What the document core and its scene manager ask of the viewport manager, which implements it.
/// Each viewport may be null.
class CLitIViewports {
public:
    virtual CLitViewport* GetCurrentViewport() const = 0;
    virtual CLitViewport* GetMainViewport() const = 0;
    virtual CLitViewport* GetFirstViewport() const = 0;
    /// The one that received the last mouse move; the first one until then.
    virtual CLitViewport* GetPointerViewport() const = 0;
    virtual CLitViewportPropSet* GetSettings() = 0;
    /// Of the current viewport; -1 without one.
    /// @{
    virtual std::int32_t GetRenderMode() const = 0;
    virtual std::int32_t GetOutlineMode() const = 0;
    virtual bool AreMeshOutlinesShown() const = 0;
    /// In pixels; 0 without one.
    virtual int GetWidth() const { return 0; }
    /// Where its camera stands, looking along -z; false without one.
    virtual bool GetCameraFrame(CLitFrame& /*frame*/) const { return false; }
    /// @}

    /// The point of the scene under a pixel of the main viewport; empty when nothing is there.
    virtual std::optional<sglVec3f> ReadPointAtPixel(const QPoint& /*pixel*/) const { return {}; }
    /// The point under a pixel of the current viewport on the plane through a point that faces the
    /// viewer; empty without a viewport.
    virtual std::optional<sglVec3f> GetPointOnViewPlane(const QPoint& /*pixel*/,
                                                        const sglVec3f& /*through*/) const {
        return {};
    }

    /// A change that the current viewport shows frame by frame
    /// @{
    /// There is a current viewport, and it isn't locked.
    virtual bool CanDrawCurrent() const { return false; }
    /// Answers the former mark.
    virtual bool SetInTransition(bool /*on*/) { return false; }
    /// One frame, now.
    virtual void DrawCurrent() {}
    /// @}

    /// 0 draws at once as far as time allows.
    virtual void RedrawAll(int mode) = 0;
    /// The same for the current viewport, if there is one.
    virtual void RedrawCurrent(int /*mode*/) {}
    /// One picture now in each viewport that isn't locked, as fast as it goes.
    virtual void DrawAll() {}
    /// Draws the current viewport now, for a thumbnail, and answers the picture, scaled to fit;
    /// null when it can't.
    virtual LitForwardRef<CLitBufferColor> CapturePicture(int /*width*/, int /*height*/) {
        return nullptr;
    }
    /// Shows in the current viewport how far a long task is, from 0 to 1.
    virtual void ShowProgress(float /*done*/, const QString& /*text*/) {}
    /// Shows outlines that were made since, and redraws.
    virtual void RefreshOutlines() = 0;
    /// While locked, no viewport draws. Locks nest.
    virtual void PushRedrawLockAll(int lock) = 0;
    virtual void PopRedrawLockAll() = 0;

    /// What the current viewport shows as a view that no list holds, and such a view applied at
    /// once.
    /// @{
    virtual LitForwardRef<CLitView> CaptureView() { return nullptr; }
    virtual void ApplyView(const LitForwardRef<CLitView>& /*view*/) {}
    /// @}
    /// Views in documents
    /// @{
    /// Appends a "Server" section for each of the document's lists of views that has one to write;
    /// or the listed views alone.
    virtual void SaveViews(const platform::XmlElement& /*document*/, CLitSaveContext* /*context*/,
                           const std::vector<CLitView*>* /*views*/ = nullptr) const {}
    /// The view that holds what is animated of a viewport, into the viewport's element.
    virtual void SaveAnimationView(const CLitViewport& /*viewport*/,
                                   const platform::XmlElement& /*element*/,
                                   CLitSaveContext* /*context*/) const {}
    /// Before the views are saved. Appends the files.
    virtual void SaveViewThumbnails(std::vector<QString>& /*files*/) {}
    /// What stands for the document in file dialogs, from the first view or as it is shown now: a
    /// bitmap of at most 128 by 100 pixels.
    virtual bool SaveDocumentPicture(const QString& /*path*/) { return false; }
    /// @}
    /// Shows, hides or ghosts an actor.
    virtual void ApplyVisibilityMode(CLitActor* actor, std::int32_t mode) = 0;
    /// Actors by what is shown of them: living, invisible or ghostly.
    virtual void AddActorsToVisibilitySets(const std::vector<CLitActor*>& actors) = 0;
    virtual void ClearVisibilitySets() = 0;
    /// When the document ends: its views and cutting planes go.
    virtual void ReleaseViewsAndPlanes() {}

protected:
    ~CLitIViewports() = default;
};
