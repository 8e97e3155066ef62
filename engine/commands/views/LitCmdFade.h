#pragma once

#include "engine/commands/keys/LitCmdMoveKeys.h"

#include <span>

class CLitActor;
class CLitCmdComposite;
class CLitVornic;

/// Lets new objects appear little by little until a frame.
class CLitCmdFade : public CLitCmdMoveKeys {
public:
    /// `keyAll`: the frame gets a key for everything that is saved of the objects.
    CLitCmdFade(const LitRef<CLitKeyframer>& keyframer, bool keyAll);

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdFade); }

    /// Invisible before, at their visible value at this frame. Cutting planes are switched on.
    void AddActor(std::int32_t time, CLitModifiable* object);

    bool Apply() override;
    void SaveXml(const platform::XmlElement& parent) const override;

private:
    void SetKey(std::int32_t time, CLitModifiable* object, const LitRef<CLitProperty>& value);

    std::int32_t m_nFadeLength = 10;
    bool m_bKeyAll;
    CLitModifiableSet m_objects;
};

/// Objects that are made in animation mode appear in the animation at the present time; in a view
/// over it that takes them, too, they are seen at any time. What belongs to a view alone gets no
/// keys.
void AppendFadeIn(CLitCmdComposite& step, const CLitVornic& core,
                  std::span<CLitActor* const> actors, bool keyAll);
