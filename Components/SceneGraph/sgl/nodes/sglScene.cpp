/*
 * Holds the root's default state and drives the two steps of a frame. The constructor fills the
 * list of default statelets from the library's global limits. An update then refreshes what is
 * dirty and deletes released OpenGL names, and a cull hands frame, view, frustum and defaults to
 * the traverser before the walk through the children begins. Updating before culling matters,
 * since the cull passes on the frame that the last update stored.
 */
#include "sgl/nodes/sglScene.h"

#include "sgl/base/sglOStream.h"
#include "sgl/draw/sglCull.h"
#include "sgl/draw/sglDepthSort.h"
#include "sgl/draw/sglOcclusionCull.h"
#include "sgl/sgl.h"
#include "sgl/state/sglAlphaTest.h"
#include "sgl/state/sglAntiAliasLine.h"
#include "sgl/state/sglAntiAliasPoint.h"
#include "sgl/state/sglAntiAliasPolygon.h"
#include "sgl/state/sglBlending.h"
#include "sgl/state/sglColorMask.h"
#include "sgl/state/sglCullMode.h"
#include "sgl/state/sglDepthMask.h"
#include "sgl/state/sglDepthRange.h"
#include "sgl/state/sglDepthTest.h"
#include "sgl/state/sglDithering.h"
#include "sgl/state/sglFog.h"
#include "sgl/state/sglFrontFace.h"
#include "sgl/state/sglHighlight.h"
#include "sgl/state/sglInertStatelets.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglLineStipple.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/state/sglLogicOp.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglMSCoverage.h"
#include "sgl/state/sglPNTriangles.h"
#include "sgl/state/sglPointParameters.h"
#include "sgl/state/sglPointSize.h"
#include "sgl/state/sglPointSprite.h"
#include "sgl/state/sglPolygonOffset.h"
#include "sgl/state/sglPolygonStipple.h"
#include "sgl/state/sglPolyStyle.h"
#include "sgl/state/sglShadeModel.h"
#include "sgl/state/sglTransparency.h"
#include "sgl/texture/sglMultiTextureStatelet.h"
#include "sgl/texture/sglTexEnv.h"
#include "sgl/texture/sglTexGen.h"
#include "sgl/texture/sglTexture2D.h"
#include "sgl/texture/sglTextureMatrix.h"

sglScene::sglScene() {
    // The list built next depends on the number of texture units and on the point limits, which
    // sgl::initialize reads from the driver. The scene is still built; cull makes up for a wrong
    // count of statelets later.
    if (!sgl::s_initialized)
        sglOStream(SGL_WARNING) << "sglScene::createDefaultStatelets() error: "
                                << "called before sgl::initialize().  "
                                << "The cull traversal will not work if there is more"
                                << " than one texture unit" << std::endl;
    createDefaultStatelets();
}

sglScene::~sglScene() {
    // The list itself holds one reference, hence the minus 1. A statelet that someone else still
    // holds outlives the scene, and the warning names its type.
    for (const auto& statelet : m_defaultStatelets)
        if (const auto others = statelet->getRefCount() - 1)
            sglOStream(SGL_WARNING)
                << "~sglScene() warning: default statelet (type = " << statelet->getType()
                << "), ref count = " << others << std::endl;
}

void sglScene::createDefaultStatelets() {
    // The assignment replaces the whole list, so a second call from cull leaves no duplicates. The
    // list must end up with one entry less than sgl::s_num_statelet_types, or cull builds it anew
    // each time; a new type of statelet therefore needs an entry here too.
    m_defaultStatelets = {
        sglMake<sglAlphaTest>(),
        sglMake<sglAntiAliasLine>(),
        sglMake<sglAntiAliasPoint>(),
        sglMake<sglAntiAliasPolygon>(),
        sglMake<sglMSCoverage>(),
        sglMake<sglBlending>(),
        sglMake<sglColorMask>(),
        sglMake<sglCullMode>(),
        sglMake<sglDepthMask>(),
        sglMake<sglDepthRange>(),
        sglMake<sglDepthSort>(),
        sglMake<sglDepthTest>(),
        sglMake<sglDithering>(),
        sglMake<sglFog>(),
        sglMake<sglFrontFace>(),
        sglMake<sglHighlight>(),
        sglMake<sglLighting>(),
        sglMake<sglLineStipple>(),
        sglMake<sglLineWidth>(),
        sglMake<sglLogicOp>(),
        sglMake<sglMaterial>(),
        sglMake<sglOcclusionCull>(),
        sglMake<sglPNTriangles>(),
        sglMake<sglPointSize>(),
        sglMake<sglPointParameters>(1.f, 0.f, 0.f, sgl::s_point_fade_threshold,
                                    sgl::s_point_size_min, sgl::s_point_size_max),
        sglMake<sglPointSprite>(),
        sglMake<sglPolyBackStyle>(),
        sglMake<sglPolyFrontStyle>(),
        sglMake<sglPolygonOffset>(),
        sglMake<sglPolygonStipple>(),
        sglMake<sglShadeModel>(),
        sglMake<sglTransparency>(),
        sglMake<sglCGVertexProgram>(),
        sglMake<sglCGFragmentProgram>(),
        sglMake<sglShaderProgram>(),
        sglMake<sglVBODataArray>(),
        sglMake<sglVBOIndexArray>(),
        sglMake<sglTexEnv>(),
        sglMake<sglTexGen>(),
        sglMake<sglTexture2D>(),
        sglMake<sglTextureMatrix>(),
    };
    // The texture statelets at the end of the list above serve the first unit, so a single unit
    // needs no wrappers.
    if (sgl::s_num_texture_units <= 1) return;

    // One set serves all further units.
    const sglRef<sglTexturingStatelet> further[] = {sglMake<sglTexEnv>(), sglMake<sglTexGen>(),
                                                    sglMake<sglTexture2D>(),
                                                    sglMake<sglTextureMatrix>()};
    // Starts at 1 because unit 0 has the plain statelets. With 4 units the loop adds 3 times 4 =
    // 12 wrappers to the 41 entries above, 53 in all.
    for (int unit = 1; unit < sgl::s_num_texture_units; ++unit)
        for (const auto& statelet : further)
            m_defaultStatelets.push_back(sglMake<sglMultiTextureStatelet>(statelet.get(), unit));
}

void sglScene::print(std::ostream& stream, const std::string& indent) const {
    sglGroup::print(stream, indent);
    stream << indent << "frame time:  " << m_frame.time << '\n'
           << indent << "frame count: " << m_frame.frameNumber << '\n';
}

sglScene* sglScene::clone(unsigned mode) const {
    // The copy's constructor makes default statelets of its own; they are not shared with this
    // scene.
    auto* copy = new sglScene;
    copyTo(*copy, mode);
    return copy;
}

void sglScene::copyTo(sglScene& destination, unsigned mode) const {
    sglGroup::copyTo(destination, mode);
    // With the frame copied too, nextFrame on the copy counts on from the same number.
    destination.m_frame = m_frame;
}

void sglScene::update(const sglTimeStamp& time, int frameNumber) {
    sgl::bindDirtyTextures();
    // Stored ahead of the refresh, which hands this very frame to the nodes below.
    m_frame = {frameNumber, time};
    // Dirty bits climb to every parent, so a clean root means that nothing below needs a visit and
    // the whole walk can be spared.
    if (getDirty()) refresh(m_frame);
    // Deleting comes after the refresh: display lists built anew there can still take over
    // released names through sgl::allocDisplayList, and names released during the refresh go in
    // this same update.
    sgl::flushDeletedDisplayLists();
    sgl::flushDeletedTextures();
}

void sglScene::nextFrame() { update(sglTimeStamp::now(), m_frame.frameNumber + 1); }

template <typename T>
void sglScene::cull(sglCull<T>& traverser, const sglMatrix<T>& view, const sglFrustum<T>& frustum,
                    const Statelets& overrides) {
    // A scene from before the start of the library knows one texture unit only.
    if (int(m_defaultStatelets.size()) != sgl::s_num_statelet_types - 1) createDefaultStatelets();
    traverser.setup(m_frame, view, frustum, m_defaultStatelets, overrides);
    // Nothing has been tested yet, so the walk starts with the bit of every frustum plane set. The
    // call goes to the inherited cull for a node, which takes a mask instead of a view.
    cull(traverser, frustum.allPlanes());
}

// The template's body is in this source file alone, so both precisions have to be instantiated
// here for callers elsewhere to link.
template void sglScene::cull(sglCull<float>&, const sglMatrixf&, const sglFrustum<float>&,
                             const Statelets&);
template void sglScene::cull(sglCull<double>&, const sglMatrixd&, const sglFrustum<double>&,
                             const Statelets&);
