// Whole frames of a scene of 10,000 parts, against one draw call over the same triangles.

#define GL_GLEXT_PROTOTYPES
#include <cmath>
#include <iostream>
#include <memory>
#include <numbers>
#include <vector>

#include <GL/gl.h>
#include <GL/glext.h>

#include "benchmarks/support/Bench.h"
#include "platform/GlContext.h"
#include "platform/GlTarget.h"
#include "sgl/draw/sglView.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglLight.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/sgl.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglMaterial.h"

namespace {

constexpr int WIDTH = 1200, HEIGHT = 900;
constexpr int COLUMNS = 100, ROWS = 100; // of parts
constexpr int AROUND = 25, ALONG = 20;   // squares on a part, two triangles each
// One column and one row more than there are squares: 26 * 21 = 546 vertices, for 25 * 20 * 6 =
// 3,000 indices.
constexpr int VERTICES = (AROUND + 1) * (ALONG + 1);
constexpr int INDICES = AROUND * ALONG * 6;

struct Vertex {
    sglVec3f position, normal;
};

/// A ball of 1,000 triangles, a little less than one unit wide. No two parts have the same, since
/// equal geometry is kept and drawn from one place.
std::vector<Vertex> makeVertices(int part) {
    // The radius shrinks from 0.45 for part 0 to about 0.44 for part 9,999. A step of 1e-6 is well
    // above the spacing of floats at this size, so no two radii round to the same value.
    const float radius = 0.45f - 1e-6f * part;
    std::vector<Vertex> vertices;
    for (int j = 0; j <= ALONG; ++j)
        for (int i = 0; i <= AROUND; ++i) {
            // The last i makes a full turn and repeats the place of the first, so makeIndices
            // needs no wrapping at the seam. The height runs from -90 degrees at j = 0 over 0 at j
            // = 10 to 90 at j = 20.
            const float turn = float(2 * std::numbers::pi * i / AROUND);
            const float height = float(std::numbers::pi * (double(j) / ALONG - 0.5));
            const sglVec3f p{std::cos(height) * std::cos(turn), std::cos(height) * std::sin(turn),
                             std::sin(height)};
            // On a ball around the origin the unit vector to a point is also its normal, so p
            // serves for both.
            vertices.push_back({p * radius, p});
        }
    return vertices;
}

std::vector<std::uint32_t> makeIndices() {
    std::vector<std::uint32_t> indices;
    for (int j = 0; j < ALONG; ++j)
        for (int i = 0; i < AROUND; ++i) {
            // The square at j = 1, i = 2 has a = 28 and b = 54, which gives the triangles 28, 29,
            // 55 and 28, 55, 54. Seen from outside they run counterclockwise, and back-face
            // culling depends on that.
            const std::uint32_t a = j * (AROUND + 1) + i, b = a + AROUND + 1;
            indices.insert(indices.end(), {a, a + 1, b + 1, a, b + 1, b});
        }
    return indices;
}

template <typename T>
sglRef<sglDataPtr> copyOf(const std::vector<T>& elements) {
    // The new array passes to the returned object, so the vector may go out of scope while the
    // geometry still uses the data.
    auto array = std::make_unique<T[]>(elements.size());
    std::copy(elements.begin(), elements.end(), array.get());
    return sglMake<sglDeleteableDataPtr<T>>(std::move(array));
}

/// Parts in rows and columns, one unit apart, each a little turned, and the same triangles in one
/// buffer. Parts that lie side by side follow one another in it.
class Parts {
public:
    // The first call builds the scene and leaves its context and target pushed. The other methods
    // rely on this, as they make no context current themselves.
    static Parts& instance() {
        // Its context can't outlive the application, so it is left to the end of the process.
        static Parts* const parts = new Parts;
        return *parts;
    }

    /// Compares a frame that shows some columns and rows in the middle with drawing just those.
    bench::Comparison show(int columns, int rows) {
        // One unit of the view is one column or row. For 10 by 10 it spans -5 to 5 both ways,
        // while the parts lie at z = -5, in the middle of the depth range.
        m_camera->setOrtho({-columns / 2.0, columns / 2.0, -rows / 2.0, rows / 2.0}, 0, 10);
        // For 10 of 100 rows the first is 45 and the last 54, with centres from -4.5 to 4.5, which
        // is just what the camera shows.
        const int firstRow = (ROWS - rows) / 2, firstColumn = (COLUMNS - columns) / 2;
        // The vertices of a part start at its number times VERTICES. Row 45, column 45 is part
        // 4,545, so its indices are raised by 4,545 * 546 = 2,481,570.
        std::vector<std::uint32_t> all;
        for (int row = firstRow; row < firstRow + rows; ++row)
            for (int column = firstColumn; column < firstColumn + columns; ++column)
                for (const std::uint32_t index : makeIndices())
                    all.push_back((row * COLUMNS + column) * VERTICES + index);
        // Overwrites the index buffer that the constructor left bound, so a comparison holds only
        // until the next call of show.
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, all.size() * sizeof(all[0]), all.data(),
                     GL_STATIC_DRAW);
        const GLsizei count = GLsizei(all.size());
        // Both sides start from cleared depths; otherwise the second would be tested against what
        // the first left behind. The glFinish in the preparation keeps the clearing out of the
        // measured time.
        return {[this] { drawFrame(); }, [this, count] { drawAtOnce(count); },
                [] {
                    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
                    glFinish();
                }};
    }

private:
    Parts() {
        // A context has to be current before the target is made and the library is set up, so
        // these steps come first.
        m_context = platform::GlContext::offscreen();
        m_context->push();
        m_target = platform::GlTarget::create(WIDTH, HEIGHT);
        m_target->push();
        sgl::initialize(std::cerr);

        m_camera = sglMake<sglOrthographicCamera>();
        m_platform = sglMake<sglViewPlatform>(m_camera.get());
        m_scene = sglMake<sglScene>();
        m_light = sglMake<sglDirectionalLight>();
        m_light->setDirection({1, 2, 3});
        m_scene->addChild(m_light.get());
        m_view = std::make_unique<sglView>();
        m_view->setViewport(0, 0, WIDTH, HEIGHT);
        m_view->setSceneAndPlatform(m_scene.get(), m_platform.get());

        const std::vector<std::uint32_t> indices = makeIndices();
        const auto lit = sglMake<sglLighting>(true);
        for (int i = 0; i < 50; ++i) {
            m_materials.push_back(sglMake<sglMaterial>());
            m_materials.back()->setDiffuse(0.02f * i, 1 - 0.02f * i, 0.5f, GL_FRONT_AND_BACK);
        }

        std::vector<Vertex> all;
        for (int part = 0; part < COLUMNS * ROWS; ++part) {
            const std::vector<Vertex> vertices = makeVertices(part);
            sglMatrixf place = MatrixFromAxisAngle({1, 1, 0}, part);
            // Column 3 holds the shift. Part 0 lands at (-49.5, -49.5) and part 9,999 at (49.5,
            // 49.5): the remainder gives the column, the whole division the row, and the half
            // centres the grid on the origin.
            place.setColumn(
                3, {part % COLUMNS - COLUMNS / 2 + 0.5f, part / COLUMNS - ROWS / 2 + 0.5f, -5});
            // The plain buffer has no matrix for each part, so its vertices are placed in the
            // world here. The last component of 1 lets positions move, while 0 lets normals only
            // turn.
            for (const Vertex& vertex : vertices)
                all.push_back({TransformVec4(vertex.position, 1.f, place).xyz(),
                               TransformVec4(vertex.normal, 0.f, place).xyz()});

            const auto set = sglMake<sglIndexedTriangleSet>();
            const auto data = copyOf(vertices);
            set->setNumPrimitives(INDICES / 3);
            // Positions and normals lie interleaved in one array. They share the stride, and the
            // normals start one sglVec3f further on.
            set->setVertices(data, SGL_FLOAT, 3, 0, sizeof(Vertex));
            set->setNormals(SGL_PER_VERTEX, data, SGL_FLOAT, sizeof(sglVec3f), sizeof(Vertex));
            const auto indexData = copyOf(indices);
            set->setVertexIndices(indexData);
            set->setNormalIndices(indexData);
            // Parts 7, 57 and 107 share a material, while neighbours in a row have different ones.
            set->setStatelets(0, {lit, m_materials[part % m_materials.size()]});
            const auto geode = sglMake<sglGeode>();
            geode->addGeometry(set.get());
            const auto transform = sglMake<sglTransform<float>>();
            transform->setMatrix(place);
            transform->addChild(geode.get());
            m_scene->addChild(transform.get());
        }
        GLuint buffers[2];
        glGenBuffers(2, buffers);
        glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
        glBufferData(GL_ARRAY_BUFFER, all.size() * sizeof(Vertex), all.data(), GL_STATIC_DRAW);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
        // The pointers refer to the buffer bound to GL_ARRAY_BUFFER at this moment, so null means
        // its start. They stay set in the context, and drawAtOnce depends on them.
        glVertexPointer(3, GL_FLOAT, sizeof(Vertex), nullptr);
        glNormalPointer(GL_FLOAT, sizeof(Vertex), reinterpret_cast<void*>(sizeof(sglVec3f)));
        glEnableClientState(GL_VERTEX_ARRAY);
        glEnableClientState(GL_NORMAL_ARRAY);
    }

    void drawFrame() {
        m_view->updateScene();
        m_view->cull();
        m_view->draw();
        // Without this the clock would stop while the card is still drawing.
        glFinish();
    }

    /// In the state that the scene is drawn in, with one of its materials.
    void drawAtOnce(GLsizei count) {
        m_camera->apply();
        glMatrixMode(GL_MODELVIEW);
        // The vertices are already in world coordinates, so one identity matrix serves all of
        // them. It must be set before the light, because OpenGL transforms a light's direction by
        // the modelview matrix in force when it is given.
        glLoadIdentity();
        m_light->apply(GL_LIGHT0);
        glEnable(GL_LIGHT0);
        glEnable(GL_LIGHTING);
        glEnable(GL_DEPTH_TEST);
        glEnable(GL_CULL_FACE);
        const sglMaterial& material = *m_materials[0];
        glMaterialfv(GL_FRONT_AND_BACK, GL_AMBIENT, material.getAmbient().data());
        glMaterialfv(GL_FRONT_AND_BACK, GL_DIFFUSE, material.getDiffuse().data());
        glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, material.getShininess());
        glDrawElements(GL_TRIANGLES, count, GL_UNSIGNED_INT, nullptr);
        glFinish();
    }

    std::unique_ptr<platform::GlContext> m_context;
    std::unique_ptr<platform::GlTarget> m_target;
    sglRef<sglOrthographicCamera> m_camera;
    sglRef<sglViewPlatform> m_platform;
    sglRef<sglScene> m_scene;
    sglRef<sglDirectionalLight> m_light;
    std::vector<sglRef<sglMaterial>> m_materials;
    std::unique_ptr<sglView> m_view;
};

const bench::Benchmark drawStatic("draw.static", 1.15,
                                  [] { return Parts::instance().show(COLUMNS, ROWS); });
// Only 100 of the 10,000 parts are in view. The frame also pays for leaving out the other 9,900,
// which the floor's index list never contains.
const bench::Benchmark drawCull("draw.cull", 1.5, [] { return Parts::instance().show(10, 10); });

} // namespace
