#pragma once

#include <QString>

#include <bit>
#include <cstdint>
#include <cstring>
#include <string>
#include <type_traits>
#include <vector>

// The layout of geometry files, for those who read and write them. A file is a gzip stream of
// records; the payloads of some records consist of chunks. Numbers are little-endian, like those of
// every machine this runs on.
static_assert(std::endian::native == std::endian::little);

constexpr std::uint32_t LitRecordTag(const char (&tag)[5]) {
    return std::uint32_t(tag[0]) | std::uint32_t(tag[1]) << 8 | std::uint32_t(tag[2]) << 16 |
           std::uint32_t(tag[3]) << 24;
}
inline constexpr std::uint32_t LIT_RECORD_HEADER = LitRecordTag("VGEO");
inline constexpr std::uint32_t LIT_RECORD_SIGNATURE = LitRecordTag("SIGN");
inline constexpr std::uint32_t LIT_RECORD_GEODE = LitRecordTag("GEOD");
inline constexpr std::uint32_t LIT_RECORD_TREE = LitRecordTag("TREE");
inline constexpr std::uint32_t LIT_RECORD_END = LitRecordTag("ENDR");

inline constexpr std::uint16_t LIT_RECORD_VERSION = 1;
/// A reader that doesn't know the record or chunk must reject the file.
inline constexpr std::uint16_t LIT_FLAG_NEEDED = 1;
inline constexpr std::size_t LIT_RECORD_HEAD_SIZE = 16;

inline constexpr double LIT_GEOMETRY_VERSION = 2.0;
/// Groups below this level are left out.
inline constexpr int LIT_MAX_TREE_LEVEL = 512;

enum LitGeodeChunk : std::uint16_t {
    LIT_CHUNK_IDENT = 1,
    LIT_CHUNK_NODE_DATA,
    LIT_CHUNK_BOX,
    LIT_CHUNK_MATERIAL,
    LIT_CHUNK_GEO_SET,
    /// Step to which the vertices have been rounded, by this file or by one that they came from.
    LIT_CHUNK_ROUNDED
};
enum LitTreeChunk : std::uint16_t { LIT_CHUNK_NODE = 1 };
enum LitTreeNodeKind : std::uint8_t { LIT_NODE_GROUP = 1, LIT_NODE_TRANSFORM, LIT_NODE_GEODE };
inline constexpr std::uint32_t LIT_NO_GEODE = 0xFFFFFFFF;

enum LitHeaderFlags : std::uint32_t {
    LIT_HEADER_NORMALS = 1,
    LIT_HEADER_REDUCED = 2,
    LIT_HEADER_SIGNATURE_MODIFIED = 4,
    /// The unit is that of the geometry. Earlier versions always wrote millimetres.
    LIT_HEADER_UNIT = 8
};
enum LitContentFlags : std::uint32_t {
    LIT_CONTENT_TRIANGLES = 1,
    LIT_CONTENT_LINES = 2,
    LIT_CONTENT_POINTS = 4,
    LIT_CONTENT_TEX_COORDS = 8,
    LIT_CONTENT_LEVELS = 16
};

/// Purpose of an array in a geometry set: the type of its chunk.
enum LitArrayRole : std::uint16_t {
    LIT_ROLE_POSITIONS = 1,
    LIT_ROLE_NORMALS,
    LIT_ROLE_COLORS,
    LIT_ROLE_TEX_COORDS, ///< of the first of four units
    LIT_ROLE_VERTEX_INDICES = 8,
    LIT_ROLE_NORMAL_INDICES,
    LIT_ROLE_TEX_COORD_INDICES,
    LIT_ROLE_COLOR_INDICES,
    LIT_ROLE_STRIP_LENGTHS,
    LIT_ROLE_COUNT
};
inline constexpr int LIT_TEX_COORD_UNITS = 4;

enum LitArrayEncoding : std::uint8_t {
    LIT_ENCODE_FLOAT3 = 1,
    LIT_ENCODE_POSITION16,
    LIT_ENCODE_POSITION8,
    LIT_ENCODE_NORMAL16,
    LIT_ENCODE_NORMAL8,
    LIT_ENCODE_FLOAT2,
    LIT_ENCODE_COLOR,
    LIT_ENCODE_UINT32,
    LIT_ENCODE_UINT16
};

/// Takes bytes of a file in their order. What lies beyond the end reads as 0 and makes the reader
/// invalid.
class LitByteReader {
public:
    LitByteReader() = default;
    LitByteReader(const std::uint8_t* data, std::size_t size) : m_data(data), m_size(size) {}

    template <class T>
    T Get() {
        static_assert(std::is_trivially_copyable_v<T>);
        T value{};
        if (const std::uint8_t* from = Take(sizeof(T))) std::memcpy(&value, from, sizeof(T));
        return value;
    }
    template <class T>
    void GetArray(T* values, std::size_t count) {
        for (std::size_t i = 0; i < count; ++i)
            values[i] = Get<T>();
    }
    QString GetString() {
        const std::size_t units = Get<std::uint32_t>();
        const std::size_t size = (2 * units + 3) / 4 * 4;
        const std::uint8_t* from = Take(size);
        QString text(from ? qsizetype(units) : 0, Qt::Uninitialized);
        if (from) std::memcpy(text.data(), from, 2 * units);
        return text;
    }
    /// A part of so many bytes; empty when there aren't as many.
    LitByteReader GetPart(std::uint64_t size) {
        const std::uint8_t* from = Take(size);
        return from ? LitByteReader(from, size) : LitByteReader();
    }
    void Skip(std::uint64_t size) { Take(size); }

    /// Nothing was asked for that isn't there.
    bool IsValid() const { return m_valid; }
    const std::uint8_t* GetData() const { return m_data; }
    std::size_t GetSize() const { return m_size; }

private:
    const std::uint8_t* Take(std::uint64_t size) {
        if (size > m_size) {
            m_valid = false;
            m_size = 0;
            return nullptr;
        }
        const std::uint8_t* const from = m_data;
        m_data += size;
        m_size -= size;
        return from;
    }

    const std::uint8_t* m_data = nullptr;
    std::size_t m_size = 0;
    bool m_valid = true;
};

struct LitChunk {
    std::uint16_t type = 0;
    bool isNeeded = false;
    LitByteReader content;
};

/// The next chunk; false when there is none. One that doesn't end inside makes the reader invalid.
inline bool GetChunk(LitByteReader& reader, LitChunk& chunk) {
    if (reader.GetSize() == 0) return false;
    chunk.type = reader.Get<std::uint16_t>();
    chunk.isNeeded = reader.Get<std::uint16_t>() & LIT_FLAG_NEEDED;
    const auto length = reader.Get<std::uint32_t>();
    chunk.content = reader.GetPart(length);
    return reader.IsValid();
}

/// Collects the bytes of records.
class LitByteWriter {
public:
    template <class T>
    void Put(T value) {
        static_assert(std::is_trivially_copyable_v<T> && !std::is_same_v<T, bool>);
        std::memcpy(Extend(sizeof(T)), &value, sizeof(T));
    }
    void PutString(const QString& text) {
        Put(std::uint32_t(text.size()));
        std::memcpy(Extend(2 * std::size_t(text.size())), text.constData(), 2 * text.size());
        Align();
    }
    void PutString(const std::string& utf8) { PutString(QString::fromStdString(utf8)); }

    /// Starts a record; EndRecord takes what this answers.
    std::size_t BeginRecord(std::uint32_t tag, bool isNeeded = false) {
        Put(tag);
        Put(LIT_RECORD_VERSION);
        Put(std::uint16_t(isNeeded ? LIT_FLAG_NEEDED : 0));
        Put(std::uint64_t(0));
        return m_bytes.size();
    }
    void EndRecord(std::size_t begin) { SetLength<std::uint64_t>(begin); }
    /// The same for a chunk. One longer than its head can say can't be ended: false.
    std::size_t BeginChunk(std::uint16_t type) {
        Put(type);
        Put(std::uint16_t(0));
        Put(std::uint32_t(0));
        return m_bytes.size();
    }
    bool EndChunk(std::size_t begin) { return SetLength<std::uint32_t>(begin); }

    /// Zeros up to a multiple of four bytes.
    void Align() { m_bytes.resize((m_bytes.size() + 3) / 4 * 4); }
    /// Room for so many bytes, to be filled before anything else is put.
    std::uint8_t* Extend(std::size_t size) {
        const std::size_t at = m_bytes.size();
        m_bytes.resize(at + size);
        return m_bytes.data() + at;
    }
    /// Drops everything from there on.
    void Truncate(std::size_t size) { m_bytes.resize(size); }

    const std::uint8_t* GetData() const { return m_bytes.data(); }
    std::size_t GetSize() const { return m_bytes.size(); }

private:
    template <class T>
    bool SetLength(std::size_t begin) {
        Align();
        const std::size_t length = m_bytes.size() - begin;
        const T stored = T(length);
        std::memcpy(m_bytes.data() + begin - sizeof(T), &stored, sizeof(T));
        return stored == length;
    }

    std::vector<std::uint8_t> m_bytes;
};
