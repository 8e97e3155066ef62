/*
 * Finds the value of one property at a given time from its keys and hands it to the owner through
 * the modifier. Evaluate first asks StaysSame whether the work can be left out while playing, then
 * GetValueAt interpolates or, without an interpolator, takes the last key's value. Where no key
 * stands at frame 0, the owner's neutral value takes that place. NeutralKey puts it into the key
 * map for the length of one evaluation, so the map changes briefly even when a value is merely
 * read.
 */
#include "engine/animation/LitTrack.h"

#include "engine/animation/LitInterpolator.h"
#include "engine/scene/tree/LitModifiable.h"
#include "Fennix/property/LitModifier.h"

#include <algorithm>
#include <iterator>

namespace {

std::size_t SizeOf(const CLitObject* object) {
    return object ? object->GetObjectSize() + object->GetMemoryUsage() : 0;
}

/// Labels, flags and marks don't count.
bool HaveSameValue(const CLitProperty& a, const CLitProperty& b) {
    if (a.IsEqual(&b)) return true;
    // With the same base, the difference must lie in the value. Otherwise a copy of one, given the
    // base of the other, decides, and neither argument is altered.
    if (a.IsSameBase(b)) return false;
    const LitRef<CLitProperty> copy = LitClone(a);
    copy->CopyBase(b);
    return copy->IsEqual(&b);
}

} // namespace

/// While it lives, the owner's neutral value is the key at frame 0, where the value at a time needs
/// it.
class CLitTrack::NeutralKey {
public:
    NeutralKey(CLitTrack& track, float time) : m_keys(*track.m_keys) {
        CLitProperty* const neutral = track.GetNeutralValue();
        if (!neutral) return;
        const CLitKeyMap::Keys& keys = m_keys.GetKeys();
        const auto second = std::next(keys.begin());
        // With linear keys at 10 and 20, only times before 10 need the neutral value. A cubic
        // curve also needs it between 10 and 20, as the key before that pair.
        const bool matters =
            time < float(keys.begin()->first) ||
            (track.IsCubic() && (second == keys.end() || time < float(second->first)));
        m_bAdded = matters && m_keys.AddKeyValue(0, neutral);
    }
    ~NeutralKey() {
        // Only a key that was really added is removed, so the owner's keys stay as they were.
        if (m_bAdded) m_keys.RemoveKey(0);
    }
    NeutralKey(const NeutralKey&) = delete;
    NeutralKey& operator=(const NeutralKey&) = delete;

private:
    CLitKeyMap& m_keys;
    bool m_bAdded = false;
};

CLitTrack::CLitTrack(const LitRef<CLitIModifier>& modifier) { SetModifier(modifier); }

// The copy shares the brought value as well, but starts without an origin.
CLitTrack::CLitTrack(const CLitTrack& other)
    : CLitObject(other),
      m_modifier(other.m_modifier),
      m_keys(other.m_keys ? LitClone(*other.m_keys) : nullptr),
      m_interpolator(other.m_interpolator),
      m_brought(other.m_brought),
      m_bBroughtChanges(other.m_bBroughtChanges) {}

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

bool CLitTrack::EnsureKeyAt(std::int32_t time) {
    const CLitModifiable* const owner = GetOwner();
    return m_keys && owner && !m_keys->HasKey(time) &&
           m_keys->AddKeyValue(time, owner->GetNeutralProperty(GetPropertyId()));
}

void CLitTrack::SetInterpolator(const LitRef<CLitInterpolator>& interpolator) {
    m_interpolator = interpolator;
}

CLitInterpolator* CLitTrack::GetInterpolator() {
    if (m_interpolator) return m_interpolator.get();
    if (CLitModifiable* owner = GetOwner())
        m_interpolator = owner->CreateInterpolator(GetPropertyId());
    // The keys are asked only when the owner has nothing to offer. A null result isn't remembered,
    // so the next call asks both again.
    if (!m_interpolator && m_keys) m_interpolator = m_keys->CreateInterpolator();
    return m_interpolator.get();
}

bool CLitTrack::IsCubic() {
    const CLitInterpolator* const interpolator = GetInterpolator();
    return interpolator && (interpolator->GetType() == LIT_INTERPOLATE_CUBIC ||
                            interpolator->GetType() == LIT_INTERPOLATE_CUBIC_OTHER);
}

CLitProperty* CLitTrack::GetNeutralValue() const {
    // A result other than null therefore implies that there is at least one key, on which
    // NeutralKey relies when it takes the first.
    if (IsEmpty() || m_keys->GetFirstTime() == 0) return nullptr;
    const CLitModifiable* const owner = GetOwner();
    return owner ? owner->GetNeutralProperty(GetPropertyId()) : nullptr;
}

LitRef<CLitProperty> CLitTrack::GetValueAt(float time) {
    if (!m_keys) return {};
    const NeutralKey neutral(*this, time);
    if (CLitInterpolator* interpolator = GetInterpolator()) {
        // Copies of a track share the interpolator, so it may still hold the keys of another one
        // and gets these before each use.
        interpolator->SetKeyMap(m_keys);
        return interpolator->Interpolate(time);
    }
    // The time is cut to a whole frame and the value holds until the next key: 12.7 takes the key
    // at or before 12.
    const CLitKey* const key = m_keys->FindKeyAtOrBefore(std::int32_t(time));
    return key ? key->GetValue() : nullptr;
}

void CLitTrack::AppendChanges(std::vector<std::pair<std::int32_t, std::int32_t>>& spans,
                              std::size_t margin) const {
    if (IsEmpty()) return;
    std::vector<std::pair<std::int32_t, const CLitProperty*>> values;
    if (const CLitProperty* neutral = GetNeutralValue()) values.emplace_back(0, neutral);
    for (const auto& [time, key] : m_keys->GetKeys())
        values.emplace_back(time, key->GetValue());

    for (std::size_t i = 1; i < values.size(); ++i) {
        if (HaveSameValue(*values[i - 1].second, *values[i].second)) continue;
        // With keys at 0, 10, 20 and 30 and values A, A, B, B, only the pair 10-20 differs. A
        // margin of 0 gives 10-20, a margin of 1 gives 0-30; both ends are clamped to the list.
        spans.emplace_back(values[i - 1 - std::min(margin, i - 1)].first,
                           values[std::min(i + margin, values.size() - 1)].first);
    }
}

CLitProperty* CLitTrack::GetOnlyValue() {
    CLitProperty* const first = m_keys ? m_keys->GetValueAt(0) : nullptr;
    const auto isFirst = [first](const auto& entry) {
        return HaveSameValue(*first, *entry.second->GetValue());
    };
    // The null test has to come first, since isFirst dereferences the value.
    return first && std::ranges::all_of(m_keys->GetKeys(), isFirst) ? first : nullptr;
}

bool CLitTrack::IsOfAnimation() {
    const CLitProperty* const value = GetOnlyValue();
    // For a value that changes, only the flag counts; the changes themselves aren't compared.
    return value ? m_brought && HaveSameValue(*value, *m_brought) : m_bBroughtChanges;
}

// What moves the value to another place or unit moves this one along; an edit replaces it.
void CLitTrack::SetOfAnimation() {
    m_brought = GetOnlyValue();
    m_bBroughtChanges = !m_brought;
}

bool CLitTrack::StaysSame(float oldTime, float newTime) {
    const CLitKeyMap::Keys& keys = m_keys->GetKeys();
    if (keys.empty()) return false;
    // Before the first key the value comes from the neutral one.
    const CLitProperty* const neutral = GetNeutralValue();
    const std::int32_t first = keys.begin()->first;
    const bool startsBefore = neutral && std::int32_t(oldTime) < first;
    // With the first key at 10, a step from 4 to 8 stays the same if the neutral value equals that
    // key's; a step from 4 to 10 counts as a change.
    if (startsBefore)
        return std::int32_t(newTime) < first && !IsCubic() &&
               HaveSameValue(*neutral, *keys.begin()->second->GetValue());

    const auto from = m_keys->FindPlaceAtOrBefore(std::int32_t(oldTime));
    const auto next = std::next(from);
    // Both times must lie between the same two keys. With keys at 0, 10 and 20, a step from 12 to
    // 18 qualifies, one from 8 to 12 doesn't, whatever the values are.
    if (from != m_keys->FindPlaceAtOrBefore(std::int32_t(newTime)) || next == keys.end())
        return false;
    CLitKey& key = *from->second;
    const CLitProperty* const nextValue = next->second->GetValue();
    if (IsCubic()) {
        const CLitProperty* const before =
            from == keys.begin() ? neutral : std::prev(from)->second->GetValue();
        const auto afterNext = std::next(next);
        // All four keys that shape the curve must agree. At either end of the track one of them
        // may be missing, and then the value is given again.
        return before && afterNext != keys.end() && HaveSameValue(*before, *key.GetValue()) &&
               HaveSameValue(*key.GetValue(), *nextValue) &&
               HaveSameValue(*nextValue, *afterNext->second->GetValue());
    }
    // The comparison may clone a property, so its result is kept in the earlier key of the pair.
    // Whoever changes either value must clear m_bCompared, or the old answer stays in use.
    if (!key.m_bCompared) {
        key.m_bCompared = true;
        key.m_bDiffers = !HaveSameValue(*key.GetValue(), *nextValue);
    }
    return !key.m_bDiffers;
}

void CLitTrack::Evaluate(float oldTime, float newTime) {
    if (oldTime == newTime || !m_keys) return;
    const CLitModifiable* const owner = GetOwner();
    if (!owner) return;
    const bool playing = oldTime != -1 && oldTime < newTime && owner->AreTracksInSync();
    // Behind the last key the value has already been given: with that key at 30, the step from 28
    // to 32 applies it and the one from 32 to 34 is left out.
    if (playing && (oldTime >= float(m_keys->GetLastTime()) || StaysSame(oldTime, newTime))) return;

    // The setter may let the track go.
    const LitRef<CLitIModifier> modifier = m_modifier;
    if (const LitRef<CLitProperty> value = GetValueAt(newTime)) modifier->Apply(value.get());
}
