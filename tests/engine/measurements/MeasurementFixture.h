/*
 * Gives measurement tests a scene of two plates and a Surveyor that measures between them. SetUp
 * creates all of it anew, while the helpers change the scene through properties and look up its
 * objects and keys by name.
 */
#pragma once

#include "engine/document/managers/LitKUnitManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"
#include "samples/sample/Surveyor.h"
#include "tests/engine/annotations/TextFixture.h"

/// Two plates, whose middles are 1.3 units apart, to measure on.
class MeasurementFixture : public TextFixture {
protected:
    using Real = CLitPropNumerical<float>;
    // 1.2 across and 0.5 up give the distance: the root of 1.44 + 0.25 is 1.3.
    static constexpr sglVec3f LEFT{-0.6f, -0.25f, 0}, RIGHT{0.6f, 0.25f, 0};
    static constexpr sglVec3f X{1, 0, 0}, Y{0, 1, 0}, Z{0, 0, 1};

    void SetUp() override {
        TextFixture::SetUp();
        m_left = AddMesh("Left", LEFT.x, LEFT.y);
        m_right = AddMesh("Right", RIGHT.x, RIGHT.y);
        m_surveyor.emplace(*m_core);
    }

    Surveyor::Place OnLeft() { return Surveyor::Point(m_left.get(), LEFT); }
    Surveyor::Place OnRight() { return Surveyor::Point(m_right.get(), RIGHT); }

    // Adds the way to the present location and sets the result through the property, as an edit
    // would.
    void Move(CLitActor& part, const sglVec3f& way) {
        CLitLocation location = part.GetLocalLocation();
        location.Translate(way);
        Change<CLitPropLocation>(part, u"Actor.Location", location);
    }
    void UseInches() {
        CLitUnit unit = m_core->GetUnitManager()->GetLengthUnit();
        unit.m_nRange = CLitUnit::LIT_UNIT_INCH;
        unit.m_nPrecision = 3;
        m_core->GetUnitManager()->SetLengthUnit(unit);
        // The unit is changed first, since the texts are written anew from it here.
        GetScene().RefreshUnitAnnotations();
    }

    /// The keys that the object lists now.
    static QStringList ListKeys(CLitModifiable& object, bool all = false) {
        CLitModifierList list;
        object.GetModifiers(list, all);
        QStringList keys;
        for (const LitRef<CLitIModifier>& modifier : list)
            keys.append(modifier->GetProperty()->GetName());
        return keys;
    }
    template <class Actor = CLitText>
    Actor* Find(const QString& name) {
        // The first object of that name decides: if it is of another kind, the result is null even
        // when a later one would fit.
        LitActorList actors;
        GetScene().GetAllActors(actors);
        for (CLitActor* const actor : actors)
            if (actor->GetDisplayName() == name) return dynamic_cast<Actor*>(actor);
        return nullptr;
    }

    LitRef<CLitActorMesh> m_left, m_right;
    // Optional because it needs the document, which exists only after the base's SetUp.
    std::optional<Surveyor> m_surveyor;
};
