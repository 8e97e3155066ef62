#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/animation/scenario/LitMovedSteps.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/scene/group/LitHandleT.h"
#include "engine/scene/group/LitTakenAlong.h"
#include "engine/scene/tree/LitIObsAssy.h"
#include "platform/Xml.h"

#include <QStringList>

#include <functional>
#include <map>
#include <set>
#include <tuple>
#include <utility>
#include <vector>

class CLitAssyGroup;
class CLitAssyNode;
class CLitKAssyGroup;
class LitScenarioReader;
struct LitDocumentTerms;

/// Keeps a document's animation in scenario files: loads and saves them, and knows whether the
/// animation still is what they say.
class CLitScenarioManager : public CLitIObsKeyframer,
                            public CLitIObsAssy,
                            public CLitIObsScenario,
                            public CLitDispatcher<CLitIObsScenario>,
                            public CLitVornicHandler {
public:
    using Groups = std::vector<CLitKAssyGroup*>;

    CLitScenarioManager();
    ~CLitScenarioManager() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitScenarioManager); }

    /// Without file names until a file is loaded or saved.
    CLitScenario& GetRootScenario() const { return *m_root; }

    /// The animation of a document that is being opened.
    bool LoadWithDocument(const QString& path);
    /// Whether the file is there and is a scenario. The document doesn't change.
    bool CanLoadScenario(const QString& path) const;
    /// Replaces the animation for good: nothing can be undone after that. What people have made of
    /// objects that don't move stays. A file that can't be read changes nothing.
    bool LoadScenario(const QString& path);
    /// Parts that were loaded on demand get their share of the scenario; all else stays.
    void ExtendScenario(const Groups& loaded);
    /// The animation of a product that was read into the group becomes the document's own.
    bool ImportScenarioIntoGroup(const QString& path, CLitKAssyGroup* group,
                                 const LitDocumentTerms& terms);
    /// The same, of a document whose uppermost nodes were merged with this one. Those that have got
    /// other names are given by the names that they have in the file.
    bool ImportMergedScenario(const QString& path, const std::vector<CLitAssyNode*>& nodes,
                              const std::map<QString, QString, std::less<>>& names,
                              const LitDocumentTerms& terms);
    /// Another document has just been read into the group, with its animation. What stays as it is
    /// now remains the affair of that document, as long as this one refers to it. Without keys, it
    /// may lack its animation or have none.
    void NoteProduct(CLitKAssyGroup& group, bool isAnimationRead);
    /// The same for a group that holds a copy of the other document, and may refer to it again.
    /// Which tracks are as that one has brought them, a package says: by the rest of an object's
    /// identifier, their properties.
    /// @{
    using TracksOfProduct = std::map<QString, QStringList>;
    TracksOfProduct ListTracksOfCopy(const CLitKAssyGroup& group) const;
    void NoteCopy(CLitKAssyGroup& group, const TracksOfProduct& tracks);
    /// @}
    /// The object belongs to a document that has said what moves in it.
    bool IsAnimatedByProduct(const CLitModifiable& object) const;
    /// Tracks of objects that have got another place in the tree, with the scenarios that have
    /// brought them. They remain the affair of these where the files say the same of that place.
    using SourcedTracks = std::vector<std::pair<LitRef<CLitTrack>, CLitScenario*>>;
    void LeaveToScenarios(const SourcedTracks& tracks);
    /// Takes all tracks and markers away and returns the objects to their neutral values.
    void ResetAnimation(bool applyTime);

    /// Writes the scenario for `path` into `file`, which the caller moves there if it is another.
    /// It keeps the tracks of parts that aren't loaded, and becomes the document's scenario.
    bool SaveScenario(const QString& path, const QString& file);
    /// The files that these tracks name.
    void CollectFilesOfUnloaded(std::set<QString>& files) const;
    /// For documents that hold the whole animation: what is written meanwhile has the scenarios as
    /// they are arranged now, also where that waits for a reload.
    void WriteArranged(const std::function<void()>& write);

    /// The scenarios need to be reloaded. Never true without a file.
    bool IsModified() const { return m_bModified || m_bRearranged || !m_removedTracks.empty(); }
    /// The part of that which is due to parts that have come or gone. Whoever moves them says so;
    /// changed tracks and scenarios are noticed here.
    /// @{
    bool IsTreeModified() const { return m_bModified; }
    void SetTreeModified(bool on);
    /// @}

    void OnTracksChanged(CLitObject* sender, const std::vector<CLitTrack*>& tracks) override;
    void OnScenarioChanged(CLitObject* sender, CLitScenario* scenario) override;

private:
    /// What a user can say of a scenario: start and end, how it is applied, and how it finds parts.
    using Arrangement = std::tuple<std::int32_t, std::int32_t, LitApplyMode, bool>;
    static Arrangement GetArrangement(const CLitScenario& scenario);
    /// Tells nobody.
    static void Arrange(CLitScenario& scenario, const Arrangement& arrangement);
    bool IsRearranged() const;
    /// By object, which is only compared, and property.
    using TrackKeys = std::set<std::pair<const CLitModifiable*, std::int32_t>>;
    /// Tells when that changes anything.
    void SetModified(bool modified, bool rearranged, TrackKeys removed);
    void AddLoadedTracks(const LitScenarioTracks& tracks);

    /// Also parts whose geometry is loaded later: their animation may be what shows them.
    Groups ListGroups() const;
    bool LoadRoot(LitScenarioReader& reader, const QString& path);
    /// The group is the one that has got the other document, or null.
    bool Import(LitScenarioReader& reader, const QString& path, const LitDocumentTerms& terms,
                const CLitKAssyGroup* group);
    bool Read(LitScenarioReader& reader, const QString& path, CLitScenario& scenario,
              LitScenarioTracks& tracks);
    /// What can't be read is listed.
    LitTakenAlong ReadChildren(const platform::XmlDocument& document, CLitScenario& root,
                               LitScenarioTracks& tracks, QStringList* lostFiles = nullptr);
    /// The tracks that a reload would replace, as it would have them, with their present origins.
    /// Nothing when all scenarios are arranged as they were loaded.
    LitScenarioTracks ReadArrangedTracks();
    /// Of one of the root's children alone, from frame 0 on and as long as its file.
    LitScenarioTracks ReadUnarranged(const CLitScenario& child);
    /// With `among`, the others count as unmoved.
    LitMovedSteps ListMovedSteps(const std::set<const CLitScenario*>* among = nullptr);
    /// What people change in a step of the animation is in the document's own tracks, and goes
    /// along when the step is moved or stretched.
    void AddOwnTracks(const LitMovedSteps& steps, LitScenarioTracks& tracks) const;
    void ApplyTracks(const LitScenarioTracks& tracks);
    void ClearAnimation();
    void ShowPresentTime();
    void SetRoot(const LitRef<CLitScenario>& root);
    void ObserveScenarios();

    /// Children are referred to from `path`, unless that is empty.
    platform::XmlDocument WriteScenario(const QString& path, const Groups& groups);
    /// The children alone, arranged as they were loaded.
    platform::XmlDocument WriteLoaded();
    /// The properties whose tracks are as the product brought them to which the group belongs.
    QStringList ListTracksOfProduct(const CLitKAssyGroup& group) const;
    /// Scenarios whose files go with the program, such as those of a web server, or are replaced by
    /// the saved one, become the document's own tracks.
    void TakeInPassingChildren(const Groups& groups, const QString& savedFile);
    /// Adds what was kept of the objects that `wants` accepts by identifier.
    void AddUnloaded(const platform::XmlDocument& document,
                     const std::function<bool(const QString&)>& wants) const;
    /// The object while it lacks its content, or the group with whose content it will come.
    CLitModifiable* FindUnloaded(const QString& identifier) const;
    /// The linked product that has nothing of this identifier, though its next version may.
    CLitModifiable* FindLackingProduct(const QString& identifier) const;

    LitRef<CLitScenario> m_root;
    // References that led nowhere when the files were last read. The user knows of them.
    QStringList m_lostFiles;
    // They may outlive the manager, and their place in the tree.
    std::vector<LitRef<CLitScenario>> m_observed;
    // Of the observed ones, as they were loaded.
    std::map<const CLitScenario*, Arrangement> m_loaded;
    /// A group, or what will be below it once its content is loaded.
    struct Target {
        LitRef<CLitHandle> m_group;
        /// The rest of the identifier.
        QString m_path;
    };
    // What the root's children are for. It may get another place, or leave the document: without
    // it, their scenarios would move others like it.
    std::map<const CLitScenario*, Target> m_targets;
    /// Without a group when there is none.
    Target FindTarget(const QString& identifier) const;
    /// Empty when it has left.
    QString GetTargetName(const CLitScenario& child) const;
    bool HasLostTarget(const CLitScenario& child) const;
    // What the root's file says of an object that hasn't come since.
    struct Unloaded {
        /// Empty for what has left the tree together with the group in which it is missing.
        QString GetIdentifier() const;

        /// The object itself, or a group above it.
        LitRef<CLitModifiable> m_known;
        /// The rest of its identifier. The group may get another place.
        QString m_path;
        platform::XmlElement m_element;
    };
    void KeepUnloaded(const LitScenarioReader& reader);
    /// After another animation was opened, for what the former one's file said.
    void ReturnOwnLookOf(const std::vector<Unloaded>& objects);
    std::vector<Unloaded> m_unloaded;
    platform::XmlDocument m_elementsOfUnloaded;
    // As that file has it, for linked documents that haven't come since.
    LitTakenAlong::LeftBehind m_leftBehind;
    // The animation that a linked document has brought into a group, which may get another place.
    struct Product {
        LitRef<CLitHandle> m_group;
        /// By the rest of an object's identifier, and property.
        std::map<QString, std::map<std::int32_t, LitRef<CLitKeyMap>>> m_keys;
        /// Present frames in one of the keys.
        double m_dFrameScale = 1;
        bool m_bAnimationRead = false;
    };
    /// Null for a group that stands for no document now, or for one that lacks its animation.
    const Product* FindProduct(const CLitAssyGroup& group) const;
    /// A copy.
    LitRef<CLitKeyMap> FindKeysOfProduct(const CLitKAssyGroup& object, std::int32_t id) const;
    /// The track is as the product has brought it to which the object belongs.
    bool IsOfProduct(const CLitTrack& track) const;
    /// Of the annotations in linked products that the animation moves, if each goes along as the
    /// product has it. The animation may be that of a document which has come into a group. With
    /// `among`, only of those annotations.
    using KeysOfObjects = std::map<CLitKAssyGroup*, std::map<std::int32_t, LitRef<CLitKeyMap>>>;
    KeysOfObjects ListKeysTakenAlong(const CLitKAssyGroup* document,
                                     const std::set<const CLitModifiable*>* among = nullptr) const;
    /// Gives them to those that have no others by what the animation's file says.
    void TakeAnnotationsAlong(const LitTakenAlong& known, const CLitKAssyGroup* document,
                              const std::set<const CLitModifiable*>* among = nullptr);
    /// After another animation was opened, which may have more or fewer frames a second.
    void KeepSpeedOfProducts(std::uint32_t formerRate);
    /// After another animation was opened that says nothing of them.
    void ReturnTracksOfProducts();
    // By group, which is only compared.
    std::map<const CLitAssyGroup*, Product> m_products;
    // Tracks that change come from the files, not from the user.
    bool m_bLoading = false;
    bool m_bModified = false;
    // A scenario isn't arranged as it was loaded.
    bool m_bRearranged = false;
    // What the files animate, and what of it isn't animated any more: children with less priority
    // may have something for it.
    TrackKeys m_loadedTracks, m_removedTracks;
};
