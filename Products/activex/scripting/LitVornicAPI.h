#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/scenemanager/LitIObsSceneManager.h"
#include "engine/selection/LitIObsProperties.h"
#include "engine/selection/LitIObsSelection.h"
#include "engine/viewport/LitIObsViewportManager.h"
#include "engine/views/LitIObsLinkManager.h"
#include "Fennix/object/LitRef.h"
#include "platform/Timers.h"

#include <QString>

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <vector>

class CLitKeyframer;
class CLitOGLWnd;
class CLitPropertyMap;
class CLitPWFrameWnd;
class CLitSelection;

/// What scripts can do with an open document, and what they hear of it.
///
/// Each family of methods stands in a source file of its own, with its lines of the dispatch table.
/// Selections, lists and properties travel as XML; in their place a script may name a file that
/// holds the text. Methods report failure by their result alone, and without a document do nothing.
/// What changes the document can be undone.
///
/// The document core isn't owned: whoever sets it keeps it alive until the next one is set.
class CLitVornicAPI : public CLitVornicHandler,
                      public CLitIObsSelection,
                      public CLitIObsLinkManager,
                      public CLitIObsProperties,
                      public CLitIObsKeyframer,
                      public CLitIObsViewportManager,
                      public CLitIObsSceneManager {
public:
    explicit CLitVornicAPI(CLitVornic* core = nullptr);
    ~CLitVornicAPI() override;

    /// Listens to the core's managers, or stops. Setting another core stops it, too.
    void ObserveCore(bool on);
    void SetVornic(CLitVornic* core) override;

    /// Events whose texts are costly: they are sent only while their bit is set.
    enum EventBits : std::int32_t {
        LIT_EVENT_VISIBILITY = 1,
        LIT_EVENT_SELECTION = 2,
        LIT_EVENT_PROPERTIES = 4
    };
    std::int32_t GetEventsMask() const { return m_nEventsMask; }
    void SetEventsMask(std::int32_t mask) { m_nEventsMask = mask; }

    /// What the host says
    /// @{
    virtual bool GetRenderGroundShadow() const { return false; }
    virtual std::int16_t GetRenderMode() const { return 0; }
    virtual bool GetCameraPlayMode() const { return false; }
    virtual bool GetGroundGrid() const { return false; }
    virtual std::int16_t GetCameraSmoothTime() const { return 0; }
    /// Objects are named by their identifiers in what scripts get, else by their display names.
    virtual bool GetUseGUID() const { return true; }
    virtual void SetUseGUID(bool /*on*/) {}
    virtual bool GetNoHighlight() const { return false; }
    virtual QString GetStartupView() const { return {}; }
    virtual void SetStartupView(const QString& /*name*/) {}
    /// Of the document that is shown.
    virtual QString GetDocumentPath() const { return {}; }
    /// False while the document that the host names isn't there, and for a file that couldn't be
    /// read.
    virtual bool MaySaveTo(const QString& /*path*/) const { return true; }
    /// Until a link has led on, the passwords that scripts give are for the document to which it
    /// leads.
    virtual bool IsFollowingLink() const { return false; }
    /// A path or an address: relative names are seen from the host's page.
    virtual QString ResolveName(const QString& name) const { return name; }
    /// The same for what is written, which lies in the working folder if the page is on the web.
    QString ResolveTarget(const QString& name) const;
    /// The same for what is read, which lies in the working folder if scripts have written it.
    QString ResolveSource(const QString& name) const;
    /// The same for what is read at once, whose name may differ in case: a file here, if need be a
    /// copy of the one on the server. Empty when there is none.
    QString FetchFile(const QString& name) const;
    /// True while nobody receives the events, so that their texts needn't be built.
    virtual bool IsDeaf() const { return false; }
    /// @}

    /// What the host does
    /// @{
    /// The container has something new to save, or no longer.
    virtual void SetModified(bool /*modified*/) {}
    virtual void OpenDocument(const QString& /*path*/) {}
    virtual void ReportError(std::int32_t /*code*/, const QString& /*description*/,
                             std::int32_t /*helpContext*/) {}
    /// For a call that returns only when playback is over.
    virtual void WaitForPlayEnd(CLitKeyframer& keyframer);
    /// Fetches a remote file and hands it to MergeFile when it is there. False when the file isn't
    /// remote.
    virtual bool DownloadAndMerge(const QString& /*name*/) { return false; }
    /// @}

    /// What the host passes on to scripts. Objects come as selections, times in frames.
    /// @{
    virtual void NotifyChangeSelection(const QString& /*selection*/) {}
    virtual void NotifyGetHighlight(const QString& /*actor*/) {}
    virtual void NotifyLooseHighlight(const QString& /*actor*/) {}
    virtual void NotifyClick(const QString& /*actor*/) {}
    virtual void NotifyDblClick(const QString& /*actor*/) {}
    /// The identifier of a view; one call a view.
    virtual void NotifyChangeViews(const QString& /*view*/) {}
    virtual void NotifyLink(const QString& /*link*/, bool /*autoLink*/) {}
    virtual void NotifyChangeProperties(const QString& /*propertyMap*/) {}
    virtual void NotifyChangePos(float /*time*/) {}
    virtual void NotifyPlayChangePos(float /*time*/) {}
    virtual void NotifyPlayBegin(float /*time*/) {}
    virtual void NotifyPlayEnd(float /*time*/) {}
    /// Its label; empty without a marker.
    /// @{
    virtual void NotifyChangeMarker(const QString& /*marker*/) {}
    virtual void NotifyPlayChangeMarker(const QString& /*marker*/) {}
    /// @}
    virtual void NotifyChangeConfiguration(const QString& /*configuration*/) {}
    virtual void NotifyChangeLayer(const QString& /*layer*/) {}
    virtual void NotifyAddActors(const QString& /*actors*/) {}
    virtual void NotifyRemoveActors(const QString& /*actors*/) {}
    virtual void NotifyBeginLoadModel() {}
    virtual void NotifyEndLoadModel(const QString& /*actors*/) {}
    virtual void NotifyChangeVisibility(const QString& /*actors*/) {}
    /// @}

    /// Texts that scripts exchange
    /// @{
    /// Never empty: a selection without members has a text, too.
    QString SelectionText(const CLitSelection& selection) const;
    /// Of that actor alone; empty without one.
    QString ActorText(CLitActor* actor) const;
    /// Views as they are, other objects as dummies that bear their names.
    QString ListText(const std::vector<CLitObject*>& objects) const;
    /// Either form is read, whatever GetUseGUID says. What isn't known is left out. Of objects that
    /// share a name all are taken, or the first.
    LitRef<CLitSelection> SelectionFromText(const QString& text, bool allMatches) const;
    /// The same objects, placed and measured as the last change has left them.
    std::vector<CLitModifiable*> GetUpToDate(const QString& selection) const;
    /// All properties of an object; empty without one.
    QString PropertyText(CLitModifiable* object) const;
    /// Changes the properties that the text holds, as one step. False without an object.
    bool ApplyPropertyText(CLitModifiable* object, const QString& text);
    /// Among the document's views, also while some are filtered out;
    /// CLitViewportManager::FindViewByReference.
    CLitView* FindView(const QString& reference) const;
    /// @}

    /// Playback, markers and view commands
    /// @{
    /// Pauses if the document is playing. Returns at the end of playback.
    void Play();
    void Pause();
    void Stop();
    std::int32_t GetPos() const;
    void SetPos(std::int32_t frame);
    bool GoToMarker(const QString& name);
    /// From that marker to the next one.
    bool PlayMarkerSequence(const QString& name);
    void Antialiasing();
    void ZoomFitAll();
    void ZoomSelection();
    std::int16_t ZoomAll();
    std::int16_t ZoomIn();
    std::int16_t ZoomOut();
    /// These are kept for old pages and do nothing.
    /// @{
    std::int16_t RedrawScene() { return 1; }
    std::int16_t Rotate(std::int16_t /*angle*/) { return 1; }
    std::int16_t PrintDrawing(bool /*showDialog*/) { return 1; }
    /// @}
    void RefreshScene(std::int16_t refreshType);
    void Undo();
    void Redo();
    bool SetMouseNavigationMode(std::int32_t navigation);
    /// @}

    /// Scene settings as property texts
    /// @{
    QString GetCamera() const;
    bool SetCamera(const QString& properties);
    QString GetViewport() const;
    bool SetViewport(const QString& properties);
    QString GetDigger() const;
    bool SetDigger(const QString& properties);
    QString GetGround() const;
    bool SetGround(const QString& properties);
    QString GetCompass() const;
    bool SetCompass(const QString& properties);
    std::int32_t GetDiggerRenderer() const;
    bool SetDiggerRenderer(std::int32_t renderer);
    /// @}

    /// Images, printing, saving, password and merging
    /// @{
    bool SaveImage(const QString& path);
    bool SaveImageFullViewport(const QString& path);
    void PrintPreview();
    void Print();
    void PrintSetup();
    /// Needs the document's right to be saved.
    bool SaveVRK(const QString& path, const QString& password);
    QString GetPassword() const;
    void SetPassword(const QString& password);
    void Merge(const QString& name);
    /// Adds a local file to the open document.
    void MergeFile(const QString& path);
    /// @}

    /// Views, configurations, layers and markers
    /// @{
    bool GoToConfiguration(const QString& name);
    bool GoToView(const QString& name);
    bool GoToLayer(const QString& name);
    QString GetAllConfigurations() const;
    QString GetAllViews() const;
    QString GetCADViews() const;
    QString GetCADCaptures() const;
    QString GetAllLayers() const;
    QString GetAllMarkers() const;
    QString GetChildrenView(const QString& name) const;
    void ScrollViewToTop(const QString& name);
    bool SelectViews(const QString& selection);
    /// Always false.
    bool FilterViews(const QString& selection);
    /// @}

    /// Views and publications in files
    /// @{
    bool ExportAllViews(const QString& path);
    bool ExportViews(const QString& view, const QString& path);
    bool ExportViewsPubs(const QString& view, const QString& path);
    bool ExportAllPubs(const QString& path, std::int32_t visibility);
    bool ImportViewsData(const QString& path, const QString& insertAfter);
    bool ImportViewsData2(const QString& name, const QString& insertAfter, bool forceResolution,
                          bool allInstances);
    bool ImportPubs(const QString& name);
    bool RemoveViews(const QString& view);
    bool UpdateView(const QString& view);
    bool ExportResources(const QString& folder);
    /// @}

    /// Selection and highlight
    /// @{
    QString GetSelection() const;
    void SetSelection(const QString& selection);
    QString GetHighlightedObject() const;
    /// Takes a selection or an object's name.
    void SetHighlightedObject(const QString& object);
    QString GetInvertedSelection(const QString& selection) const;
    std::int32_t GetFamily(const QString& selection) const;
    /// @}

    /// Visibility and colours
    /// @{
    void SetVisibility(const QString& selection, std::int16_t visibility,
                       std::int16_t visibilityOfOthers);
    std::int16_t GetVisibility(const QString& selection) const;
    void InvertVisibility(bool withGhost);
    void ShowNoShowCollaboration();
    bool SetColor(std::int32_t layerColor, std::int32_t red, std::int32_t green, std::int32_t blue);
    /// @}

    /// Boxes
    /// @{
    bool LaunchQueryBBox();
    bool AbortQueries();
    QString CreateBBox(float ax, float ay, float az, float bx, float by, float bz);
    /// @}

    /// Properties
    /// @{
    QString GetProperties(const QString& selection, bool intersect, bool matchValue) const;
    QString GetActorsProperties(const QString& selection) const;
    QString GetPropertyValue(const QString& selection, const QString& name) const;
    /// When these give parts other BOM identifiers, the names of their lines go with them. A page
    /// that numbers everything anew does so in one call, or clears all identifiers first: else
    /// lines join in between, and share a name from then on.
    /// @{
    bool SetPropertyMap(const QString& propertyMap);
    bool SetPropertySet(const QString& selection, const QString& propertySet);
    /// @}
    /// @}

    /// Properties that documents define, and neutral values
    /// @{
    bool AddMetaPropertyDefinition(const QString& name, std::int32_t type, const QString& label,
                                   std::int32_t stateFlags, std::int32_t unit, bool bounded,
                                   float minimum, float maximum);
    bool RemoveMetaPropertyDefinition(const QString& name);
    QString GetAllMetaPropertyDefinitions() const;
    bool AddMetaProperties(const QString& selection, const QString& propertySet);
    bool RemoveMetaProperties(const QString& propertyMap);
    bool SetNeutralProperties(const QString& selection, const QString& propertySet);
    bool RestoreNeutralProperties(const QString& selection, const QString& propertySet);
    /// @}

    /// Objects by their properties
    /// @{
    bool SelectOnFilter(const QString& propertySet, bool matchValue);
    QString GetAllActorsOnFilter(const QString& propertySet, bool matchValue) const;
    QString GetOnFilter(const QString& propertySet, bool matchValue) const;
    /// @}

    /// Assembly tree
    /// @{
    QString GetAssyRoot() const;
    QString GetAssyChild(const QString& selection) const;
    QString GetAssyParents(const QString& selection) const;
    QString GetChildren(const QString& selection, std::int32_t mask) const;
    bool IsPureAssy(const QString& selection) const;
    bool HasChilds(const QString& selection) const;
    bool IsCollaboration(const QString& selection) const;
    QString GetAllActors(std::int16_t visibility) const;
    QString GetAllActorsByType(const QString& className) const;
    QString GetActorsClassName(const QString& selection) const;
    QString GetAllTexts() const;
    QString GetAllCollaborations() const;
    /// @}

    /// Edits of the assembly tree
    /// @{
    bool Remove(const QString& selection);
    bool RemoveProductNodes(const QString& selection);
    bool AddProductIn(const QString& name, const QString& netGuid);
    bool AddProductIn2(const QString& name, const QString& parentNetGuid,
                       const QString& instanceGuid);
    QString CreateAssyGroup(const QString& selection);
    QString CreateDummyObject(const QString& selection);
    bool ChangeParent(const QString& selection, const QString& newParent);
    bool ReplaceGeometry(const QString& name, const QString& sourceNetGuid,
                         const QString& destination);
    /// @}

    /// Links
    /// @{
    bool AddLink(const QString& selection, const QString& link, bool autoLink);
    QString GetLinks(const QString& selection) const;
    QString GetAllLinks() const;
    /// @}

    /// Locations and transforms; angles in radians
    /// @{
    QString GetLocationInWorld(const QString& selection) const;
    QString GetLocationInParent(const QString& selection) const;
    QString GetLocationInPart(const QString& source, const QString& destination) const;
    bool RotateInWCS(const QString& selection, float originX, float originY, float originZ,
                     float vectorX, float vectorY, float vectorZ, float angle);
    bool RotateInParent(const QString& selection, float originX, float originY, float originZ,
                        float vectorX, float vectorY, float vectorZ, float angle);
    bool RotateInLCS(const QString& selection, float originX, float originY, float originZ,
                     float vectorX, float vectorY, float vectorZ, float angle);
    bool TranslateInWCS(const QString& selection, float x, float y, float z);
    bool TranslateInParent(const QString& selection, float x, float y, float z);
    bool TranslateInLCS(const QString& selection, float x, float y, float z);
    /// @}

    void OnSelectionChanged(CLitObject* sender, CLitSelection* selection) override;
    void OnHighlightGained(CLitObject* sender, CLitModifiable* object) override;
    void OnHighlightLost(CLitObject* sender, CLitModifiable* object) override;
    void OnClick(CLitObject* sender, CLitModifiable* object) override;
    void OnDoubleClick(CLitObject* sender, CLitModifiable* object) override;
    void OnLinkActivated(CLitObject* sender, const CLitLink& link) override;
    void OnPropertiesChanged(CLitObject* sender, CLitPropertyMap* changes) override;
    void OnTimeChanged(CLitObject* sender, float time) override;
    void OnPlayTimeChanged(CLitObject* sender, float time) override;
    void OnPlayBegin(CLitObject* sender, float time) override;
    void OnPlayEnd(CLitObject* sender, float time) override;
    void OnMarkerChanged(CLitObject* sender, const CLitMarker* marker) override;
    void OnPlayMarkerChanged(CLitObject* sender, const CLitMarker* marker) override;
    void OnVisibilityChanged(CLitObject* sender, const std::vector<CLitActor*>& actors) override;
    void OnViewsChanged(CLitObject* sender, const CLitFList<CLitView>& views, bool flag) override;
    void OnViewApplied(CLitObject* sender, const CLitView& view) override;
    void OnConfigurationApplied(CLitObject* sender, const CLitView& view) override;
    void OnActorsAdded(CLitObject* sender, const std::vector<CLitActor*>& actors) override;
    void OnActorsLeaving(CLitObject* sender, const std::vector<CLitActor*>& actors) override;
    void OnActorsRemoved(CLitObject* sender, const std::vector<CLitActor*>& actors,
                         const std::set<CLitKAssyGroup*>& groups) override;
    void OnUpdateBegin(CLitObject* sender) override;
    void OnUpdateEnd(CLitObject* sender, const std::vector<CLitActor*>& loaded) override;

protected:
    /// Like Play, and returns at once.
    void StartPlay();
    /// The player's frame and its 3D view; null without one.
    /// @{
    CLitPWFrameWnd* GetFrame() const;
    CLitOGLWnd* GetViewWindow() const;
    /// @}

private:
    /// Names of local files that scripts of a page on the web have used.
    mutable std::set<QString> m_written;
    /// Files that scripts have linked in this document, by the names that they gave them. It is
    /// known of each whether it is to be packed without a question.
    std::map<QString, QString> m_sortedFiles;
    void TakeNamedFiles(const CLitPropertyMap& map);
    /// The document was changed in a way that can't be undone.
    void OnDocumentChanged();
    QString ActorsText(const std::vector<CLitActor*>& actors) const;

    /// Runs from a fade until the event loop is back. A script that hides one part after the other
    /// waits for the first one only.
    platform::Timers m_fade{[this](int number) { m_fade.stop(number); }};
    /// Waits for the end of a sequence that nobody sees.
    std::unique_ptr<platform::Timers> m_unseenSequence;
    /// What is about to be removed, by its place in the tree.
    QString m_leavingText;
    std::int32_t m_nEventsMask = LIT_EVENT_SELECTION;
    bool m_bObserving = false;
    bool m_bLoading = false;
};
