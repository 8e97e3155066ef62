/*
 * Finds the parts that the plane cuts and turns their cut edges into the drawn cutting line and
 * into separate outlines. Changes are put off: MarkSectionsDirty leaves a flag, and
 * ApplyPendingChanges later updates m_sections and rebuilds the line if either calls for it.
 * FindCutPart reads the same sections and so answers as of the last update, whereas
 * BuildSectionOutlines cuts the actors afresh.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/actors/cutting/LitDrawCuttingPlane.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitPlane.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/outline/LitEdgeSet.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "sgl/geosets/sglLineSet.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglDepthTest.h"
#include "sgl/state/sglTransparency.h"

namespace {

sglVec4f GetOpaqueColor(const CLitColor& color) {
    return {color.m_nRed / 255.0f, color.m_nGreen / 255.0f, color.m_nBlue / 255.0f, 1};
}

LitPolylines ChainSection(const std::vector<sglVec3f>& ends) {
    CLitBBox box;
    LitEdgeSet segments;
    // The points come in pairs, each pair being one segment, so their number must be even.
    for (std::uint32_t i = 0; i < ends.size(); i += 2) {
        box.ExtendBy(ends[i]);
        box.ExtendBy(ends[i + 1]);
        segments.emplace_back(i, i + 1);
    }
    // Neighbouring segments share ends only up to rounding, and must be welded before they can be
    // chained. The tolerance grows with the section: a diagonal of 200 gives 0.02.
    WeldEdgeSet(ends, segments, 1e-4 * box.GetDiagonal());
    const auto steps = float(CLitPreferences::GetInstance().GetCuttingLinesPrecision());
    // A precision of 1000 on a diagonal of 200 allows a deviation of 0.2. Values below 10 count as
    // 10, which also rules out a division by zero.
    return SimplifyPolylines(box.GetDiagonal() / std::max(steps, 10.0f),
                             ChainEdgeSet(segments, ends));
}

} // namespace

void CLitCuttingPlane::MarkSectionsDirty() {
    // Needed besides the dirty mark, because a new colour or thickness leaves the sections
    // unchanged and would not lead to a rebuild by itself.
    m_bLineStale = true;
    SetDirty(LIT_NODE_LOCATION);
}

std::vector<CLitActor*> CLitCuttingPlane::ChooseActors() const {
    std::vector<CLitActor*> chosen;
    CLitSceneManager* const scene = GetScene();
    if (!scene) return chosen;
    const CLitPlane plane(GetLocalFrame());
    CLitMaterial material;
    for (CLitActor* const actor : scene->GetActors(LitActorCategory::LIT_VISIBLE)) {
        // The box test comes first and spares the remaining checks for actors that the plane
        // doesn't reach.
        if (actor->IsSpecialActor() || !plane.IntersectsBox(actor->GetWorldBound())) continue;
        if (Cuts(*actor) &&
            (m_settings.m_bCutAlpha0 || actor->GetMaterial(material).m_diffuse.m_nAlpha))
            chosen.push_back(actor);
    }
    return chosen;
}

void CLitCuttingPlane::ApplyPendingChanges() {
    CLitActor::ApplyPendingChanges();
    CLitDrawCuttingPlane* const drawable = GetDrawable();
    if (!drawable) return;
    if (IsVisible()) drawable->SetPlaneBox(GetModelBox());
    const bool needed = IsVisible() && m_settings.m_bEnabled;
    // A hidden or disabled plane passes an empty list, so that no part remains cut.
    const bool changed =
        m_sections.Update(GetLocalFrame(), needed ? ChooseActors() : LitActorList());
    // The exchange has to stand first: after a true `changed` it would be skipped, and the flag
    // would stay set for a needless rebuild.
    if (std::exchange(m_bLineStale, false) || changed) RebuildCuttingLine();
}

void CLitCuttingPlane::RebuildCuttingLine() {
    sglGeode& geode = *GetGeometryGeode();
    // The former line leaves the geode before a new one is made, and the pointer stays null if
    // there is nothing to draw.
    if (const auto former = std::exchange(m_cuttingLine, nullptr))
        geode.removeGeometry(former.get());
    std::vector<sglVec3f> ends;
    if (m_settings.m_bLineShown)
        for (const LitPartSection& section : m_sections.Get())
            ends.insert(ends.end(), section.m_ends.begin(), section.m_ends.end());
    if (!ends.empty()) {
        m_cuttingLine = sglMake<sglLineSet>();
        m_cuttingLine->setNumPrimitives(unsigned(ends.size() / 2));
        m_cuttingLine->setVertices(geoset::Copy(ends));
        m_cuttingLine->setColors(SGL_OVERALL,
                                 geoset::Copy(std::vector{GetOpaqueColor(m_settings.m_lineColor)}));
        // The line lies on the cut surface, so a fragment of equal depth has to pass the depth
        // test.
        m_cuttingLine->setStatelets(0, {TransparencyStatelet(), LightingStatelet(false),
                                        sglMake<sglDepthTest>(GL_LEQUAL),
                                        LineWidthStatelet(m_settings.m_nLineThickness + 2.5f)});
        geode.addGeometry(m_cuttingLine.get());
    }
    CollectDrawables();
}

CLitActor* CLitCuttingPlane::FindCutPart(const sglVec3f& point) const {
    if (!m_settings.m_bEnabled || !m_settings.m_bCapping) return nullptr;
    // The sections are kept in the plane's own coordinates.
    const sglVec3f local = GetLocalFrame().PointToLocal(point);
    const auto& sections = m_sections.Get();
    const auto cut = std::ranges::find_if(sections, [&](const LitPartSection& section) {
        return section.Contains(local) && section.IsCapped();
    });
    return cut == sections.end() ? nullptr : cut->m_part.get();
}

CLitCuttingPlane::SectionOutlines CLitCuttingPlane::BuildSectionOutlines(bool mirror,
                                                                         bool raw) const {
    const CLitFrame& frame = GetLocalFrame();
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    const CLitNavigator* const navigator = viewport ? viewport->GetNavigator() : nullptr;
    // If the plane's Y axis points down as the navigator sees it, the outline is turned by half a
    // turn, which negates both x and y. Local (3, 2) becomes (-3, -2), and with `mirror` (-3, 2).
    const float turn =
        navigator && navigator->GetVerticalAxisVector().dot(frame.GetYAxis()) < 0 ? -1 : 1;
    const float side = mirror ? -1 : 1;

    SectionOutlines outlines;
    for (CLitActor* const actor : ChooseActors()) {
        CLitPlane plane(frame, GetCutFace(*actor));
        // The vertices of a mesh are in its own frame, so the plane must know that frame before it
        // cuts.
        plane.SetGeometryFrame(actor->GetWorldFrame());
        for (const auto& drawable : actor->GetDrawables()) {
            std::vector<sglVec3f> ends;
            if (const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get()))
                plane.AppendSection(*set, ends);
            if (ends.empty()) continue;
            // Raw ends stay in global coordinates; the others are laid flat into the plane with z
            // = 0.
            if (!raw)
                for (sglVec3f& end : ends) {
                    const sglVec3f local = frame.PointToLocal(end);
                    end = {turn * local.x, side * turn * local.y, 0};
                }
            const auto lines =
                MakeLineStripSet(ChainSection(ends), GetOpaqueColor(m_settings.m_lineColor));
            lines->setStatelets(0, {sglMake<sglTransparency>(false), LightingStatelet(false),
                                    LineWidthStatelet(m_settings.m_nLineThickness)});
            outlines.emplace(actor, lines);
        }
    }
    return outlines;
}
