/*
 * Makes a second set that reads the same arrays as its source. MakeGeoSet supplies an empty set of
 * the right class, then the attributes, the indices, the state and the user data are handed over.
 */
#include "engine/geometry/mesh/LitGeoSetCopy.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitGeoSetKinds.h"

sglRef<sglGeoSet> CopyGeoSet(sglDrawable* drawable) {
    using geoset::GetOffset;
    auto* const source = dynamic_cast<sglGeoSet*>(drawable);
    const sglRef<sglGeoSet> copy = source ? MakeGeoSet(source->getStatisticsKind()) : nullptr;
    // Null has two causes: the drawable is no sglGeoSet, or MakeGeoSet doesn't know its kind.
    if (!copy) return nullptr;
    copy->setNumPrimitives(source->getNumPrimitives());
    // Type, size, offset and stride go along with the holder, so that interleaved arrays, or ones
    // that begin inside a larger block, are read in the same way by the copy.
    if (const sglVertexPtr& vertices = source->getVertices(); vertices.isUsable())
        copy->setVertices(vertices.getHolder(), vertices.getType(), vertices.getSize(),
                          GetOffset(vertices), vertices.getStride());
    if (const sglNormalPtr& normals = source->getNormals(); normals.isUsable())
        copy->setNormals(source->getNormalBinding(), normals.getHolder(), normals.getType(),
                         GetOffset(normals), normals.getStride());
    if (const sglColorPtr& colors = source->getColors(); colors.isUsable())
        copy->setColors(source->getColorBinding(), colors.getHolder(), colors.getType(),
                        colors.getSize(), GetOffset(colors), colors.getStride());
    LitGeoSetIndices(*source).GiveTo(*copy);

    const sglStateSet& state = *source->getStateSet(0);
    if (!state.getTexCoords().empty()) copy->setTexCoords(state.getTexCoords());
    if (!state.getStatelets().empty()) copy->setStatelets(0, state.getStatelets().get());
    if (sglUserData* const record = source->getUserData()) copy->setUserData(record);
    // The vertices are the same: a bolt's ten thousand copies needn't look at them.
    copy->setBound(&source->getBound(), eDYNAMIC);
    return copy;
}
