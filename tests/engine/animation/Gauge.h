/*
 * A track from MakeTrack holds the modifier that GetModifiers binds to SetLevel, so a value
 * applied through it ends up in m_fLevel and raises m_nSet. Tests can thus check both the result
 * and the number of writes.
 */
#pragma once

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitTrack.h"
#include "engine/scene/tree/LitModifiable.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropNumerical.h"

using Level = CLitPropNumerical<float>;
/// By frame.
using Levels = std::initializer_list<std::pair<int, float>>;

/// An object with one number that can be animated, 0 at rest.
class Gauge : public CLitModifiable {
public:
    static LitRef<Level> MakeLevel(float value) {
        const auto level = LitMake<Level>(u"Gauge.Level");
        level->SetValue(value);
        return level;
    }

    // The clone starts at rest: neither the level nor the count carries over.
    Gauge* Clone() const override { return new Gauge; }
    void GetModifiers(CLitModifierList& list, bool) override {
        // The property is a fresh one holding the level at the time of this call.
        list.push_back(LitBind<&Gauge::SetLevel>(this, MakeLevel(m_fLevel)));
    }
    void SaveXML(const platform::XmlElement&, CLitSaveContext*) override {}
    void SetLevel(Level* property) {
        m_fLevel = property->GetValue();
        // Counts repeats too: setting 2 twice adds 2.
        ++m_nSet;
    }

    /// A track that the gauge hasn't got yet.
    LitRef<CLitTrack> MakeTrack(Levels levels) {
        const auto keys = LitMake<CLitKeyMap>();
        for (const auto& [time, level] : levels)
            keys->AddKeyValue(time, MakeLevel(level));
        CLitModifierList modifiers;
        GetModifiers(modifiers, true);
        const auto track = LitMake<CLitTrack>(modifiers.front());
        // front() is valid because GetModifiers always adds one modifier.
        track->SetKeyMap(keys);
        return track;
    }

    float m_fLevel = 0.0f;
    /// How often it was set.
    int m_nSet = 0;
};
