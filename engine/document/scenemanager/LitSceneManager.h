#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/document/core/LitForwardRef.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/scenemanager/LitIEnvironment.h"
#include "engine/document/scenemanager/LitIObsSceneManager.h"
#include "engine/document/scenemanager/LitModelAttributes.h"
#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/math/LitFrame.h"
#include "engine/selection/LitIObsProperties.h"
#include "engine/storage/io/LitIObsIOManager.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitManager.h"
#include "sgl/base/sglRef.h"
#include "sgl/sglVec.h"

#include <QStringList>

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <unordered_map>
#include <vector>

class CLitActor;
class CLitActorCompass;
class CLitActorGround;
class CLitAssyGroup;
class CLitAssyNode;
class CLitAssyRoot;
class CLitCS;
class CLitColor;
class CLitDBRoot;
class CLitKAssyGroup;
class CLitKAssyRoot;
class CLitModifiable;
class CLitObjGlobalServer;
class CLitOutlineThread;
class CLitTargetObject;
class CLitView;
struct LitActorCategories;
struct LitModelLoad;
struct LitSceneActors;
class sglNode;
class sglScene;
template <typename T>
class sglTransform;

using LitActorList = std::vector<CLitActor*>;

/// Kinds of actors whose lists the scene manager keeps ready.
enum class LitActorCategory : std::uint8_t {
    /// Everything in the tree, in its order, then what is registered only.
    LIT_ALL,
    LIT_VISIBLE,
    LIT_SPECIAL,
    LIT_PMI,
    /// The parts of the product.
    LIT_GEOMETRY = 6,
    /// All but cutting planes and grounds.
    LIT_INVERTIBLE = 7,
    /// The special actors in the tree.
    LIT_COLLABORATIONS = 8,
    /// Annotations, measurements and callouts.
    LIT_TEXTS = 10,
    LIT_VISIBLE_COLLABORATIONS = 18,
    LIT_END
};

/// Statistics of the last frame.
struct LitFrameStatistics {
    std::int32_t m_nTriangles = 0;
    std::int32_t m_nPrimitives = 0;
    std::int32_t m_nPoints = 0;
    std::int32_t m_nDrawCalls = 0;
    std::int32_t m_nActors = 0;
    std::int32_t m_nNodes = 0;
};

/// Holds the document's scene: the assembly tree and its root, the actors with their nodes in the
/// scene graph, and the models that wait to be loaded.
///
/// "The actors of the scene" are those of the tree, shown or hidden, and those registered by
/// AddActor, which are in the scene graph too. Lists of actors are appended to the caller's.
class CLitSceneManager : public CLitDispatcher<CLitIObsSceneManager>,
                         public CLitManager,
                         public CLitVornicHandler,
                         public CLitIObsKeyframer,
                         public CLitIObsProperties {
public:
    CLitSceneManager();
    ~CLitSceneManager() override;

    /// The first core makes the scene manager create its assembly root, unless it has one.
    void SetVornic(CLitVornic* core) override;

    CLitKAssyRoot* GetAssyRoot() const { return m_root.get(); }
    /// Takes over the root of the scene manager that this one replaces.
    void SetAssyRoot(const LitForwardRef<CLitKAssyRoot>& root) { m_root = root; }
    /// Registers the document's objects with a new object server.
    void JoinObjectServer(CLitObjGlobalServer& server);

    /// Scene graph
    /// @{
    void CreateScene();
    sglScene* GetScene() const { return m_scene.get(); }
    /// Null without a scene. Brings the scene up to date first when it has to and may; never loads
    /// anything.
    sglTransform<float>* GetSceneRoot();
    /// These are created on first use: parts hang under the one, annotations, measurements, panels
    /// and other special actors under the other.
    /// @{
    sglTransform<float>* GetGeometriesNode();
    sglTransform<float>* GetCollaborationsNode();
    /// @}
    /// Adds a node that wasn't created by loading a file.
    void AddNodeGeometry(sglNode* node);
    /// Updates the bounds and redraws after the geometry of actors has changed.
    void RefreshScene();
    /// Updates the values in texts and measurements after the document's units have changed.
    void RefreshUnitAnnotations();
    /// Lets the actors below the node update their anchors.
    void UpdateActors(CLitAssyNode* root);
    /// Starts the scene graph library with the first context of the process, which is current.
    void LogOpenGLInfo();
    /// Frees the scene's OpenGL objects; the next redraw creates them again.
    void ReleaseDisplayObjects();
    const LitFrameStatistics& GetStatistics() const { return m_statistics; }
    void RefreshStatistics();
    /// @}

    /// The actors of the scene
    /// @{
    void AddActor(CLitActor* actor);
    void AddActors(const LitActorList& actors);
    /// Takes the actor's node out of the scene graph and answers whether it was there. Unless told
    /// to detach only, the actor leaves the scene's lists too.
    bool RemoveActor(CLitActor* actor, bool detachOnly = false);
    void RemoveAllActors(bool unregisterOnly = true);
    /// Releases every object of the document but the assembly root, before the other managers are
    /// destroyed.
    void ReleaseObjects();
    bool IsRegistered(const CLitActor* actor) const;
    /// @}

    /// Save and restore the set of actors in the scene, in pairs that may nest. Observers aren't
    /// notified in between.
    /// @{
    void PushActorSet();
    void PopActorSet();
    bool IsActorSetOpen() const;
    /// @}
    /// Keeps the present materials of the actors until FlushPendingStates gives them back.
    /// @{
    void PushActorStates(const LitActorList& actors);
    void FlushPendingStates();
    /// @}

    /// Lists
    /// @{
    /// Valid until the scene changes; the operations below copy it.
    const LitActorList& GetActors(LitActorCategory category);
    void GetAllActors(LitActorList& list);
    void CollectActors(std::set<CLitActor*>& set);
    void GetVisibleActors(LitActorList& list);
    void GetGeometryActors(LitActorList& list);
    void GetInvertibleActors(LitActorList& list);
    void GetCollaborationActors(LitActorList& list);
    void GetTextActors(LitActorList& list);
    void GetVisibleCollaborations(LitActorList& list);
    void GetSpecialActors(LitActorList& list);
    void GetCameraActors(LitActorList& list);
    void CollectPmiActors(LitActorList& list);
    /// Registered ones first.
    void GetActorsByClassName(const QString& className, LitActorList& list);
    /// Groups parents first, from the root on; flagged ones have their content loaded.
    /// @{
    void ListAssyGroups(std::vector<CLitKAssyGroup*>& list);
    void ListAssyGroups(std::set<CLitKAssyGroup*>& set);
    void CollectFlaggedGroups(std::vector<CLitKAssyGroup*>& list);
    void CollectFlaggedGroups(std::set<CLitKAssyGroup*>& set);
    /// @}
    /// Every object of the assembly tree.
    /// @{
    void CollectObjectList(std::vector<CLitModifiable*>& list);
    void CollectObjectSet(std::set<CLitModifiable*>& set);
    /// @}
    /// Files that the document's objects refer to, each once. Those of the documents that groups
    /// stand for go only into packages: other files just name these documents, but also what the
    /// document itself has given to their parts in its animation.
    void CollectFileReferences(std::vector<QString>& paths, bool withInstances = true);
    /// The cached lists are computed again when they are asked for.
    void InvalidateCategories();

    /// Registered actors of a kind in the order in which they came. Magnets implement CLitIMagnet;
    /// visible texts are those that callouts are aligned with.
    /// @{
    const LitActorList& GetLights() const;
    const LitActorList& GetCoordinateSystems() const;
    const LitActorList& GetGrids() const;
    const LitActorList& GetMagneticLines() const;
    const LitActorList& GetMagnets() const;
    const LitActorList& Get2dWidgets() const;
    const LitActorList& Get2dOverlays() const;
    /// @}
    /// Annotations and widgets that have to be brought up to date before they are drawn; every
    /// frame does it once.
    /// @{
    void MarkForRefresh(CLitActor* actor);
    void RefreshMarkedItems();
    /// @}

    /// The root for an empty path or "-1". A path that goes on below a node without children ends
    /// with that node; null when it names nothing.
    CLitAssyNode* FindNodeByPath(const QString& path) const;
    /// The group of a product.
    CLitKAssyGroup* FindProductGroup(const QString& name) const;
    /// Drops the actors that lie behind the origin and sorts the others, nearest first.
    static void SortActorsAlongRay(const sglVec3f& origin, const sglVec3f& direction,
                                   LitActorList& actors);
    /// @}

    /// Bounds
    /// @{
    /// Of the visible actors, kept until InvalidateBounds.
    const CLitBBox& GetSceneBounds();
    void InvalidateBounds() { m_bBoundsValid = false; }
    /// The same, measured now.
    CLitBBox GetOverallBound();
    /// The sections of the cutting planes have to be computed again.
    void MarkCuttingPlanesDirty();
    /// @}

    /// Editing the tree
    /// @{
    /// Exchanges the geometry of two actors; false when one has none.
    static bool SwapMeshGeometry(CLitActor* a, CLitActor* b);
    /// Copies of actors are made between these. A copied actor brings copies of the annotations
    /// that are anchored to it; in the end they are put under the groups they belong to.
    /// @{
    void BeginClone();
    void EndClone();
    bool IsCloning() const { return m_clones != nullptr; }
    void AddClone(const CLitActor* annotation, CLitActor* copy);
    /// Null when there is none yet.
    CLitActor* FindClone(const CLitActor* annotation) const;
    /// @}
    /// Puts the product of a file below the group (null: the root), with an animation that begins
    /// at the present time; a copy when the document has a product of that identity already. Null,
    /// and nothing has changed, when there is none, and in a document that isn't stored as a
    /// project, unless `anyDocument` says that this doesn't matter. Nothing is recorded.
    CLitKAssyGroup* InsertProduct(const QString& path, CLitAssyGroup* parent = nullptr,
                                  const QString& identity = QString(), bool anyDocument = false);
    /// Replaces an object in the document's views, or removes it from them.
    void ReplaceInViews(CLitModifiable& former, CLitModifiable* object);
    /// A root with a single group below takes over that group's properties and children.
    static void CollapseSingleTopGroup(CLitAssyRoot* root);
    /// Gives the node, and on demand everything below it, identifiers for documents, made from the
    /// names that they have (CLitIO::BuildNodeIdentifier). The table holds those given so far.
    static void AssignIdents(CLitAssyNode* node, bool recursive,
                             std::unordered_map<QString, int>& used);
    /// @}

    /// Display
    /// @{
    CLitActorCompass* GetCompass() const { return m_compass.get(); }
    /// The same where its class isn't known.
    CLitObject* GetCompassObject() const { return m_compass.GetObject().get(); }
    void SetCompass(const LitForwardRef<CLitActorCompass>& compass) { m_compass = compass; }

    /// Target point of the cameras, one for each document, created on first use; null in a program
    /// without it.
    CLitTargetObject* GetTargetObject();
    /// The former one leaves the scene.
    void SetTargetObject(const LitForwardRef<CLitTargetObject>& object);

    CLitView* GetCurrentView() const { return m_currentView.get(); }
    void SetCurrentView(const LitForwardRef<CLitView>& view) { m_currentView = view; }

    /// The ground; without an environment there is none
    /// @{
    CLitIEnvironment* GetEnvironment() const { return m_environment.get(); }
    void SetEnvironment(const LitRef<CLitIEnvironment>& environment);
    CLitActorGround* GetEnvironmentActor() const;
    bool IsGroundGridOn() const;
    void SetGroundGrid(bool on);
    bool AreGroundShadowsOn() const;
    void SetGroundShadows(bool on);
    std::uint32_t GetGroundShadowPasses() const;
    void SetGroundShadowPasses(std::uint32_t passes);
    bool IsGroundReflectOn() const;
    void SetGroundReflect(bool on);
    float GetGroundReflectOpacity() const;
    void SetGroundReflectOpacity(float opacity);
    bool IsGroundReflectBlurOn() const;
    QString GetGroundTexture() const;
    void SetGroundTexture(const QString& path);
    float GetGroundAlpha() const;
    void SetGroundAlpha(float alpha);
    /// @}
    /// @}

    /// Outlines
    /// @{
    /// Queues the actors that still need one and starts the worker.
    void StartOutlineThread();
    /// Stops the worker and waits for its end.
    void StopOutlineThread();
    /// Whether outlines may be attached to the scene graph now.
    bool IsOutlineReady() const;
    /// Null when no worker runs.
    const CLitOutlineThread* GetOutlineThread() const;
    /// Outlines all parts now.
    void ComputeOutlines();
    void ClearOutlines();
    void RebuildOutlines();
    /// For parts without one of their own.
    void SetOutlineAngle(float radians);
    /// The same.
    void SetOutlineColor(const CLitColor& color);
    /// @}

    /// Active coordinate system
    /// @{
    CLitCS* GetActiveCS() const { return m_activeCS.get(); }
    /// The same where its class isn't known.
    /// @{
    CLitObject* GetActiveCSObject() const { return m_activeCS.GetObject().get(); }
    const LitForwardRef<CLitCS>& HoldActiveCS() const { return m_activeCS; }
    /// @}
    /// The identity without one.
    CLitFrame GetCurrentCSFrame() const;
    /// `force` announces the active one again.
    void SetActiveCS(const LitForwardRef<CLitCS>& system, bool force = false);
    /// @}

    /// Models to load, and the update that loads them
    /// @{
    void QueueModel(const QString& path);
    void QueueModel(const LitModelAttributes& model);
    void ClearQueuedModels() { m_queue.clear(); }
    const std::vector<LitModelAttributes>& GetQueuedModels() const { return m_queue; }
    /// Loads the queued models and brings the scene and everything that shows it up to date. Works
    /// without any viewport.
    void UpdateScene(const QString& secondPath = QString(), int flag = 0, int option = 1);
    bool IsUpdating() const { return m_bUpdating; }
    /// Loads a model with the reader of its extension; null when nothing was loaded.
    std::unique_ptr<CLitDBRoot> OpenFileByType(LitModelLoad& load);
    /// The scene is loaded and can be drawn.
    bool IsSceneReady() const { return m_bSceneReady; }
    /// Adds the actors of newly loaded branches to the scene, and appends them to `actors`.
    void TakeIn(const std::vector<CLitAssyNode*>& branches, LitActorList& actors);
    /// Tells the observers of other managers what was loaded.
    void NotifyLoaded(bool selectionGroups, std::optional<LitLoadCode> code);
    void NotifyViewsLoaded();
    /// A document may open without showing anything: fits the first parts that come into the view.
    void ShowFirstParts();
    /// Ends every update, also that of the load-on-demand manager.
    void NotifySceneUpdated(const LitActorList& loaded = {});
    /// The next request for the scene root updates the scene.
    void MarkNodesChanged() { m_bNodesChanged = true; }
    /// @}

    /// Views after loading
    /// @{
    /// Records the visibility of the loaded actors in the built-in configuration.
    void BuildDefaultView();
    /// Records the present visibility of the actors that the view doesn't contain yet.
    void RecordActorStates(CLitView& view);
    /// The view will show the actors as the document stores them.
    void RecordVisibilityAtRest(CLitView& view);
    /// Applies the view that the reference names, or else the first user view. Returns null, and
    /// does nothing, without a view or a viewport.
    CLitView* ApplyStartView(const QString& reference);
    /// @}

    /// Saving. These answer true only when everything was written; else the old files stand as they
    /// were.
    /// @{
    /// The whole document as one file, encrypted with the password unless that is empty. With
    /// `deriveTarget` the package gets its own extension. `currentPath` is where the document lies
    /// now.
    bool SavePackage(const QString& currentPath, const QString& target, const QString& password,
                     bool deriveTarget = false, const QStringList& extraFiles = {},
                     bool deleteSources = true);
    /// The same without a password, for a package that no person has saved: it is no new version of
    /// the document.
    bool SaveCopy(const QString& package);
    /// With `withSources` also the geometry that has a file of its own.
    bool SaveGeometryFile(const QString& documentPath, const QString& path, bool withSources);
    /// The special actors of a visibility mode; -1 for all.
    bool ExportPublications(const QString& path, std::int32_t visibility = -1);
    /// Writes a model of a foreign format, by the path's extension, with reduced accuracy.
    bool ExportViaTemporaryDocument(const QString& path);
    /// Loads the parts that haven't been loaded yet, since they would be missing in the file. False
    /// when that fails and the user cancels. `withInstances` includes sub-assemblies, for a
    /// self-contained document.
    bool PrepareSave(bool withInstances);
    /// Gives different geometry different identifiers: files hold one of each.
    void IdentifyGeometry();
    /// The document has no file that it could be loaded from again.
    bool HasNoLoadableSource() const;
    /// What a view lists of the objects: with "View.VisibleBehavior" 2 and 3 a group stands for all
    /// its actors.
    void ReduceVisibilityList(const std::set<CLitKAssyGroup*>& objects,
                              std::vector<CLitKAssyGroup*>& list);
    /// @}

    /// A view is being applied by a command.
    bool m_bChangingView = false;
    /// Measurements stay when their tool ends.
    bool m_bMeasurementsPersist = true;
    /// Progress of a save: objects expected, and saved so far.
    std::int32_t m_nObjectsToSave = 0;
    std::int32_t m_nObjectsSaved = 0;

    /// Whatever moves or shows parts makes the bounds stale.
    /// @{
    void OnTimeChanged(CLitObject*, float) override { InvalidateBounds(); }
    void OnPlayTimeChanged(CLitObject*, float) override { InvalidateBounds(); }
    void OnObjectsUpdated(CLitObject*, float) override { InvalidateBounds(); }
    void OnPropertiesChanged(CLitObject*, CLitPropertyMap*) override { InvalidateBounds(); }
    /// @}
    void OnTracksChanged(CLitObject*, const std::vector<CLitTrack*>&) override {
        m_bTracksChanged = true;
    }

protected:
    /// Asks the user to agree to the document's terms.
    virtual bool ConfirmAgreement() { return true; }
    /// Called near the end of every update.
    virtual void OnSceneUpdated() {}

private:
    struct Clones;
    struct ActorSet;
    struct Update;

    void RegisterGround();
    /// The part of an update during which nothing is drawn.
    void LoadAndShow(Update& update);
    void LoadQueuedModels(Update& update);
    /// Applies the document's start view or camera, and its render mode.
    void ShowDocument();
    /// Saves a package beside an imported model, unless there is a newer one.
    void SavePackageBeside(const QString& modelPath);
    /// Ground, compass and camera, which each document has from the start, join their families.
    void FileOwnActors();
    /// Of a document whose parts come when they are shown.
    void LoadShownActors(const LitActorList& actors);
    void UpdateChangedScene();
    sglTransform<float>* GetNamedNode(sglRef<sglTransform<float>>& node, const char* name);
    void AttachNode(CLitActor& actor);
    bool DetachNode(CLitActor& actor);
    void SweepEmptyNodes();
    /// Replaces the nodes that the scene shows; null restores the document's own.
    void ShowNodes(sglTransform<float>* geometries, sglTransform<float>* collaborations);
    /// Write access to the registered actors; copies them first if PushActorSet has saved them.
    LitSceneActors& ChangeActors();
    void InvalidateLists(CLitActor& actor);
    bool IsInTree(CLitActor& actor) const;
    void ComputeCategory(LitActorCategory category, LitActorList& list);

    LitForwardRef<CLitKAssyRoot> m_root;

    sglRef<sglScene> m_scene;
    sglRef<sglTransform<float>> m_sceneRoot;
    sglRef<sglTransform<float>> m_geometries;
    sglRef<sglTransform<float>> m_collaborations;
    // What stands in their places below the scene root at the moment, perhaps themselves.
    sglRef<sglTransform<float>> m_shownGeometries;
    sglRef<sglTransform<float>> m_shownCollaborations;
    // Transforms that lost their actors' nodes; swept together now and then.
    std::size_t m_nEmptyNodes = 0;

    std::shared_ptr<LitSceneActors> m_actors;
    std::unique_ptr<LitActorCategories> m_categories;
    std::vector<std::unique_ptr<ActorSet>> m_actorSets;
    std::vector<LitForwardRef<CLitActor>> m_markedActors;
    // Since the last frame.
    bool m_bTracksChanged = false;
    struct PendingState;
    std::vector<PendingState> m_pendingStates;

    LitForwardRef<CLitActorCompass> m_compass;
    LitForwardRef<CLitCS> m_activeCS;
    LitForwardRef<CLitTargetObject> m_targetObject;
    LitForwardRef<CLitView> m_currentView;
    LitRef<CLitIEnvironment> m_environment;

    std::unique_ptr<Clones> m_clones;
    std::vector<LitModelAttributes> m_queue;
    LitFrameStatistics m_statistics;
    CLitBBox m_bounds;
    std::unique_ptr<CLitOutlineThread> m_outlineThread;
    bool m_bBoundsValid = false;
    bool m_bSceneReady = false;
    bool m_bUpdating = false;
    // A viewport has come to show the document.
    bool m_bDocumentShown = false;
    // It has no view of its own, and nothing to show yet.
    bool m_bAwaitsParts = false;
    bool m_bNodesChanged = false;
};

/// Union of the actors' boxes, without infinite ones.
CLitBBox GetActorsWorldBox(const LitActorList& actors);
