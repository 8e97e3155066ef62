#pragma once

#include "engine/storage/geometryfile/LitGeometryRecords.h"
#include "sgl/base/sglBoxBound.h"

#include <QString>

#include <array>
#include <cstdlib>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class CLitUserData;

/// An array as a geometry set will own it.
struct LitMeshArray {
    struct Free {
        void operator()(void* block) const { std::free(block); }
    };
    std::unique_ptr<void, Free> data;
    std::size_t count = 0;
    /// Not 0: the array is the one of that role.
    std::uint16_t sameAs = 0;
};

/// Type and attributes of a geometry set in a file.
struct LitGeoSetInfo {
    std::uint8_t kind = 0;
    std::uint8_t normalBinding = 0;
    std::uint8_t colorBinding = 0;
    std::uint32_t primitives = 0;
    /// From 1; 0 for none.
    std::uint32_t material = 0;
    std::int32_t levelOfDetail = 0;
    std::int32_t triangles = -1;
    bool areNormalsComputed = false;

    /// State; 0 where it isn't set, 255 for the faces culled.
    /// @{
    std::uint8_t lighting = 0;
    std::uint8_t transparency = 0;
    std::uint8_t culling = 255;
    std::uint8_t frontFace = 0;
    float lineWidth = 0;
    std::uint16_t stipplePattern = 0;
    std::uint16_t stippleFactor = 0;
    /// @}

    int texCoordUnits = 0;
    /// Of the vertices that its primitives use.
    sglBoxBound bound;
};

/// A geometry set of a file, checked: every index lies within its array.
struct LitGeoSetData : LitGeoSetInfo {
    std::array<LitMeshArray, LIT_ROLE_COUNT> arrays;
};

/// Document data attached to a geode, as stored in files.
struct LitNodeData {
    std::int32_t layer = -1;
    float area = -1, volume = -1;
    std::uint32_t triple[3] = {};
    float vectors[9] = {};
    std::uint8_t kind = 0;
    std::int32_t merge = 1;
    QString layerName, description, nodeName;

    void Read(LitByteReader content);
    static void Write(LitByteWriter& writer, const CLitUserData& data, const std::string& nodeName);
    void CopyTo(CLitUserData& data) const;
};

/// A geode of a file. Workers decode it; what the scene graph holds is made of it afterwards.
struct LitGeodeData {
    QString ident;
    LitNodeData node;
    /// Their bytes, so that equal ones are found fast.
    std::vector<std::string> materials;
    std::vector<LitGeoSetData> sets;
    /// Sets that the file holds and that can't be used.
    int damagedSets = 0;
    /// Step to which the vertices have been rounded, in their own coordinates; 0 when they are
    /// exact.
    float roundedTo = 0;
    bool isWanted = true;

    /// About what it will take in the scene graph, in bytes.
    std::size_t GetSize() const;
};

/// Decodes the payload of a geode's record; `isWanted` chooses by the identifier, null takes all.
/// `roundedTo` holds where the record gives no step of its own.
LitGeodeData DecodeGeode(LitByteReader payload, const std::function<bool(const QString&)>& isWanted,
                         float roundedTo);
