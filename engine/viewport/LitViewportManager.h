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

/// What is shown of an actor.
enum LitVisibilityMode : std::int32_t {
    LIT_MODE_SHOWN = 0,
    LIT_MODE_HIDDEN = 1,
    LIT_MODE_GHOSTED = 2
};

/// A document's viewports and what they share: saved views, render mode, display settings, what is
/// shown of each actor, cutting planes, and the camera actor.
///
/// Of the viewports one is the current one, in which the user works; one, the main one, is the
/// first that came; one is driven by the tracks of viewports. Each may be null, else it is listed.
/// Lists of actors are appended to the caller's.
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
    /// These ignore viewports that aren't listed. Null is allowed.
    /// @{
    void SetCurrentViewport(CLitViewport* viewport);
    void SetMainViewport(CLitViewport* viewport);
    void SetAnimationViewport(CLitViewport* viewport);
    /// By every mouse move.
    void SetPointerViewport(CLitViewport* viewport);
    /// @}
    /// All contexts of the document share what the first one has; null without it.
    CLitRC* GetSharedRenderContext() const;
    /// @}

    /// For every viewport
    /// @{
    /// Modes of CLitViewport::Redraw.
    virtual void RedrawAll(int mode);
    /// One frame, now, in each that isn't locked.
    void DrawAll();
    /// Pushing false lets redraws through inside of an outer lock.
    /// @{
    void PushRedrawLockAll(int lock);
    void PopRedrawLockAll();
    /// @}
    void SetInteractionModeAll(LitViewportMode mode);
    void InvalidateCachedImages();
    /// While suspended, no viewport follows its camera actor.
    void SuspendCameraObservation(bool on);
    /// On demand asks the user first.
    void ResetDisplay(bool ask);
    /// Applies the render mode and the other states of the renderers again, and redraws.
    void RefreshRenderers();
    /// @}

    /// For every navigator
    /// @{
    void SetNavigationModeAll(int mode);
    void UpdateClipPlanesAll();
    void UpdateTargetDistanceAll();
    /// What they have measured of the scene is measured again.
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
    /// Where its camera stands, looking along -z; false without one.
    bool GetCameraFrame(CLitFrame& frame) const;
    /// The point of the scene under a pixel of the main viewport; empty when nothing is there.
    std::optional<sglVec3f> ReadPointAtPixel(const QPoint& pixel) const;
    /// The point under a pixel of the current viewport on the plane through a point that faces the
    /// viewer; empty without a viewport.
    std::optional<sglVec3f> GetPointOnViewPlane(const QPoint& pixel, const sglVec3f& through) const;
    /// There is a current viewport, and it isn't locked.
    virtual bool CanDrawCurrent() const;
    /// Answers the former mark.
    bool SetInTransition(bool on);
    bool IsInTransition() const { return m_bInTransition; }
    /// One frame, now.
    virtual void DrawCurrent();
    /// The same for the current viewport, if there is one.
    virtual void RedrawCurrent(int mode);
    /// Draws the current viewport now, for a thumbnail, and answers the picture, scaled to fit;
    /// null when it can't.
    LitForwardRef<CLitBufferColor> CapturePicture(int width, int height);
    /// @}

    /// How everything is drawn
    /// @{
    CLitViewportPropSet* GetSettings() { return this; }
    /// 0 to 11; that of all viewports.
    std::int32_t GetRenderMode() const { return m_nRenderMode; }
    /// Only notes it: renderers apply it.
    void SetRenderMode(std::int32_t mode) { m_nRenderMode = mode; }
    /// The environment wants documents to start in the render mode of the defaults.
    static bool IsRenderModeOverridden();
    std::int32_t GetOutlineMode() const;
    bool AreMeshOutlinesShown() const;
    /// Shows outlines that were made since, and redraws.
    void RefreshOutlines();
    void ToggleGroundGrid();
    /// The part of a picture of the viewport that lies on the paper; null without paper output.
    LitForwardRef<CLitBufferColor> CropToPaper(const CLitViewport& viewport,
                                               const CLitBufferColor& picture) const;
    /// Viewports show small pictures of their frame buffers.
    bool m_bShowFrameBuffers = false;
    /// The lens draws the view for itself.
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
    /// In the order in which they came. Valid until one comes or goes.
    const std::vector<CLitActor*>& GetVisibilitySet(std::int32_t mode) const;
    std::size_t GetVisibilityCount(std::int32_t mode) const;
    /// Another number whenever an actor has come, gone or changed its set.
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

    /// That of the settings, as the current viewport needs it.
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

    /// Cutting planes that are displayed, at most three: each is an OpenGL clip plane by its place
    /// @{
    const std::vector<LitForwardRef<CLitActor>>& GetCuttingPlanes() const {
        return m_cuttingPlanes;
    }
    /// A fourth one first hides the others.
    void AddCuttingPlane(CLitActor* plane);
    void RemoveCuttingPlane(CLitActor* plane);
    void HideAllCuttingPlanes();
    /// What depends on their places is made anew.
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
    /// The ones that people see: none that feeds a captured picture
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
    /// For every name that comes into the document.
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
    /// Shows each view for a moment, unseen. `useCache` takes pictures from files where there are
    /// some, `missingOnly` leaves alone the views that have one.
    void MakeViewThumbnails(bool useCache, bool missingOnly);
    /// The file from which the picture of a view can be read; empty when there is none.
    QString GetViewThumbnailPath(const CLitView& view) const;
    /// Before views are saved: those without an identifier get one.
    void IdentifyViews();
    /// Writes the pictures of the views into a folder, and returns the names of their files.
    std::vector<QString> SaveViewThumbnails(const QString& folder) const;
    /// What stands for the document in file dialogs, from the first view or as it is shown now: a
    /// bitmap of at most 128 by 100 pixels.
    bool SaveDocumentPicture(const QString& path);
    /// @}

    /// When the document ends: its views and cutting planes go.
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

    /// Tracks of the animation viewport, of its navigator and of its lens: when it goes, they wait
    /// for the next one.
    /// @{
    void ParkViewportTracks(CLitViewport& viewport);
    void AttachParkedTracks(CLitViewport* viewport);
    void ReleaseParkedTracks();
    /// @}

    /// "CameraActorId": what a viewport without a camera actor of its own follows.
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
    void ForgetInViews(const std::vector<CLitActor*>& actors);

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
    bool m_bInTransition = false;
};
