#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "engine/document/core/LitManagerSlots.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitIObsVornic.h"
#include "Fennix/object/LitManager.h"
#include "Fennix/services/LitIObsError.h"
#include "Fennix/services/LitOpenDocuments.h"

#include <QString>

#include <array>
#include <functional>
#include <vector>

class CLit2DManager;
class CLitAObjGlobalServer;
class CLitActor;
class CLitAssistantToolsRegistry;
class CLitCalloutManager;
class CLitCommandManager;
class CLitErrorManager;
class CLitIOManager;
class CLitIBOM;
class CLitIBOMInfoOwner;
class CLitICallouts;
class CLitIMagnetAligner;
class CLitIPaper;
class CLitIProcessObject;
class CLitIStyles;
class CLitImageManager;
class CLitKBOMManager;
class CLitKDisplayDataManager;
class CLitKFilterManager;
class CLitKFluxManager;
class CLitKKeyframer;
class CLitKProcessManager;
class CLitKPropertyManager;
class CLitKSelectionManager;
class CLitKStyleManager;
class CLitKUnitManager;
class CLitKinematicManager;
class CLitLinkManager;
class CLitLoadOnDemandManager;
class CLitMagnetAligner;
class CLitPaperOutputManager;
class CLitProgressBar;
class CLitProjectPropSet;
class CLitProjectSet;
class CLitPublicationManager;
class CLitPublishHtmlManager;
class CLitQueryManager;
class CLitScenarioManager;
class CLitSceneManager;
class CLitSelectionHotSpotManager;
class CLitSnapManager;
class CLitTextureManager;
class CLitUIManager;
class CLitVectorFontServer;
class CLitVectorImageManager;
class CLitVectorizeManager;
class CLitVideoCameraManager;
class CLitView;
class CLitViewManager;
class CLitViewport;
class CLitViewportManager;
class CLitViewportPropSet;
struct LitManagerClass;

enum class LitVornicMode : std::int32_t {
    /// The timeline drives the scene.
    LIT_ANIMATION_MODE = 0,
    /// Saved views drive it.
    LIT_VIEW_MODE = 1
};

/// What a drag does to the texture of the dragged actor.
enum LitInteractionMode : std::int32_t {
    LIT_INTERACTION_NONE = 0,
    LIT_INTERACTION_MOVE_TEXTURE = 2,
    LIT_INTERACTION_TURN_TEXTURE = 3
};

/// The managers of a document in the order of construction. The last five come from outside.
using LitManagers = LitManagerOrder<
    CLitCommandManager, CLitViewportManager, CLitViewManager, CLitKPropertyManager,
    CLitKSelectionManager, CLitImageManager, CLitKKeyframer, CLitIOManager, CLitQueryManager,
    CLitTextureManager, CLitLoadOnDemandManager, CLitLinkManager, CLit2DManager,
    CLitPublishHtmlManager, CLitSnapManager, CLitSelectionHotSpotManager, CLitKUnitManager,
    CLitPaperOutputManager, CLitPublicationManager, CLitKBOMManager, CLitKDisplayDataManager,
    CLitCalloutManager, CLitSceneManager, CLitScenarioManager, CLitKFluxManager,
    CLitVectorizeManager, CLitVectorFontServer, CLitVectorImageManager, CLitVideoCameraManager,
    CLitKinematicManager, CLitKProcessManager, CLitKFilterManager, CLitAObjGlobalServer,
    CLitErrorManager, CLitKStyleManager, CLitMagnetAligner, CLitAssistantToolsRegistry>;

/// The interfaces through which the core reaches managers whose classes it doesn't see.
using LitManagerInterfaces =
    LitImplementers<LitImplements<CLitCalloutManager, CLitICallouts>,
                    LitImplements<CLitKBOMManager, CLitIBOM>,
                    LitImplements<CLitKBOMManager, CLitIBOMInfoOwner>,
                    LitImplements<CLitKStyleManager, CLitIStyles>,
                    LitImplements<CLitKinematicManager, CLitIProcessObject>,
                    LitImplements<CLitMagnetAligner, CLitIMagnetAligner>,
                    LitImplements<CLitPaperOutputManager, CLitIPaper>>;

/// One open document: builds its managers, joins them to each other, and is the place through which
/// actors, views, panels and hosts reach them. Any manager may be missing: callers test for null.
///
/// The managers are known here by name only. Each registers its class (LitManagerRegistrar), so
/// that a change in one recompiles its folder.
class CLitVornic : public CLitManager,
                   public CLitDispatcher<CLitIObsVornic>,
                   public CLitDispatcher<CLitIObsError>,
                   public CLitIOpenDocument {
public:
    /// Builds the managers.
    CLitVornic();
    ~CLitVornic() override;

    using CLitDispatcher<CLitIObsVornic>::AddObserver;
    using CLitDispatcher<CLitIObsVornic>::RemoveObserver;
    using CLitDispatcher<CLitIObsError>::AddObserver;
    using CLitDispatcher<CLitIObsError>::RemoveObserver;
    template <class... Parameters, class... Arguments>
    void Send(void (CLitIObsVornic::*handler)(Parameters...), Arguments&&... arguments) {
        CLitDispatcher<CLitIObsVornic>::Send(handler, std::forward<Arguments>(arguments)...);
    }
    template <class... Parameters, class... Arguments>
    void Send(void (CLitIObsError::*handler)(Parameters...), Arguments&&... arguments) {
        CLitDispatcher<CLitIObsError>::Send(handler, std::forward<Arguments>(arguments)...);
    }

    /// Managers
    /// @{
    template <class Manager>
    Manager* GetManager() const {
        return static_cast<Manager*>(m_managers[LitManagers::PLACE<Manager>].m_pManager);
    }
    /// The manager that LitManagerInterfaces names for this interface.
    template <class Interface>
    Interface* GetInterface() const {
        return dynamic_cast<Interface*>(GetObject<LitManagerInterfaces::ManagerOf<Interface>>());
    }
    /// The manager as a CLitObject, for callers that see only its forward declaration.
    template <class Manager>
    CLitObject* GetObject() const {
        return m_managers[LitManagers::PLACE<Manager>].m_object.get();
    }
    CLitCommandManager* GetCommandManager() const { return GetManager<CLitCommandManager>(); }
    CLitViewportManager* GetViewportManager() const { return GetManager<CLitViewportManager>(); }
    CLitViewManager* GetViewManager() const { return GetManager<CLitViewManager>(); }
    CLitKPropertyManager* GetPropertyManager() const { return GetManager<CLitKPropertyManager>(); }
    CLitKSelectionManager* GetSelectionManager() const {
        return GetManager<CLitKSelectionManager>();
    }
    CLitImageManager* GetImageManager() const { return GetManager<CLitImageManager>(); }
    CLitKKeyframer* GetKeyframer() const { return GetManager<CLitKKeyframer>(); }
    CLitIOManager* GetIOManager() const { return GetManager<CLitIOManager>(); }
    CLitQueryManager* GetQueryManager() const { return GetManager<CLitQueryManager>(); }
    CLitTextureManager* GetTextureManager() const { return GetManager<CLitTextureManager>(); }
    CLitLoadOnDemandManager* GetLoadOnDemandManager() const {
        return GetManager<CLitLoadOnDemandManager>();
    }
    CLitLinkManager* GetLinkManager() const { return GetManager<CLitLinkManager>(); }
    CLitPublishHtmlManager* GetPublishHtmlManager() const {
        return GetManager<CLitPublishHtmlManager>();
    }
    CLitSnapManager* GetSnapManager() const { return GetManager<CLitSnapManager>(); }
    CLitSelectionHotSpotManager* GetHotSpotManager() const {
        return GetManager<CLitSelectionHotSpotManager>();
    }
    CLitKUnitManager* GetUnitManager() const { return GetManager<CLitKUnitManager>(); }
    CLitPaperOutputManager* GetPaperOutputManager() const {
        return GetManager<CLitPaperOutputManager>();
    }
    CLitKBOMManager* GetBOMManager() const { return GetManager<CLitKBOMManager>(); }
    CLitKDisplayDataManager* GetDisplayDataManager() const {
        return GetManager<CLitKDisplayDataManager>();
    }
    CLitCalloutManager* GetCalloutManager() const { return GetManager<CLitCalloutManager>(); }
    CLitSceneManager* GetSceneManager() const { return GetManager<CLitSceneManager>(); }
    CLitScenarioManager* GetScenarioManager() const { return GetManager<CLitScenarioManager>(); }
    CLitKFluxManager* GetFluxManager() const { return GetManager<CLitKFluxManager>(); }
    CLitVectorizeManager* GetVectorizeManager() const { return GetManager<CLitVectorizeManager>(); }
    CLitVectorFontServer* GetVectorFontServer() const { return GetManager<CLitVectorFontServer>(); }
    CLitVectorImageManager* GetVectorImageManager() const {
        return GetManager<CLitVectorImageManager>();
    }
    CLitVideoCameraManager* GetVideoCameraManager() const {
        return GetManager<CLitVideoCameraManager>();
    }
    CLitKinematicManager* GetKinematicManager() const { return GetManager<CLitKinematicManager>(); }
    CLitKProcessManager* GetProcessManager() const { return GetManager<CLitKProcessManager>(); }
    CLitKFilterManager* GetFilterManager() const { return GetManager<CLitKFilterManager>(); }
    CLitAObjGlobalServer* GetObjGlobalServer() const { return GetManager<CLitAObjGlobalServer>(); }
    CLitErrorManager* GetErrorManager() const { return GetManager<CLitErrorManager>(); }
    CLitMagnetAligner* GetMagnetAligner() const { return GetManager<CLitMagnetAligner>(); }

    /// Replaces a manager. The former one is removed from everything that it observes and released.
    /// Null leaves the slot empty.
    /// @{
    template <class Manager>
    void SetManager(std::type_identity_t<LitForwardRef<Manager>> manager) {
        Install(LitManagers::PLACE<Manager>, {manager.GetObject(), manager.get()});
    }
    void SetSceneManager(LitForwardRef<CLitSceneManager> manager) {
        SetManager<CLitSceneManager>(std::move(manager));
    }
    void SetObjGlobalServer(LitForwardRef<CLitAObjGlobalServer> server) {
        SetManager<CLitAObjGlobalServer>(std::move(server));
    }
    void SetErrorManager(LitForwardRef<CLitErrorManager> manager) {
        SetManager<CLitErrorManager>(std::move(manager));
    }
    void SetBOMManager(LitForwardRef<CLitKBOMManager> manager) {
        SetManager<CLitKBOMManager>(std::move(manager));
    }
    void SetFluxManager(LitForwardRef<CLitKFluxManager> manager) {
        SetManager<CLitKFluxManager>(std::move(manager));
    }
    /// @}
    /// @}

    /// The host's frame and its status bar, not owned; the frame resets both before it is destroyed
    /// @{
    CLitUIManager* GetUIManager() const { return m_pUIManager; }
    void SetUIManager(CLitUIManager* frame) { m_pUIManager = frame; }
    using StatusBar = std::function<void(const QString& text)>;
    void SetStatusBar(StatusBar bar) { m_statusBar = std::move(bar); }
    /// Nothing happens without a status bar.
    void ShowStatus(const QString& text) const {
        if (m_statusBar) m_statusBar(text);
    }
    /// @}

    /// Viewports, each possibly null
    /// @{
    CLitViewport* GetCurrentViewport() const;
    CLitViewport* GetMainViewport() const;
    CLitViewport* GetFirstViewport() const;
    /// The one that received the last mouse move.
    CLitViewport* GetPointerViewport() const;
    /// How the document is shown; null without viewport manager.
    CLitViewportPropSet* GetViewportSettings() const;
    void RedrawAll() override;
    /// @}

    /// Way of working
    /// @{
    LitVornicMode GetMode() const { return m_nMode; }
    bool IsAnimationMode() const { return m_nMode == LitVornicMode::LIT_ANIMATION_MODE; }
    /// Nothing happens without a viewport and a scene. View mode stops the animation and puts the
    /// present view aside; animation mode brings it back. That is a step of the history, so that
    /// what was done before is undone where it was done.
    void SetMode(LitVornicMode mode);
    /// For commands, which take the change back themselves. `animation` is put aside instead of the
    /// present view.
    void ChangeMode(LitVornicMode mode, const LitForwardRef<CLitView>& animation = nullptr);
    /// Runs the function in animation mode, then restores mode, view and undo history. Observers
    /// aren't notified.
    void VisitAnimationMode(const std::function<void()>& work);
    LitInteractionMode GetInteractionMode() const { return m_nInteractionMode; }
    void SetInteractionMode(LitInteractionMode mode) { m_nInteractionMode = mode; }
    /// Grids and magnetic lines are drawn in authoring mode only, which none of the programs
    /// offers.
    bool IsAuthoringMode() const { return false; }
    /// @}

    /// Views
    /// @{
    /// The ordinary view that was applied last, while it is in the document.
    CLitView* GetCurrentView() const { return m_currentView.get(); }
    void SetCurrentView(LitForwardRef<CLitView> view) { m_currentView = std::move(view); }
    /// What the animation shows again once it has its turn; null while it is shown. In view mode
    /// that is when the mode ends. In animation mode a view can be seen, too, until the time moves.
    /// @{
    CLitView* GetViewOfAnimation() const { return m_capturedView.get(); }
    bool IsViewInAnimation() const { return IsAnimationMode() && m_capturedView; }
    /// A view is about to be shown in animation mode, or the present state is the animation's. Does
    /// nothing in view mode.
    void SetViewInAnimation(bool on);
    /// Whatever was shown and hidden for good meanwhile stays so. Does nothing in view mode.
    void ReturnToAnimation();
    /// @}
    /// A view is being applied.
    bool IsChangingView() const { return m_bChangingView; }
    void SetChangingView(bool on) { m_bChangingView = on; }
    /// Applied after loading.
    const QString& GetStartViewName() const { return m_startViewName; }
    void SetStartViewName(const QString& name) { m_startViewName = name; }
    /// @}

    /// The document
    /// @{
    /// Progress of loading, saving and other long work; may be null.
    CLitProgressBar* GetProgressBar() const { return m_progressBar.get(); }
    void SetProgressBar(LitForwardRef<CLitProgressBar> bar) { m_progressBar = std::move(bar); }
    /// Version of the file format that the opened document was written in.
    double GetDocumentVersion() const { return m_dDocumentVersion; }
    void SetDocumentVersion(double version) { m_dDocumentVersion = version; }
    /// Empty before anything was opened or saved.
    const QString& GetDocumentPath() const { return m_documentPath; }
    void SetDocumentPath(const QString& path) { m_documentPath = path; }
    /// Null for a document without project.
    CLitProjectSet* GetProjectSet() const { return m_projectSet.get(); }
    void SetProjectSet(LitForwardRef<CLitProjectSet> set) { m_projectSet = std::move(set); }
    /// Which parts of the document are loaded. They come from its project; without a project from
    /// the document itself, and for foreign files from the defaults for new documents.
    CLitProjectPropSet& GetProjectOptions();
    /// The document's private folder, made when it is first asked for; empty when that fails.
    QString GetWorkFolder();
    /// By the name of its section in documents; null when there is none.
    CLitManager* FindManager(const QString& section) const;
    /// Lets each manager write its section, except for sections that the element has already.
    void WriteManagers(const platform::XmlElement& element, CLitSaveContext* context) const;
    /// @}

    /// Depth of the next 2D widget
    /// @{
    std::int32_t GetCurrentWidgetDepth() const { return m_nWidgetDepth; }
    void SetCurrentWidgetDepth(std::int32_t depth);
    /// @}

    /// Switches that callers read and set; setting one notifies nobody.
    /// @{
    struct Switches {
        bool m_bAssemblySelectionIndicator = true;
        bool m_bBurnInMarkup = true;
    };
    Switches m_switches;
    /// Actors that the switches for annotations and for product information have hidden.
    std::vector<LitForwardRef<CLitActor>> m_toggledActors;
    /// @}

private:
    friend struct LitManagerClass;

    struct Slot {
        LitRef<CLitObject> m_object;
        // The same object as its own class.
        void* m_pManager = nullptr;
    };

    void BuildManagers();
    void Install(std::size_t place, const Slot& manager);
    /// Give a manager its core and register it as observer as its LitManagerClass says, or undo
    /// that.
    void Attach(std::size_t place);
    void Detach(std::size_t place);
    void Observe(std::size_t place, bool on);
    void ObserveAssyRoot(std::size_t place, bool on);
    bool CanChangeMode(LitVornicMode mode) const;
    /// Adapts views and keyframer to the mode.
    void ApplyMode(bool keepView);
    void EmptyDocument();

    std::array<Slot, LitManagers::SIZE> m_managers;
    // While the first managers are built, none of them reaches the core.
    bool m_bBuildingMembers = false;
    CLitUIManager* m_pUIManager = nullptr;
    StatusBar m_statusBar;

    LitVornicMode m_nMode = LitVornicMode::LIT_ANIMATION_MODE;
    LitInteractionMode m_nInteractionMode = LIT_INTERACTION_NONE;
    std::int32_t m_nWidgetDepth = 0;
    bool m_bChangingView = false;
    // The keyframer's switch of animation mode, while view mode lasts.
    bool m_bAnimationKeepPosition = false;
    double m_dDocumentVersion = 0.0;
    LitForwardRef<CLitView> m_currentView;
    LitForwardRef<CLitView> m_capturedView;
    LitForwardRef<CLitProjectSet> m_projectSet;
    LitForwardRef<CLitProgressBar> m_progressBar;
    LitRef<CLitProjectPropSet> m_projectOptions;
    QString m_documentPath;
    QString m_startViewName;
    QString m_workFolder;
};
