/*
 * Tests a drawable scene component through a small subclass that paints a red rectangle into a
 * picture of 100 by 100 pixels. The fixture sets up an orthographic view and hands it to the
 * renderer, which the component relies on to measure itself while it is drawn. The tests then read
 * back pixels, the pixel size noted by the last draw, or the written XML. Those on ownership,
 * copying and writing run without the fixture.
 */
#include "engine/scene/drawn/LitDrawComponent.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "Fennix/property/LitModifier.h"
#include "platform/Xml.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/nodes/sglGeode.h"
#include "tests/support/GlFixture.h"

/// A red rectangle, 8 by 2 about its origin.
class Bar : public CLitDrawComponent {
public:
    Bar() { SetName("Bar"); }
    ~Bar() override { ++s_nGone; }
    Bar* Clone() const override {
        auto* const copy = new Bar;
        copy->CopyFrom(*this);
        return copy;
    }
    void GetModifiers(CLitModifierList& list, bool) override {
        list.push_back(MakeLocationModifier());
        list.push_back(MakeBillboardModifier());
    }
    void computeBound() override { m_bound = CLitBBox({-4, -1, 0}, {4, 1, 0}); }
    void drawImpl(const sglTexCoordList&) override {
        PushTransform();
        // Measured between push and pop, so that the component's own placement is in effect; the
        // call also fills m_view, which the test on pixel sizes reads afterwards.
        m_fPixel = ComputeScreenScaleFactor(m_view, {});
        glColor3f(1, 0, 0);
        glRectf(-4, -1, 4, 1);
        PopTransform();
    }

    using CLitDrawComponent::m_referencePoint;

    CLitFrame m_view;
    float m_fPixel = 0;
    // Shared by all Bars of the process, so a test that reads it sets it to zero first.
    static inline int s_nGone = 0;
};

namespace {

class LitDrawComponentTest : public GlFixture {
protected:
    void SetUp() override {
        GlFixture::SetUp();
        glViewport(0, 0, kSize, kSize);
        ShowScene(100);
    }
    static void ShowScene(double size) {
        glMatrixMode(GL_PROJECTION);
        glLoadIdentity();
        glOrtho(-size / 2, size / 2, -size / 2, size / 2, -1000, 1000);
        // Leaves the model matrix current and at identity, so that a glRotatef() or glScalef() in
        // a test comes on top of the captured view and is no part of it.
        glMatrixMode(GL_MODELVIEW);
        glLoadIdentity();
        const auto view = LitMake<CLitMatRender>();
        view->Capture();
        CLitRenderer::SetSceneView(view);
    }
    void TearDown() override {
        // The renderer holds the view statically; left in place, it would reach into the next
        // test.
        CLitRenderer::SetSceneView(nullptr);
        GlFixture::TearDown();
    }
};

} // namespace

TEST(LitDrawComponent, lives_until_engine_and_scene_graph_let_go) {
    Bar::s_nGone = 0;
    auto bar = LitMake<Bar>();
    auto geode = sglMake<sglGeode>();
    geode->addGeometry(bar.get());
    bar.reset();
    EXPECT_EQ(Bar::s_nGone, 0);
    // The geode alone holds the bar now, so a new reference is taken from it before it goes.
    bar = dynamic_cast<Bar*>(geode->getGeometry(0));
    geode.reset();
    EXPECT_EQ(Bar::s_nGone, 0);
    bar.reset();
    EXPECT_EQ(Bar::s_nGone, 1);
}

TEST_F(LitDrawComponentTest, draws_in_its_place_or_facing_the_viewer) {
    const auto bar = LitMake<Bar>();
    CLitFrame place;
    place.SetOrigin({20, 0, 0});
    bar->m_location.SetFrame(place, false);
    // An upright bar; as a billboard it lies, in the same place.
    glRotatef(90, 0, 0, 1);
    // The turn takes (20, 0) to (0, 20), which is pixel (50, 70). Upright, the bar covers x 49 to
    // 51 and y 66 to 74; as a billboard, x 46 to 54 and y 69 to 71. Each probe lies in just one of
    // the two.
    bar->draw({});
    EXPECT_EQ(pixel(50, 73).red, 255);
    EXPECT_EQ(pixel(53, 70).red, 0);
    clear();
    bar->m_bBillboard = true;
    bar->draw({});
    EXPECT_EQ(pixel(50, 73).red, 0);
    EXPECT_EQ(pixel(53, 70).red, 255);
}

TEST_F(LitDrawComponentTest, knows_how_large_a_pixel_is) {
    const auto bar = LitMake<Bar>();
    bar->draw({});
    EXPECT_NEAR(bar->m_fPixel, 1, 1e-4);
    ShowScene(50);
    bar->draw({});
    EXPECT_NEAR(bar->m_fPixel, 0.5, 1e-4);
    // An object's own scale is undone by the frame.
    glScalef(4, 4, 4);
    bar->draw({});
    EXPECT_NEAR(bar->m_fPixel, 0.5, 1e-4);
    EXPECT_NEAR(bar->m_view.GetXAxis().length(), 0.25, 1e-4);
    // Sizes are pixels already, or unknown.
    CLitRenderer::Begin2DInViewport(true);
    bar->draw({});
    EXPECT_EQ(bar->m_fPixel, 1);
    CLitRenderer::End2D();
    CLitRenderer::SetSceneView(nullptr);
    bar->draw({});
    EXPECT_EQ(bar->m_fPixel, 1);
}

TEST(LitDrawComponent, copies_and_writes_what_makes_it) {
    const auto bar = LitMake<Bar>();
    CLitModifierList modifiers;
    bar->GetModifiers(modifiers, true);
    ASSERT_EQ(modifiers.size(), 2u);
    CLitLocation location;
    location.Translate({1, 2, 3});
    // The value is set on a clone and reaches the bar through Apply(). Entry 0 is the location
    // because GetModifiers() pushes it first.
    const LitRef<CLitProperty> moved = LitClone(*modifiers[0]->GetProperty());
    dynamic_cast<CLitPropLocation&>(*moved).SetValue(location);
    modifiers[0]->Apply(moved.get());
    EXPECT_EQ(bar->m_location.GetFrame().GetOrigin(), (sglVec3f{1, 2, 3}));
    EXPECT_FALSE(modifiers[0]->GetProperty()->IsVisible());
    EXPECT_FALSE(modifiers[1]->GetProperty()->IsAnimatable());

    bar->SetReferencePoint({7, 8, 9});
    bar->SetStayOnTop(true);
    bar->m_bEnabled = true;
    const LitRef<Bar> copy = LitClone(*bar);
    EXPECT_EQ(copy->m_location, bar->m_location);
    EXPECT_EQ(copy->m_referencePoint, bar->m_referencePoint);
    EXPECT_TRUE(copy->IsStayOnTop() && copy->sortsLast());

    bar->CaptureNeutralSet();
    platform::XmlDocument document;
    const platform::XmlElement element =
        bar->WriteXml(document.root().appendElement("Actor"), nullptr);
    EXPECT_EQ(element.name(), "Bar");
    EXPECT_EQ(element.attribute("Ident"), u"Bar");
    EXPECT_TRUE(element.child("Neutral").child("Draw.Location"));
    EXPECT_TRUE(element.child("Tracks"));
}
