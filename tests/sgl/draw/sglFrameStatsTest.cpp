/*
 * Renders small scenes and checks the counters gathered from them, once read straight from the
 * cull's pool and once through the view's statistics mode. Whoever reads the pool directly also
 * has to count the frames, because the sums are averaged over them before they are printed.
 */
#include "sgl/draw/sglFrameStats.h"

#include "platform/GlyphFont.h"
#include "sgl/draw/sglCapabilities.h"
#include "sgl/nodes/sglLight.h"
#include "sgl/text/sglTexturedTextSet.h"
#include "tests/sgl/SceneFixture.h"

#include <QFont>

#include <sstream>

using sglFrameStatsTest = SceneFixture;

TEST_F(sglFrameStatsTest, CountsGeometryAndEachTextureOnce) {
    const auto font = sglMake<sglTextureFont>(std::make_shared<platform::GlyphFont>(QFont()), U'.');
    for (const char* const string : {"AB", "C"}) {
        const auto text = sglMake<sglTexturedTextSet>(font);
        text->setText(string);
        text->setPosition({0, 0, -1});
        const auto geode = sglMake<sglGeode>();
        geode->addGeometry(text.get());
        scene->addChild(geode.get());
    }
    add(makeRectangle(-1, -1, 0, 0, -1, {1, 0, 0, 1}));
    render();

    sglFrameStats stats;
    // Adds the same rendered frame twice. The font texture that both texts share still counts as
    // 1, and average() has to bring the sums back to one frame before the report.
    for (; stats.frames < 2; ++stats.frames)
        view->getCull().getPool().accumulateStatistics(stats);
    EXPECT_EQ(stats.textures, 1);
    stats.average();
    std::ostringstream report;
    stats.print(report, {});
    // Three letters make 3 quads in 2 sets, with 12 corners or 6 triangles; the rectangle is 1 set
    // of 2 triangles with 6 corners.
    for (const char* const line : {"# total gsets = 3\n", "# textured gsets = 2\n",
                                   "1\t2\t6\t2\tTriangles\n", "2\t3\t12\t6\tQuads\n"})
        EXPECT_NE(report.str().find(line), std::string::npos) << line << report.str();
    EXPECT_EQ(report.str().find("Points"), std::string::npos);
}

TEST_F(sglFrameStatsTest, LightsBeyondTheDriversAreDesiredButNotUsed) {
    for (int i = 0; i < int(sgl::s_num_lights) + 2; ++i)
        scene->addChild(sglMake<sglDirectionalLight>().get());
    add(makeRectangle(-1, -1, 0, 0, -1, {1, 0, 0, 1}));
    // A frame that ends the period is reported and forgotten; the one after it is kept.
    view->setStatisticsMode(true);
    while (view->getStatistics()->frames == 0)
        render();
    EXPECT_EQ(view->getStatistics()->lightsDesired, float(sgl::s_num_lights + 2));
    EXPECT_EQ(view->getStatistics()->lightsUsed, float(sgl::s_num_lights));
}
