#include "engine/animation/LitTrack.h"

#include "engine/animation/LitInterpolator.h"
#include "engine/scene/LitModifiable.h"
#include "Fennix/LitModifier.h"

#include <iterator>

namespace {

std::size_t SizeOf(const CLitObject* object) {
    return object ? object->GetObjectSize() + object->GetMemoryUsage() : 0;
}

} // namespace

/// While it lives, the owner's neutral value is the key at frame 0, unless there is one.
class CLitTrack::NeutralKey {
public:
    explicit NeutralKey(CLitTrack& track) : m_keys(*track.m_keys) {
        const CLitModifiable* const owner = track.GetOwner();
        if (!owner || m_keys.HasKey(0)) return;
        m_bAdded = m_keys.AddKeyValue(0, owner->GetNeutralProperty(track.GetPropertyId()));
    }
    ~NeutralKey() {
        if (m_bAdded) m_keys.RemoveKey(0);
    }
    NeutralKey(const NeutralKey&) = delete;
    NeutralKey& operator=(const NeutralKey&) = delete;

private:
    CLitKeyMap& m_keys;
    bool m_bAdded = false;
};

CLitTrack::CLitTrack(const LitRef<CLitIModifier>& modifier) { SetModifier(modifier); }

CLitTrack::CLitTrack(const CLitTrack& other)
    : CLitObject(other),
      m_modifier(other.m_modifier),
      m_keys(other.m_keys ? LitClone(*other.m_keys) : nullptr),
      m_interpolator(other.m_interpolator) {}

CLitTrack::~CLitTrack() = default;

std::size_t CLitTrack::GetMemoryUsage() const {
    return SizeOf(m_modifier.get()) + SizeOf(m_keys.get()) + SizeOf(m_interpolator.get());
}

void CLitTrack::SetModifier(const LitRef<CLitIModifier>& modifier) {
    m_modifier = modifier;
    if (m_modifier) m_modifier->DetachProperty();
}

CLitModifiable* CLitTrack::GetOwner() const {
    return m_modifier ? m_modifier->GetOwner() : nullptr;
}

std::int32_t CLitTrack::GetPropertyId() const {
    return m_modifier ? m_modifier->GetPropertyID() : 0;
}

void CLitTrack::SetInterpolator(const LitRef<CLitInterpolator>& interpolator) {
    m_interpolator = interpolator;
}

CLitInterpolator* CLitTrack::GetInterpolator() {
    if (m_interpolator) return m_interpolator.get();
    if (CLitModifiable* owner = GetOwner())
        m_interpolator = owner->CreateInterpolator(GetPropertyId());
    if (!m_interpolator && m_keys) m_interpolator = m_keys->CreateInterpolator();
    return m_interpolator.get();
}

LitRef<CLitProperty> CLitTrack::Interpolate(float time) {
    if (CLitInterpolator* interpolator = GetInterpolator()) {
        interpolator->SetKeyMap(m_keys);
        return interpolator->Interpolate(time);
    }
    const CLitKey* const key = m_keys->FindKeyAtOrBefore(std::int32_t(time));
    return key ? key->GetValue() : nullptr;
}

LitRef<CLitProperty> CLitTrack::GetValueAt(float time) {
    if (!m_keys) return {};
    const NeutralKey neutral(*this);
    return Interpolate(time);
}

// Whether the value can't have changed between two times.
bool CLitTrack::StaysSame(float oldTime, float newTime) {
    const CLitKeyMap::Keys& keys = m_keys->GetKeys();
    if (keys.empty()) return false;
    const auto from = m_keys->FindPlaceAtOrBefore(std::int32_t(oldTime));
    const auto to = m_keys->FindPlaceAtOrBefore(std::int32_t(newTime));
    const auto next = std::next(to);
    if (from != to || next == keys.end()) return false;

    const auto same = [](const CLitKey& a, const CLitKey& b) {
        return a.GetValue()->IsEqual(b.GetValue());
    };
    CLitKey &key = *to->second, &nextKey = *next->second;
    const CLitInterpolator* const interpolator = GetInterpolator();
    if (interpolator && (interpolator->GetType() == LIT_INTERPOLATE_CUBIC ||
                         interpolator->GetType() == LIT_INTERPOLATE_CUBIC_OTHER)) {
        const auto afterNext = std::next(next);
        return to != keys.begin() && afterNext != keys.end() && same(*std::prev(to)->second, key) &&
               same(key, nextKey) && same(nextKey, *afterNext->second);
    }
    if (!key.m_bCompared) {
        key.m_bCompared = true;
        key.m_bDiffers = !same(key, nextKey);
    }
    return !key.m_bDiffers;
}

void CLitTrack::Evaluate(float oldTime, float newTime) {
    if (oldTime == newTime || !m_keys) return;
    const CLitModifiable* const owner = GetOwner();
    const bool playing = oldTime != -1 && oldTime < newTime && owner && owner->AreTracksInSync();
    if (playing && oldTime >= float(m_keys->GetLastTime())) return;

    // The setter may let the track go.
    const LitRef<CLitIModifier> modifier = m_modifier;
    const LitRef<CLitTrack> held(this);
    const NeutralKey neutral(*this);
    if (playing && StaysSame(oldTime, newTime)) return;
    if (const LitRef<CLitProperty> value = Interpolate(newTime); value && modifier)
        modifier->Apply(value.get());
}
