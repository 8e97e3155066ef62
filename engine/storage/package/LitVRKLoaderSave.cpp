/*
 * Saves a scene as a geometry file of deflated members. SceneContent walks the scene when it is
 * constructed and gathers the groups, the places of geodes, the records to write, the box and the
 * counts. The Writer settles the accuracy grid first, because the header states it, and then
 * writes the header, the geodes and the tree with the end record, in that order. Worker tasks
 * encode and deflate, while the calling thread alone writes to the file. Nodes refer to each other
 * and to geode records by number, so the order of those lists is part of the format.
 */
#include "engine/storage/package/LitVRKLoader.h"

#include "engine/geometry/mesh/LitGeoSetCopy.h"
#include "engine/geometry/mesh/LitVertexWeldGrid.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/storage/geometryfile/LitGeodeData.h"
#include "engine/storage/geometryfile/LitGeodeEncoder.h"
#include "engine/storage/geometryfile/LitGeometryDecoder.h"
#include "engine/storage/geometryfile/LitInflater.h"
#include "engine/storage/geometryfile/LitWorkers.h"
#include "engine/storage/io/LitFileReplace.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitCrypto.h"
#include "Fennix/services/LitXmlLog.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/LitUserDataGeoset.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"

#include "platform/Prompts.h"
#include "platform/SafeFile.h"
#include "platform/Texts.h"

#include <QSaveFile>

#include <algorithm>
#include <cmath>
#include <deque>
#include <optional>
#include <unordered_map>

namespace {

constexpr int compressionLevel = 9;
/// A new member begins when the records of the last one have grown to about this.
constexpr std::size_t maxMemberSize = 1 << 20;
/// Small files have smaller ones, so that they too are inflated by several processors.
constexpr std::size_t minMemberSize = 1 << 17;
constexpr std::size_t fewMembers = 16;

// Aims at 16 members: an estimate of 8 MiB gives members of 512 KiB, while less than 2 MiB stays
// at the minimum of 128 KiB. Beyond 16 MiB the result is the maximum whatever follows, so the loop
// needn't estimate the remaining geodes.
std::size_t chooseMemberSize(const std::vector<LitGeodeSource>& geodes) {
    std::size_t estimate = 0;
    for (const LitGeodeSource& geode : geodes)
        if ((estimate += EstimateGeodeRecord(geode)) > fewMembers * maxMemberSize) break;
    return std::clamp(estimate / fewMembers, minMemberSize, maxMemberSize);
}

// Null for a node without user data and for one whose data is of another class; callers have to
// expect both.
const CLitUserData* getUserData(const sglNode& node) {
    return dynamic_cast<const CLitUserData*>(node.getUserData());
}

/// The part that shows the geode; null for what belongs to none.
const CLitActor* findActor(const sglGeode& geode) {
    // The cast is unchecked, so it relies on the owner of a geode being a CLitAssyGroup.
    auto* owner = static_cast<CLitAssyGroup*>(geode.getOwner());
    return owner ? owner->AsActor() : nullptr;
}

/// What of a scene goes into the file, in the order of its records.
class SceneContent {
public:
    using IsLeftOut = std::function<bool(const sglGeode&)>;

    // The object keeps a reference to `isLeftOut`, which therefore has to live as long as the
    // object does.
    SceneContent(const sglNode* root, const IsLeftOut& isLeftOut, bool withOwnLooks = false)
        : m_isLeftOut(isLeftOut), m_bOwnLooks(withOwnLooks) {
        // The root is a group, whatever hangs under it.
        m_groups.push_back({nullptr, LIT_NODE_GROUP, {}});
        if (!root) return;
        // A plain group becomes entry 0 itself. A transform or a geode as root is visited as a
        // child of entry 0 instead, because an entry of kind LIT_NODE_GROUP has no matrix and
        // would lose that of the transform.
        const auto* group = dynamic_cast<const sglGroup*>(root);
        if (group && !dynamic_cast<const sglTransform<float>*>(root)) {
            m_groups.front().node = group;
            VisitChildren(*group, 0, {}, 0);
        } else {
            Visit(*root, 0, {}, 0);
        }
    }

    const std::vector<LitGeodeSource>& GetGeodes() const { return m_geodes; }
    /// In the world, of everything written.
    const CLitBBox& GetBox() const { return m_box; }
    std::uint64_t GetNumTriangles() const { return m_numTriangles; }
    std::uint32_t GetContentFlags() const { return m_contentFlags; }

    // Nodes are numbered through: first the groups, then the places. With 3 groups, the geode at
    // place 1 is node 4. Both loops therefore have to write in the order of their lists, and the
    // count in front covers both.
    void WriteTree(LitByteWriter& writer) const {
        const std::size_t record = writer.BeginRecord(LIT_RECORD_TREE);
        writer.Put(std::uint32_t(m_groups.size() + m_places.size()));
        for (const Group& group : m_groups) {
            const std::size_t chunk = writer.BeginChunk(LIT_CHUNK_NODE);
            writer.Put(std::uint32_t(group.kind));
            // Groups and geodes begin with the same three fields: kind, geode record and number of
            // children. This value fills the second one for a group.
            writer.Put(LIT_NO_GEODE);
            writer.Put(std::uint32_t(group.children.size()));
            for (const Child& child : group.children)
                // Geodes stand behind all groups, so that several of them can share one.
                writer.Put(
                    std::uint32_t(child.isGeode ? m_groups.size() + child.number : child.number));
            // The matrix stands between the children and the name for transforms only, so the kind
            // has to be known before the rest of the chunk can be read.
            if (group.kind == LIT_NODE_TRANSFORM)
                writer.Put(static_cast<const sglTransform<float>*>(group.node)->getMatrix());
            writer.PutString(group.node ? group.node->getName() : std::string());
            // The node is null for entry 0 when the root of the scene is no plain group, or when
            // there is no scene. Such an entry has an empty name and no data.
            if (const CLitUserData* data = group.node ? getUserData(*group.node) : nullptr) {
                const std::size_t ident = writer.BeginChunk(LIT_CHUNK_IDENT);
                writer.PutString(data->GetName());
                writer.EndChunk(ident);
                const std::size_t rest = writer.BeginChunk(LIT_CHUNK_NODE_DATA);
                LitNodeData::Write(writer, *data, group.node->getName());
                writer.EndChunk(rest);
            }
            writer.EndChunk(chunk);
        }
        for (const Place& place : m_places) {
            const std::size_t chunk = writer.BeginChunk(LIT_CHUNK_NODE);
            writer.Put(std::uint32_t(LIT_NODE_GEODE));
            writer.Put(place.record);
            writer.Put(std::uint32_t(0));
            writer.PutString(place.geode->getName());
            writer.EndChunk(chunk);
        }
        writer.EndRecord(record);
    }

private:
    // An index into m_places for a geode, otherwise into m_groups. WriteTree turns it into the
    // number of a node.
    struct Child {
        bool isGeode;
        std::uint32_t number;
    };
    struct Group {
        const sglGroup* node;
        LitTreeNodeKind kind;
        std::vector<Child> children;
    };
    // A geode as it stands in the tree. Several places can name the same record, an index into
    // m_geodes.
    struct Place {
        const sglGeode* geode;
        std::uint32_t record;
    };

    // Adds what is worth writing below a node. The parent is passed as an index, because m_groups
    // grows during the recursion and a reference into it could dangle.
    void Visit(const sglNode& node, std::uint32_t parent, const sglMatrixf& matrix, int level) {
        const CLitUserData* const data = getUserData(node);
        // Drops the node together with everything below it.
        if (data && !data->m_bPersistent) return;
        if (const auto* geode = dynamic_cast<const sglGeode*>(&node)) {
            // A geode without user data has no identifier and isn't written, whereas a group
            // without it is still followed.
            if (data) AddGeode(*geode, data->GetName(), parent, matrix);
            return;
        }
        const auto* group = dynamic_cast<const sglGroup*>(&node);
        // Bounds the recursion: a group at this level is dropped with its content, while a geode
        // at the same level has already been taken above.
        if (!group || level >= LIT_MAX_TREE_LEVEL) return;

        const auto* transform = dynamic_cast<const sglTransform<float>*>(group);
        // The group enters the list before its children do, so a parent has a lower number than
        // the groups below it. It is linked to its own parent only after something was found in
        // it.
        const auto number = std::uint32_t(m_groups.size());
        m_groups.push_back({group, transform ? LIT_NODE_TRANSFORM : LIT_NODE_GROUP, {}});
        VisitChildren(*group, number, transform ? matrix * transform->getMatrix() : matrix,
                      level + 1);
        // Nothing was found below: the group is still the last.
        if (m_groups[number].children.empty())
            m_groups.pop_back();
        else
            m_groups[parent].children.push_back({false, number});
    }

    void VisitChildren(const sglGroup& group, std::uint32_t number, const sglMatrixf& matrix,
                       int level) {
        for (std::size_t i = 0; i < group.getNumChildren(); ++i)
            Visit(*group.getChild(i), number, matrix, level);
    }

    void AddGeode(const sglGeode& geode, const std::string& ident, std::uint32_t parent,
                  const sglMatrixf& matrix) {
        if (m_isLeftOut && m_isLeftOut(geode)) return;
        // A geode that is reached by several paths has one place, and its parents name that place
        // as their child.
        const auto [place, isNewPlace] =
            m_placeOfGeode.try_emplace(&geode, std::uint32_t(m_places.size()));
        m_groups[parent].children.push_back({true, place->second});
        if (!isNewPlace) return;

        // Assumes a new record at first. If geode A with identifier "p1" got record 0, a different
        // geode B with "p1" finds that 0 in the map and gets a place of its own that points to
        // record 0.
        auto record = std::uint32_t(m_geodes.size());
        // Parts that look the same have one identifier, and one record. "-1" identifies nothing.
        if (ident != "-1") record = m_recordOfIdent.try_emplace(ident, record).first->second;
        m_places.push_back({&geode, record});
        // The number equals the size only for a new record, so the sets are collected once per
        // record, from the first geode that has the identifier. The matrix is also that of this
        // first place.
        if (record == m_geodes.size()) m_geodes.push_back({&geode, CollectSets(geode), matrix});
        // Uses the matrix of this place rather than the one in the record, so a part that stands
        // in two places extends the box at both and counts its triangles twice.
        Measure(m_geodes[record], matrix);
    }

    /// The geometry sets of a geode that belong to the document.
    std::vector<const sglGeoSet*> CollectSets(const sglGeode& geode) {
        const CLitActor* const actor = findActor(geode);
        std::optional<CLitActor::OwnLook> look;
        // Exists just when own looks are wanted and the geode belongs to a part. It lives until
        // the method returns, so the copies below are made while it is in force.
        if (actor && m_bOwnLooks) look.emplace(*actor, true);
        std::vector<const sglGeoSet*> sets;
        for (std::size_t i = 0; i < geode.getNumGeometries(); ++i) {
            sglDrawable* const drawable = geode.getGeometry(i);
            const auto* set = dynamic_cast<const sglGeoSet*>(drawable);
            // Skips drawables that are no geometry sets, kinds that the file doesn't store, and
            // the outline of the part.
            if (!set || !IsStoredKind(set->getStatisticsKind()) ||
                (actor && actor->IsOutlineDrawable(drawable)))
                continue;
            // The copy keeps that look.
            if (look && look->IsOther()) set = m_copies.emplace_back(CopyGeoSet(drawable)).get();
            sets.push_back(set);
        }
        // Further levels of detail hang on the user data and not among the geometries, so the loop
        // above doesn't meet them. They are taken as they are, without the tests for kind and
        // outline and without a copy.
        if (const CLitUserData* const data = getUserData(geode))
            for (const sglRef<sglObject>& level : data->m_otherLevels)
                if (const auto* const set = dynamic_cast<const sglGeoSet*>(level.get()))
                    sets.push_back(set);
        return sets;
    }

    // Adds one place to the box, the count and the flags. The sets include the other levels of
    // detail, so their triangles count as well.
    void Measure(const LitGeodeSource& source, const sglMatrixf& matrix) {
        for (const sglGeoSet* set : source.sets) {
            CLitBBox box(const_cast<sglGeoSet*>(set)->getBound());
            if (!box.isEmpty()) box.Transform(matrix);
            m_box.Merge(box);
            m_numTriangles += set->getNumTriangles();
            // Whatever is neither polygons nor lines counts as points.
            const sglPrimitiveClass kind = set->getPrimitiveClass();
            m_contentFlags |= kind == SGL_POLYGONS ? LIT_CONTENT_TRIANGLES
                              : kind == SGL_LINES  ? LIT_CONTENT_LINES
                                                   : LIT_CONTENT_POINTS;
            if (!const_cast<sglGeoSet*>(set)->getStateSet(0)->getTexCoords().empty())
                m_contentFlags |= LIT_CONTENT_TEX_COORDS;
            const auto* levels = dynamic_cast<const CLitUserDataGeoset*>(set->getUserData());
            if (levels && levels->m_iLevelOfDetail != 0) m_contentFlags |= LIT_CONTENT_LEVELS;
        }
    }

    const IsLeftOut& m_isLeftOut;
    const bool m_bOwnLooks;
    // Owns the copies to which the raw pointers in m_geodes lead. Dropping one before the file is
    // written would leave a dangling pointer there.
    std::vector<sglRef<sglGeoSet>> m_copies;
    // Entry 0 is the root and always exists, even without a scene.
    std::vector<Group> m_groups;
    std::vector<Place> m_places;
    // The geodes are encoded in this order, and Place::record counts in it.
    std::vector<LitGeodeSource> m_geodes;
    std::unordered_map<const sglGeode*, std::uint32_t> m_placeOfGeode;
    std::unordered_map<std::string, std::uint32_t> m_recordOfIdent;
    CLitBBox m_box;
    std::uint64_t m_numTriangles = 0;
    std::uint32_t m_contentFlags = 0;
};

} // namespace

// Takes the next precision that the format has: 10 bits become 16, and anything above 16 becomes
// floating point. Zero and negative numbers give 8 bits.
void CLitVRKLoader::SetQuantisationBits(int bits) {
    m_eQuantisation = bits <= 8    ? LIT_QUANTISE_8
                      : bits <= 16 ? LIT_QUANTISE_16
                                   : LIT_QUANTISE_FLOAT;
}

// Finds the content flags by the same walk through the scene that a save makes, but encodes
// nothing and leaves own looks aside.
void CLitVRKLoader::ComputeFileFlags(const sglNode* root, std::uint32_t& rights,
                                     std::uint32_t& content) const {
    rights = GetLoadSaveFlags(m_record, 0);
    content = SceneContent(root, m_isStoredElsewhere).GetContentFlags();
}

/// Writes one file.
class CLitVRKLoader::Writer {
public:
    // The walk through the scene happens in this initialiser list. Links are resolved first, so
    // that saving replaces the file to which a link leads and not the link.
    Writer(CLitVRKLoader& loader, const QString& path, const sglNode* root)
        : m_loader(loader),
          m_hasSignature(loader.m_record.m_signature != LitSignature()),
          m_content(root, loader.m_isStoredElsewhere, loader.m_bOwnLooks),
          m_path(FollowLink(ToSystemPath(path))),
          m_file(platform::passingPath(m_path, {})) {}

    // Stops at the first step that fails. The QSaveFile is then never committed, and the former
    // file stays as it was.
    bool Run() {
        if (!m_file.open(QIODevice::WriteOnly)) return false;
        // Has to come before WriteHeader, which stores the step and whether there is a grid, and
        // before the first task that reads m_encoding.
        if (m_loader.m_bReduceAccuracy) PrepareGrid();
        m_encoding.quantisation = m_loader.m_eQuantisation;
        m_encoding.withNormals = m_loader.m_bWriteNormals;

        LitByteWriter head;
        WriteHeader(head);
        WriteSignature(head);
        LitWorkers workers(m_content.GetGeodes().size() > 1);
        return WriteMember(DeflateMember(head.GetData(), head.GetSize(), compressionLevel)) &&
               WriteBody(workers) && CommitFile(m_file, m_path);
    }

private:
    void PrepareGrid() {
        // May run twice, so it starts with a fresh grid. The step is narrowed to float first, and
        // the grid gets the same value that the header states. The margin of four steps keeps the
        // outermost vertices off the border of the grid.
        const auto setUp = [&](double step) {
            m_step = float(step);
            CLitBBox box = m_content.GetBox();
            box.Inflate(4.0 * m_step);
            m_grid = {};
            m_grid.SetBox(box);
            return m_grid.SetCellSize(m_step);
        };
        // Without an extent there is nothing to lay a grid over: m_encoding.grid stays null and
        // the file is written unreduced.
        if (m_content.GetBox().isEmpty()) return;
        // 0.1 mm, whatever the model is in: 0.1 m would leave nothing of most parts.
        CLitUnit millimetres = m_loader.m_lengthUnit;
        millimetres.m_nRange = CLitUnit::LIT_UNIT_MILLIMETER;
        const double usualStep = millimetres.ConvertBack(0.1);
        // With fewer steps from end to end the model is no longer what it was. Small parts get
        // finer ones.
        constexpr double leastSteps = 20;
        const double step = m_loader.m_dAccuracy * m_loader.m_lengthUnit.GetInverseFactor();
        // Takes 20 steps along the diagonal as the least. With a diagonal of 5, a step of 0.5 is
        // too coarse, since 20 * 0.5 = 10; with a diagonal of 12 it is kept. A step up to the
        // usual one passes however small the model is.
        const bool isCoarse =
            step > usualStep && leastSteps * step > m_content.GetBox().GetDiagonal();
        // The usual step also serves when the grid refuses the wanted one. The user is told in
        // both cases, through the log of the save if there is one.
        bool isReady = !isCoarse && setUp(step);
        if (!isReady) {
            const QStringList lines{platform::text(10631), platform::text(10632),
                                    platform::text(10633)};
            if (m_loader.m_pSaveLog)
                *m_loader.m_pSaveLog << lines;
            else
                platform::tell(lines.join('\n'));
            isReady = setUp(usualStep);
            // Goes back to the loader, so that its accuracy matches the step that replaced the
            // wanted one.
            m_loader.m_dAccuracy = m_loader.m_lengthUnit.ConvertValue(usualStep);
        }
        // If the usual step fails as well, the pointer stays null, and the header then has neither
        // the flag nor a step.
        if (isReady) m_encoding.grid = &m_grid;
    }

    void WriteHeader(LitByteWriter& writer) const {
        std::uint32_t flags = 0;
        if (m_encoding.withNormals) flags |= LIT_HEADER_NORMALS;
        if (m_encoding.grid) flags |= LIT_HEADER_REDUCED;
        if (m_loader.m_record.m_bSignatureModified) flags |= LIT_HEADER_SIGNATURE_MODIFIED;
        if (m_loader.m_lengthUnit.m_nType == CLitUnit::LIT_UNIT_LENGTH) flags |= LIT_HEADER_UNIT;
        const std::uint32_t rights = GetLoadSaveFlags(m_loader.m_record, 0);
        // The second half is the complement of the first, such as 0xFFFFFFFA for 5, so that a
        // decrypted block can be checked against itself. The encryption works in place.
        CLitCrypto::Block sealedRights{rights, ~rights};
        LitGetRightsSeal().EncryptBlock(sealedRights);
        const CLitBBox& box = m_content.GetBox();

        const std::size_t record = writer.BeginRecord(LIT_RECORD_HEADER, true);
        writer.Put(LIT_GEOMETRY_VERSION);
        writer.Put(std::uint32_t(m_encoding.quantisation));
        writer.Put(flags);
        writer.Put(m_loader.m_lengthUnit.GetFactorToSI());
        writer.Put(m_encoding.grid ? m_step : 0.0f);
        writer.Put(m_content.GetContentFlags());
        writer.Put(sealedRights);
        writer.Put(std::uint32_t(m_content.GetGeodes().size()));
        writer.Put(std::uint32_t(0));
        writer.Put(m_content.GetNumTriangles());
        // A scene without geometry gets zeros here instead of the limits of an empty box.
        writer.Put(box.isEmpty() ? sglVec3f{} : box.min);
        writer.Put(box.isEmpty() ? sglVec3f{} : box.max);
        writer.PutString(m_loader.m_fileIdent);
        writer.EndRecord(record);
    }

    void WriteSignature(LitByteWriter& writer) const {
        if (!m_hasSignature) return;
        // Works on a copy, so the record of the loader keeps its own path. The check value is
        // computed last, from the signature as it is going to be written.
        LitSignature signature = m_loader.m_record.m_signature;
        signature.m_picturePath = LitWrittenFiles::Write(signature.m_picturePath);
        signature.m_nCheck = ComputeSignatureCheck(signature);
        const std::size_t record = writer.BeginRecord(LIT_RECORD_SIGNATURE);
        writer.Put(std::uint32_t(signature.m_bOn));
        writer.Put(signature.m_nMode);
        writer.Put(signature.m_nCheck);
        writer.PutString(signature.m_picturePath);
        writer.PutString(signature.m_text);
        writer.EndRecord(record);
    }

    using Bytes = std::shared_ptr<const LitByteWriter>;
    using Members = std::deque<std::future<std::vector<std::uint8_t>>>;

    /// Empty without bytes.
    static std::vector<std::uint8_t> Deflate(const Bytes& bytes) {
        // An empty result is how a failed encoding reaches the writing thread: EncodeGeode fails,
        // the task answers null, this gives an empty member, and WriteMember refuses it.
        if (!bytes) return {};
        return DeflateMember(bytes->GetData(), bytes->GetSize(), compressionLevel);
    }

    /// The task that encodes the geodes of the next member; it answers null when one doesn't fit.
    std::function<Bytes()> TakeGeodes() {
        // Runs on the calling thread and moves m_next on at once, so that successive tasks get
        // adjoining ranges without a lock. A member ends with the geode that reaches the size: at
        // 131072 bytes, geodes of 100000 go in pairs. Even a huge geode is taken, as the sum
        // starts at zero.
        const std::vector<LitGeodeSource>& geodes = m_content.GetGeodes();
        const std::size_t first = m_next;
        for (std::size_t size = 0; m_next < geodes.size() && size < m_memberSize; ++m_next)
            size += EstimateGeodeRecord(geodes[m_next]);
        // The range is captured by value, since m_next has usually moved on when the task runs.
        return [this, &geodes, first, last = m_next]() -> Bytes {
            const auto writer = std::make_shared<LitByteWriter>();
            for (std::size_t i = first; i < last; ++i)
                if (!EncodeGeode(geodes[i], m_encoding, *writer)) return nullptr;
            return writer;
        };
    }

    /// The tree and the end, in small pieces: what repeats itself so much is slow to deflate.
    Members DeflateTail(LitWorkers& workers) const {
        constexpr std::size_t pieceSize = 128 << 10;
        // Shared with the tasks, which still read it after this method has returned.
        const auto tail = std::make_shared<LitByteWriter>();
        m_content.WriteTree(*tail);
        // The end record counts the records before it and not itself: 10 geodes with a signature
        // make 13.
        const std::size_t record = tail->BeginRecord(LIT_RECORD_END);
        // The header, the geodes, the tree and perhaps a signature.
        tail->Put(std::uint32_t(m_content.GetGeodes().size() + 2 + m_hasSignature));
        tail->EndRecord(record);
        Members members;
        // The cuts ignore the borders of records, so a record can go on in the next member: 300
        // KiB become pieces of 128, 128 and 44 KiB.
        for (std::size_t at = 0; at < tail->GetSize(); at += pieceSize)
            members.push_back(workers.Run([tail, at] {
                const std::size_t size = std::min(tail->GetSize() - at, std::size_t(pieceSize));
                return DeflateMember(tail->GetData() + at, size, compressionLevel);
            }));
        return members;
    }

    /// Each task makes a member of the file; they are written in their order.
    bool WriteBody(LitWorkers& workers) {
        const std::size_t count = m_content.GetGeodes().size();
        // A stock that keeps the threads busy during the other work, without the scene.
        constexpr std::size_t stockSize = 128;
        std::vector<std::future<Bytes>> stock;
        // Without other work to do meanwhile there is no stock, and the loop further down encodes
        // everything.
        while (m_loader.m_meanwhile && m_next < count && stock.size() < stockSize)
            stock.push_back(workers.Run(TakeGeodes()));
        // Writes the tree on this thread before m_meanwhile is called, because it reads names and
        // matrices from the scene. Just the deflating is left to the tasks.
        Members tail = DeflateTail(workers);
        Members members;
        // Calling get() here waits until the whole stock is encoded, so the tasks that are still
        // running for it need nothing but their bytes. The exchange empties the capture, which
        // frees those bytes as soon as they are deflated.
        for (std::future<Bytes>& encoded : stock)
            members.push_back(workers.Run(
                [bytes = encoded.get()]() mutable { return Deflate(std::exchange(bytes, {})); }));
        // When the other work fails, the save is given up before any geode is written.
        if (m_loader.m_meanwhile && !m_loader.m_meanwhile()) return false;

        // Always waits for the oldest member, so the file keeps the order of the geodes although
        // tasks may end in any order.
        for (std::size_t written = 1; m_next < count || !members.empty(); ++written) {
            // Bounds the memory: at most three members per thread are added in advance. A larger
            // stock first has to shrink below that.
            while (m_next < count && members.size() < 3 * std::size_t(workers.GetCount()))
                members.push_back(
                    workers.Run([encode = TakeGeodes()] { return Deflate(encode()); }));
            // An exception from a task, such as a lack of memory, comes out of get() here and ends
            // the save.
            if (!WriteMember(members.front().get())) return false;
            members.pop_front();
            StartFlush(m_file);
            // The share of geodes handed out times the share of their members that is written.
            // With 50 of 100 geodes handed out, 3 members written and 9 waiting, this is 0.5 * 3 /
            // 12 = 0.125. The count can't be zero inside the loop.
            if (m_loader.m_progress)
                m_loader.m_progress(double(m_next) / double(count) * double(written) /
                                    double(written + members.size()));
        }
        return std::ranges::all_of(tail,
                                   [this](auto& member) { return WriteMember(member.get()); });
    }

    bool WriteMember(const std::vector<std::uint8_t>& member) {
        // An empty member stands for a failed task and not for something to skip. A write that
        // falls short fails too.
        return !member.empty() && m_file.write(reinterpret_cast<const char*>(member.data()),
                                               qint64(member.size())) == qint64(member.size());
    }

    CLitVRKLoader& m_loader;
    const bool m_hasSignature;
    const SceneContent m_content;
    const QString m_path;
    /// Where the name leaves no room for what QSaveFile adds to it, another one.
    QSaveFile m_file;
    // The tasks read this and the grid without a lock, so neither may change once the first task
    // has started.
    LitEncoding m_encoding;
    CLitVertexWeldGrid m_grid;
    float m_step = 0;
    // Computed from m_content, so it has to be declared after it; the same holds for m_file and
    // m_path.
    const std::size_t m_memberSize = chooseMemberSize(m_content.GetGeodes());
    /// The first geode that no task has yet.
    std::size_t m_next = 0;
};

// The path of the document serves the message only. Lack of memory, in a task or here, counts as a
// failed save; other exceptions pass through to the caller.
bool CLitVRKLoader::Save(const QString& documentPath, const QString& geometryPath, sglNode* root) {
    bool isSaved = false;
    try {
        isSaved = Writer(*this, geometryPath, root).Run();
    } catch (const std::bad_alloc&) {
    }
    if (!isSaved)
        CLitXmlLog::Instance().WriteMessage("*** ERROR *** saving " + geometryPath + " of " +
                                            documentPath);
    return isSaved;
}
