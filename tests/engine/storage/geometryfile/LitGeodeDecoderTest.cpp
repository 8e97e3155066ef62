/*
 * Builds the bytes of one geometry set in memory and hands them to DecodeGeode, once with a single
 * list of vertex indices and once with two. The set with two lists has to be counted as damaged
 * and left out of the result, while the other must come through.
 */
#include "engine/storage/geometryfile/LitGeodeData.h"
#include "sgl/draw/sglRenderStats.h"
#include "sgl/sglVec.h"

#include <gtest/gtest.h>

namespace {

template <class T>
void PutArray(LitByteWriter& writer, std::uint16_t role, std::uint8_t encoding,
              const std::vector<T>& elements) {
    const std::size_t array = writer.BeginChunk(role);
    writer.Put(std::uint32_t(encoding));
    writer.Put(std::uint32_t(elements.size()));
    for (const T& element : elements)
        writer.Put(element);
    writer.EndChunk(array);
}

} // namespace

TEST(LitGeodeDecoderTest, indices_that_are_given_twice_are_refused) {
    const std::vector<std::uint16_t> none, corners{0, 1, 2};
    for (const bool isTwice : {false, true}) {
        LitByteWriter writer;
        const std::size_t set = writer.BeginChunk(LIT_CHUNK_GEO_SET);
        constexpr int normalPerVertex = 3;
        for (const int value : {int(SGL_KIND_INDEXED_TRIANGLES), normalPerVertex, 0, 0})
            writer.Put(std::uint8_t(value));
        writer.Put(std::uint32_t(1)); // a triangle
        // No material, level of detail, state or line.
        for (int i = 0; i < 6; ++i)
            writer.Put(std::uint32_t(0));
        PutArray<sglVec3f>(writer, LIT_ROLE_POSITIONS, LIT_ENCODE_FLOAT3,
                           {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}});
        PutArray<sglVec3f>(writer, LIT_ROLE_NORMALS, LIT_ENCODE_FLOAT3, {{0, 0, 1}});
        // The normals' indices are those of the corners, of which there are none yet.
        if (isTwice) PutArray(writer, LIT_ROLE_VERTEX_INDICES, LIT_ENCODE_UINT16, none);
        // Three zeros, so that the corners share the one normal there is. In the refused set the
        // list is empty, to match the empty list of corners that stands before it.
        PutArray(writer, LIT_ROLE_NORMAL_INDICES, LIT_ENCODE_UINT16,
                 isTwice ? none : std::vector<std::uint16_t>(3));
        PutArray(writer, LIT_ROLE_VERTEX_INDICES, LIT_ENCODE_UINT16, corners);
        writer.EndChunk(set);
        const LitGeodeData geode = DecodeGeode({writer.GetData(), writer.GetSize()}, nullptr, 0);
        // The flag is compared as a number: no damaged set for false, one for true.
        EXPECT_EQ(geode.damagedSets, isTwice);
        EXPECT_EQ(geode.sets.size(), isTwice ? 0u : 1u);
    }
}
