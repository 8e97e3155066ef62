#pragma once

#include "engine/commands/edit/LitCmdChangeAssy.h"
#include "engine/commands/history/LitRemovedObjects.h"
#include "engine/document/core/LitForwardRef.h"

#include <unordered_set>

class CLitCS;
class CLitSceneManager;
class CLitSelection;
class CLitVornic;

/// Puts new actors into a document and takes others out of it, with everything that stands below
/// them.
class CLitCmdChangeActors : public CLitCmdChangeAssy {
public:
    /// State of an object after the change.
    enum Result : std::int32_t {
        LIT_DONE = 1,
        LIT_REFUSED = 0,
        /// Its branch, or what should be changed in it, isn't loaded.
        LIT_NOT_LOADED = -1
    };

    explicit CLitCmdChangeActors(CLitVornic* core);
    ~CLitCmdChangeActors() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeActors); }
    std::size_t GetMemoryUsage() const override;

    /// Without a parent, what stands nowhere comes below the root.
    Result AddActor(CLitAssyNode* node, CLitAssyGroup* parent = nullptr);
    /// A branch goes as a whole or not at all.
    Result RemoveActor(CLitAssyNode* node, bool checkLoaded = true);
    /// These warn the user, once, when something isn't loaded.
    /// @{
    void AddActors(const std::vector<CLitActor*>& actors);
    void RemoveActors(const std::vector<CLitAssyNode*>& nodes);
    /// @}
    /// With those below them.
    std::vector<CLitActor*> GetRemoved() const { return m_removed.Get(); }
    using CLitCmdChangeAssy::IsTakenOut;
    bool IsEmpty() const { return m_added.empty() && m_removed.empty() && GetMoves().empty(); }

    bool Apply() override;
    bool Swap() override;

    void SaveXml(const platform::XmlElement& parent) const override;
    /// Also applies what it reads, and keeps nothing of it.
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

    /// The actors enter and leave the scene, but not the tree.
    bool m_bNoTreeChange = false;
    /// The object server gets to know the actors.
    bool m_bRegisterIdents = true;

private:
    /// In the order in which they came.
    class Actors {
    public:
        bool Add(CLitActor* actor);
        bool empty() const { return m_list.empty(); }
        std::vector<CLitActor*> Get() const;
        bool Contains(const CLitActor* actor) const { return m_known.contains(actor); }

    private:
        std::vector<LitRef<CLitActor>> m_list;
        std::unordered_set<const CLitActor*> m_known;
    };

    bool MustStay(CLitAssyNode& node) const;
    void NameGeometry(CLitActor& actor) const;
    /// Only annotations that no tree shows.
    bool IsQuiet() const;
    /// Of all that is to be taken out of the tree.
    void CollectRemoved();
    void ChangeTree();
    void PutIntoScene(CLitSceneManager& scene);
    void TakeOutOfScene(CLitSceneManager& scene);

    CLitVornic* m_pVornic; // not owned
    Actors m_added;
    Actors m_removed;
    LitRemovedObjects m_forgotten;
    /// Null unless the command selected what it added.
    LitRef<CLitSelection> m_selectedBefore;
    LitForwardRef<CLitCS> m_activeCS;
};

/// True while parts are loaded or unloaded on demand: changes then treat them as if they were
/// loaded.
bool LitIsLoadingOnDemand(const CLitVornic& core);
/// Tells the user that a branch that isn't loaded can't be changed; the key names the operation.
void LitWarnNotLoaded(const char* key);
