#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/commands/history/LitIObsCommands.h"
#include "engine/document/core/LitForwardRef.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/scenemanager/LitIObsSceneManager.h"
#include "engine/geometry/math/LitBBox.h"
#include "engine/scene/tree/LitIObsAssy.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/settings/document/LitPrimitivePropSet.h"
#include "engine/viewport/LitIObsViewportManager.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "engine/views/LitIObsQueries.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitManager.h"

#include <array>
#include <memory>
#include <optional>

class CLitBufferColor;
class CLitCameraActor;
class CLitFrame;
class CLitLink;
class CLitRC;
class CLitView;
class LitActorBoxes;
enum class LitViewportMode : std::int32_t;
template <class T>
class CLitFList;

/// Visibility of an actor.
enum LitVisibilityMode : std::int32_t {
    LIT_MODE_SHOWN = 0,
    LIT_MODE_HIDDEN = 1,
    LIT_MODE_GHOSTED = 2
};

/// A document's viewports and what they share: saved views, render mode, display settings, what is
/// shown of each actor, cutting planes, and the camera actor.
///
/// Three viewports have a role: the current one, in which the user works; the main one, which was
/// added first; and the animation viewport, which the viewport tracks drive. Each may be null.
/// Functions that return actors in a list append to it.
class CLitViewportManager : public CLitIObsSceneManager,
                            public CLitIObsCommands,
                            public CLitIObsQueries,
                            public CLitIObsKeyframer,
                            public CLitIObsAssy,
                            public CLitDispatcher<CLitIObsViewportManager>,
                            public CLitModifiable,
                            public CLitVornicHandler,
                            public CLitManager,
                            public CLitViewportPropSet,
                            public CLitPrimitivePropSet {
public:
    CLitViewportManager();
    ~CLitViewportManager() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitViewportManager); }
    std::size_t GetMemoryUsage() const override;
    /// The settings.
    CLitPropertySet* Clone() const override { return CLitPropertySet::Clone(); }
    /// Makes the document's camera actor.
    void SetVornic(CLitVornic* core) override;

    /// Viewports
    /// @{
    /// False when it is listed already, or without a document.
    bool AddViewport(CLitViewport* viewport);
    bool RemoveViewport(CLitViewport* viewport);
    bool HasViewport(const CLitViewport* viewport) const;
    const std::vector<LitForwardRef<CLitViewport>>& GetViewports() const { return m_viewports; }
    CLitViewport* GetFirstViewport() const;
    /// By the number with which saved views name it.
    CLitViewport* FindViewportByNumber(std::uint32_t number) const;
    CLitViewport* GetCurrentViewport() const { return m_pCurrent; }
    bool IsCurrentViewport(const CLitViewport* viewport) const {
        return viewport && viewport == m_pCurrent;
    }
    CLitViewport* GetMainViewport() const { return m_pMain; }
    /// The one that received the last mouse move; the first one until then.
    CLitViewport* GetPointerViewport() const;
    bool IsAnimationViewport(const CLitViewport* viewport) const {
        return viewport && viewport == m_pAnimation;
    }
    /// Ignore viewports that weren't added. Null is allowed.
    /// @{
    void SetCurrentViewport(CLitViewport* viewport);
    void SetMainViewport(CLitViewport* viewport);
    void SetAnimationViewport(CLitViewport* viewport);
    /// Called on every mouse move.
    void SetPointerViewport(CLitViewport* viewport);
    /// @}
    /// Render context with which all others of the document share their objects; null before the
    /// first one.
    CLitRC* GetSharedRenderContext() const;
    /// @}

    /// For every viewport
    /// @{
    /// Modes of CLitViewport::Redraw.
    virtual void RedrawAll(int mode);
    /// One frame, now, in each that isn't locked.
    void DrawAll();
    /// See CLitViewport::PushRedrawLock.
    /// @{
    void PushRedrawLockAll(bool locked);
    void PopRedrawLockAll();
    /// @}
    /// Paints what has changed in lists and dialogs, and leaves the viewports as they are: between
    /// pictures that nobody is to see.
    void PaintOtherWindows();
    void SetInteractionModeAll(LitViewportMode mode);
    void InvalidateCachedImages();
    /// While suspended, no viewport follows its camera actor.
    void SuspendCameraObservation(bool on);
    /// `ask` lets the user confirm it first.
    void ResetDisplay(bool ask);
    /// Applies the render mode and the other states of the renderers again, and redraws.
    void RefreshRenderers();
    /// @}

    /// For every navigator
    /// @{
    void SetNavigationModeAll(int mode);
    void UpdateClipPlanesAll();
    void UpdateTargetDistanceAll();
    /// Discards what the navigators have measured of the scene.
    void ClearNavigatorHoldAll();
    /// Hold, clip planes and target distance, after the scene has changed.
    void RefreshNavigatorsAll();
    void FitNavigatorsToBox(const CLitBBox& box);
    /// Of the current viewport alone: changes of its properties are stored but not applied.
    /// @{
    void BlockNavigatorModifiers();
    void UnblockNavigatorModifiers();
    /// @}
    /// @}

    /// The current viewport; nothing happens without one
    /// @{
    int GetWidth() const;
    /// Frame of the viewport's camera, which looks along -z; false without a camera.
    bool GetCameraFrame(CLitFrame& frame) const;
    /// The point of the scene under a pixel of the main viewport; empty when nothing is there.
    std::optional<sglVec3f> ReadPointAtPixel(const QPoint& pixel) const;
    /// The point under a pixel of the current viewport on the plane through a point that faces the
    /// viewer; empty without a viewport.
    std::optional<sglVec3f> GetPointOnViewPlane(const QPoint& pixel, const sglVec3f& through) const;
    /// There is a current viewport that was painted, its window is shown, and it isn't locked.
    virtual bool CanDrawCurrent() const;
    /// Marks that a smooth transition is running; returns the former value.
    bool SetInTransition(bool on);
    /// One frame, now.
    virtual void DrawCurrent();
    /// The same for the current viewport, if there is one.
    virtual void RedrawCurrent(int mode);
    /// Draws the current viewport now, for a thumbnail, and answers the picture, scaled to fit;
    /// null when it can't. Panes beside the window don't make it narrower than the sheet.
    LitForwardRef<CLitBufferColor> CapturePicture(int width, int height);
    /// False while work is rescued: after a crash, or when the display has gone, whoever draws may
    /// wait for ever or end the process.
    bool m_bMayDraw = true;
    /// @}

    /// How everything is drawn
    /// @{
    CLitViewportPropSet* GetSettings() { return this; }
    /// LitRenderMode, common to all viewports.
    std::int32_t GetRenderMode() const { return m_nRenderMode; }
    /// Stores the mode only; CLitRenderer::ApplyRenderMode applies it.
    void SetRenderMode(std::int32_t mode) { m_nRenderMode = mode; }
    /// The one whose colours and styles the parts have. A document's own comes to them when all of
    /// them are loaded.
    std::int32_t GetModeOfParts() const { return m_nModeOfParts; }
    void SetModeOfParts(std::int32_t mode) { m_nModeOfParts = mode; }
    /// True when an environment variable makes documents start in the default render mode.
    static bool IsRenderModeOverridden();
    std::int32_t GetOutlineMode() const;
    bool AreMeshOutlinesShown() const;
    /// Shows outlines that have been built since the last frame, and redraws.
    void RefreshOutlines();
    void ToggleGroundGrid();
    /// The part of a picture of the viewport that lies on the paper; null without paper output.
    LitForwardRef<CLitBufferColor> CropToPaper(const CLitViewport& viewport,
                                               const CLitBufferColor& picture) const;
    /// Viewports show small pictures of their frame buffers.
    bool m_bShowFrameBuffers = false;
    /// The lens is rendering the view for its own image.
    bool m_bDiggerCapture = false;
    /// @}

    /// Actors by what is shown of them. Each is in one set.
    /// @{
    void AddActorToVisibilitySet(CLitActor* actor);
    /// Actors by what is shown of them: living, invisible or ghostly.
    void AddActorsToVisibilitySets(const std::vector<CLitActor*>& actors);
    void RemoveActorFromVisibilitySets(CLitActor* actor);
    void RemoveActorsFromVisibilitySets(const std::vector<CLitActor*>& actors);
    void ClearVisibilitySets();
    /// In the order in which they were added. Valid until an actor is added or removed.
    const std::vector<CLitActor*>& GetVisibilitySet(std::int32_t mode) const;
    std::size_t GetVisibilityCount(std::int32_t mode) const;
    /// Changes whenever an actor is added, removed or moved to another set.
    std::uint32_t GetVisibilityVersion() const { return m_nVisibilityVersion; }

    void CollectActorsOfMode(std::vector<CLitActor*>& list, std::int32_t mode) const;
    void CollectShownActors(std::vector<CLitActor*>& list) const;
    void CollectHiddenActors(std::vector<CLitActor*>& list) const;
    /// Shown ones first, then ghosted ones.
    void CollectDisplayedActors(std::vector<CLitActor*>& list) const;
    void CollectDisplayedActorSet(std::set<CLitActor*>& set) const;
    /// The parts among them.
    void CollectDisplayedPlainActors(std::vector<CLitActor*>& list) const;
    void CollectMeshActorsOfMode(std::vector<CLitActor*>& list, std::int32_t mode) const;
    void CollectShownMeshActors(std::vector<CLitActor*>& list) const;

    /// The opacity from the settings, adapted to the current viewport.
    std::uint8_t GetGhostOpacity() const;
    /// Shows, hides or ghosts an actor, with all that follows for scene, colours and outlines.
    /// `restore` gives a ghost its colour and opacity back; a ghost alpha of 0 is that of the
    /// settings.
    /// @{
    void SetActorVisibilityMode(CLitActor* actor, std::int32_t mode, bool restore = true,
                                std::uint8_t ghostAlpha = 0);
    void SetActorsVisibilityMode(const std::vector<CLitActor*>& actors, std::int32_t mode,
                                 bool restore = true, std::uint8_t ghostAlpha = 0);
    /// @}
    void ApplyVisibilityMode(CLitActor* actor, std::int32_t mode) {
        SetActorVisibilityMode(actor, mode);
    }
    /// @}

    /// Boxes in the world, up to date with the last publishing of the assembly tree
    /// @{
    /// Of all that is displayed and has an end.
    CLitBBox GetVisibleBox() const;
    /// The same, and without ground, grids and lights.
    struct VisibleBoxes {
        CLitBBox m_all;
        CLitBBox m_model;
    };
    VisibleBoxes ComputeVisibleBoxes() const;
    /// Of what is shown of the product, to fit cameras to.
    CLitBBox ComputeSceneBox() const;
    CLitBBox ComputeMeshBox() const;
    void InvalidateBoxes();
    /// Of the displayed actors one by one, to find those at a place.
    LitActorBoxes& GetActorBoxes() const;
    /// @}

    /// Cutting planes that are displayed, in the order of the tree. Not all may cut at the present
    /// time
    /// @{
    static constexpr std::size_t MOST_CUTTING_PLANES = 3;
    const std::vector<LitForwardRef<CLitActor>>& GetCuttingPlanes() const {
        return m_cuttingPlanes;
    }
    /// One too many first hides others.
    void AddCuttingPlane(CLitActor* plane);
    void RemoveCuttingPlane(CLitActor* plane);
    void HideAllCuttingPlanes();
    /// Updates everything that depends on the planes' positions.
    void ReapplyCuttingPlaneFrames();
    /// The selected one, or the only one.
    CLitActor* GetActiveCuttingPlane() const;
    bool IsAnyCuttingPlaneEnabled() const;
    void ReleaseCuttingPlanes() { m_cuttingPlanes.clear(); }
    /// @}

    /// The document's views. Kinds: 1 views, 2 configurations, 3 and 4 views from CAD data.
    /// @{
    CLitFList<CLitView>& GetViews(std::int32_t kind = 1) const;
    /// Has lists show only these views of kind 1, and what comes later; without any, all of them.
    void FilterViews(const std::vector<CLitView*>& views);
    bool IsFilteredOut(const CLitView& view) const;
    /// Adds the views of a file, as one step of the history, behind one of the document's or before
    /// all. `allInstances`: what a view says of an object holds for each whose identifier ends
    /// alike; `forceResolution` lets the only one do. False when the file can't be read.
    bool ImportViews(const QString& path, const CLitView* after, bool forceResolution,
                     bool allInstances);
    /// A view together with the annotations and the like that it shows
    /// @{
    bool ExportViewPublications(CLitView& view, const QString& path) const;
    /// What has a name that is taken gets another one. False when the file can't be read.
    bool ImportPublications(const QString& path);
    /// @}
    /// Views that users see, which excludes those behind captured images
    /// @{
    CLitView* GetFirstUserView() const;
    void CollectUserViews(std::vector<CLitView*>& list) const;
    /// @}
    CLitView* FindConfigurationByName(const QString& name) const;
    /// The one marked as default; null when none is.
    CLitView* GetDefaultConfiguration() const;
    /// Built in: everything as it was loaded.
    CLitView* GetNeutralConfiguration() const { return m_neutralConfiguration.get(); }
    /// Numbers in the names of views, layers, cutting planes and cutting lines: "View 3"
    /// @{
    enum class NameWord { LIT_VIEW, LIT_LAYER, LIT_CUTTING_PLANE, LIT_CUTTING_LINE, LIT_COUNT };
    /// Called for every name that is added to the document.
    void NoteName(NameWord word, const QString& name);
    /// One more than the largest number so far.
    QString MakeName(NameWord word);
    /// @}
    /// The identifier of the view from which "next" and "previous" step.
    const QString& GetCurrentViewName() const { return m_currentViewName; }
    void SetCurrentViewName(const QString& name) { m_currentViewName = name; }
    /// "ref:" and "guid:", "netguid:", "name:" or "index:" with a value, or "previous", "next",
    /// "first" or "last"; a value alone may be any of the four. Null when there is no such view.
    /// @{
    CLitView* FindViewByReference(const QString& reference) const;
    CLitView* ResolveViewReference(const QString& reference, const CLitFList<CLitView>& list) const;
    /// @}
    /// Links to views are stored with the view's identifier, and shown with its name.
    /// @{
    CLitLink LinkToViewIdent(const CLitLink& link) const;
    CLitLink LinkToViewName(const CLitLink& link) const;
    /// @}

    /// Pictures of views
    /// @{
    bool m_bThumbnailsValid = false;
    /// Renders each view off screen. `useCache` reads existing image files instead, `missingOnly`
    /// skips views that have a thumbnail.
    void MakeViewThumbnails(bool useCache, bool missingOnly);
    /// They are read or made again when the user rests.
    void DropViewThumbnails();
    /// The file from which the picture of a view can be read; empty when there is none.
    QString GetViewThumbnailPath(const CLitView& view) const;
    /// Before views are saved: those without an identifier get one.
    void IdentifyViews();
    /// Writes the pictures of the views into a folder, and returns the names of their files.
    std::vector<QString> SaveViewThumbnails(const QString& folder) const;
    /// Saves the document's thumbnail for file dialogs, a bitmap of at most 128 by 100 pixels: the
    /// first view, or the present one.
    bool SaveDocumentPicture(const QString& path);
    /// @}

    /// Releases views and cutting planes when the document is closed.
    void ReleaseViewsAndPlanes();
    virtual LitForwardRef<CLitView> CaptureView();
    void ApplyView(const LitForwardRef<CLitView>& view);
    /// Appends a "Server" section for each of the document's lists of views that has one to write;
    /// or the listed views alone.
    void SaveViews(const platform::XmlElement& document, CLitSaveContext* context,
                   const std::vector<CLitView*>* views = nullptr) const;
    /// The view that holds what is animated of a viewport, into the viewport's element.
    void SaveAnimationView(const CLitViewport& viewport, const platform::XmlElement& element,
                           CLitSaveContext* context) const;
    /// @}

    /// Keep the tracks of the animation viewport, its navigator and its lens while there is no such
    /// viewport
    /// @{
    void ParkViewportTracks(CLitViewport& viewport);
    void AttachParkedTracks(CLitViewport* viewport);
    void ReleaseParkedTracks();
    /// @}

    /// Camera actor that viewports follow unless they have one of their own ("CameraActorId").
    CLitCameraActor* GetCameraActor() const { return m_cameraActor.get(); }

    /// Arrangement of the main window's panes
    /// @{
    std::int32_t m_nLayout = 0;
    bool m_bLayoutShown = false;
    /// @}

    void NotifyViewportZoomChanged(CLitViewport* viewport);
    void NotifyWidgetAreaChanged(CLit2dWidgetArea* area);

    void GetModifiers(CLitModifierList& list, bool all) override;
    void CollectFileReferences(std::set<QString>& files) const override;
    /// Into the element itself; nothing while the manager isn't initialised.
    /// @{
    void SaveXML(const platform::XmlElement& element, CLitSaveContext* context) override;
    using CLitManager::WriteXml;
    void WriteXml(const platform::XmlElement& element, CLitSaveContext* context) const override;
    void ReadXml(const platform::XmlElement& element) override;
    /// @}

    void OnActorsAdded(CLitObject* sender, const std::vector<CLitActor*>& actors) override;
    void OnActorsRemoved(CLitObject* sender, const std::vector<CLitActor*>& actors,
                         const std::set<CLitKAssyGroup*>& groups) override;
    void OnHistoryChanging(CLitObject* sender) override;
    void OnCommandUndone(CLitObject* sender, CLitCommand* command) override;
    void OnQueryStarted(CLitObject* sender, CLitQuery* query) override;
    void OnNoActiveQuery(CLitObject* sender) override;
    void OnTimeChanged(CLitObject* sender, float time) override;
    void OnPlayTimeChanged(CLitObject* sender, float time) override;
    void OnNodesUpdated(CLitObject* sender) override;

private:
    struct VisibilitySets;
    struct ViewLists;
    struct ParkedTrack;

    void RemoveAllViewports();
    void ForgetViewport(CLitViewport& viewport);
    void ChangeVisibilityMode(CLitActor& actor, std::int32_t mode, bool restore,
                              std::uint8_t ghostAlpha);
    void MakeCameraActor();
    void ForgetInViews(const std::set<CLitKAssyGroup*>& objects);

    std::uint32_t m_nVisibilityVersion = 0;
    LitForwardRef<CLitView> m_neutralConfiguration;
    QString m_currentViewName;
    // Names of views.
    std::set<QString> m_filteredOut;
    std::vector<LitForwardRef<CLitViewport>> m_viewports;
    // None of them owned.
    CLitViewport* m_pCurrent = nullptr;
    CLitViewport* m_pMain = nullptr;
    CLitViewport* m_pAnimation = nullptr;
    CLitViewport* m_pPointer = nullptr;
    std::vector<ParkedTrack> m_parkedTracks;
    std::unique_ptr<VisibilitySets> m_visibility;
    std::unique_ptr<ViewLists> m_views;
    std::vector<LitForwardRef<CLitActor>> m_cuttingPlanes;
    LitForwardRef<CLitCameraActor> m_cameraActor;
    std::array<std::int32_t, std::size_t(NameWord::LIT_COUNT)> m_nameNumbers{};
    std::int32_t m_nRenderMode = 0;
    std::int32_t m_nModeOfParts = 0;
    bool m_bInTransition = false;
};
