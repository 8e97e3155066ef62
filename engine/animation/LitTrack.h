#pragma once

#include "engine/animation/LitKeyMap.h"

class CLitIModifier;
class CLitInterpolator;
class CLitModifiable;
class CLitScenario;

/// The animation of one property: its keys, and the modifier that brings values to the owner.
class CLitTrack : public CLitObject {
public:
    explicit CLitTrack(const LitRef<CLitIModifier>& modifier = {});
    /// Shares modifier and interpolator; the keys are its own.
    CLitTrack(const CLitTrack& other);
    CLitTrack& operator=(const CLitTrack&) = delete;
    ~CLitTrack() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitTrack); }
    std::size_t GetMemoryUsage() const override;
    CLitTrack* Clone() const override { return new CLitTrack(*this); }

    CLitIModifier* GetModifier() const { return m_modifier.get(); }
    /// Keeps the binding alone: the modifier lets its value go.
    void SetModifier(const LitRef<CLitIModifier>& modifier);
    CLitModifiable* GetOwner() const;
    /// 0 without modifier.
    std::int32_t GetPropertyId() const;

    /// May be null.
    CLitKeyMap* GetKeyMap() const { return m_keys.get(); }
    void SetKeyMap(const LitRef<CLitKeyMap>& keys) { m_keys = keys; }
    std::int32_t GetKeyCount() const { return m_keys ? m_keys->GetCount() : 0; }
    bool IsEmpty() const { return GetKeyCount() < 1; }
    std::int32_t GetFirstKeyTime() const { return m_keys ? m_keys->GetFirstTime() : 0; }
    std::int32_t GetLastKeyTime() const { return m_keys ? m_keys->GetLastTime() : 0; }

    /// Adds a key with the owner's neutral value; false when there is a key at that frame already.
    bool EnsureKeyAt(std::int32_t time);

    /// Made when needed, by the owner or by the keys; null when the values can't be interpolated.
    CLitInterpolator* GetInterpolator();
    void SetInterpolator(const LitRef<CLitInterpolator>& interpolator);

    /// The scenario from whose file the track came; null for the document's own.
    CLitScenario* GetOrigin() const { return m_pOrigin; }
    void SetOrigin(CLitScenario* scenario) { m_pOrigin = scenario; }

    /// What the owner has from it at all times; null if that changes or is the value at rest.
    CLitProperty* GetOnlyValue();
    /// The animation has brought that value or those changes, which go with it. A value that people
    /// have set since is their own.
    /// @{
    bool IsOfAnimation();
    void SetOfAnimation();
    /// @}

    /// The value between two keys follows from four.
    bool IsCubic();
    /// Appends the spans of frames from keys to next ones with another value, and `margin` keys
    /// more on either side.
    void AppendChanges(std::vector<std::pair<std::int32_t, std::int32_t>>& spans,
                       std::size_t margin = 0) const;
    /// Null without keys.
    LitRef<CLitProperty> GetValueAt(float time);
    /// Gives the owner the value at the new time. While playing forward, values that stay as they
    /// are between two keys aren't given again; an old time of -1 always gives them.
    void Evaluate(float oldTime, float newTime);

private:
    class NeutralKey;

    /// What the owner's neutral value adds to the keys; null when there is a key at frame 0.
    CLitProperty* GetNeutralValue() const;
    /// Whether the value can't have changed between two times.
    bool StaysSame(float oldTime, float newTime);

    LitRef<CLitIModifier> m_modifier;
    LitRef<CLitKeyMap> m_keys;
    LitRef<CLitInterpolator> m_interpolator;
    CLitScenario* m_pOrigin = nullptr;
    LitRef<CLitProperty> m_brought;
    bool m_bBroughtChanges = false;
};
