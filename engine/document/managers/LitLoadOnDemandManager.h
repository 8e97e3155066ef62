#pragma once

#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/managers/LitContentNames.h"
#include "engine/document/managers/LitEditedProducts.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitManager.h"

#include <QDateTime>

#include <unordered_set>

class CLitPropertyMap;

/// The manager has no news of its own: the scene manager tells what is loaded.
class CLitIObsLoadOnDemandManager : public virtual CLitObject {};

/// Loads and unloads parts of an open document: the content of groups that stand for files of their
/// own, and the geometry of actors. The actors themselves stay when their geometry goes, so that
/// views, selections and tracks keep them.
class CLitLoadOnDemandManager : public CLitDispatcher<CLitIObsLoadOnDemandManager>,
                                public CLitManager,
                                public CLitVornicHandler,
                                public CLitProjectPropSet {
public:
    CLitLoadOnDemandManager();

    /// These answer whether something was loaded; nothing is while the manager is busy.
    /// @{
    /// Also what couldn't be read before: somebody asks for it.
    /// @{
    bool LoadGroups(const std::vector<CLitKAssyGroup*>& groups);
    bool LoadForActors(const LitActorList& actors);
    /// @}
    /// What the caller shows next comes first, if the manager is on. Returns what has come.
    LitActorList LoadToShow(const std::vector<CLitKAssyGroup*>& groups);
    /// For a file that is about to be written: what comes stays hidden in the window, where it
    /// wasn't before.
    bool LoadUnseen(const std::vector<CLitKAssyGroup*>& groups);
    /// Leaves out what couldn't be read before.
    bool LoadForView(const LitActorList& actors);
    /// @}

    /// A file that is damaged or stays locked isn't read again for each view that shows what is in
    /// it.
    /// @{
    void NoteRead(const QString& path, bool isRead);
    bool HasFailed(const QString& path) const;
    bool HasFailed(const CLitAssyGroup& group) const;
    /// The path for what the actor waits for.
    static QString GetGeometryPlace(const CLitActor& actor);
    /// For a document that is opened.
    void ForgetFailures() { m_failed.clear(); }
    /// Of files that are there again, or have been replaced.
    void ForgetChangedFailures();
    /// @}
    LitEditedProducts& GetEditedProducts() { return m_editedProducts; }
    const LitEditedProducts& GetEditedProducts() const { return m_editedProducts; }
    LitContentNames& GetContentNames() { return m_contentNames; }
    using CLitManager::WriteXml;
    void WriteXml(const platform::XmlElement& element, CLitSaveContext* context) const override;
    void ReadXml(const platform::XmlElement& element) override;
    /// The node or a group above it stands for a document that can still be loaded.
    bool IsBranchAwaited(CLitAssyNode& node) const;
    /// `isExplicit` stands for the user's own wish: parts that go then go for good from what names
    /// them.
    void UnloadGroups(const std::vector<CLitKAssyGroup*>& groups, bool isExplicit);
    /// By which an object that leaves a list can return to it; empty when there is none.
    QString GetObjectIdent(const CLitModifiable* object) const;

    /// Values of objects that a load has replaced go over to the objects that have their
    /// identifiers now.
    void RemapLoadedActors(const std::map<CLitModifiable*, QString>& identifiers,
                           CLitPropertyMap& map) const;

    /// Parts are loaded when they are shown, as the core's switch says.
    bool IsOn() const;
    bool IsLoading() const { return m_bLoading; }
    bool IsUnloading() const { return m_bUnloading; }
    /// What leaves a list meanwhile leaves a handle behind, since it will return.
    bool IsActive() const { return IsOn() && (m_bLoading || m_bUnloading); }
    bool IsExplicitRequest() const { return m_bExplicit; }

    /// While the top of the stack isn't 0, showing an actor loads nothing.
    /// @{
    void PushMode(std::int32_t mode) { m_modes.push_back(mode); }
    void PopMode() {
        if (!m_modes.empty()) m_modes.pop_back();
    }
    std::int32_t GetTopMode() const { return m_modes.empty() ? 0 : m_modes.back(); }
    /// @}

    /// Only the groups themselves are loaded, not what their files refer to.
    bool m_bHeadOnly = false;
    /// The documents inside one that is loaded now are read with it. A view needs all that is in
    /// those that it names.
    bool LoadsNested() const { return m_bLoading && (!m_bHeadOnly || !m_neededPaths.empty()); }
    /// What is loaded is drawn at once; whoever sets the visibility afterwards turns it off.
    bool m_bShowLoaded = true;
    /// A load has put new objects in the place of others.
    bool m_bObjectsReplaced = false;
    /// The new group of a product that is being inserted; not owned. What the document names
    /// already has its place and size.
    CLitKAssyGroup* m_pInserted = nullptr;
    /// Products that were inserted say from which file they came. Those of older documents don't.
    bool m_bKnowsProducts = true;

    /// Parts that have come without being shown. Files have them as they rest, but the animation
    /// goes on without them after a view, until somebody shows them there.
    std::unordered_set<LitRef<const CLitObject>> m_unseen;

    /// While there are any, only these paths are read: the groups on the way, and everything at and
    /// below the needed ones.
    /// @{
    std::set<QString> m_prefixPaths;
    std::set<QString> m_neededPaths;
    bool IsPathNeeded(const QString& path) const;
    /// @}

private:
    class Operation;

    /// Both return what has come.
    /// @{
    LitActorList LoadBranches(const std::vector<CLitKAssyGroup*>& groups);
    /// `wasMissing`: some of the groups' documents weren't found before.
    LitActorList Load(const std::vector<CLitKAssyGroup*>& groups, const LitActorList& actors,
                      bool wasMissing = false);
    /// @}
    /// When the file was written; invalid for one that nobody can read. An empty path stands for
    /// the document's own geometry.
    QDateTime GetWritten(const QString& path) const;

    /// Many parts come from few files, which may lie on slow drives: each is looked at once.
    struct Failures {
        QDateTime m_written;
        /// The path of a document, or those of GetGeometryPlace.
        std::set<QString> m_paths;
    };
    std::map<QString, Failures> m_failed;
    LitEditedProducts m_editedProducts;
    LitContentNames m_contentNames;
    std::vector<std::int32_t> m_modes;
    bool m_bLoading = false;
    bool m_bUnloading = false;
    bool m_bExplicit = false;
};
