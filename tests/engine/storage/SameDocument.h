/*
 * Compares two documents piece by piece and reports differences as test failures.
 * ExpectSameDocument walks both lists of nodes in step, handing properties, tracks and geometry to
 * the helpers in the namespace, then goes on to markers, selection groups, views and the
 * properties of the IO manager. Sizes are asserted before elements are paired, so the loops don't
 * run past the shorter side. Positions may differ by the caller's distance, while other numbers
 * have to agree almost exactly.
 */
#pragma once

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrameTex.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/state/sglMaterial.h"

#include <gtest/gtest.h>

namespace same {

/// Numbers come back from files as they were; only places this near to none become none.
inline constexpr double PRECISION = 1e-7;

// An anchor without an owner, or whose owner isn't a node, gives an empty ident, so two such
// anchors count as having the same owner.
inline QString GetOwnerIdent(const CLitAnchor& anchor) {
    const auto* const owner = dynamic_cast<const CLitAssyNode*>(anchor.GetOwner());
    return owner ? owner->GetIdent() : QString();
}

// The first type that fits a decides how the two are compared, and b must be of that type as well
// or they differ. What fits none of them is left to the property's own IsEqual.
inline bool IsSameValue(const CLitProperty& a, const CLitProperty& b, float distance) {
    if (const auto* const point = dynamic_cast<const CLitPropVect*>(&a)) {
        const auto* const other = dynamic_cast<const CLitPropVect*>(&b);
        // With the default distance of 0 points have to match exactly.
        return other && point->GetValue().distance(other->GetValue()) <= distance;
    }
    if (const auto* const number = dynamic_cast<const CLitProp<float>*>(&a)) {
        const auto* const other = dynamic_cast<const CLitProp<float>*>(&b);
        // The tolerance grows with the value: 2000 may be off by 0.0002, while numbers up to 1 may
        // be off by 0.0000001.
        return other && std::fabs(number->GetValue() - other->GetValue()) <=
                            PRECISION * std::max(1.0f, std::fabs(number->GetValue()));
    }
    if (const auto* const anchor = dynamic_cast<const CLitPropAnchor*>(&a)) {
        const auto* const other = dynamic_cast<const CLitPropAnchor*>(&b);
        return other && GetOwnerIdent(anchor->GetValue()) == GetOwnerIdent(other->GetValue()) &&
               anchor->GetValue().GetOrigin().equals(other->GetValue().GetOrigin(),
                                                     std::max(distance, float(PRECISION)));
    }
    if (const auto* const frame = dynamic_cast<const CLitProp<CLitFrameTex>*>(&a)) {
        const auto* const other = dynamic_cast<const CLitProp<CLitFrameTex>*>(&b);
        return other &&
               frame->GetValue().GetProjectionMode() == other->GetValue().GetProjectionMode() &&
               frame->GetValue().GetXAxis().equals(other->GetValue().GetXAxis(), PRECISION) &&
               frame->GetValue().GetYAxis().equals(other->GetValue().GetYAxis(), PRECISION);
    }
    // Each document has its pictures in a folder of its own.
    if (const auto* const path = dynamic_cast<const CLitPropPath*>(&a)) {
        const auto* const other = dynamic_cast<const CLitPropPath*>(&b);
        // Only the part after the last slash counts: "x/wood.png" and "y/wood.png" are the same.
        return other && path->GetValue().section(u'/', -1) == other->GetValue().section(u'/', -1);
    }
    return a.IsEqual(&b, PRECISION);
}

inline void ExpectSameProperties(const CLitPropertySet& a, const CLitPropertySet& b,
                                 float distance = 0) {
    std::vector<CLitProperty*> values;
    a.GetProperties(values);
    // The loop only looks for a's properties in b; the count is what reveals one that b has in
    // addition.
    EXPECT_EQ(a.GetCount(), b.GetCount());
    for (const CLitProperty* value : values) {
        const CLitProperty* const other = b.FindProperty(value->GetNameID());
        ASSERT_TRUE(other) << qPrintable(value->GetName());
        EXPECT_TRUE(IsSameValue(*value, *other, distance)) << qPrintable(value->GetName());
    }
}

inline void ExpectSameTracks(const CLitModifiable& a, const CLitModifiable& b) {
    ASSERT_EQ(a.GetTracks().size(), b.GetTracks().size());
    for (const auto& [id, track] : a.GetTracks()) {
        const CLitTrack* const other = b.GetTrack(id);
        ASSERT_TRUE(other);
        // Equal counts have to be certain first, because next is moved along b's keys without a
        // check for their end.
        ASSERT_EQ(track->GetKeyCount(), other->GetKeyCount());
        auto next = other->GetKeyMap()->GetKeys().begin();
        for (const auto& [time, key] : track->GetKeyMap()->GetKeys()) {
            // Times have to be exactly equal; only the values of the keys have a tolerance.
            EXPECT_EQ(time, next->first);
            EXPECT_TRUE(key->GetValue()->IsEqual(next->second->GetValue(), PRECISION)) << time;
            ++next;
        }
    }
}

/// The corners of all triangles, one after the other.
inline std::vector<sglVec3f> ListCorners(const sglGeoSet& set) {
    // Corners are listed as stored, so a strip isn't split into triangles: strips of 3 and 5 give
    // 8 entries. next runs on from one primitive to the following one, as the strips lie one
    // behind the other in the same list.
    std::vector<sglVec3f> corners;
    const sglGeoTopology topology = set.getTopology();
    std::size_t next = 0;
    for (unsigned i = 0; i < set.getNumPrimitives(); ++i) {
        const std::size_t length =
            topology.lengths ? (*topology.lengths)[i] : set.getVerticesPerPrimitive();
        for (std::size_t k = 0; k < length; ++k, ++next)
            corners.push_back(set.getVertices().getPoint<float>(
                topology.vertexIndices ? (*topology.vertexIndices)[next] : next));
    }
    return corners;
}

inline void ExpectSameGeometry(const CLitActor& a, const CLitActor& b, float distance) {
    ASSERT_EQ(a.GetDrawables().size(), b.GetDrawables().size());
    for (std::size_t i = 0; i < a.GetDrawables().size(); ++i) {
        const auto* const set = dynamic_cast<const sglGeoSet*>(a.GetDrawables()[i].get());
        const auto* const other = dynamic_cast<const sglGeoSet*>(b.GetDrawables()[i].get());
        // Both drawables have to be geometry sets, or neither; a pair of other drawables is passed
        // over.
        ASSERT_EQ(bool(set), bool(other));
        if (!set) continue;
        EXPECT_EQ(set->getStatisticsKind(), other->getStatisticsKind());
        const std::vector<sglVec3f> corners = ListCorners(*set);
        const std::vector<sglVec3f> others = ListCorners(*other);
        ASSERT_EQ(corners.size(), others.size());
        // Only the largest deviation is kept, so a shifted mesh gives one failure for each
        // drawable and not one for each corner.
        float farthest = 0;
        for (std::size_t k = 0; k < corners.size(); ++k)
            farthest = std::max(farthest, corners[k].distance(others[k]));
        EXPECT_LE(farthest, distance);
        // The bounds are compared as well as the corners, since the drawable reports them by
        // itself and they could be wrong while the corners are right.
        const sglBoxBound& box = a.GetDrawables()[i]->getBound();
        const sglBoxBound& otherBox = b.GetDrawables()[i]->getBound();
        EXPECT_LE(std::max(box.min.distance(otherBox.min), box.max.distance(otherBox.max)),
                  distance);
        const auto* const material = FindStatelet<sglMaterial>(*set);
        const auto* const otherMaterial = FindStatelet<sglMaterial>(*other);
        // A material on just one side is a failure; on neither side there is nothing more to
        // compare.
        ASSERT_EQ(bool(material), bool(otherMaterial));
        if (!material) continue;
        EXPECT_EQ(material->getDiffuse(), otherMaterial->getDiffuse());
        EXPECT_EQ(material->getShininess(), otherMaterial->getShininess());
    }
}

// The order matters to callers, who pair the nodes of two documents by their position in this
// list.
inline std::vector<CLitAssyNode*> ListNodes(const CLitVornic& core) {
    std::vector<CLitAssyNode*> nodes;
    core.GetSceneManager()->GetAssyRoot()->CollectNodes(nodes);
    return nodes;
}

// Built-in views are left out, so they affect neither the number of views nor the pairing by
// position.
inline std::vector<const CLitView*> ListViews(const CLitVornic& core) {
    std::vector<const CLitView*> views;
    for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews())
        if (!view->m_bBuiltIn) views.push_back(view.get());
    return views;
}

// A set, so the order in which a view holds its objects makes no difference.
inline std::set<QString> ListIdents(const CLitView::State& state) {
    std::set<QString> idents;
    for (const LitRef<CLitKAssyGroup>& object : state.m_objects.GetAll())
        idents.insert(object->GetIdent());
    return idents;
}

/// Without ground, compass and camera, which each document has when it has been shown.
inline std::set<QString> ListMembers(const CLitSelection& selection) {
    std::set<QString> members;
    // The filter applies only to family selections, which leave out members that can't be removed;
    // other selections list all their members.
    for (const LitRef<CLitModifiable>& member : selection.GetObjects())
        if (!selection.IsFamily() || member->CanRemove()) members.insert(member->GetIdent());
    return members;
}

// Views are paired by position, so the same views in another order count as different.
inline void ExpectSameViews(const CLitVornic& a, const CLitVornic& b, float distance) {
    const std::vector<const CLitView*> views = ListViews(a), others = ListViews(b);
    ASSERT_EQ(views.size(), others.size());
    for (std::size_t i = 0; i < views.size(); ++i) {
        SCOPED_TRACE(views[i]->GetDisplayName().toStdString());
        EXPECT_EQ(views[i]->GetName(), others[i]->GetName());
        EXPECT_EQ(views[i]->GetDisplayName(), others[i]->GetDisplayName());
        for (int state = 0; state < CLitView::STATE_COUNT; ++state)
            EXPECT_EQ(ListIdents(views[i]->GetActorState(state)),
                      ListIdents(others[i]->GetActorState(state)));
        const CLitPropertySet* const camera = views[i]->GetSet(CLitView::LIT_NAVIGATOR);
        const CLitPropertySet* const other = others[i]->GetSet(CLitView::LIT_NAVIGATOR);
        // A view may come without a camera, but then its partner must have none either.
        ASSERT_EQ(bool(camera), bool(other));
        if (camera) ExpectSameProperties(*camera, *other, distance);
    }
}

} // namespace same

/// Expects two documents to be the same: object by object, property by property, key by key, and
/// triangle by triangle within a distance (in the units of the model).
inline void ExpectSameDocument(const CLitVornic& a, const CLitVornic& b, float distance) {
    const std::vector<CLitAssyNode*> nodes = same::ListNodes(a);
    const std::vector<CLitAssyNode*> others = same::ListNodes(b);
    ASSERT_EQ(nodes.size(), others.size());
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        SCOPED_TRACE(nodes[i]->GetIdent().toStdString());
        // Ends the comparison at the first pair that doesn't belong together, as everything after
        // it would be paired wrongly too.
        ASSERT_EQ(nodes[i]->GetIdent(), others[i]->GetIdent());
        EXPECT_EQ(nodes[i]->GetClassName(), others[i]->GetClassName());
        EXPECT_EQ(nodes[i]->GetDisplayName(), others[i]->GetDisplayName());
        EXPECT_EQ(nodes[i]->AsGroup()->GetVisibilityState(),
                  others[i]->AsGroup()->GetVisibilityState());
        // Assertions inside the helpers end only the helper, so one node can report differences in
        // its properties, tracks and geometry in a single run.
        same::ExpectSameProperties(*nodes[i]->CreatePropertySet(), *others[i]->CreatePropertySet(),
                                   distance);
        same::ExpectSameTracks(*nodes[i], *others[i]);
        CLitActor* const actor = nodes[i]->AsActor();
        if (actor) same::ExpectSameGeometry(*actor, *others[i]->AsActor(), distance);
    }

    const CLitMarkerMap& markers = a.GetKeyframer()->GetMarkers();
    const CLitMarkerMap& otherMarkers = b.GetKeyframer()->GetMarkers();
    ASSERT_EQ(markers.size(), otherMarkers.size());
    for (const auto& [time, marker] : markers) {
        // With equal sizes, finding each of a's times in b means that b has no others.
        ASSERT_TRUE(otherMarkers.contains(time));
        EXPECT_EQ(marker->GetLabel(), otherMarkers.at(time)->GetLabel());
    }

    const CLitFList<CLitSelection>& groups = a.GetSelectionManager()->GetGroups();
    const CLitFList<CLitSelection>& otherGroups = b.GetSelectionManager()->GetGroups();
    ASSERT_EQ(groups.GetCount(), otherGroups.GetCount());
    // Groups are looked up rather than paired by position, so their order is free. A family is
    // matched by its name alone; other groups need the same ident too.
    for (const LitRef<CLitSelection>& group : groups) {
        // Sub-assemblies may have groups of the same name.
        const auto found = std::ranges::find_if(otherGroups, [&group](const auto& other) {
            return other->GetName() == group->GetName() &&
                   (group->IsFamily() || other->GetIdent() == group->GetIdent());
        });
        ASSERT_TRUE(found != otherGroups.end()) << qPrintable(group->GetName());
        const CLitSelection* const other = found->get();
        EXPECT_EQ(same::ListMembers(*group), same::ListMembers(*other));
    }
    same::ExpectSameViews(a, b, distance);
    // No distance is passed on, so any points among these properties have to be exactly equal.
    same::ExpectSameProperties(*a.GetIOManager(), *b.GetIOManager());
}
