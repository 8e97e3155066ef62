/*
 * Builds small documents for the actor tests: a core with a scene manager and root, triangles
 * wrapped in geodes, and parts that hang in the tree and are known to the scene. The pieces feed
 * each other: MakeArray gives MakeTriangle its vertices, MakeGeode wraps drawables under an
 * identifier, and MakePart puts the geode into an actor. CreateScene has to come before MakePart,
 * which needs the root and the scene manager. ActorFixture calls it in SetUp; a test class with
 * another base takes ActorTools and calls it itself.
 */
#pragma once

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "Fennix/property/LitModifier.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglMaterial.h"

#include <gtest/gtest.h>

#include <vector>

/// A part that offers what all actors have.
struct PlainPart : CLitActor {
    using CLitActor::CLitActor;
    // Starts as a fresh part in the other's document, then CopyFrom brings over the rest. Clone
    // relies on this.
    PlainPart(const PlainPart& other) : PlainPart(other.GetVornic()) { CopyFrom(other); }
    PlainPart* Clone() const override { return new PlainPart(*this); }
    void SetPriority(std::int32_t priority) override { StorePriority(priority); }
    // The list keeps the order of these calls, and the flag is ignored.
    void GetModifiers(CLitModifierList& list, bool) override {
        list.push_back(MakeNameModifier());
        list.push_back(MakeToolTipModifier());
        list.push_back(MakeLinkedToolTipPropertyNameModifier());
        list.push_back(MakeColorModifier());
        list.push_back(MakeAlphaModifier());
        list.push_back(MakeLocationModifier());
        list.push_back(MakeAreaModifier());
        list.push_back(MakeVolumeModifier());
        list.push_back(MakeGeometryTypeModifier());
        list.push_back(MakeChordalErrorModifier());
        list.push_back(MakeIssuedFromModifier());
        list.push_back(MakeInertiaAxesModifier());
        list.push_back(MakePriorityModifier());
        list.push_back(MakeVectoVisibleLinesStippleModifier());
        list.push_back(MakeVectoHiddenLinesStippleModifier());
        AppendAnchorModifiers(list);
    }
};

/// A document with a scene, and actors to put into it.
class ActorTools {
protected:
    void CreateScene() {
        // A manager that is already there stays, so a second call renews the scene but not its
        // manager.
        if (!m_core->GetSceneManager()) m_core->SetSceneManager(LitMake<CLitSceneManager>());
        GetScene().CreateScene();
    }

    CLitSceneManager& GetScene() { return *m_core->GetSceneManager(); }
    CLitKAssyRoot& GetRoot() { return *GetScene().GetAssyRoot(); }

    // Copies the values to the heap and hands the block to the returned holder, which frees it.
    // The length is not passed on, so the caller must set matching primitive counts or strip
    // lengths.
    template <class T>
    static sglRef<sglDataPtr> MakeArray(const std::vector<T>& values) {
        auto array = std::make_unique<T[]>(values.size());
        std::copy(values.begin(), values.end(), array.get());
        return sglMake<sglDeleteableDataPtr<T>>(std::move(array));
    }

    /// A triangle of a colour between (0, 0, z), (1, 0, z) and (0, 1, z).
    static sglRef<sglTriangleSet> MakeTriangle(float z = 0, float red = 1, float alpha = 1) {
        const auto triangle = sglMake<sglTriangleSet>();
        triangle->setNumPrimitives(1);
        triangle->setVertices(MakeArray<sglVec3f>({{0, 0, z}, {1, 0, z}, {0, 1, z}}));
        const auto material = sglMake<sglMaterial>();
        material->setDiffuse(red, 0, 0, GL_FRONT_AND_BACK);
        material->setAlpha(alpha, GL_FRONT_AND_BACK);
        triangle->setStatelets(0, {material});
        return triangle;
    }

    static sglRef<sglGeode> MakeGeode(const LitDrawableList& drawables,
                                      const char* identifier = "part") {
        const auto geode = sglMake<sglGeode>();
        for (const auto& drawable : drawables)
            geode->addGeometry(drawable.get());
        // The identifier travels with the geode as user data. Parts whose geodes bear the same one
        // count as equal geometry when outlines are made.
        const auto record = sglMake<CLitUserData>();
        record->m_strIdent = identifier;
        geode->setUserData(record);
        return geode;
    }

    // Without a parent the part goes under the root. It has its name and geode before the tree and
    // the scene learn of it. Names count up within a test: P1, P2 and so on.
    template <class Part = PlainPart>
    LitRef<Part> MakePart(const sglRef<sglGeode>& geode, CLitAssyGroup* parent = nullptr) {
        const auto actor = LitMake<Part>(m_core.get());
        actor->SetName(QStringLiteral("P%1").arg(++m_nParts));
        actor->SetGeode(geode.get());
        (parent ? parent : &GetRoot())->AddChild(actor.get());
        GetScene().AddActor(actor.get());
        return actor;
    }

    static CLitFrame At(float x, float y = 0, float z = 0) {
        CLitFrame frame;
        frame.SetOrigin({x, y, z});
        return frame;
    }

    // googletest makes a new fixture object for each test, so no document or part count is carried
    // from one test to the next.
    LitRef<CLitVornic> m_core = LitMake<CLitVornic>();

private:
    int m_nParts = 0;
};

class ActorFixture : public testing::Test, protected ActorTools {
protected:
    void SetUp() override { CreateScene(); }
};
