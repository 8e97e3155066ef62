#pragma once

#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/tree/LitAssyRoot.h"

/// The root of a document's assembly tree, owned by the scene manager.
class CLitKAssyRoot : public virtual CLitKAssyGroup, public virtual CLitAssyRoot {
public:
    explicit CLitKAssyRoot(CLitVornic* core);
    /// Without a document core until one is given.
    CLitKAssyRoot(const CLitKAssyRoot& other);
    ~CLitKAssyRoot() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKAssyRoot); }
    std::size_t GetMemoryUsage() const override { return CLitKAssyGroup::GetMemoryUsage(); }
    CLitKAssyRoot* Clone() const override { return new CLitKAssyRoot(*this); }
    void CopyFrom(const CLitModifiable& source) override { CLitKAssyGroup::CopyFrom(source); }

    /// Observers of the tree, and of the root as a group.
    using CLitDispatcher<CLitIObsAssy>::AddObserver;
    using CLitDispatcher<CLitIObsActor>::AddObserver;
    using CLitDispatcher<CLitIObsAssy>::RemoveObserver;
    using CLitDispatcher<CLitIObsActor>::RemoveObserver;

    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    bool PrefersModifierLookup() const override { return false; }
    void AppendPropertyCaptions(std::vector<QString>& captions) const override {
        CLitAssyRoot::AppendPropertyCaptions(captions);
    }

protected:
    /// The next drawing updates the scene.
    void OnChangesPending() override;
};
