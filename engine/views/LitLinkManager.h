#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/scenemanager/LitIObsSceneManager.h"
#include "engine/selection/LitIObsSelection.h"
#include "engine/views/LitIObsLinkManager.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitManager.h"

#include <map>
#include <set>

class CLitTexture;
class QString;

/// Follows the links of a document's objects: to its views and markers, through its animation, to
/// files and addresses. It also shows the texts that appear with the part that they belong to while
/// the mouse rests on it.
class CLitLinkManager : public CLitDispatcher<CLitIObsLinkManager>,
                        public CLitManager,
                        public CLitIObsSelection,
                        public CLitIObsSceneManager,
                        public CLitVornicHandler {
public:
    CLitLinkManager();
    ~CLitLinkManager() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitLinkManager); }

    /// Follows the link: to a view, a marker, a file or an address.
    virtual void Activate(const CLitLink& link);
    /// With views named by their identifiers; other links stay as they are.
    virtual CLitLink ResolveLink(const CLitLink& link) const;
    virtual void Add(CLitActor* actor);
    virtual void Remove(CLitActor* actor);
    const std::set<LitRef<CLitActor>>& GetLinkedActors() const { return m_linked; }
    /// Whoever hears of an activated link is to open that: a document of this program. Empty for
    /// other links.
    static QString GetDocument(const CLitLink& link);
    /// Appends the texts that carry a link and are anchored to one of the actors.
    void GetLinkTextsOf(const std::vector<CLitActor*>& targets,
                        std::vector<CLitActor*>& texts) const;
    /// The small picture that the scene shows for a link; null without one.
    LitRef<CLitTexture> GetLinkIcon(const CLitLink& link) const;
    /// Hides the texts that are shown for the mouse alone. Whoever shows, hides or records what is
    /// seen does so first.
    void TakeBackTexts() { ShowTexts({}); }

    void OnToolTip(CLitObject* sender, CLitActor* actor) override;
    void OnActorsAdded(CLitObject* sender, const std::vector<CLitActor*>& actors) override;
    void OnActorsRemoved(CLitObject* sender, const std::vector<CLitActor*>& actors,
                         const std::set<CLitKAssyGroup*>& groups) override;

private:
    /// Where the link leads; false when nobody is to hear of it.
    bool Follow(CLitLink& link);
    /// False when there is nothing to go to.
    /// @{
    bool Step(const QString& reference);
    bool GoToMarker(const QString& label);
    bool PlayFrom(const QString& label, bool toNextMarker);
    /// @}
    bool OpenFile(CLitLink& link);
    void OpenWithSystem(const QString& target);
    void ShowTexts(const std::vector<CLitActor*>& texts);

    std::set<LitRef<CLitActor>> m_linked;
    /// Texts that are shown for a while, and what they were before.
    std::map<LitRef<CLitActor>, std::int32_t> m_shownTexts;
};
