#include "Fennix/object/LitObject.h"

#include "Fennix/object/LitRef.h"

#include <gtest/gtest.h>

class CLitTestThing : public virtual CLitObject {
public:
    explicit CLitTestThing(int* alive) : m_pAlive(alive) { ++*m_pAlive; }
    CLitTestThing(const CLitTestThing& other) : CLitObject(other), m_pAlive(other.m_pAlive) {
        ++*m_pAlive;
    }
    CLitTestThing& operator=(const CLitTestThing&) = default;
    ~CLitTestThing() override { --*m_pAlive; }
    CLitTestThing* Clone() const override { return new CLitTestThing(*this); }

private:
    int* m_pAlive;
};

template <class T>
class CLitTestBox : public CLitObject {};

TEST(LitObject, LastReferenceDeletes) {
    int alive = 0;
    auto* thing = new CLitTestThing(&alive);
    EXPECT_EQ(thing->AddRef(-3), 3);
    EXPECT_EQ(thing->ReleaseRef(-2), 1);
    EXPECT_EQ(thing->AddRef(), 2);
    EXPECT_FALSE(thing->Release());
    EXPECT_EQ(thing->ReleaseRef(), 0);
    EXPECT_EQ(alive, 1) << "ReleaseRef never deletes";
    EXPECT_TRUE(thing->Release()) << "nor does a count of 0 protect";
    EXPECT_EQ(alive, 0);
}

TEST(LitObject, CopiesStartWithoutNameAndReferences) {
    int alive = 0;
    const auto thing = LitMake<CLitTestThing>(&alive);
    thing->SetName("wheel");
    thing->SetName("hub");
    EXPECT_EQ(thing->GetName(), "hub");

    const LitRef<CLitTestThing> copy = LitClone(*thing);
    EXPECT_TRUE(copy->GetName().isNull());
    EXPECT_EQ(copy->AddRef(), 2);
    copy->Release();

    *copy = *thing;
    EXPECT_TRUE(copy->GetName().isNull()) << "assignment keeps the identity of its target";
}

TEST(LitObject, ClassNameIsTheDeclaredOne) {
    int alive = 0;
    const LitRef<CLitObject> thing = LitMake<CLitTestThing>(&alive);
    EXPECT_EQ(thing->GetClassName(), "CLitTestThing");
    EXPECT_EQ(CLitTestBox<CLitTestThing>().GetClassName(), "CLitTestBox<CLitTestThing>");
}

TEST(LitRef, HoldsOneReferenceWhateverHappensToIt) {
    int alive = 0;
    LitRef<CLitTestThing> a = LitMake<CLitTestThing>(&alive);
    LitRef<CLitObject> b = a;
    EXPECT_EQ(a, b);
    a = a.get();
    a = std::move(a);
    EXPECT_EQ(alive, 1);
    a.reset();
    EXPECT_EQ(a, nullptr);
    EXPECT_EQ(alive, 1);
    b = nullptr;
    EXPECT_EQ(alive, 0);
}

TEST(LitValue, OutlivesPassingReferences) {
    int alive = 0;
    {
        LitValue<CLitTestThing> thing(&alive);
        LitValue<CLitTestThing> copy = thing;
        for (CLitTestThing* object : {&*thing, &*copy})
            LitRef<CLitObject> passing(object);
        EXPECT_EQ(alive, 2);
        EXPECT_EQ(copy->GetClassName(), "CLitTestThing");
    }
    EXPECT_EQ(alive, 0);
}
