#pragma once

#include "engine/scene/actor/LitActor.h"

/// An actor without geometry: a named place in the assembly, with anchors and children.
class CLitDummy : public CLitActor {
public:
    explicit CLitDummy(CLitVornic* core) : CLitActor(core) {}
    CLitDummy(const CLitDummy& other) : CLitDummy(other.GetVornic()) { CLitDummy::CopyFrom(other); }

    std::size_t GetObjectSize() const override { return sizeof(CLitDummy); }
    CLitDummy* Clone() const override { return new CLitDummy(*this); }

    void GetModifiers(CLitModifierList& list, bool all) override;
};
